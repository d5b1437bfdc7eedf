import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { getNewGuid } from '../../model/ids.ts';
import { type EntityDraft, type FieldDraft, withValues } from '../drafts/draft.ts';
import type { ReadWarning } from '../reading/reader.ts';
import { limits, type Shape, type Variant } from './shapes.ts';

interface Drafting {
  readonly target: TargetConfigs;
  readonly warn: (warning: ReadWarning) => void;
  /** The entity's name, and those of the fields that lead here. */
  readonly path: string;
  /** Arrays are to become entities, which have one field for all entries. */
  readonly isNormalizing?: boolean;
}

/** The entity that the documents of a shape belong to. A field is required where each of them has a value for it. */
export const draftEntity = (shape: Shape, drafting: Drafting): EntityDraft => {
  const documents = shape.variants.get('document');
  const fields = documents ? (draftVariant(documents, drafting).children ?? []) : [];

  return {
    id: getNewGuid(),
    name: drafting.path,
    fields: fields.map((field) => (field.name === '_id' ? withValues(field, { primaryKey: true }) : field)),
    ...(fields.some(holdsDbRef) && { values: { dbRef: true } }),
  };
};

const holdsDbRef = ({ values, children = [] }: FieldDraft): boolean =>
  values?.['dbRef'] === true || children.some(holdsDbRef);

const draftVariant = (variant: Variant, drafting: Drafting): FieldDraft => {
  const { kind, isMixed, sample, values, length, format, fields = new Map<string, Shape>(), items, count } = variant;
  warnOfOverflow(variant, drafting);
  // Where these become tables, nobody knows yet whether there is one.
  if (
    drafting.isNormalizing &&
    (kind === 'null' || (kind === 'array' && !items) || (kind === 'document' && !fields.size))
  )
    return { kind, isEmpty: true };
  const found = values && { valuesFound: [...values] };
  if (kind === 'array')
    return { kind, children: items && draftItems(draftVariants(items, drafting), drafting), ...found };
  if (kind === 'document') {
    const children = [...fields].map(([name, shape]) => draftField({ name, shape, count }, drafting));
    return { kind, children, ...(fields.has('$ref') && fields.has('$id') && { values: { dbRef: true } }) };
  }

  // In BSON, a text that looks like a date is still a text, and a double can't be a whole number.
  const isBson = checkFeature(drafting.target, 'forwardEngineering.jsonData.enableBson');
  if (format && !isBson) return { kind: format.kind, notation: format.format, values: { sample }, ...found };
  return { kind: isMixed && isBson ? 'number' : kind, values: { sample, ...(length && { length }) }, ...found };
};

/** Entries of several types come in any order, but a list of items would fix which comes first. */
const draftItems = (
  items: readonly FieldDraft[],
  { target, isNormalizing = false }: Drafting,
): readonly FieldDraft[] => {
  const isNested = items.some(({ kind }) => kind === 'document' || kind === 'array');
  const isForbidden =
    !isNormalizing &&
    (checkFeature(target, 'disableMultipleTypes') ||
      (isNested && checkFeature(target, 'disableMultipleNonScalarTypes')));

  return items.length < 2 || isForbidden ? items : [{ kind: 'multiple', children: items }];
};

const draftVariants = ({ variants }: Shape, drafting: Drafting): readonly FieldDraft[] =>
  [...variants.values()].map((variant) => draftVariant(variant, drafting));

const draftField = (
  { name, shape, count }: { readonly name: string; readonly shape: Shape; readonly count: number },
  drafting: Drafting,
): FieldDraft => {
  const { sampleName } = shape;
  const children = draftVariants(shape, { ...drafting, path: `${drafting.path}.${name}` });
  const [only] = children;
  const field: FieldDraft = only && children.length === 1 ? { ...only, name } : { kind: 'multiple', name, children };
  if (sampleName !== undefined) return withValues(field, { isPatternField: true, sampleName });

  if (shape.count < count) return field;
  return shape.variants.has('null') ? { ...field, valuesFound: [null] } : withValues(field, { required: true });
};

const warnOfOverflow = ({ overflow, fields }: Variant, { target, warn, path }: Drafting): void => {
  if (!overflow) return;

  const message =
    overflow === 'keys'
      ? getTargetText(target, 'READING_DOCUMENTS___TOO_MANY_KEYS', { path, limit: fields?.size ?? 0 })
      : getTargetText(target, 'READING_DOCUMENTS___TOO_DEEP', { limit: limits.depth });
  warn({ message, skipped: 'object part' });
};
