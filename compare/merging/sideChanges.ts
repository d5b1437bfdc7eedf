import { memoize } from '../../common/memoize.ts';
import type { Id } from '../../model/ids.ts';
import type { TreeItem } from '../../model/field.ts';
import { findFieldById } from '../../modelling/fieldIndex.ts';
import { mapList } from '../../model/lists.ts';

import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, omit, pick, textOrEmpty } from '../../model/objects.ts';
import { isNameKey, queryKeys, relationshipEndKeys } from '../../model/propertyRoles.ts';
import { isAddedInReference } from '../../model/referenceDiff.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { getDefinitionByReference, isReference } from '../../modelling/navigation.ts';
import { getShownIds } from '../../modelling/references/shownIds.ts';
import { keepProperties } from './keepProperties.ts';
import type { ComparedRow, Comparison, PropertyDifference } from '../visual/comparison.ts';
import { compareItem } from '../visual/compareItems.ts';
import { indexItems } from '../visual/shownItems.ts';
import { listEndDifferences } from '../visual/propertyEnds.ts';
import { getOwnRows, getRowsBelow } from '../visual/rows.ts';
import { canShareChildren, findContentKey } from '../visual/typeChanges.ts';
import { asNamedThere, listIds } from './movedFields.ts';

/** What one side has made of the version that both come from. */
export interface SideChanges {
  readonly modelId: Id;
  /** The changed rows, by their keys and by the names that `identify` gives. */
  readonly rows: ReadonlyMap<string, ComparedRow>;
  /** Objects that the side has put into another entity or container. */
  readonly movedIds: ReadonlySet<Id>;
  /** Fields that now stand elsewhere, each compared with what it was in its former place. */
  readonly moved: readonly ComparedRow[];
  /** Siblings that now stand in another order. */
  readonly reordered: ReadonlySet<string>;
  /** The siblings that were moved, each with those before and after it. The others only made room. */
  readonly shifted: ReadonlyMap<string, readonly (Id | undefined)[]>;
  /**
   * What the side has deleted. Each id leads to the object that was deleted or given another type, and took it along.
   */
  readonly removed: ReadonlyMap<Id, Id>;
  /** Keys, indexes and checks that the side no longer has anywhere, each with the entity that had it. */
  readonly dropped: ReadonlyMap<Id, Id>;
  /** What an entity no longer has or shows, by the ids of both. */
  readonly taken: ReadonlyMap<Id, ReadonlyMap<Id, TakenField>>;
  /** What the changes of the side need: the changed objects, all around them, and what they refer to now. */
  readonly needed: ReadonlySet<Id>;
}

interface TakenField {
  /** The object that was moved, deleted or given another type, and took it along. */
  readonly cause: Id;
  /** Where it is now, if that is another entity. */
  readonly entityId: Id | undefined;
}

export interface BothChanges {
  readonly left: SideChanges;
  readonly right: SideChanges;
  /** What each side has deleted although the other one needs it. */
  readonly losses: { readonly left: ReadonlySet<Id>; readonly right: ReadonlySet<Id> };
}

/**
 * Whether somebody has changed the object, so that it is needed. That it no longer comes from another model says nothing
 * about it, nor does an index or a constraint that was deleted in it.
 */
export const isModified = (row: ComparedRow): boolean =>
  row.types.includes('modified') &&
  (findContentKey(row) !== undefined ||
    row.properties.flatMap(listEndDifferences).some(({ key, type }) => key !== 'refPath' && type !== 'deleted'));

export const hasChanged = (row: ComparedRow | undefined, key: string): boolean =>
  row?.properties.some((each) => each.key === key) ?? false;

export const listChanges = (comparison: Comparison): SideChanges => {
  const { root } = comparison;
  const modelId = root.item.id;
  const changes = {
    modelId,
    rows: new Map<string, ComparedRow>(),
    movedIds: new Set<Id>(),
    reordered: new Set<string>(),
    shifted: new Map<string, readonly (Id | undefined)[]>(),
    removed: new Map<Id, Id>(),
    taken: new Map<Id, Map<Id, TakenField>>(),
    needed: new Set<Id>(),
  };
  const visit = (row: ComparedRow): void => {
    const { types, below, item, elsewhere, movedTo, left, children = [] } = row;
    if (movedTo === undefined && types.length + below.length > 0) {
      // An object that has another parent now has two rows. Only the one at its former place counts here.
      if (elsewhere === undefined || left) {
        for (const name of [row.key, identify(row, modelId)]) changes.rows.set(name, row);
      }
      if (hasOtherHolder(row)) changes.movedIds.add(item.id);
    }
    const isReordered = children.some((child) => child.types.includes('moved') && !isInOtherContainer(child));
    if (isReordered) for (const child of children) changes.reordered.add(identify(child, modelId));
    const siblings = isReordered ? children.filter(({ right, movedTo }) => right && movedTo === undefined) : [];
    if (isReordered) {
      for (const child of listShifted(children)) {
        const place = siblings.indexOf(child);
        const around = [siblings[place - 1], siblings[place + 1]].map((each) => each?.item.id);
        changes.shifted.set(identify(child, modelId), around);
      }
    }
    children.forEach(visit);
  };
  visit(root);
  const moved = compareMoved(comparison);
  for (const row of moved) {
    changes.rows.set(row.key, { ...(changes.rows.get(row.key) ?? row), properties: row.properties });
    row.children?.forEach(visit);
  }
  collectRemoved(comparison, moved, changes);
  const movedIds = new Set(moved.map(({ item }) => item.id));
  for (const row of [root, ...moved]) collectNeeded(row, movedIds, changes.needed);
  return { ...changes, moved, dropped: listDropped(comparison, changes.rows) };
};

