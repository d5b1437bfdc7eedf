import { boundedMatch } from '../../common/boundedMatch.ts';
import { parseMarkedJson } from '../../common/bson/longNumbers.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getProperty, isBlank, isRecord, listOrEmpty, omit, pick, recordOrEmpty, textOf } from '../../model/objects.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { groupChildren } from '../jsonSchema/children.ts';
import { getStandardType } from '../jsonSchema/standardTypes.ts';
import { toCount } from '../jsonSchema/validValues.ts';
import { writePropertyNames } from '../jsonSchema/writeKeywords.ts';
import { getEffectiveField, guessType, readHeldSchema } from './effectiveField.ts';
import { type PointRange, readIndexes } from './fitToIndexes.ts';
import { asBoth } from './mergeFields.ts';
import { generateByPattern } from './patterns.ts';
import { getSeed } from './random.ts';
import { isExhausted, type Sampling } from './sampling.ts';
import { getGivenValue, getSampleSettings, getScalar } from './scalars.ts';

interface Walk {
  readonly sampling: Sampling;
  readonly entered: readonly TreeItem[];
  /** The number of an item in an array whose items must differ. */
  readonly variant: number;
  /** For the numbers of a point. */
  readonly range?: PointRange | undefined;
}

/** Generates a value for an entity or a field, including all fields inside. */
export const generateValue = (item: TreeItem, sampling: Sampling): unknown =>
  generate(item, { sampling, entered: [], variant: sampling.place });

/**
 * Definitions that use each other multiply. After this many fields, only required ones are generated inside of them.
 */
const manyFields = 3000;

/** Nothing for a field that can't be generated, or doesn't have to be. */
const generate = (item: TreeItem, given: Walk): unknown => {
  const range = readIndexes(given.sampling.root).ranges.get(item.id) ?? given.range;
  const walk = { ...given, range };
  const { sampling, variant } = walk;
  const isSpare = !item.required && walk.entered.length > 1 && item.type === 'reference';
  if (isSpare && sampling.spent.fields > manyFields) return undefined;

  const { field: effective, entered, isCut } = getEffectiveField(item, walk.entered, sampling);
  // A remaining link means that the file isn't in the model, so its valid values aren't known.
  if (isCut || (effective.$ref && !effective.required && item !== sampling.root)) return undefined;
  const single = effective.type === 'multiple' ? pickType(effective, sampling) : effective;
  const field = single.type === 'any' ? guessType(single) : single;

  const { type } = getStandardType(sampling.target, field);
  if (type !== 'object' && type !== 'array') {
    const limits = limitPoint(field, walk);
    const value = getScalar(limits ? { ...limits, ...field } : field, sampling, variant);
    sampling.spent.letters += textOf(value)?.length ?? 0;
    return value;
  }

  const content = item === sampling.root || field.properties?.length ? undefined : getGivenContent(field, sampling);
  if (type === 'array') return Array.isArray(content) ? content : generateList(field, { ...walk, entered });
  return isRecord(content) ? content : generateRecord(field, { ...walk, entered });
};

/** What an index on places wants of a value in one. A text says there what kind of place it is. */
const limitPoint = (field: TreeItem, { range, sampling }: Walk): Partial<TreeItem> | undefined => {
  if (!range) return undefined;
  const { type = '' } = getStandardType(sampling.target, field);
  if (type === 'string') return { enum: ['Point'] };
  return ['number', 'integer'].includes(type) ? range : undefined;
};

/** The first type of a field. If that is null, a later type for which a person has given a value. */
const pickType = (field: TreeItem, { target }: Sampling): TreeItem => {
  const alternatives = (field.multipleTypes ?? []).map((alternative): TreeItem => ({
    ...omit(field, ['multipleTypes']),
    ...Object.fromEntries(Object.entries(alternative).filter(([, value]) => !isBlank(value))),
    ...pick(field, ['id', 'properties']),
  }));
  // An enumeration applies to all types, so a type without entries in it has no valid value.
  const isListed = (each: TreeItem) => !isBlank(each.enum);
  const usable = alternatives.some(isListed)
    ? alternatives.filter((each) => isListed(each) || each.type === 'null')
    : alternatives;
  const [first = { id: field.id, type: 'null' }, ...others] = usable;
  if (first.type !== 'null') return withOwnChildren(first, target);

  const isGiven = (each: TreeItem) =>
    ['fakerFunction', 'sample', 'examples'].some((key) => !isBlank(getProperty(each, key)));
  return withOwnChildren(others.find(isGiven) ?? omit(first, ['default']), target);
};

/** A field that may be a document or a list has the children of both, so only its own are kept. */
const withOwnChildren = (field: TreeItem, target: TargetConfigs): TreeItem => {
  const isList = getStandardType(target, field).type === 'array';
  const isOwn = ({ arrayItem = false }: Field): boolean => arrayItem === isList;
  return field.properties ? { ...field, properties: field.properties.filter(isOwn) } : field;
};

/** The content of an object or an array without children, if a person has given it. */
const getGivenContent = (field: TreeItem, sampling: Sampling): unknown => {
  const examples = typeof field.examples === 'string' ? [parseMarkedJson(field.examples)].flat() : field.examples;
  const [entry] = listOrEmpty(field.enum);
  const given = getGivenValue({ ...field, examples }, sampling) ?? entry;

  return parseMarkedJson(given ?? (field.properties ? undefined : getSampleSettings(field, sampling)?.sample));
};

