import { mapValues } from '../../common/records.ts';
import { findFaults, type Place, type Shape } from '../../config/plugins/findFaults.ts';
import { getText } from '../../config/texts/getText.ts';
import { getFirstRow, isRecord, listOrEmpty, textOf } from '../../model/objects.ts';

// A plugin's answer has the form that its author took for right. A part in another form would be read as an empty one.

/** Throws for the first part of a plugin's answer that has another form. Whatever it leaves out is fine. */
export const checkAnswer = (answer: unknown, shape: Shape, name: string): void => {
  const fault = tellFirst(findFormFaults(answer, shape, { name, at: [] }));
  if (fault) throw new Error(fault);
};

/** Describes the first such part in a description of an entity, which can be left out alone. */
export const describePackageFault = (
  row: Readonly<Record<string, unknown>>,
  { schema, isNamed }: { readonly schema: unknown; readonly isNamed: boolean },
): string | undefined => {
  const name = [row['collectionName'], row['name'], row['dbName']].map(textOf).find(Boolean) ?? '';
  const place = { name: `"${name}"`, at: [] };
  return tellFirst([
    ...findFormFaults(row, packageShape, place),
    ...findFormFaults({ jsonSchema: schema }, { 'an object': ['jsonSchema'] }, place),
    ...findSchemaFaults(schema, place),
    // A package may also tell of its container alone.
    ...(isNamed || row['emptyBucket'] || !['validation', 'documents', 'ddl', 'entityLevel'].some((key) => row[key])
      ? []
      : [{ message: `${place.name}: "collectionName" is missing.`, at: [] }]),
  ]);
};

const tellFirst = ([fault]: ReturnType<typeof findFaults>): string | undefined => fault && tell(fault.message);

const tell = (fault: string): string => getText('DATABASE_SESSION___WRONG_ANSWER', { fault });

const findFormFaults = (value: unknown, shape: Shape, place: Place) =>
  findFaults(isRecord(value) ? mapValues(value, withoutNothing) : value, shape, place);

/** Some plugins have `null`, `false` or an empty list for what isn't there. */
const withoutNothing = (value: unknown): unknown => {
  const parts = Array.isArray(value) ? value.filter((part) => part !== null) : value;
  return Array.isArray(parts) && parts.length === 0 ? undefined : parts || undefined;
};

const findSchemaFaults = (schema: unknown, place: Place): ReturnType<typeof findFaults> => {
  if (!isRecord(schema)) return [];
  const below = [...Object.entries(getFirstRow(schema['properties'])), ...listOrEmpty(schema['items']).entries()];
  return [
    ...findFormFaults(schema, { 'an object': ['properties', 'definitions'] }, place),
    ...below.flatMap(([key, each]) => findSchemaFaults(each, { ...place, name: `${place.name}, "${key}"` })),
  ];
};

const packageShape: Shape = {
  'a text': ['dbName', 'collectionName'],
  'a list': ['bucketIndexes', 'indexes'],
  'an object or a list of them': [
    'bucketInfo',
    'entityLevel',
    'ddl',
    'validation',
    'documents',
    'documentTemplate',
    'views',
  ],
};
