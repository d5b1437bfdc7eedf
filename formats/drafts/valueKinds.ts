import type { NeutralType } from '../../config/descriptors/typeDescriptor.ts';

/**
 * How to find a target's type for a kind of value: by its content, else by a name, by its family, or as the type of
 * another kind.
 */
export interface KindSearch {
  readonly holds?: NeutralType;
  /** The names of types or of their modes, the best first. */
  readonly names?: readonly string[];
  /** The family whose type is taken if no name fits, since a target may call its numbers anything. */
  readonly family?: string;
  readonly otherwise?: ValueKind;
}

export type ValueKind = keyof typeof table;

const table = {
  any: { names: ['any', 'variant'], otherwise: 'string' },
  null: { names: ['null'], otherwise: 'string' },
  boolean: { names: ['boolean', 'bool', 'bit'], family: 'boolean', otherwise: 'string' },
  string: { names: ['string', 'varchar', 'text', 'varchar2'] },
  document: { names: ['document', 'object', 'map', 'struct', 'record'] },
  array: { names: ['array', 'list'] },

  int16: { holds: { capacity: 2 }, names: ['smallint'], otherwise: 'int32' },
  int32: { holds: { capacity: 4 }, names: ['integer', 'int'], otherwise: 'int64' },
  int64: { holds: { capacity: 8 }, names: ['bigint', 'long', 'integer'], otherwise: 'decimal' },
  float: { holds: { capacity: 4, mode: 'floating' }, names: ['real', 'float'], otherwise: 'double' },
  double: { holds: { capacity: 8, mode: 'floating' }, names: ['double', 'double precision'], otherwise: 'decimal' },
  decimal: {
    holds: { mode: 'decimal' },
    names: ['decimal', 'numeric', 'number'],
    family: 'numeric',
    otherwise: 'string',
  },
  /** A number of any kind. */
  number: { otherwise: 'double' },

  date: { holds: { format: 'YYYY-MM-DD' }, names: ['date'], otherwise: 'string' },
  time: { holds: { format: 'hh:mm:ss' }, names: ['time'], otherwise: 'string' },
  dateTime: { holds: { format: 'YYYY-MM-DD hh:mm:ss' }, names: ['datetime', 'timestamp'], otherwise: 'string' },
  duration: { holds: { format: 'PnYnMnDTnHnMnS' }, names: ['duration', 'interval'], otherwise: 'string' },

  binary: { names: ['varbinary', 'binary', 'bytes', 'bytea', 'blob'], family: 'binary', otherwise: 'string' },
  uuid: { names: ['uuid'], otherwise: 'string' },
  objectId: { names: ['objectId'], otherwise: 'string' },
  timestamp: { names: ['timestamp'], otherwise: 'dateTime' },
  regex: { names: ['regex'], otherwise: 'string' },
  code: { names: ['JavaScript'], otherwise: 'string' },
  codeWithScope: { names: ['JavaScript(w/scope)'], otherwise: 'code' },
  symbol: { names: ['symbol'], otherwise: 'string' },
  minKey: { names: ['minKey'], otherwise: 'int32' },
  maxKey: { names: ['maxKey'], otherwise: 'int32' },
} as const;

export const valueKinds: Readonly<Record<ValueKind, KindSearch>> = table;

/** From the narrowest to the widest: each holds the values of those before it. */
export const numberKinds: readonly ValueKind[] = ['int16', 'int32', 'int64', 'float', 'double', 'decimal'];

export const isNumberKind = (kind: string): boolean => [...numberKinds, 'number'].includes(kind);

/** The kind of values that a type of this name has, in any target. */
export const findKindByName = (name: string): ValueKind | undefined =>
  (Object.keys(valueKinds) as ValueKind[]).find((kind) => valueKinds[kind].names?.includes(name.toLowerCase()));