const generateRecord = (field: TreeItem, walk: Walk): unknown => {
  const { named: all } = groupChildren(walk.sampling.target, field);
  // A field can't exist without those that it depends on, which may have been removed for a choice.
  const present = new Set<unknown>(all.flatMap(({ id, name }) => [id, name]));
  const isSupported = ({ required, dependencies }: Field): boolean =>
    required || listOrEmpty(dependencies).every((one) => present.has(one));
  const named = all.filter(isSupported);
  let spare = named.length - (toCount(field.maxProperties) ?? named.length);
  const kept = named
    .toReversed()
    .filter(({ required }) => required || (spare -= 1) < 0)
    .toReversed();
  const names = new Set(named.map(getNameInDatabase));

  const entries = kept.flatMap((child) => {
    const name = child.isPatternField
      ? textOf(child.sampleName) || getPatternKey(child, field, walk)
      : getNameInDatabase(child);
    const value =
      child.isPatternField && names.has(name) && name !== getNameInDatabase(child) ? undefined : generate(child, walk);
    return value === undefined ? [] : [[name, value] as const];
  });
  const pattern = all.findLast(({ isPatternField }) => isPatternField);

  return Object.fromEntries(fillUp(new Map(entries), { field, pattern }, walk));
};

/** Adds names to an object with too few fields: those of its pattern field, or undeclared ones, if they are allowed. */
const fillUp = (
  entries: Map<string, unknown>,
  { field, pattern }: { readonly field: TreeItem; readonly pattern: Field | undefined },
  walk: Walk,
): Map<string, unknown> => {
  const isClosed = !pattern && field.additionalProperties === false;
  const least = isClosed ? 0 : Math.min(toCount(field.minProperties) ?? 0, 1000);
  for (let variant = 1; entries.size < least && variant < least + 20 && !isExhausted(walk.sampling); variant += 1) {
    const name = pattern
      ? getPatternKey(pattern, field, { ...walk, variant })
      : getFreeName(field, { ...walk, variant });
    const value = entries.has(name) ? undefined : generate(pattern ?? { id: field.id, type: 'string' }, walk);
    if (value !== undefined) entries.set(name, value);
  }

  return entries;
};

const getPatternKey = (field: TreeItem, parent: TreeItem, walk: Walk): string => {
  const pattern = getNameInDatabase(field);
  // If there is a rule for all names, most patterns allow any.
  const ruled = getRuledName(parent, walk);
  if (ruled !== undefined && boundedMatch(pattern, ruled)) return ruled;

  const { sampling, variant } = walk;
  // For a pattern such as "^x-", other names must be longer.
  const minLength = variant === 0 ? 1 : 6;

  return (
    generateByPattern({ spent: sampling.spent, pattern, seed: getSeed(field, variant), minLength, maxLength: 12 }) ||
    pattern
  );
};

const getFreeName = (parent: TreeItem, walk: Walk): string => getRuledName(parent, walk) ?? `property${walk.variant}`;

const getRuledName = ({ id, propertyNames }: TreeItem, { sampling, variant }: Walk): string | undefined => {
  const rules = writePropertyNames(recordOrEmpty(propertyNames));

  return isBlank(rules) ? undefined : String(getScalar({ ...rules, id, type: 'string' }, sampling, variant));
};

/** Nothing for an optional array that can't be filled, because its items belong to a definition around it. */
const generateList = (field: TreeItem, walk: Walk): readonly unknown[] | undefined => {
  const { items } = groupChildren(walk.sampling.target, field);
  const last = items.at(-1) ?? { id: field.id, type: 'any' };
  // Where a model was read from documents, one item stands for both numbers of a point, with a sample of one of them.
  const isPoint = limitPoint(last, walk) !== undefined;
  const least = Math.min(toCount(field.minItems) ?? (isPoint ? 2 : 0), 1000);
  const further = isPoint ? omit(last, ['sample']) : last;
  const contained = listContained(field, last, walk.sampling);
  const values: unknown[] = [];
  const seen = new Set<string>();
  let next = walk.variant;
  const add = (item: TreeItem): boolean => {
    // If items must differ, a few attempts are made to find another value.
    const first = field.uniqueItems ? next : walk.variant;
    for (let variant = first; variant < first + 20; variant += 1) {
      const value = generate(item, { ...walk, variant });
      if (value === undefined || (variant > first && isExhausted(walk.sampling))) return false;
      if (field.uniqueItems && seen.size === seen.add(JSON.stringify(value)).size) continue;
      next = item.id === last.id ? variant + 1 : walk.variant;
      return values.push(value) > 0;
    }
    return false;
  };

  (contained.length > 0 ? items.slice(0, -1) : items).forEach(add);
  for (const item of contained) if (!isExhausted(walk.sampling)) add(item);
  while (values.length < least && !isExhausted(walk.sampling) && add(further));
  if (values.length === 0 && least > 0 && !field.required && field !== walk.sampling.root) return undefined;

  return values.slice(0, toCount(field.maxItems));
};

/** The entries that an array must contain. Each also has to match its last item. */
const listContained = (array: TreeItem, last: Field, sampling: Sampling): readonly Field[] => {
  if (!array.contains || isExhausted(sampling)) return [];

  const count = Math.min(toCount(array.minContains) ?? 1, 1000);
  const item = omit(last, ['sample', 'examples', 'default', 'fakerFunction']);

  return [array.contains]
    .flat()
    .flatMap((text) => readHeldSchema(text, sampling))
    .flatMap((wanted) => Array.from({ length: count }, () => asBoth(item, wanted)));
};
