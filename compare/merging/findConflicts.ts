import { followInEntity } from '../../formats/following/followNames.ts';
import { textKinds } from '../../formats/following/textKinds.ts';
import { areNamesWithoutCase } from '../../formats/sql/dialectNames.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { isEqual } from '../../common/records.ts';
import type { Document } from '../../model/document.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { emptyLayout } from '../../model/layout.ts';
import { indexById } from '../../model/indexById.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, omit, pick, textOrEmpty } from '../../model/objects.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { getParentIds } from '../../modelling/entities/nesting.ts';
import { isGroup } from '../../model/referenceDiff.ts';
import { resetPrimaryKey } from '../../modelling/keys/fieldKeys.ts';
import { listMarkedKeyFields } from '../../modelling/keys/keyOrder.ts';
import { isRowName } from '../../modelling/names/constraintNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { compareProperties } from '../visual/compareProperties.ts';
import type { ComparedRow, PropertyDifference } from '../visual/comparison.ts';
import { isAlike } from '../visual/isAlike.ts';
import { isSaidByOne, listEndDifferences } from '../visual/propertyEnds.ts';
import { getOwnRows } from '../visual/rows.ts';
import { indexItems, openReference } from '../visual/shownItems.ts';
import { contentDecidingKeys, findContentKey } from '../visual/typeChanges.ts';
import {
  findMover,
  hasChanged,
  hasOtherHolder,
  identify,
  isModified,
  listEntities,
  relationshipCategories,
  type BothChanges,
  type SideChanges,
  type Versions,
} from './sideChanges.ts';
import { queryKeys } from '../../model/propertyRoles.ts';
import { isConsequence, leadToSameFields } from './consequences.ts';
import { keepProperties } from './keepProperties.ts';
import { withoutLinks } from './movedFields.ts';
import { listSingleMarks } from './singleMarks.ts';

/**
 * The ids of what a person must decide: there, changes of both sides meet. With them stand the properties that meet
 * another one, such as a name that something else has got, though only one side has changed them.
 */
export type Conflicts = ReadonlyMap<Id, readonly string[]>;

export const findConflicts = (
  target: TargetConfigs,
  changes: BothChanges,
  { left, right, base }: Versions,
): Conflicts => {
  const conflicts = new Map<Id, readonly string[]>();
  const add = (ids: Iterable<Id>, keys: Iterable<string> = []): void => {
    for (const id of ids) conflicts.set(id, [...new Set([...(conflicts.get(id) ?? []), ...keys])]);
  };
  add([...changes.losses.left, ...changes.losses.right], contentDecidingKeys);
  // Texts that only name columns as each side calls them are alike.
  const isWrittenApart = (own: ComparedRow, other: ComparedRow): boolean =>
    clash(own, other) &&
    clash(own, withNames(target, other, { before: right, model: left })) &&
    clash(withNames(target, own, { before: left, model: right }), other);
  for (const [key, ours] of changes.left.rows) {
    const theirs = changes.right.rows.get(key);
    if (!theirs || ours.category === 'heading') continue;
    const [own, other] = withoutSharedQuery(target, [ours, theirs], [left, right]);
    if (isAdded(own) && isAdded(other)) {
      add(listShared(target, { left, right, base }, withEdge(own, left), withEdge(other, right)));
      continue;
    }
    if (isWrittenOut(own) && isWrittenOut(other))
      add(listShared(target, { left, right, base }, own, other).filter((id) => id !== own.item.id));
    const met = [...listTornApart(target, own, other), ...listOverfull(own, other)];
    const isClash =
      areMovedApart(changes, own, other) ||
      isWrittenApart(
        withoutMovedRows(own, changes.left, left, other),
        withoutMovedRows(other, changes.right, right, own),
      ) ||
      isKeyLeftBehind(target, own, other) ||
      met.length > 0;
    // A relationship that went with what it joins follows the answer about that.
    const { removed } = own.types.includes('deleted') ? changes.left : changes.right;
    const id = relationshipCategories.has(own.category) ? removed.get(own.item.id) : undefined;
    if (isClash) add([id ?? own.item.id], met);
    add(listKeyClashes(own, other), ['primaryKey']);
    for (const keyword of listSingleMarks(target)) add(listMarkClashes(keyword, own, other), [keyword]);
  }
  add([
    ...findChangedOnTheWay(target, changes.left, changes.right),
    ...findChangedOnTheWay(target, changes.right, changes.left),
  ]);
  const changedKeys = [
    ...listKeysChangedOnTheWay(changes.left, changes.right),
    ...listKeysChangedOnTheWay(changes.right, changes.left),
  ];
  for (const [id, key] of changedKeys) add([id], [key]);
  add(findCircles(changes, left, right), ['parentCollection', 'parentCollections']);
  add(findNamesakes(target, changes), nameKeys);
  return conflicts;
};

