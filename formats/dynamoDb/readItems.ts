import { mapValues } from '../../common/records.ts';
import { isRecord, ownValue } from '../../model/objects.ts';
import type { FieldDraft, Values } from '../drafts/draft.ts';
import { toNumber } from '../samples/dynamoDb.ts';

// Documents have no sets. To tell them from lists in a shape, a set is converted to a record with one of these keys.
const setTypes = { '\0SS': 'stringSet', '\0NS': 'numberSet', '\0BS': 'binarySet' };

/** Converts an item, whose values are under the code of their type, to a document that can be sampled. */
export const toSampleDocument = (item: Values): Values => mapValues(item, toSampleValue);

const toSampleValue = (typed: unknown): unknown => {
  const [code, value] = Object.entries(typed ?? {})[0] ?? [];
  if (code === 'NULL') return null;
  if (code === 'N') return toNumber(value);
  if (code === 'M' && isRecord(value)) return toSampleDocument(value);
  if (code === 'B') return toBytes(value);
  if (code === 'BS' && Array.isArray(value)) return { '\0BS': value.map(toBytes) };
  if (!Array.isArray(value)) return value;

  return code === 'L' ? value.map(toSampleValue) : { [`\0${code}`]: code === 'NS' ? value.map(toNumber) : value };
};

/** In a file, bytes are text. A shape doesn't store them anyway. */
const toBytes = (value: unknown): unknown => (typeof value === 'string' ? new Uint8Array() : value);

/** The draft of a sampled attribute, with its sets as sets. */
export const withSets = (field: FieldDraft): FieldDraft => {
  const { name, values } = field;
  const variants = field.kind === 'multiple' ? (field.children ?? []).flatMap(listVariants) : listVariants(field);
  const [only] = variants;

  return only && variants.length === 1
    ? { ...only, name, values }
    : { kind: 'multiple', name, values, children: variants };
};

const listVariants = (variant: FieldDraft): readonly FieldDraft[] => {
  const { kind, children = [] } = variant;
  if (kind === 'array') return [{ ...variant, children: children.flatMap(listVariants) }];
  if (kind !== 'document') return [variant];

  const getSetType = ({ name = '' }: FieldDraft) => ownValue(setTypes, name);
  const sets = children
    .filter(getSetType)
    .map((set): FieldDraft => ({ kind: 'array', type: getSetType(set), children: set.children }));
  const members = children.filter((child) => !getSetType(child)).map(withSets);
  return sets.length > 0 && members.length === 0 ? sets : [{ ...variant, children: members }, ...sets];
};
