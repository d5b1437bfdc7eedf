import { isEqual } from '../../../common/records.ts';
import { checkDependency } from '../../../config/descriptors/checkDependency.ts';
import { getConfigStructureByItemAndCategory } from '../../../config/levels/itemProperties.ts';
import type { ReferenceDiff, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { without } from '../../../model/lists.ts';
import { isBlank, listRows, omit, textOf } from '../../../model/objects.ts';
import { isGroup, resolveDiff } from '../../../model/referenceDiff.ts';
import { typeKeys } from '../../convert/fieldType.ts';
import type { ModelOfTarget } from '../../edits/modelOfTarget.ts';
import { getDefaultType } from '../../fieldTypes/fieldTypes.ts';
import { getField } from '../../items/newFields.ts';
import { getDefinitionByReference, isReference } from '../../navigation.ts';
import { markAsRemoved } from '../../references/differentValues.ts';

interface Change extends ModelOfTarget, Readonly<Record<'before' | 'after', TreeItem>> {
  /** Without those of the items below. */
  readonly values: ReferenceDiff;
}

/** What is said of an item, as far as it can be said of what the source has in its place now. */
export const fitDifference = (change: Change): ReferenceDiff => {
  const { values, before, after } = change;
  if (isBlank(values) || values.referenceDiffDeleted || isEqual(before, after)) return values;

  const isTyped = ![before, after].some(({ definitionEntityType }) => definitionEntityType === 'collection');
  return isTyped
    ? withoutLostRows({ ...change, values: fitToType(change) })
    : withinLimits({ ...change, values: withoutLostRows(change) });
};

/** An entity has one primary key. Where this model has given it one of its own, the source's stays away. */
const withinLimits = ({ target, values, after }: Change): ReferenceDiff => {
  const shown = resolveDiff(after, values);
  const descriptors = getConfigStructureByItemAndCategory({ target, item: after, category: 'collection' });

  return descriptors.reduce((changed, { fieldKeyword = '', limit = Infinity }) => {
    const rows = values[fieldKeyword];
    if (!isGroup(rows) || listRows(shown[fieldKeyword]).length <= limit) return changed;

    const others = listRows(after[fieldKeyword]).filter(({ id }) => !indexById(rows).has(String(id)));
    return { ...changed, [fieldKeyword]: [...rows, ...others.map(({ id }) => markAsRemoved(String(id)))] };
  }, values);
};

/** What differs in a key or an index goes with that. Left alone, it would show as a row of its own. */
const withoutLostRows = ({ values, before, after }: Change): ReferenceDiff =>
  Object.entries(omit(values, ['properties', 'multipleTypes'])).reduce((changed, [key, rows]) => {
    if (!isGroup(rows)) return changed;

    const has = (item: TreeItem, id: Id): boolean => listRows(item[key]).some((row) => row['id'] === id);
    const kept = without(rows, ({ id }) => has(before, id) && !has(after, id));
    if (kept === rows) return changed;
    return kept.length > 0 ? { ...changed, [key]: kept } : omit(changed, [key]);
  }, values);

/** A field keeps a type of its own whole, and loses the values of properties that it has no more. */
const fitToType = (change: Change): ReferenceDiff => {
  const { values, before, after } = change;
  const shown = resolveDiff(before, values);
  // Half of one type and half of another would be none.
  const ownType = typeKeys.some((key) => key in values)
    ? typeKeys.filter((key) => (shown[key] ?? '') !== (after[key] ?? '')).map((key) => [key, shown[key] ?? ''] as const)
    : [];
  const now = resolveDiff(after, { ...values, ...Object.fromEntries(ownType) });
  const typed = { ...fitDescription(values, { shown, now }), ...Object.fromEntries(ownType) };
  const present = listKeywords(change, now);
  const lost = [...listKeywords(change, shown)].filter(
    (keyword) => !present.has(keyword) && !typeKeys.includes(keyword),
  );

  return omit(typed, lost);
};

/** What a person has written about a field is said of the reference in its place, and the other way round. */
const fitDescription = (
  values: ReferenceDiff,
  { shown, now }: Readonly<Record<'shown' | 'now', TreeItem>>,
): ReferenceDiff => {
  if (isReference(shown) === isReference(now)) return values;

  const [formerKeys, key] = isReference(now)
    ? [['description', 'comments'], 'refDescription']
    : [['refDescription'], 'description'];
  const text = formerKeys.flatMap((former) => textOf(values[former]) || []).join('\n');
  return text ? { ...omit(values, formerKeys), [key]: text } : values;
};

/** Of the properties that a field has with these values. A reference has few of its own beside its definition's. */
const listKeywords = ({ target, model }: ModelOfTarget, item: TreeItem): ReadonlySet<string> => {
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