/**
 * An index that has only gone along with its columns is still there, with what the other side has changed in it. Both may
 * have changed it alike.
 */
const withoutMovedRows = (
  row: ComparedRow,
  { dropped }: SideChanges,
  model: Model,
  other: ComparedRow,
): ComparedRow => {
  const findRow = (item: object | undefined, id: Id): unknown =>
    Object.values(item ?? {}).flatMap((rows) => (isGroup(rows) ? (indexById(rows).get(id) ?? []) : []))[0];
  const moved = row.properties.flatMap(listEndDifferences).flatMap(({ id, key, type, oldValue }) => {
    if (id === undefined || type !== 'deleted' || dropped.has(id)) return [];
    const versions = [oldValue, findRow(other.right, id)];
    const isKnown = (entity: Entity): boolean => {
      const there = findRow(openReference(entity, model).item, id);
      return there !== undefined && versions.some((each) => isAlike(there, each));
    };
    return model.collections?.some(isKnown) ? key : [];
  });
  return moved.length > 0 ? keepProperties(row, (key) => !moved.includes(key)) : row;
};

/** Without the query of a view that one side has as the other one, with what it has made of the fields there. */
const withoutSharedQuery = (
  target: TargetConfigs,
  rows: readonly [own: ComparedRow, other: ComparedRow],
  models: readonly [left: Model, right: Model],
): typeof rows => {
  const [own, other] = rows;
  const [left, right] = [asDocument(models[0]), asDocument(models[1])];
  const isShared =
    own.category === 'view' &&
    (isConsequence({ target, left, right }, { left: own.right, right: other.right }) ||
      isConsequence({ target, left: right, right: left }, { left: other.right, right: own.right }));
  if (!isShared) return rows;
  const reduce = (row: ComparedRow): ComparedRow => ({
    ...keepProperties(row, (key) => !queryKeys.has(key)),
    right: row.right && omit<TreeItem>(row.right, [...queryKeys]),
  });
  return [reduce(own), reduce(other)];
};

const asDocument = (model: Model): Document => ({ model, layout: emptyLayout });

/** The row with the names of another model in the texts of its entity. */
const withNames = (
  target: TargetConfigs,
  row: ComparedRow,
  { before, model }: Readonly<Record<'before' | 'model', Model>>,
): ComparedRow => {
  const { category, left, right } = row;
  if (category !== 'collection' || !left || !right) return row;
  const named = followInEntity(right as Entity, model, [before]);
  return named === right ? row : { ...row, properties: compareProperties({ target, category, left, right: named }) };
};

/**
 * One side may have added something, or renamed it, to a name that the other side has given to something else. A side that
 * has that under this name, too, knows of both.
 */
const findNamesakes = (target: TargetConfigs, { left, right }: BothChanges): readonly Id[] => {
  const fold = areNamesWithoutCase(target) ? (name: string) => name.toLowerCase() : String;
  const listNamed = ({ rows }: SideChanges) =>
    Map.groupBy(
      [...rows.values()].flatMap((row) => nameAnew(row).map((name) => ({ name: fold(name), id: row.item.id }))),
      ({ name }) => name,
    );
  const theirs = listNamed(right);
  return [...listNamed(left)].flatMap(([name, named]) => {
    const others = theirs.get(name) ?? [];
    const isShared = named.some(({ id }) => others.some((other) => other.id === id));
    return others.length === 0 || isShared ? [] : [...named, ...others].map(({ id }) => id);
  });
};

