import { memoize } from '../../common/memoize.ts';
import { isEqual, mapValues } from '../../common/records.ts';
import { listNamingRows } from '../../formats/following/followMoves.ts';
import { foldName } from '../../formats/sql/dialectNames.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Document } from '../../model/document.ts';
import type { GroupRow } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { without } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, omit, pick, withChanges } from '../../model/objects.ts';
import { nameKeys, relationshipLinkKeys } from '../../model/propertyRoles.ts';
import { isGroup } from '../../model/referenceDiff.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { getContainerKeyMarks } from '../../modelling/convert/containerKeys.ts';
import { changeInReference } from '../../modelling/edits/referenceDifferences.ts';
import { findFieldById, indexFields } from '../../modelling/fieldIndex.ts';
import { resetCompositeKey, resetEntityKeys, resetPrimaryKey, setPrimaryMark } from '../../modelling/keys/fieldKeys.ts';
import { createNamer } from '../../modelling/names/freeNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { isForeignReference } from '../../modelling/references/referenceKinds.ts';
import { compareProperties } from '../visual/compareProperties.ts';
import { indexItems, openReference, type ShownIndex } from '../visual/shownItems.ts';
import type { ComparedRow, Comparison, Decisions, PropertyDifference } from '../visual/comparison.ts';
import { canShareChildren, typeKeywords } from '../visual/typeChanges.ts';

type Versioned = Comparison & Required<Pick<Comparison, 'base'>>;

interface Choice {
  readonly decisions: Decisions;
  /** The ids of what stands in a place that only one side has, and is taken there. */
  readonly taken: ReadonlySet<Id>;
  /**
   * What each side has in a place of its own, though the other one may have it within an object that it has moved, and
   * whether it is taken there.
   */
  readonly takenOut: Readonly<Record<'left' | 'right', ReadonlyMap<Id, boolean>>>;
}

/**
 * An item of the merged model, with what one side has changed in its fields, or added to them, where the other side has
 * them in another place, or as part of a definition: whoever decides about the place has not decided against a
 * description that was written in the other one.
 */
export const withChangesElsewhere = (
  comparison: Comparison,
  choice: Choice,
  row: ComparedRow,
  item: TreeItem,
): TreeItem => {
  const { category, goesWith, key, left, right, path } = row;
  const { base } = comparison;
  if (!holdFields.has(category) || choice.decisions.get(goesWith?.key ?? key)?.isWhole) return item;

  const present = left && right ? item : withTakenOut(comparison, choice, row, item);
  if (!base) return present;

  const versions = { ...comparison, base };
  const follow = left && right ? withAddedToReplaced : withChangesOfMoved;
  const followed = follow(versions, choice, row, present);
  if (category === 'collection') return followed;

  // Most fields aren't new. Looking for one where it stands is faster than indexing the whole version.
  const owner = indexById(base.model.collections).get(path[0] ?? '');
  return owner && findFieldById(owner, item.id) ? followed : withAddedToSources(versions, choice, followed as Field);
};

/**
 * What one side has taken out of an object that the other one has put elsewhere stands where it was taken to. Where it
 * wasn't taken there, it stays in the object, whichever place that has. So does a deleted field that a person keeps.
 */
const withTakenOut = (
  { target, left, right }: Comparison,
  { takenOut }: Choice,
  { left: isOnLeft }: ComparedRow,
  item: TreeItem,
): TreeItem => {
  const [own, other] = isOnLeft ? (['left', 'right'] as const) : (['right', 'left'] as const);
  const models = { left: left.model, right: right.model };
  // Several fields may use a definition. What one of them no longer has stays in it.
  if (takenOut.left.size + takenOut.right.size === 0 || (indexUses(models[own]).get(item.id)?.length ?? 0) > 1)
    return item;

  const settle = <Holder extends TreeItem>(holder: Holder): Holder => {
    const present = withoutFields(holder, ({ id }) => takenOut[other].get(id) === true);
    const former = indexItems(models[other]).get(holder.id)?.item;
    if (!former || !canHoldSame(target, present as Field, former as Field)) return present;
    const staying = (former.properties ?? []).filter(
      ({ id }) =>
        (takenOut[own].get(id) === false || takenOut[other].get(id)) && !indexById(present.properties).has(id),
    );
    return withFields(
      present,
      staying.map((field) => withoutLinks(target, field)),
    );
  };
  return mapFieldsBelow(settle(item), settle);
};

const withoutFields = <Holder extends TreeItem>(holder: Holder, isGone: (field: Field) => boolean): Holder =>
  withChanges<TreeItem>(holder, holder.properties && { properties: without(holder.properties, isGone) }) as Holder;

