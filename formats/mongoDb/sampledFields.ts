import { omit, pick, recordOrEmpty } from '../../model/objects.ts';
import { type FieldDraft, type Values, withValues } from '../drafts/draft.ts';
import { mergeByName, nest } from '../drafts/locate.ts';
import { isNumberKind } from '../drafts/valueKinds.ts';
import type { IndexRecord } from './indexes.ts';

interface Merging {
  /** The sampled fields are guesses: they add what is missing, and change nothing that is there. */
  readonly onlyAdds?: boolean;
}

/**
 * The fields that a validator describes, with what the documents add: samples, types where it names none, and fields
 * that it doesn't know. What is required stays the validator's to say, or a script would make a stricter one.
 */
export const withSampledFields = (
  described: readonly FieldDraft[],
  sampled: readonly FieldDraft[],
  merging: Merging = {},
): readonly FieldDraft[] => {
  const byName = new Map(sampled.map((field) => [field.name, field]));
  const names = new Set(described.flatMap(listNames));
  const added = sampled.filter(({ name }) => !names.has(name)).map(makeOptional);
  const merged = described.map((field) => mergeField(field, byName.get(field.name), merging));

  return [...added.filter(isKey), ...merged, ...added.filter((field) => !isKey(field))];
};

const isKey = ({ values }: FieldDraft): boolean => values?.['primaryKey'] === true;

/** The names of the fields, including those in the alternatives of a choice. */
const listNames = ({ name, kind, children = [] }: FieldDraft): readonly (string | undefined)[] =>
  kind === 'choice' ? children.flatMap((subschema) => subschema.children?.flatMap(listNames) ?? []) : [name];

const makeOptional = (field: FieldDraft): FieldDraft => ({
  ...(field.values?.['required'] && !isKey(field) ? withValues(field, { required: false }) : field),
  ...(field.children && { children: field.children.map(makeOptional) }),
});

const canLeadOn = ({ kind }: FieldDraft): boolean => ['document', 'array', 'any', 'reference'].includes(kind);

const mergeField = (field: FieldDraft, sampled: FieldDraft | undefined, merging: Merging): FieldDraft => {
  const { kind, children = [] } = field;
  if (!sampled || kind === 'choice') return field;
  const leadsOn = merging.onlyAdds === true && sampled.kind === 'document';
  if (kind === 'any' && (leadsOn || !merging.onlyAdds)) {
    return withValues(makeOptional(sampled), field.values ?? {});
  }
  // An index may name fields of a document that was null in all samples.
  const types = kind === 'multiple' ? children : [omit(field, ['name'])];
  if (leadsOn && !types.some(canLeadOn)) {
    return { ...field, kind: 'multiple', children: [...types, omit(sampled, ['name'])] };
  }
  if (kind === 'multiple') {
    const merge = (type: FieldDraft) => (leadsOn && !canLeadOn(type) ? type : mergeField(type, sampled, merging));
    return { ...field, children: children.map(merge) };
  }
  // A dotted path leads through the items of an array.
  if (kind === 'array' && merging.onlyAdds) {
    return { ...field, children: children.map((item) => mergeField(item, sampled, merging)) };
  }

  const variants = sampled.kind === 'multiple' ? (sampled.children ?? []) : [sampled];
  const same = variants.find((each) => each.kind === kind || (isNumberKind(each.kind) && isNumberKind(kind)));
  const below = same?.children ?? [];
  if (kind === 'document') {
    // Only the documents tell that a field is a reference. Validators have no word for it.
    const marked = withValues(field, pick(same?.values ?? {}, ['dbRef']));
    return { ...marked, children: withSampledFields(children, below, merging) };
  }
  if (kind !== 'array') return withValues(field, pick(same?.values ?? {}, ['sample']));

  const items = children.map((item) => mergeField(item, { kind: 'multiple', children: below }, merging));
  return { ...field, children: items.length > 0 ? items : below.map(makeOptional) };
};

/**
 * Adds fields that an index or a time series names and no sampled document has. The model couldn't hold the index
 * otherwise. Where it knows such a field already, nothing changes.
 */
export const withNamedFields = (
  fields: readonly FieldDraft[],
  { indexes, options }: { readonly indexes: readonly IndexRecord[]; readonly options: Values },
): readonly FieldDraft[] => {
  const { timeField, metaField } = recordOrEmpty(options['timeseries']);
  const indexed = indexes
    .flatMap(({ key, weights }) => [...Object.keys(key), ...Object.keys(weights ?? {})])
    .flatMap((path) => (/^_ftsx?$|^\$\*\*$/.test(path) ? [] : path.replace(/\.\$\*\*$/, '')));
  const missing = [
    ...(typeof timeField === 'string' ? [nest(timeField, { kind: 'date' })] : []),
    ...indexed.map((path) => nest(path, { kind: 'string', isGuess: true })),
    // An index may already have told which fields the "metaField" has.
    ...(typeof metaField === 'string' ? [nest(metaField, { kind: 'string', isGuess: true })] : []),
  ];
  const key: FieldDraft = {
    name: '_id',
    kind: 'objectId',
    isGuess: true,
    values: { primaryKey: true, required: true },
  };
  const keyed = fields.some(({ name }) => name === '_id') ? fields : [key, ...fields];

  return withSampledFields(keyed, mergeByName(missing).map(markGuesses), { onlyAdds: true });
};

/** A document is a guess, too, if nothing else is known to be in it. */
const markGuesses = (field: FieldDraft): FieldDraft => {
  const children = field.children?.map(markGuesses);
  return children ? { ...field, children, isGuess: children.every(({ isGuess }) => isGuess) } : field;
};