export const listEntities = (rows: SideChanges['rows']): readonly ComparedRow[] =>
  [...new Set(rows.values())].filter(({ category }) => category === 'collection');

const listDropped = ({ right: { model } }: Comparison, rows: SideChanges['rows']): SideChanges['dropped'] => {
  const lost = listEntities(rows).flatMap(({ item, properties }) =>
    properties
      .flatMap(listEndDifferences)
      .flatMap(({ id, type }) => (id !== undefined && type === 'deleted' ? [[id, item.id] as const] : [])),
  );
  return new Map(lost.filter(([id]) => !listIds(model).has(id)));
};

/**
 * Compares each object that has another parent now with what it was in its former place: both sides may have put it
 * into the same one.
 */
const compareMoved = ({ root, target, left, right }: Comparison): readonly ComparedRow[] => {
  const former = new Map<Id, ComparedRow>();
  const added: ComparedRow[] = [];
  const collect = (row: ComparedRow): void => {
    if (row.types.includes('deleted') && row.elsewhere !== undefined) former.set(row.item.id, row);
    if (row.types.includes('added')) added.push(row);
    for (const child of getOwnRows(row)) collect(child);
  };
  collect(root);
  if (former.size === 0) return [];

  const models = { left: left.model, right: right.model };
  const comparing = { target, ...models, conflicts: new Set<Id>() };
  const find = (row: ComparedRow): readonly ComparedRow[] => {
    const { item, category, path, stored } = row;
    const before = former.get(item.id);
    if (!before || category === 'heading') return getRowsBelow(row).flatMap(find);

    const sides = {
      left: asNamedThere(before.stored?.left ?? before.item, indexItems(models.right)),
      right: stored?.right ?? item,
    };
    return [compareItem(comparing, { item, ...sides }, { category, above: path.slice(0, -1) })];
  };
  return added.flatMap(find);
};

const listShifted = (siblings: readonly ComparedRow[]): readonly ComparedRow[] =>
  siblings.flatMap((row, place) => {
    if (!row.types.includes('moved') || row.movedTo !== undefined || isInOtherContainer(row)) return [];
    const before = siblings.findIndex(({ movedTo }) => movedTo === row.key);
    const between = siblings
      .slice(Math.min(before, place) + 1, Math.max(before, place))
      .filter(({ left, right, movedTo }) => left && right && movedTo === undefined);
    // Of two neighbours that have changed places, another comparison may take the other one for the moved one.
    return between.length === 1 ? [row, ...between] : row;
  });