const withFields = <Holder extends TreeItem>(holder: Holder, added: readonly Field[]): Holder =>
  added.length > 0 ? { ...holder, properties: [...(holder.properties ?? []), ...added] } : holder;

/** What only one side has in this place. The other one may have its fields elsewhere, and have deleted some of them. */
const withChangesOfMoved = (
  { target, base, left, right, differences }: Versioned,
  { taken, takenOut }: Choice,
  { category, left: isOnLeft, path }: ComparedRow,
  item: TreeItem,
): TreeItem => {
  const [own, other] = isOnLeft ? [left, right] : [right, left];
  const table = indexById(other.model.collections).get(path[0] ?? '');
  const [before, here, there] = [base, own, other].map(({ model }) => indexItems(model)) as [
    ShownIndex,
    ShownIndex,
    ShownIndex,
  ];
  const isNew = createNewTest(base, own, taken);
  // What has a row of its own is decided there.
  const isDeleted = ({ id }: Field): boolean =>
    !there.has(id) && before.has(id) && !differences.some(({ item }) => item.id === id);
  const rearrange = (holder: Field, places: ReadonlyMap<Id, Id>): Field => {
    const rest = withoutFields(holder, ({ id }) => places.has(id));
    const added = [...places].flatMap(([id, holderId]) => (holderId === holder.id && findFieldById(item, id)) || []);
    return withFields(rest, added);
  };
  const follow = (placed: Field, places: ReadonlyMap<Id, Id>): Field => {
    const field = places.size > 0 ? rearrange(placed, places) : placed;
    const former = before.get(field.id)?.item as Field | undefined;
    const found = there.get(field.id)?.item as Field | undefined;
    if (!former) return takeAdded(target, field, findFormerObject(field, { before, here, there }) ?? field, isNew);
    if (!found || isEqual(former, found)) return field;

    // Being in the key of another table says nothing about this one.
    const isInTable = table && findFieldById(table, field.id);
    const changed = isInTable ? found : setPrimaryMark(found, Boolean(former.primaryKey));
    const { parent } = here.get(field.id) ?? {};
    const siblings = [parent, there.get(parent?.id ?? '')?.item].flatMap((each) => each?.properties ?? []);
    const [formerHere, formerThere] = [here, there].map((index) => asNamedThere(former, index)) as [Field, Field];
    const followed = takeChanges(target, { field, changed, siblings, formerHere, formerThere });
    if (canHoldSame(target, followed, changed))
      return withNewFields(target, withoutFields(followed, isDeleted), changed, isNew);
    // Notes say where a field stands in a derived model, and not what it holds.
    const [ofFormer, ofField] = [former, field].map((each) =>
      pick(
        mapFieldsBelow(withoutLinks(target, each), (below) => omit(below, ['quorvelanMeta'])),
        contentKeys,
      ),
    );
    const ours = new Set(compareFields(target, former, field).map(({ key }) => key));
    const isOfType = compareFields(target, field, changed).some(
      ({ key, decidedBy = '' }) => ours.has(key) && typeKeywords.includes(decidedBy),
    );
    if (isOfType || !isEqual(ofFormer, ofField)) return followed;
    // Whoever has moved or described a field hasn't decided against the content that it has by now.
    const isOwn = ({ id }: Field): boolean => !before.has(id) || before.get(id)?.parent?.id === field.id;
    const present = withoutLinks(target, {
      ...changed,
      ...pick(followed, nameKeys),
      ...(changed.properties && { properties: changed.properties.filter(isOwn) }),
    });
    return takeChanges(target, {
      field: present,
      changed: field,
      siblings,
      formerHere: former,
      formerThere: former,
    });
  };
  const followAll = (places: ReadonlyMap<Id, Id>): TreeItem =>
    mapFieldsBelow(
      category === 'collection' ? withoutDropped(target, item, base, other) : follow(item as Field, places),
      (field) => follow(field, places),
    );
  // Where a field has a row of its own, its place was decided there.
  const decided = takenOut[isOnLeft ? 'left' : 'right'];
  const places = new Map([...listRearranged(item, { before, here, there })].filter(([id]) => !decided.has(id)));
  const followed = followAll(places);
  // What can't be there, as in an object that has become a text, stays where it was.
  return [...places.keys()].every((id) => findFieldById(followed, id)) ? followed : followAll(new Map());
};

