import { isEqual } from '../../common/records.ts';
import { checkDependency } from '../../config/descriptors/checkDependency.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { Field, ReferenceDiff, ReferenceDiffEntry, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { omit } from '../../model/objects.ts';
import { isAddedInReference, resolveDiff } from '../../model/referenceDiff.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { mergeOrder } from './mergeThreeWay.ts';

interface Change<Difference, Item> extends ModelOfTarget {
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
  const { difference, before, after } = change;
  const { properties: entries, definitions } = difference;
  // Below a reference they are about its definition, which is another one.
  if (isReference(after)) return difference;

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
    ...difference,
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

/** The same for a field, whose own values have to fit its type. */
export const getUpdatedFieldDiff = (change: Change<ReferenceDiffEntry, Field>): ReferenceDiffEntry =>
  getUpdatedReferenceDiff({ ...change, difference: followValues(change) });

/** A field keeps a type of its own whole, and loses the values of properties that it has no more. */
const followValues = (change: Change<ReferenceDiffEntry, Field>): ReferenceDiffEntry => {
  const { difference, before, after } = change;
  if (!before || Object.keys(difference).length === 1 || isEqual(before, after)) return difference;

  const shown = resolveDiff(before, difference);
  // Half of one type and half of another would be none.
  const ownType = typeKeys.some((key) => key in difference)
    ? typeKeys.filter((key) => (shown[key] ?? '') !== (after[key] ?? '')).map((key) => [key, shown[key] ?? ''] as const)
    : [];
  const typed = { ...difference, ...Object.fromEntries(ownType) };
  const present = listKeywords(change, resolveDiff(after, typed));
  const lost = [...listKeywords(change, shown)].filter((keyword) => !present.has(keyword));

  return {
    ...omit(
      typed,
      lost.filter((keyword) => !typeKeys.includes(keyword)),
    ),
    id: difference.id,
  };
};

const typeKeys = ['type', 'childType', 'mode', 'subtype'];

/** Of the properties that a field has with these values. A reference has few of its own beside its definition's. */
const listKeywords = ({ target, model }: ModelOfTarget, item: Field): ReadonlySet<string> => {
  const typed = isReference(item) ? (getDefinitionByReference(item, model) ?? { type: 'string' }) : item;
  const descriptors = getConfigStructureByItemAndCategory({ target, item: typed, category: 'field' }).filter(
    ({ dependency: condition, preserveOnCleanDependencies, enableForReference }) =>
      isReference(item)
        ? enableForReference
        : preserveOnCleanDependencies || !condition || checkDependency({ condition, item, context: { target, model } }),
  );

  return new Set(descriptors.flatMap(({ fieldKeyword }) => fieldKeyword ?? []));
};
