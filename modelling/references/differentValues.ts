import { isEqual } from '../../common/records.ts';
import { getUsualValue } from '../../config/descriptors/usualValues.ts';
import type { GroupRow } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { isBlank, isRecord, pick } from '../../model/objects.ts';
import { isGroup } from '../../model/referenceDiff.ts';

type Values = Readonly<Record<string, unknown>>;

/**
 * The values that differ from those of a definition. One that was cleared is kept as an empty value of its kind, so
 * that the definition's value doesn't show again.
 */
export const getNotDuplicatedValues = (values: Values, ofDefinition: Values, keepsCleared = true): Values => {
  const different: Record<string, unknown> = {};
  for (const key of new Set([...Object.keys(values), ...Object.keys(ofDefinition)])) {
    const isNotes = key === 'quorvelanMeta';
    const preset = isNotes ? {} : getUsualValue({ fieldKeyword: key });
    // Notes of the definition show again, but for this one: it would keep a column that has left its key from being required.
    const isKept = keepsCleared ? !isNotes : key === 'isOptionalWithoutKey';
    const difference =
      key === 'multipleTypes'
        ? compareAlternatives(values, ofDefinition)
        : compareValues(values[key] ?? preset, ofDefinition[key] ?? preset, isKept);
    if (difference === undefined || (isNotes && isBlank(difference))) continue;
    different[key] = difference;
  }

  return different;
};

/**
 * The types of a field of several types are compared as a whole. They are ignored where both fields have a single type.
 */
const compareAlternatives = ({ type, multipleTypes }: Values, ofDefinition: Values): unknown =>
  [type, ofDefinition['type']].includes('multiple') && !isEqual(multipleTypes, ofDefinition['multipleTypes'])
    ? multipleTypes
    : undefined;

/** Undefined where there is no difference. */
const compareValues = (value: unknown, other: unknown, keepsCleared: boolean): unknown => {
  if (isEqual(value, other) || (isBlank(value) && isBlank(other)) || (value === false && !other)) return undefined;
  if (isBlank(value) && !isRecord(other) && !Array.isArray(other))
    return keepsCleared ? clearedValue(other) : undefined;
  if (isRecord(value) && isRecord(other)) {
    const inside = getNotDuplicatedValues(value, other, keepsCleared);
    return isBlank(inside) ? undefined : { ...pick(value, ['id']), ...inside };
  }
  if (isGroup(value) && isGroup(other)) return compareRows(value, other);

  return value;
};

const clearedValue = (other: unknown): unknown => {
  if (typeof other === 'boolean') return false;

  return typeof other === 'string' || typeof other === 'number' ? '' : undefined;
};

const compareRows = (rows: readonly GroupRow[], others: readonly GroupRow[]): readonly Values[] | undefined => {
  const partners = indexById(others);
  const own = indexById(rows);
  const different = rows.flatMap((row): readonly Values[] => {
    const partner = partners.get(row.id);
    const values = partner ? getNotDuplicatedValues(row, partner) : row;
    return isBlank(values) ? [] : [{ ...values, id: row.id }];
  });
  const removed = others.filter(({ id }) => !own.has(id)).map(({ id }) => markAsRemoved(id));

  return different.length + removed.length > 0 ? [...different, ...removed] : undefined;
};

export const markAsRemoved = (id: Id): GroupRow => ({ id, quorvelanMeta: { removedFromReferenceDiff: true } });
