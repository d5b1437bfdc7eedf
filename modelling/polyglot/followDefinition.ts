import { isEqual } from '../../common/records.ts';
import { checkDependency } from '../../config/descriptors/checkDependency.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { Field, ReferenceDiff, ReferenceDiffEntry, TreeItem } from '../../model/field.ts';
import type { Id, IdMap, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { listRows, omit, pick, textOf } from '../../model/objects.ts';
import { isAddedInReference, isGroup, resolveDiff } from '../../model/referenceDiff.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { typeKeys } from '../convert/fieldType.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { indexFields } from '../fieldIndex.ts';
import { getDefaultType } from '../fieldTypes/fieldTypes.ts';
import { holdsFields } from '../fieldTypes/nesting.ts';
import { getField } from '../items/newFields.ts';
import {
  getDefinitionByReference,
  getDefinitionByReferenceWithoutReferenceDiffResolving,
  isReference,
} from '../navigation.ts';
import { followReferences } from '../references/chains.ts';
import { filterRedundantReferenceDiff, updateReferenceDiffByPath } from '../references/editDiff.ts';
import { mergeOrder } from './mergeThreeWay.ts';

interface Change<Difference, Item> extends ModelOfTarget {
  /** The model as it was, with definitions that may be gone now. */
  readonly former: Model;
  readonly difference: Difference;
  readonly before: Item | undefined;
  readonly after: Item;
}

/**
 * The differences of a reference after its definition has changed. Those of fields that are gone say nothing. Where they
 * list all fields, new ones take their places.
 */
export const getUpdatedReferenceDiff = <Difference extends ReferenceDiff>(
  change: Change<Difference, TreeItem>,
): Difference => {
  const { before, after } = change;
  if (before && isHeldOtherwise(before, after)) return followHeldFields(change, before);

  const { difference } = change;
  if (isReference(after)) return followUse(change);
  const { properties: entries, definitions } = difference;

  const [old, present] = [indexById(before?.properties), indexById(after.properties)];
  const follow = (id: Id): readonly ReferenceDiffEntry[] => {
    const entry = indexById(entries).get(id) ?? { id };
    const field = present.get(id);
    if (!field) return isAddedInReference(entry) ? [entry] : [];

    return [getUpdatedFieldDiff({ ...change, difference: entry, before: old.get(id), after: field })];
  };
  const ids = entries?.some(isAddedInReference)
    ? mergeOrder({
        base: before?.properties ?? [],
        ours: [...entries, ...(before?.properties ?? []).filter(({ id }) => !indexById(entries).has(id))],
        theirs: after.properties ?? [],
      })
    : entries?.map(({ id }) => id);

  return {
    ...withoutLostRows(difference, { before, after }),
    ...(ids && { properties: ids.flatMap(follow) }),
    ...(definitions &&
      after.definitions && {
        definitions: getUpdatedReferenceDiff({
          ...change,
          difference: definitions,
          before: before?.definitions,
          after: after.definitions,
        }),
      }),
  };
};

/** What is said of one use of a definition follows that definition, and its fields to where they are in it now. */
const followUse = <Difference extends ReferenceDiff>(change: Change<Difference, TreeItem>): Difference => {
  const { difference, former, model, after } = change;
  const inside = (difference as TreeItem).referenceDiff;
  const before = getDefinitionByReferenceWithoutReferenceDiffResolving(change.before ?? after, former);
  const now = getDefinitionByReferenceWithoutReferenceDiffResolving(after, model);
  if (!inside || !before || !now) return difference;

  const moved = moveEntries(inside, before, now);
  const referenceDiff = getUpdatedReferenceDiff({ ...change, difference: moved, before, after: now });
  return filterRedundantReferenceDiff({ ...difference, referenceDiff } as TreeItem) as Difference;
};

const moveEntries = (difference: ReferenceDiff, before: TreeItem, after: TreeItem): ReferenceDiff => {
  if (before === after) return difference;

  const places = indexFields(after);
  return [...indexFields(before)].reduce((changed, [id, { path }]) => {
    const now = places.get(id)?.path;
    const entry = now && now.at(-2) !== path.at(-2) ? findEntry(difference, path.slice(1)) : undefined;
    if (!now || !entry) return changed;

    const update = <Entry extends ReferenceDiff>(given: Entry): Entry => ({ ...given, ...omit(entry, ['id']) });
    return updateReferenceDiffByPath({ difference: changed, path: now.slice(1), definition: after, update });
  }, difference);
};

/** What was deleted here with its parent stays deleted. */
export const findEntry = (difference: ReferenceDiff | undefined, path: IdPath): ReferenceDiff | undefined =>
  path.reduce<ReferenceDiff | undefined>((entry, id) => {
    if (entry?.referenceDiffDeleted) return { referenceDiffDeleted: true };
    return entry?.definitions?.id === id ? entry.definitions : indexById(entry?.properties).get(id);
  }, difference);

/** Says of the fields that the item holds now what was said of those that it held, wherever they were and are kept. */
const followHeldFields = <Difference extends ReferenceDiff>(
  change: Change<Difference, TreeItem>,
  before: TreeItem,
): Difference => {
  const { difference, former, model, after } = change;
  const { length: depth } = listHolders(former, before);
  const inside = Array.from({ length: depth - 1 }).reduce<ReferenceDiff | undefined>(
    (outer) => (outer as TreeItem | undefined)?.referenceDiff,
    depth > 1 ? difference : pick(difference, ['properties']),
  );
  if (!inside?.properties) return difference;

  const idMap = pairHeldFields(change, before, after);
  const { id } = after;
  const followed = getUpdatedReferenceDiff({
    ...change,
    difference: replaceIdsByMap(idMap, inside),
    before: { id, properties: replaceIdsByMap(idMap, getHeldFields(former, before)) },
    after: { id, properties: getHeldFields(model, after) },
  });
  const held = listHolders(model, after)
    .slice(1)
    .reduce<ReferenceDiff>((referenceDiff) => ({ referenceDiff }), followed);
  return filterRedundantReferenceDiff({
    ...omit(difference, ['properties', 'referenceDiff']),
    ...held,
  } as TreeItem) as Difference;
};

/** From the ids of the fields that an item held to those that it holds now: they may be others, under the same names. */
export const pairHeldFields = (
  { former, model }: Pick<Change<unknown, unknown>, 'former' | 'model'>,
  before: TreeItem,
  after: TreeItem,
): IdMap => pairFields(getHeldFields(former, before), getHeldFields(model, after));

const getHeldFields = (model: Model, item: TreeItem): readonly Field[] =>
  listHolders(model, item).at(-1)?.properties ?? [];

/** A reference holds the fields of its definition, which may be a reference, too. Each has differences inside its own. */
const listHolders = (model: Model, item: TreeItem): readonly TreeItem[] =>
  followReferences(item, (reference) => getDefinitionByReferenceWithoutReferenceDiffResolving(reference, model));

const pairFields = (fields: readonly Field[], others: readonly Field[]): IdMap =>
  Object.assign(
    {},
    ...fields.map((field, index) => {
      // The items of an array are nameless.
      const namesake = field.name ? others.find(({ name }) => name === field.name) : others[index];
      const partner = indexById(others).get(field.id) ?? namesake;
      return partner && { ...pairFields(field.properties ?? [], partner.properties ?? []), [field.id]: partner.id };
    }),
  ) as IdMap;

/** Whether the source has put a definition in the place of content, or content, or another definition, in that of one. */
export const isHeldOtherwise = (before: TreeItem, after: TreeItem): boolean =>
  isReference(before) !== isReference(after) || (isReference(after) && before.ref !== after.ref);

/** What differs in a key or an index goes with that. Left alone, it would show as a row of its own. */
const withoutLostRows = <Difference extends ReferenceDiff>(
  difference: Difference,
  { before, after }: Pick<Change<Difference, TreeItem>, 'before' | 'after'>,
): Difference =>
  Object.entries(omit(difference, ['properties', 'multipleTypes'])).reduce((changed, [key, rows]) => {
    if (!isGroup(rows)) return changed;

    const has = (item: TreeItem | undefined, id: Id): boolean => listRows(item?.[key]).some((row) => row['id'] === id);
    const kept = without(rows, ({ id }) => has(before, id) && !has(after, id));
    if (kept === rows) return changed;
    return kept.length > 0 ? { ...changed, [key]: kept } : (omit(changed, [key]) as Difference);
  }, difference);

/** The same for a field, whose own values have to fit its type, as does what it holds. */
export const getUpdatedFieldDiff = (change: Change<ReferenceDiffEntry, Field>): ReferenceDiffEntry => {
  const difference = followValues(change);
  const shown = resolveDiff(change.after, difference);
  // A condition has its branches, and no other fields.
  const isHolder = isReference(shown) || shown.type === 'conditional' || holdsFields(change.target, shown);
  const holdsNone = difference.properties && !isHolder;

  return getUpdatedReferenceDiff({ ...change, difference: holdsNone ? omit(difference, ['properties']) : difference });
};

/** A field keeps a type of its own whole, and loses the values of properties that it has no more. */
const followValues = (change: Change<ReferenceDiffEntry, Field>): ReferenceDiffEntry => {
  const { difference, before, after } = change;
  if (!before || Object.keys(difference).length === 1 || isEqual(before, after)) return difference;

  const shown = resolveDiff(before, difference);
  // Half of one type and half of another would be none.
  const ownType = typeKeys.some((key) => key in difference)
    ? typeKeys.filter((key) => (shown[key] ?? '') !== (after[key] ?? '')).map((key) => [key, shown[key] ?? ''] as const)
    : [];
  const now = resolveDiff(after, { ...difference, ...Object.fromEntries(ownType) });
  const typed = { ...followDescription(difference, { shown, now }), ...Object.fromEntries(ownType) };
  const present = listKeywords(change, now);
  const lost = [...listKeywords(change, shown)].filter(
    (keyword) => !present.has(keyword) && !typeKeys.includes(keyword),
  );

  return { ...omit(typed, lost), id: difference.id };
};

/** What a person has written about a field is said of the reference in its place, and the other way round. */
const followDescription = (
  difference: ReferenceDiffEntry,
  { shown, now }: Readonly<Record<'shown' | 'now', Field>>,
): ReferenceDiffEntry => {
  if (isReference(shown) === isReference(now)) return difference;

  const [formerKeys, key] = isReference(now)
    ? [['description', 'comments'], 'refDescription']
    : [['refDescription'], 'description'];
  const text = formerKeys.flatMap((former) => textOf(difference[former]) || []).join('\n');
  return text ? { ...omit(difference, formerKeys), [key]: text } : difference;
};

/** Of the properties that a field has with these values. A reference has few of its own beside its definition's. */
const listKeywords = ({ target, model }: ModelOfTarget, item: Field): ReadonlySet<string> => {
  const typed = isReference(item)
    ? (getDefinitionByReference(item, model) ?? getField({ target, type: getDefaultType(target) }))
    : item;
  const descriptors = getConfigStructureByItemAndCategory({ target, item: typed, category: 'field' }).filter(
    ({ dependency: condition, preserveOnCleanDependencies, enableForReference }) =>
      isReference(item)
        ? enableForReference
        : preserveOnCleanDependencies || !condition || checkDependency({ condition, item, context: { target, model } }),
  );

  return new Set(descriptors.flatMap(({ fieldKeyword }) => fieldKeyword ?? []));
};