const collectRemoved = (
  { target, root, left: before, right: now }: Comparison,
  moved: readonly ComparedRow[],
  { removed, taken }: { readonly removed: Map<Id, Id>; readonly taken: Map<Id, Map<Id, TakenField>> },
): void => {
  const stillThere = new Set<Id>();
  const findShown = memoize((entity: TreeItem) => getShownIds(now.model, entity));
  const visit = (row: ComparedRow, retyped: Id | undefined): void => {
    const { item, left, right, stored, types, movedTo, elsewhere, path } = row;
    if (types.includes('added')) collectIds(right, stillThere);
    const entity = indexById(now.model.collections).get(path[0] ?? '');
    const isGone = left && !right && movedTo === undefined;
    if (isGone) {
      for (const id of collectIds(left)) removed.set(id, retyped ?? item.id);
      // The object is still there, but others may no longer refer to it as one of this entity.
      if (elsewhere !== undefined && !(entity && elsewhere.startsWith(`${entity.id}/`)))
        removed.set(path.join(), item.id);
    }
    const hasOtherType = left && right && (findContentKey(row) === 'refPath' || !canShareChildren(target, left, right));
    const isListed = hasOtherType && isInList(left, right);
    if (isListed) removed.set(nameMembers(item.id), item.id);
    const isRetyped = hasOtherType && !isListed;
    if (isRetyped && isInDefinition(now.model, left, right))
      for (const id of collectIds(left)) removed.set(nameArrangement(id), item.id);
    else if (isRetyped) removed.set(nameContent(item.id), item.id);
    // A key can only name what its table shows, also through references. What was written out has the same names there.
    const isWrittenOut = right?.properties && !isReference(stored?.right ?? right);
    if (entity && (isGone || (isRetyped && !isWrittenOut))) {
      const [place = ''] = elsewhere?.split('/') ?? [];
      const entityId = indexById(now.model.collections).has(place) ? place : undefined;
      const lost = taken.get(entity.id) ?? new Map<Id, TakenField>();
      for (const id of getShownIds(before.model, left))
        if (!findShown(entity).has(id)) lost.set(id, { cause: retyped ?? item.id, entityId });
      taken.set(entity.id, lost);
    }
    for (const child of getOwnRows(row)) visit(child, isRetyped ? item.id : retyped);
  };
  visit(root, undefined);
  // What was deleted in a moved object has gone by itself.
  for (const child of moved.flatMap(getOwnRows)) visit(child, undefined);
  for (const id of stillThere) removed.delete(id);
  // A relationship goes with what it joins.
  for (const { left, right } of listRelationships(root)) {
    const cause = right ? undefined : collectEnds(left).find((id) => removed.has(id));
    if (left && cause !== undefined) removed.set(left.id, removed.get(cause) ?? cause);
  }
};

/** Whether an object has become a list of such objects: all that was in it is in there. */
const isInList = (before: TreeItem, now: TreeItem): boolean =>
  before.properties?.some(({ id }) => !indexById(now.properties).has(id) && findFieldById(now, id)) ?? false;

/** Whether the side has made a definition of the object: that has its content, and what the other side changes in it. */
const isInDefinition = (model: Model, before: TreeItem, now: TreeItem): boolean => {
  const definition = isReference(now) ? getDefinitionByReference(now, model, 'stored') : undefined;
  return before.properties?.some(({ id }) => indexById(definition?.properties).has(id)) ?? false;
};

const listRelationships = (row: ComparedRow): readonly ComparedRow[] =>
  relationshipCategories.has(row.category)
    ? [row]
    : holdsRelationships.has(row.category)
      ? getOwnRows(row).flatMap(listRelationships)
      : [];

export const relationshipCategories: ReadonlySet<ComparedRow['category']> = new Set([
  'relationship',
  'graphConnection',
]);
const holdsRelationships: ReadonlySet<ComparedRow['category']> = new Set(['model', 'bucket', 'heading']);

/** The entities that a relationship joins, the fields, and the ways to these. */
const collectEnds = (relationship: TreeItem | undefined): readonly Id[] => [
  ...collectTexts(pick(relationship ?? {}, relationshipEndKeys)),
];

/** Whether a text says where a field stands, and not only which it is. */
const isWay = (text: string): boolean => text.includes(',');

/** What is new needs all around it. What was only changed may have left that. */
type Need = 'place' | 'itself';

/** @param moved what is compared with its former place: it needs no more than before */
const collectNeeded = (row: ComparedRow, moved: ReadonlySet<Id>, needed: Set<Id>): Need | undefined => {
  const { types, category, item, right, properties } = row;
  const children = category === 'view' ? mapList(row.children ?? [], withoutFollowed) : (row.children ?? []);
  if (types.includes('added')) collectTexts(right, needed, moved);
  for (const difference of properties) collectMentioned(difference, needed);
  const needs = children.map((child) =>
    category === 'diagramView' ? collectNewMember(child, children, needed) : collectNeeded(child, moved, needed),
  );
  const isChanged = types.includes('added') || isModified(row) || hasOtherHolder(row);
  if (isChanged && relationshipCategories.has(category)) {
    // It goes along with a column that was put elsewhere, unless somebody has tied it to the place of that.
    const isTied = relationshipEndKeys.some((key) => hasChanged(row, key));
    for (const text of collectEnds(right)) if (isTied || !isWay(text)) needed.add(text);
  }
  const isContentNeeded = needs.some(Boolean);
  const isPlaceNeeded = types.includes('added') || needs.includes('place');
  // If the other side deletes the whole object, nobody has to be asked about the order in it. But if that side has
  // replaced the content, the old order and the deleted objects would come back with it.
  const isArranged =
    category !== 'heading' && children.some(({ types }) => types.includes('moved') || types.includes('deleted'));
  if (isContentNeeded || isArranged) needed.add(nameContent(item.id));
  const isPutHere = ({ types, elsewhere }: ComparedRow): boolean =>
    types.includes('moved') || (types.includes('added') && elsewhere !== undefined);
  if (children.some(isPutHere)) needed.add(nameArrangement(item.id));
  const isMember = (child: ComparedRow): boolean =>
    isPutHere(child) ||
    child.types.includes('deleted') ||
    (child.types.includes('added') && isAddedInReference(child.item));
  if (children.some(isMember)) needed.add(nameMembers(item.id));
  if (isPlaceNeeded || isChanged) needed.add(item.id);
  return isPlaceNeeded ? 'place' : isContentNeeded || isChanged ? 'itself' : undefined;
};