/** The name, and the place in which it must be the only one. */
const nameAnew = ({ category, types, properties, path, right }: ComparedRow): readonly string[] => {
  const isNew = types.includes('added') || properties.some(({ key }) => nameKeys.has(key));
  const name = right && isNew && haveNames.has(category) ? getObjectName(right) : '';
  const place = path.length > 1 ? path.slice(0, -1).join('/') : textOrEmpty(right?.bucketId);
  return name ? [`${category} ${place} ${name}`] : [];
};

const nameKeys: ReadonlySet<string> = new Set(['name', 'collectionName']);
const haveNames: ReadonlySet<ComparedRow['category']> = new Set(['bucket', 'collection', 'view', 'field']);

const isAdded = ({ types }: ComparedRow): boolean => types.includes('added');

/** Whether the side has replaced the reference to a definition by what that has in it. */
const isWrittenOut = (row: ComparedRow): boolean =>
  findContentKey(row) === 'refPath' && !row.stored && !isReference(row.right);

/** The fields of a relationship stand beside it. */
const withEdge = (row: ComparedRow, { graphConnections }: Model): ComparedRow => {
  const edge = row.category === 'graphConnection' ? indexById(graphConnections).get(row.item.id) : undefined;
  return edge && row.right ? { ...row, right: { ...row.right, ...pick(edge, ['properties']) } } : row;
};

/**
 * Content that an entity has on both sides: it may have been copied from branch to branch and changed since. Where only
 * one side says something, or has changed what both have brought from elsewhere, nobody has to decide.
 */
const listShared = (
  target: TargetConfigs,
  versions: Versions,
  own: ComparedRow,
  { right: other, stored }: ComparedRow,
): readonly Id[] => {
  const others = collectIds(other);
  const joinable = new Set<Id>();
  const compare = (left: TreeItem, right: TreeItem, category: ItemCategory): void => {
    // What a side leaves out may mean the usual value. Whoever merges, the same is asked.
    const sides = [
      { left, right },
      { left: right, right: left },
    ];
    const ends = sides
      .flatMap((pair) => compareProperties({ target, category, ...pair }).flatMap(listEndDifferences))
      .filter((end) => !leadToSameFields(end, (path) => path.slice(-1)));
    const before = indexItems(versions.base).get(left.id)?.item;
    const [ours = [], theirs = []] = [left, right].map((now) =>
      before ? compareProperties({ target, category, left: before, right: now }) : [],
    );
    const isJoinable = before ? !haveOtherValues(ours, theirs) : ends.every(isSaidByOne);
    if (isJoinable && isEqual(left.refIdPath, right.refIdPath)) joinable.add(left.id);
    for (const field of left.properties ?? []) {
      const same = indexById(right.properties).get(field.id);
      if (same) compare(field, same, 'field');
    }
  };
  const category = described[own.category] ?? (own.category as ItemCategory);
  // What another model defines is shown in place of the reference to it, which may lead elsewhere.
  if (own.right && other && !own.stored && !stored) compare(own.right, other, category);
  return [...collectIds(own.right)].filter(
    (id) => others.has(id) && !joinable.has(id) && findMover(versions, id) === undefined,
  );
};

/** The entities that would lie in themselves, since each side has put one of them into the other. */
const findCircles = (changes: BothChanges, left: Model, right: Model): readonly Id[] => {
  const isNestedBy = ({ rows }: SideChanges, id: Id): boolean =>
    rows.get(id)?.properties.some(({ key }) => key.startsWith('parentCollection')) ?? false;
  const findParents = (id: Id): readonly Id[] => {
    const entity = indexById((isNestedBy(changes.left, id) ? left : right).collections).get(id);
    return entity ? getParentIds(entity) : [];
  };
  return [changes.left, changes.right].flatMap((side) =>
    [...side.rows.keys()].filter((id) => {
      const above = new Set(isNestedBy(side, id) ? findParents(id) : []);
      for (const parentId of above) for (const each of findParents(parentId)) above.add(each);
      return above.has(id);
    }),
  );
};

