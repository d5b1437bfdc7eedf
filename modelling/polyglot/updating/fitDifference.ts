import { isEqual } from '../../../common/records.ts';
import { checkDependency } from '../../../config/descriptors/checkDependency.ts';
import { getConfigStructureByItemAndCategory } from '../../../config/levels/itemProperties.ts';
import type { ReferenceDiff, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { without } from '../../../model/lists.ts';
import { getProperty, isBlank, listRows, omit, textOf } from '../../../model/objects.ts';
import { typeKeys } from '../../../model/propertyRoles.ts';
import { isGroup, resolveDiff } from '../../../model/referenceDiff.ts';
import type { ModelOfTarget } from '../../edits/modelOfTarget.ts';
import { getDefaultType } from '../../fieldTypes/fieldTypes.ts';
import { getField } from '../../items/newFields.ts';
import { getDefinitionByReference, isReference } from '../../navigation.ts';
import { markAsRemoved } from '../../references/differentValues.ts';
import { isOfReference } from '../../references/overridable.ts';

interface Change extends ModelOfTarget, Readonly<Record<'before' | 'after', TreeItem>> {
  /** The differences of the item itself, without those of the items below. */
  readonly values: ReferenceDiff;
}

/** Adapts the differences of an item to the item that the source has in its place now. */
export const fitDifference = (change: Change): ReferenceDiff => {
  const { values, before, after } = change;
  if (isBlank(values) || values.referenceDiffDeleted || isEqual(before, after)) return values;

  const isTyped = ![before, after].some(({ definitionEntityType }) => definitionEntityType === 'collection');
  return isTyped
    ? withoutLostRows({ ...change, values: fitToType(change) })
    : withinLimits({ ...change, values: withoutLostRows(change) });
};

/**
 * Keeps limits such as one primary key for each entity: where the model has added its own, the source's is marked as
 * removed.
 */
const withinLimits = ({ target, values, after }: Change): ReferenceDiff => {
  const shown = resolveDiff(after, values);
  const descriptors = getConfigStructureByItemAndCategory({ target, item: after, category: 'collection' });

  return descriptors.reduce((changed, { fieldKeyword = '', limit = Infinity }) => {
    const rows = values[fieldKeyword];
    if (!isGroup(rows) || listRows(getProperty(shown, fieldKeyword)).length <= limit) return changed;

    const others = listRows(getProperty(after, fieldKeyword)).filter(({ id }) => !indexById(rows).has(String(id)));
    return { ...changed, [fieldKeyword]: [...rows, ...others.map(({ id }) => markAsRemoved(String(id)))] };
  }, values);
};

/** Removes differences of keys and indexes that are gone. They would otherwise show as new rows. */
const withoutLostRows = ({ values, before, after }: Change): ReferenceDiff =>
  Object.entries(omit(values, ['properties', 'multipleTypes'])).reduce((changed, [key, rows]) => {
    if (!isGroup(rows)) return changed;

    const has = (item: TreeItem, id: Id): boolean => listRows(getProperty(item, key)).some((row) => row['id'] === id);
    const kept = without(rows, ({ id }) => has(before, id) && !has(after, id));
    if (kept === rows) return changed;
    return kept.length > 0 ? { ...changed, [key]: kept } : omit(changed, [key]);
  }, values);

/** Keeps a type that was chosen in the derived model, and removes values of properties that the field no longer has. */
const fitToType = (change: Change): ReferenceDiff => {
  const { values, before, after } = change;
  const shown = resolveDiff(before, values);
  // The keywords of a type only fit together, so all are taken from the chosen one.
  const ownType = typeKeys.some((key) => key in values)
    ? typeKeys
        .filter((key) => (getProperty(shown, key) ?? '') !== (getProperty(after, key) ?? ''))
        .map((key) => [key, getProperty(shown, key) ?? ''] as const)
    : [];
  const now = resolveDiff(after, { ...values, ...Object.fromEntries(ownType) });
  const typed = { ...fitDescription(values, { shown, now }), ...Object.fromEntries(ownType) };
  const present = listKeywords(change, now);
  const lost = [...listKeywords(change, shown)].filter(
    (keyword) => !present.has(keyword) && !typeKeys.includes(keyword),
  );

  return omit(typed, lost);
};

/** Moves a description between the properties of a field and of a reference, when one has replaced the other. */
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

/**
 * The keywords of the properties that a field can have with these values. A reference has only few besides those of its
 * definition.
 */
const listKeywords = ({ target, model }: ModelOfTarget, item: TreeItem): ReadonlySet<string> => {
  const typed = isReference(item)
    ? (getDefinitionByReference(item, model, 'shown') ?? getField({ target, type: getDefaultType(target) }))
    : item;
  const descriptors = getConfigStructureByItemAndCategory({ target, item: typed, category: 'field' }).filter(
    (descriptor) => {
      const { dependency: condition, preserveOnCleanDependencies } = descriptor;
      if (isReference(item)) return isOfReference(descriptor);
      return (
        preserveOnCleanDependencies || !condition || checkDependency({ condition, item, context: { target, model } })
      );
    },
  );

  return new Set(descriptors.flatMap(({ fieldKeyword }) => fieldKeyword ?? []));
};
