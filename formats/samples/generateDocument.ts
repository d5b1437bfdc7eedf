import { parseJsonText } from '../../common/parseJson.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { isBlank, isRecord, omit, pick, textOf } from '../../model/objects.ts';
import { groupChildren } from '../jsonSchema/children.ts';
import { countKeywords, numberKeywords } from '../jsonSchema/keywords.ts';
import { getStandardType } from '../jsonSchema/standardTypes.ts';
import { toCount } from '../jsonSchema/validValues.ts';
import { getSchemaName } from '../jsonSchema/writing.ts';
import { getEffectiveField, guessType, isExhausted } from './effectiveField.ts';
import { generateByPattern } from './patterns.ts';
import type { Sampling } from './sampling.ts';
import { getGivenValue, getSampleSettings, getScalar } from './scalars.ts';

interface Walk {
  readonly sampling: Sampling;
  readonly entered: readonly TreeItem[];
  /** Tells the items of an array apart that must differ. */
  readonly variant: number;
}

/** A value of an entity or a field, with values for all fields in it. */
export const generateValue = (item: TreeItem, sampling: Sampling): unknown =>
  generate(item, { sampling, entered: [], variant: 0 });

/** Definitions that use each other multiply. Past so many fields, only what is required goes on inside of them. */
const manyFields = 3000;

/** Nothing for a field that can't be written out, or needn't be. */
const generate = (item: TreeItem, walk: Walk): unknown => {
  const { sampling, variant } = walk;
  const isSpare = !item['required'] && walk.entered.length > 1 && item.type === 'reference';
  if (isSpare && sampling.spent.fields > manyFields) return undefined;

  const { field: effective, entered, isCut } = getEffectiveField(item, walk.entered, sampling);
  // A link that is left leads to a file that the model doesn't have, and only that knows what is valid.
  if (isCut || (effective.$ref && !effective['required'] && item !== sampling.root)) return undefined;
  const single = effective.type === 'multiple' ? pickType(effective) : effective;
  const field = single.type === 'any' ? guessType(single) : single;

  const { type } = getStandardType(sampling.target, field);
  if (type !== 'object' && type !== 'array') {
    const value = getScalar(field, sampling, variant);
    sampling.spent.letters += textOf(value)?.length ?? 0;
    return value;
  }

  const given = item === sampling.root || field.properties?.length ? undefined : getGivenContent(field, sampling);
  if (type === 'array') return Array.isArray(given) ? given : generateList(field, { ...walk, entered });
  return isRecord(given) ? given : generateRecord(field, { ...walk, entered });
};

/** The first of a field's types. When that is null, a later one that a person has given a value. */
const pickType = (field: TreeItem): TreeItem => {
  const alternatives = ((field as Field).multipleTypes ?? []).map((alternative): TreeItem => ({
    ...omit(field, ['multipleTypes']),
    ...Object.fromEntries(Object.entries(alternative).filter(([, value]) => !isBlank(value))),
    ...pick(field, ['id', 'properties']),
  }));
  const [first = { id: field.id, type: 'null' }, ...others] = alternatives;
  if (first.type !== 'null') return first;

  const isGiven = (each: TreeItem) => ['fakerFunction', 'sample', 'examples'].some((key) => !isBlank(each[key]));
  return others.find(isGiven) ?? omit(first, ['default']);
};

/** Of an object or an array without children. */
const getGivenContent = (field: TreeItem, sampling: Sampling): unknown => {
  const examples =
    typeof field['examples'] === 'string' ? [parseJsonText(field['examples'])].flat() : field['examples'];
  const [entry] = Array.isArray(field['enum']) ? field['enum'] : [];
  const given = getGivenValue({ ...field, examples }, sampling) ?? entry;

  return parseJsonText(given ?? (field.properties ? undefined : getSampleSettings(field, sampling)?.sample));
};

const generateRecord = (field: TreeItem, walk: Walk): unknown => {
  const { named: all } = groupChildren(walk.sampling.target, field);
  // A field can't be there without those that it depends on, and one of those may have given way to a choice.
  const isSupported = ({ required, dependencies }: Field): boolean =>
    required ||
    !Array.isArray(dependencies) ||
    dependencies.every((one) => all.some(({ id, name }) => one === id || one === name));
  const named = all.filter(isSupported);
  let spare = named.length - (toCount(field['maxProperties']) ?? named.length);
  const kept = named
    .toReversed()
    .filter(({ required }) => required || (spare -= 1) < 0)
    .toReversed();
  const names = new Set(named.map(getSchemaName));

  const entries = kept.flatMap((child) => {
    const name = child.isPatternField ? getPatternKey(child, walk.sampling) : getSchemaName(child);
    const value =
      child.isPatternField && names.has(name) && name !== getSchemaName(child) ? undefined : generate(child, walk);
    return value === undefined ? [] : [[name, value] as const];
  });
  // Only an object that takes undeclared names can have more than its fields.
  const missing = field.additionalProperties === false ? 0 : (toCount(field['minProperties']) ?? 0) - entries.length;
  const fillers = Array.from({ length: Math.min(missing, 1000) }, (_, place) => [`property${place + 1}`, 'Lorem']);

  return Object.fromEntries([...entries, ...fillers]);
};

const getPatternKey = (field: Field, { spent }: Sampling): string => {
  const pattern = getSchemaName(field);

  return (
    textOf(field.sampleName) ||
    generateByPattern({ spent, pattern, seed: field.id, minLength: 1, maxLength: 12 }) ||
    pattern
  );
};

/** Nothing for an array that can be left out, and can't be filled: its items are of a definition around it. */
const generateList = (field: TreeItem, walk: Walk): readonly unknown[] | undefined => {
  const items = withContained(field, groupChildren(walk.sampling.target, field).items);
  const least = Math.min(Math.max(toCount(field['minItems']) ?? 0, toCount(field['minContains']) ?? 0), 1000);
  const last = items.at(-1) ?? { id: field.id, type: 'string' };
  const values: unknown[] = [];
  const seen = new Set<string>();
  let next = walk.variant;
  const add = (item: TreeItem): boolean => {
    // Where items must differ, a few tries find another value, if there is one.
    const first = field['uniqueItems'] ? next : walk.variant;
    for (let variant = first; variant < first + 20; variant += 1) {
      const value = generate(item, { ...walk, variant });
      if (value === undefined || (variant > first && isExhausted(walk.sampling))) return false;
      if (field['uniqueItems'] && seen.size === seen.add(JSON.stringify(value)).size) continue;
      next = item === last ? variant + 1 : walk.variant;
      return values.push(value) > 0;
    }
    return false;
  };

  items.forEach(add);
  while (values.length < least && !isExhausted(walk.sampling) && add(last));
  if (values.length === 0 && least > 0 && !field['required'] && field !== walk.sampling.root) return undefined;

  return values.slice(0, toCount(field['maxItems']));
};

/** An array may have to contain a certain value. Its last item takes on the limits of that, which a field calls the same. */
const withContained = ({ id, contains }: TreeItem, items: readonly Field[]): readonly Field[] => {
  const schema = parseJsonText(contains);
  if (!isRecord(schema)) return items;

  const last = items.at(-1) ?? { id, type: textOf(schema['type']) ?? 'any' };
  const limits = pick(schema, ['const', 'enum', 'pattern', 'format', ...countKeywords, ...numberKeywords]);
  return [...items.slice(0, -1), { ...omit(last, ['sample', 'examples', 'default']), ...limits }];
};