/** The columns of a view have the names of what they show. Whoever gives one another name writes that into the query. */
const withoutFollowed = (column: ComparedRow): ComparedRow => {
  const own = keepProperties(column, (key) => !isNameKey(key) && !queryKeys.has(key));
  return own.children ? { ...own, children: mapList(own.children, withoutFollowed) } : own;
};

/** A new or changed index needs its columns, also where it, or another one of the same table, had them before. */
const collectMentioned = ({ oldValue, currentValue, parts }: PropertyDifference, needed: Set<Id>): void => {
  for (const part of parts ?? []) collectMentioned(part, needed);
  const isKey = !parts && Array.isArray(currentValue) && currentValue.every(isRecord);
  const before = isKey ? new Set() : collectTexts(oldValue);
  for (const text of collectTexts(currentValue)) if (!before.has(text)) needed.add(text);
};

/**
 * A diagram view needs what it shows now, whatever there is in that. Only a container may have come along with what was
 * put into it.
 */
const collectNewMember = (
  { types, category, item }: ComparedRow,
  members: readonly ComparedRow[],
  needed: Set<Id>,
): Need | undefined => {
  const hasCome =
    category === 'bucket' && members.some(({ left, right }) => left && right && right.bucketId === item.id);
  const isNew = types.includes('added') && !hasCome;
  if (isNew) needed.add(item.id);
  return isNew ? 'place' : undefined;
};

/**
 * Names the content of an object. A field that gets another type is still there, but its content is gone. So both are
 * listed apart.
 */
const nameContent = (id: Id): string => `in ${id}`;

/** Names the order in an object, and what was put into it from elsewhere. */
const nameArrangement = (id: Id): string => `arranged in ${id}`;

/** Names what stands in an object itself, and not in something below it. */
const nameMembers = (id: Id): string => `members of ${id}`;

/** All texts in a value, and its lists of texts: ids and the ways to items are among them, each through some content. */
export const collectTexts = (value: unknown, texts = new Set<string>(), leftOut?: ReadonlySet<Id>): Set<string> => {
  if (typeof value === 'string') texts.add(value);
  else if (Array.isArray(value)) {
    if (typeof value[0] === 'string') {
      for (const index of value.keys()) texts.add(value.slice(0, index + 1).join());
      for (const id of value.slice(0, -1)) texts.add(nameContent(id));
    }
    for (const entry of value) collectTexts(entry, texts, leftOut);
  } else if (isRecord(value) && !leftOut?.has(textOrEmpty(value['id'])))
    for (const entry of Object.values(omit(value, ['definitionRefs']))) collectTexts(entry, texts, leftOut);
  return texts;
};

/**
 * Each comparison may lead to a field through another definition. In its entity, or its definition of the model, it
 * stands once, unless that shows one definition in several places: then only the keys of the rows tell them apart.
 */
export const identify = ({ key, path, item }: ComparedRow, modelId: Id): string =>
  path.length > 1 ? `${path[0] === modelId ? path[2] : path[0]} ${item.id}` : key.replace(/ before$/, '');

export type Versions = Readonly<Record<'left' | 'right' | 'base', Model>>;

/** The side that alone has put a field into something else, also within an object that both have moved. */
export const findMover = ({ left, right, base }: Versions, id: Id): 'left' | 'right' | undefined => {
  const [before, ours, theirs] = [base, left, right].map((model) => indexItems(model).get(id)?.parent?.id);
  if (ours === theirs || !before || !ours || !theirs) return undefined;
  if (ours === before) return 'right';
  return theirs === before ? 'left' : undefined;
};

/** Whether the object was put into another entity or container. */
export const hasOtherHolder = (row: ComparedRow): boolean =>
  row.elsewhere !== undefined || row.heldBy !== undefined || isInOtherContainer(row);

const isInOtherContainer = ({ left, right, types }: ComparedRow): boolean =>
  types.includes('moved') && (left?.bucketId || '') !== (right?.bucketId || '');
