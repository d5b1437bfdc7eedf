/*
 * Brings database values made by other major versions of the bson library into the form that the
 * imported one accepts. The type name and the version mark decide: a value of the current version
 * passes through untouched, another is rebuilt from its fields by the function listed under its
 * type name. Objects without a type name, or with one that isn't listed, give undefined, so
 * callers can treat them as plain data.
 */
import {
  BSONRegExp,
  BSONSymbol,
  type BSONValue,
  Binary,
  Code,
  DBRef,
  Decimal128,
  Double,
  Int32,
  Long,
  MaxKey,
  MinKey,
  ObjectId,
  Timestamp,
} from 'bson';

const majorVersion = 6;
/**
 * `Symbol.for` looks in the registry of the whole runtime, so separately loaded copies of the
 * library share this key.
 */
const versionMark = Symbol.for('@@mdb.bson.version');

/** The database value that an object is, or undefined. Values of older libraries are built anew from their content. */
export const currentBsonValue = (value: object): BSONValue | undefined => {
  const old = value as OldBsonValue;
  if (typeof old._bsontype !== 'string') return undefined;
  if (old[versionMark] === majorVersion) return value as BSONValue;
  // Without `hasOwn`, a type name such as `constructor` would find an inherited function.
  return Object.hasOwn(rebuild, old._bsontype) ? rebuild[old._bsontype]?.(old) : undefined;
};

/** What the older libraries kept in their values. */
interface OldBsonValue {
  readonly _bsontype?: unknown;
  readonly [versionMark]?: number;
  readonly id: string | Uint8Array;
  readonly value: unknown;
  readonly low?: number;
  readonly high?: number;
  readonly low_?: number;
  readonly high_?: number;
  readonly unsigned?: boolean;
  readonly pattern: string;
  readonly options: string;
  readonly buffer: Uint8Array;
  readonly position: number;
  readonly sub_type: number;
  readonly code: string;
  readonly scope?: object;
  readonly namespace?: string;
  readonly collection?: string;
  readonly oid: OldBsonValue;
  readonly db?: string;
  readonly fields?: object;
}

const low = (old: OldBsonValue) => old.low ?? old.low_ ?? 0;
const high = (old: OldBsonValue) => old.high ?? old.high_ ?? 0;
/**
 * Where there is no `value`, the object's own `toString` supplies the text.
 */
const textOf = (old: OldBsonValue) => String(old.value ?? old);

/**
 * An id kept as text holds one byte in each character. The constructor would take such a text for
 * hexadecimal digits, so it gets the bytes instead.
 */
const rebuildObjectId = ({ id }: OldBsonValue) =>
  new ObjectId(typeof id === 'string' ? Uint8Array.from(id, (byte) => byte.charCodeAt(0)) : id);
const rebuildCode = ({ code, scope }: OldBsonValue) => new Code(code, scope);

const rebuild: Readonly<Record<string, (old: OldBsonValue) => BSONValue>> = {
  ObjectID: rebuildObjectId,
  ObjectId: rebuildObjectId,
  // The high half holds the seconds, the low half the counter within that second.
  Timestamp: (old) => Timestamp.fromBits(low(old), high(old)),
  BSONRegExp: ({ pattern, options }) => new BSONRegExp(pattern, options),
  // The buffer may be longer than its content: of [1, 2, 0, 0] with position 2, the bytes 1 and 2
  // remain.
  Binary: ({ buffer, position, sub_type }) => new Binary(buffer.subarray(0, position), sub_type),
  MaxKey: () => new MaxKey(),
  MinKey: () => new MinKey(),
  code_w_s: rebuildCode,
  Code: rebuildCode,
  // Halves of 1 and 2097152 give 2097152 * 2^32 + 1 = 9007199254740993, which a plain number
  // couldn't hold.
  Long: (old) => Long.fromBits(low(old), high(old), old.unsigned),
  Int32: (old) => new Int32(textOf(old)),
  Double: (old) => new Double(Number(textOf(old))),
  Decimal128: (old) => Decimal128.fromString(textOf(old)),
  Symbol: (old) => new BSONSymbol(textOf(old)),
  BSONSymbol: (old) => new BSONSymbol(textOf(old)),
  // The id inside may be an old value itself and is rebuilt first; one that is no database value
  // stays as it is.
  DBRef: ({ namespace, collection, oid, db, fields }) =>
    new DBRef(namespace ?? collection ?? '', (currentBsonValue(oid) ?? oid) as ObjectId, db, fields),
};