/** The object as the other side has it that has become a list: what was in it is in the list's new object. */
const findFormerObject = (
  { id, properties = [] }: Field,
  { before, here, there }: Readonly<Record<'before' | 'here' | 'there', ShownIndex>>,
): Field | undefined => {
  const holderId = here.get(id)?.parent?.id ?? '';
  const wasIn = properties.some((field) => before.get(field.id)?.parent?.id === holderId);
  return wasIn ? (there.get(holderId)?.item as Field | undefined) : undefined;
};

/** What came into a new table along with its columns is gone where the other side has deleted it, and not only a column. */
const withoutDropped = (target: TargetConfigs, table: TreeItem, { model }: Document, other: Document): TreeItem => {
  const [known, staying] = [model, other.model].map(listIds) as [ReadonlySet<Id>, ReadonlySet<Id>];
  if (known.has(table.id)) return table;

  const gone = { has: (id: Id) => !staying.has(id) };
  const hasLostColumn = (id: Id): boolean =>
    (model.collections ?? []).some(
      (entity) =>
        collectIds(openReference(entity, model).item).has(id) &&
        listNamingRows({ target, model }, entity.id, gone).some((row) => row['id'] === id),
    );
  const isDropped = ({ id }: GroupRow): boolean => known.has(id) && gone.has(id) && !hasLostColumn(id);
  const drop = (value: unknown, key: string): unknown =>
    key !== 'properties' && isGroup(value) ? without(value, isDropped) : value;
  return withChanges(table, mapValues(table, drop) as TreeItem);
};

/** The fields that the other side has put elsewhere within an object, each with the id of what holds it there. */
const listRearranged = (
  item: TreeItem,
  { before, here, there }: Readonly<Record<'before' | 'here' | 'there', ShownIndex>>,
): ReadonlyMap<Id, Id> => {
  const isWithin = (id: Id): boolean => {
    const { parent } = there.get(id) ?? {};
    return (
      id === item.id || indexFields(item).has(id) || (!before.has(id) && parent !== undefined && isWithin(parent.id))
    );
  };
  return new Map(
    [...indexFields(item).keys()].flatMap((id) => {
      const [former, own, other] = [before, here, there].map((index) => index.get(id)?.parent?.id);
      const isMoved = former !== undefined && former === own && other !== undefined && other !== former;
      return isMoved && isWithin(other) ? [[id, other] as const] : [];
    }),
  );
};

/**
 * One side may have replaced the content by a definition of another model, which a reference can show with more fields:
 * those that the other side has added to the replaced content.
 */
const withAddedToReplaced = (
  { target, base, left, right }: Versioned,
  { taken }: Choice,
  row: ComparedRow,
  item: TreeItem,
): TreeItem => {
  const [own, replaced] = isReference(row.left) ? [left, row.right] : [right, row.left];
  if (!replaced || isReference(replaced) || !isForeignReference(item, own.model)) return item;

  const isNew = createNewTest(base, own, taken);
  // The definition of a table may be a field, whose type says nothing of what a table can hold.
  const add = row.category === 'collection' ? withNewFields : takeAdded;
  return changeInReference(own.model, { reference: item, fieldPath: [] }, (content) =>
    add(target, content as Field, replaced as Field, isNew),
  );
};

/**
 * A new definition has the content of the fields that were made references to it, so it gets what the other side has
 * added there. Both sides may have made one of that name, each of other fields.
 */
const withAddedToSources = (
  { target, base, left, right, differences }: Versioned,
  { decisions, taken }: Choice,
  definition: Field,
): Field => {
  const before = indexItems(base.model);
  if (before.has(definition.id)) return definition;

  const listSources = (own: Document, other: Document): readonly Field[] =>
    (indexUses(own.model).get(definition.id) ?? []).flatMap(({ id }) => {
      const isWhole = differences.some(({ item, key }) => item.id === id && decisions.get(key)?.isWhole);
      return before.has(id) && !isWhole ? ((indexItems(other.model).get(id)?.item as Field | undefined) ?? []) : [];
    });
  const extend = (field: Field, own: Document, other: Document): Field => {
    const isNew = createNewTest(base, own, taken);
    return listSources(own, other).reduce((merged, source) => takeAdded(target, merged, source, isNew), field);
  };
  return extend(extend(definition, left, right), right, left);
};

const createNewTest = (base: Document, own: Document, taken: ReadonlySet<Id>) => {
  const known = [taken, listIds(base.model), listIds(own.model)];
  return ({ id }: Field): boolean => !known.some((ids) => ids.has(id));
};

/** What decides what a field can hold, and what it holds. */
const contentKeys = [...typeKeywords, 'ref', 'referenceDiff', 'properties'];