/**
 * Finds the fields that only one side has in the key, where both have changed it. Each field is marked by itself, so
 * merging the marks of both sides would make a key that nobody wanted.
 */
const listKeyClashes = (own: ComparedRow, other: ComparedRow): readonly Id[] => {
  if (own.category !== 'collection' || !own.left || !own.right || !other.right) return [];

  const listIds = (item: TreeItem): readonly Id[] => listMarkedKeyFields(item).map(({ id }) => id);
  const before = listIds(own.left);
  const ours = listIds(own.right);
  const theirs = listIds(other.right);
  const areApart = !isEqual(before, ours) && !isEqual(before, theirs) && !isEqual(ours, theirs);
  return areApart ? [...ours, ...theirs].filter((id) => !(ours.includes(id) && theirs.includes(id))) : [];
};

/** The fields to which each side has given a mark that only one field of an entity can have, such as that of the sort key. */
const listMarkClashes = (keyword: string, own: ComparedRow, other: ComparedRow): readonly Id[] => {
  if (own.category !== 'collection') return [];
  const [before, ours, theirs] = [own.left, own.right, other.right].map((item) =>
    item?.properties?.find((field) => getProperty(field, keyword)),
  );
  const isNew = (field: Field | undefined): field is Field => field !== undefined && field.id !== before?.id;
  return isNew(ours) && isNew(theirs) && ours.id !== theirs.id ? [ours.id, theirs.id] : [];
};

/** Objects that both sides have put into the same container, or beside the same sibling, are no conflict. */
const areMovedApart = ({ left, right }: BothChanges, own: ComparedRow, other: ComparedRow): boolean => {
  if (isPutElsewhere(own) && isPutElsewhere(other)) return own.elsewhere !== other.elsewhere;
  if (![own, other].every(({ types }) => types.includes('moved'))) return false;
  if (hasOtherHolder(own) || hasOtherHolder(other)) return own.right?.bucketId !== other.right?.bucketId;

  const [ours, theirs] = [left, right].map(({ shifted }) => shifted.get(identify(own, left.modelId)) ?? []);
  return !ours?.some((id, side) => id === theirs?.[side]);
};

/** What a field is in the keys of a table doesn't follow it into another one. */
const isKeyLeftBehind = (target: TargetConfigs, own: ComparedRow, other: ComparedRow): boolean => {
  if (isPutElsewhere(own) === isPutElsewhere(other)) return false;
  const { left, right, properties } = isPutElsewhere(own) ? other : own;
  if (!left || !right || properties.length === 0) return false;
  const [before, after] = [left, right].map((field) =>
    omit(resetPrimaryKey(withoutLinks(target, field as Field)), listSingleMarks(target)),
  ) as [TreeItem, TreeItem];
  // A field goes on standing for its definition there.
  const changed = properties.filter(({ key }) => key !== 'refPath');
  return compareProperties({ target, category: 'field', left: before, right: after }).length < changed.length;
};

/** What a side has moved, and changed there, or in it, otherwise than the other side in the former place. */
const findChangedOnTheWay = (target: TargetConfigs, own: SideChanges, other: SideChanges): readonly Id[] => {
  const theirs = new Map([...other.rows.values()].map((row) => [row.item.id, row]));
  const isChangedApart = (row: ComparedRow): boolean => {
    const there = theirs.get(row.item.id);
    const isThere = row.left && row.right && there?.left && there.right;
    if (isThere && (clash(row, there) || listTornApart(target, row, there).length > 0)) return true;
    return getOwnRows(row).some(isChangedApart);
  };
  return own.moved.filter(isChangedApart).map(({ item }) => item.id);
};

