import type { NeutralType, TypeDescriptor } from '../descriptors/typeDescriptor.ts';

const describe = (schema: TypeDescriptor['schema'], ...types: readonly NeutralType[]): readonly TypeDescriptor[] =>
  types.map((type) => ({ ...type, schema }));

const ofSize = (...capacities: readonly number[]): readonly NeutralType[] =>
  capacities.map((capacity) => ({ capacity }));
const floating = (...capacities: readonly number[]): readonly NeutralType[] =>
  capacities.map((capacity) => ({ capacity, mode: 'floating' }));
const formatted = (...formats: readonly string[]): readonly NeutralType[] => formats.map((format) => ({ format }));

const text = [{ mode: 'varying' }, { size: 1 }];
const decimal = { mode: 'decimal' };
const date = formatted('YYYY-MM-DD');
const time = formatted('hh:mm:ss', 'hh:mm:ss.nnn', 'hh:mm:ss.nnnnnn', 'hh:mm:ss.nnnnnnnnn');
const moment = formatted(
  'YYYY-MM-DD hh:mm:ss.nnnnnn',
  'YYYY-MM-DD hh:mm:ss.nnn',
  'YYYY-MM-DD hh:mm:ss',
  'YYYY-MM-DD hh:mm:ss.nnnZ',
  'YYYY-MM-DD hh:mm:ss.nnnnnnZ',
);

/** JSON has no dates, so they are texts with a format. */
const jsonTexts = [
  ...describe({ type: 'string', format: 'date' }, ...date),
  ...describe({ type: 'string', format: 'time' }, ...time),
  ...describe({ type: 'string', format: 'date-time' }, ...moment),
  ...describe({ type: 'string' }, ...text),
];

/*
 * The content of the built-in targets' types. Imports and conversions between targets find a type by it if its name
 * isn't known. If a type has several descriptions, the first determines its type in other targets.
 */

export const jsonTypeDescriptors = [
  ...describe({ type: 'integer' }, ...ofSize(8, 4, 2)),
  ...describe({ type: 'number' }, ...floating(8, 4), decimal),
  ...jsonTexts,
];

/** DynamoDB and Couchbase have a single type for all numbers. */
export const oneNumberTypeDescriptors = [
  ...describe({ type: 'number' }, decimal, ...floating(8, 4), ...ofSize(8, 4, 2)),
  ...jsonTexts,
];

export const mongoDbTypeDescriptors = [
  ...describe({ type: 'numeric', mode: 'integer32' }, ...ofSize(4, 2)),
  ...describe({ type: 'numeric', mode: 'integer64' }, ...ofSize(8)),
  ...describe({ type: 'numeric', mode: 'double' }, ...floating(8, 4)),
  ...describe({ type: 'numeric', mode: 'decimal128' }, decimal),
  ...describe({ type: 'numeric' }, ...floating(8)),
  ...describe({ type: 'date' }, ...moment, ...date),
  ...describe({ type: 'string' }, ...text, ...time),
];

export const polyglotTypeDescriptors = [
  ...describe({ type: 'integer', mode: 'int' }, ...ofSize(4)),
  ...describe({ type: 'integer', mode: 'bigint' }, ...ofSize(8)),
  ...describe({ type: 'integer', mode: 'smallint' }, ...ofSize(2)),
  ...describe({ type: 'integer', mode: 'int32' }, ...ofSize(4)),
  ...describe({ type: 'integer', mode: 'tinyint' }, ...ofSize(2)),
  ...describe({ type: 'float', mode: 'float8' }, ...floating(8)),
  ...describe({ type: 'float', mode: 'float4' }, ...floating(4)),
  ...describe({ type: 'number', mode: 'decimal' }, decimal),
  // For fields without a mode.
  ...describe({ type: 'integer' }, ...ofSize(8)),
  ...describe({ type: 'float' }, ...floating(8)),
  ...describe({ type: 'double' }, ...floating(8)),
  ...describe({ type: 'number' }, decimal),
  ...describe({ type: 'varchar' }, { mode: 'varying' }),
  ...describe({ type: 'varchar', mode: 'char' }, { size: 1 }),
  ...describe({ type: 'date' }, ...date),
  ...describe({ type: 'time' }, ...time),
  ...describe({ type: 'timestamp_ntz' }, ...moment),
];