const holdFields: ReadonlySet<ComparedRow['category']> = new Set(['collection', 'field', 'patternField']);

interface Versions {
  readonly field: Field;
  /** As the other side has it, in another place. */
  readonly changed: Field;
  /** The one that both sides come from, as it would be called in either place. */
  readonly formerHere: Field;
  readonly formerThere: Field;
  /** What stands beside the field, on either side. */
  readonly siblings: readonly Field[];
}

/** The field with what the other side has added below it, where both can hold the same. */
const takeAdded: typeof withNewFields = (target, field, changed, isNew) =>
  canHoldSame(target, field, changed) ? withNewFields(target, field, changed, isNew) : field;

const canHoldSame = (target: TargetConfigs, field: Field, changed: Field): boolean =>
  ![field, changed].some(isReference) && canShareChildren(target, field, changed);

/** What the other side has added is left out where the field has something of that name by now. */
const withNewFields = (
  target: TargetConfigs,
  field: Field,
  { properties = [] }: Field,
  isNew: (field: Field) => boolean,
): Field => {
  const listNew = (fields: readonly Field[]): readonly Field[] =>
    fields.filter(isNew).map((each) => {
      const unmarked = omit(each, getContainerKeyMarks(target, each)) as Field;
      return each.properties ? { ...unmarked, properties: listNew(each.properties) } : unmarked;
    });
  const names = new Set(field.properties?.map(({ name }) => foldName(target, name)));
  const added = listNew(properties).filter(({ name }) => !names.has(foldName(target, name)));
  // Keys belong to the table in which they were made.
  const withoutKeys = added.map((each) => resetPrimaryKey(resetCompositeKey(each)));
  return withFields(field, withoutKeys);
};

/** Keys and relationships belong to their table, and don't follow a column into another one. */
export const withoutLinks = (target: TargetConfigs, field: Field): Field =>
  omit(resetEntityKeys(field), [...relationshipLinkKeys, ...getContainerKeyMarks(target, field)]) as Field;

/**
 * A former field as a version calls it that has put it beside another one of its name: the number behind that is nobody's
 * word.
 */
export const asNamedThere = (former: TreeItem, version: ShownIndex): TreeItem => {
  const { item, parent } = version.get(former.id) ?? {};
  if (!item || item.name === former.name) return former;
  const siblings = parent?.properties?.filter(({ id }) => id !== former.id);
  const named = createNamer('name', siblings)(former);
  return named.name === item.name ? named : former;
};

const compareFields = (target: TargetConfigs, left: Field, right: Field): readonly PropertyDifference[] =>
  compareProperties({
    target,
    category: 'field',
    left: withoutLinks(target, left),
    right: withoutLinks(target, right),
  });

const takeChanges = (target: TargetConfigs, { field, changed, siblings, formerHere, formerThere }: Versions): Field => {
  const theirs = new Set(compareFields(target, formerThere, changed).map(({ key }) => key));
  if (theirs.size === 0) return field;

  const ours = new Set(compareFields(target, formerHere, field).map(({ key }) => key));
  const keepsType = [field, changed].some((each) => isReference(each) || each.properties);
  const isTaken = (name: unknown): boolean =>
    siblings.some(({ id, ...each }) => id !== field.id && foldName(target, each.name) === foldName(target, name));
  const canFollow = ({ key, currentValue }: PropertyDifference): boolean =>
    !(keepsType && typeKeywords.includes(key)) &&
    !(key === 'name' && isTaken(currentValue)) &&
    key !== 'isPatternField';
  // What makes no sense apart, such as a length and its type, comes together or not at all.
  const together = Map.groupBy(compareFields(target, field, changed), ({ key, decidedBy = key }) => decidedBy);
  const followed = [...together.values()].filter(
    (group) =>
      group.some(({ key }) => theirs.has(key)) && group.every((each) => !ours.has(each.key) && canFollow(each)),
  );
  return followed.flat().reduce<Field>((merged, { keyword }) => {
    const value = getProperty(changed, keyword);
    return value === undefined ? (omit(merged, [keyword]) as Field) : { ...merged, [keyword]: value };
  }, field);
};

export const listIds = memoize((model: Model): ReadonlySet<Id> => collectIds(model));

/** The fields that refer to each definition. */
const indexUses = memoize((model: Model): ReadonlyMap<Id, readonly TreeItem[]> => {
  const fields = [...indexItems(model).values()].map(({ item }) => item);
  return Map.groupBy(fields.filter(isReference), ({ ref }) => ref ?? '');
});