/** The indexes and checks that a side has taken along and changed, though the other one has deleted them. */
const listKeysChangedOnTheWay = (
  { rows }: SideChanges,
  { dropped }: SideChanges,
): readonly (readonly [entityId: Id, key: string])[] => {
  if (dropped.size === 0) return [];
  const ends = listEntities(rows).flatMap(({ item, properties }) =>
    properties
      .flatMap(listEndDifferences)
      .flatMap((end) => (dropped.has(end.id ?? '') ? [{ ...end, entityId: item.id }] : [])),
  );
  const { added = [], deleted = [] } = Object.groupBy(ends, ({ type }) => type);
  return added.flatMap(({ id, key, currentValue, entityId }) => {
    const before = deleted.find((each) => each.id === id);
    const [former, present] = [before?.oldValue, currentValue].map((row) => omit<object>(row ?? {}, listWords(row)));
    return before && !isAlike(former, present) ? [[entityId, key] as const] : [];
  });
};

/** Names and texts may only have followed where the row has gone. */
const listWords = (row: unknown): readonly string[] =>
  Object.entries(row ?? {}).flatMap(([keyword, value]) =>
    typeof value === 'string' && (isRowName(keyword) || textKinds.some((kind) => kind.keyword === keyword))
      ? keyword
      : [],
  );

const clash = (own: ComparedRow, other: ComparedRow): boolean => {
  const [isGone, isGoneThere] = [own, other].map((row) => row.types.includes('deleted') && !isPutElsewhere(row));
  if (isGone !== isGoneThere) return isModified(isGone ? other : own);
  return haveOtherValues(own.properties, other.properties);
};

/** Values that both sides have changed alike are no conflict. */
const haveOtherValues = (own: readonly PropertyDifference[], other: readonly PropertyDifference[]): boolean => {
  const values = new Map(own.flatMap(listNewValues));
  return other.flatMap(listNewValues).some(([key, value]) => values.has(key) && !isAlike(values.get(key), value));
};

/**
 * The properties that decide about others, where one side has changed these, and the other side those: a person can only
 * decide them together, so they count as one change.
 */
const listTornApart = (target: TargetConfigs, own: ComparedRow, other: ComparedRow): readonly string[] => {
  if (own.properties.length === 0 || other.properties.length === 0 || !own.right || !other.right) return [];

  const category = described[own.category] ?? (own.category as ItemCategory);
  return compareProperties({ target, category, left: own.right, right: other.right }).flatMap(({ key, decidedBy }) =>
    decidedBy !== undefined &&
    hasChanged(own, decidedBy) !== hasChanged(other, decidedBy) &&
    hasChanged(hasChanged(own, decidedBy) ? other : own, key)
      ? [decidedBy]
      : [],
  );
};

/** The keys of properties that differ, and of rows that are still there: the other side may have deleted them. */
const listNewValues = ({
  key,
  id,
  type,
  parts = [],
  currentValue,
}: PropertyDifference): readonly (readonly [string, unknown])[] => {
  const ends = parts.flatMap(listNewValues);
  if (id && (type === 'modified' || type === 'moved')) return [[key, 'there'], ...ends];
  return ends.length > 0 ? ends : [[key, currentValue]];
};

/**
 * A list may only take so many rows: an entity has one primary key. Of rows that both sides have added, some would be
 * lost.
 */
const listOverfull = (own: ComparedRow, other: ComparedRow): readonly string[] =>
  own.properties.flatMap(({ key, currentValue, limit }) => {
    const theirs = other.properties.find((each) => each.key === key)?.currentValue;
    if (limit === undefined || theirs === undefined || isAlike(currentValue, theirs)) return [];
    const ids = [currentValue, theirs].flatMap((rows) => listRows(rows).map(({ id }) => id));
    return new Set(ids).size > limit ? [key] : [];
  });

/** An object that was deleted takes its content along, with what the other side has changed in it. */
const isPutElsewhere = ({ types, elsewhere }: ComparedRow): boolean =>
  elsewhere !== undefined && types.includes('deleted');

/** Rows of these categories have the properties of another one. */
const described: Readonly<Partial<Record<ComparedRow['category'], ItemCategory>>> = {
  patternField: 'field',
  graphConnection: 'relationship',
};
