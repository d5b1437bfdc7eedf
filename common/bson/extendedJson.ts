import { Binary, Code, DBRef, EJSON, Long } from 'bson';
import { currentBsonValue } from './currentBsonValue.ts';

/**
 * Plain data that carries database values as relaxed Extended JSON (`{ "$oid": "…" }`), as BSON and JSON can hold it.
 * Numbers stay numbers, except for integers beyond 2^53, which would be rounded. Functions are dropped.
 */
export const toExtendedJson = (value: unknown): unknown => wrap(value, new Set());

/** The data behind what `toExtendedJson` wrote. A plain object that only resembles a wrapper stays as it is. */
export const fromExtendedJson = (value: unknown): unknown => {
  if (Array.isArray(value)) return value.map(fromExtendedJson);
  if (value === null || typeof value !== 'object') return value;
  return unwrap(value) ?? mapMembers(value, fromExtendedJson);
};

const wrap = (value: unknown, ancestors: Set<object>): unknown => {
  if (typeof value === 'bigint') return wrapInteger(Long.fromBigInt(value));
  if (value === null || typeof value !== 'object') return value;
  const wrapNested = (nested: unknown) => wrap(nested, ancestors);

  const databaseValue = value instanceof Uint8Array ? new Binary(value) : currentBsonValue(value);
  switch (databaseValue?._bsontype) {
    case 'Long':
      return wrapInteger(databaseValue as Long);
    case 'Code': {
      const { code, scope } = databaseValue as Code;
      return scope ? { $code: code, $scope: wrapNested(scope) } : { $code: code };
    }
    case 'DBRef':
      return mapMembers((databaseValue as DBRef).toJSON(), wrapNested);
  }
  if (databaseValue || value instanceof Date || value instanceof RegExp) {
    return EJSON.serialize(databaseValue ?? value, { relaxed: true });
  }

  if (ancestors.has(value)) throw new TypeError('A value that contains itself has no JSON form.');
  ancestors.add(value);
  const plain = Array.isArray(value) ? value.map(wrapNested) : mapMembers(value, wrapNested);
  ancestors.delete(value);
  return plain;
};

const wrapInteger = (integer: Long): unknown => {
  const number = integer.toNumber();
  return Number.isSafeInteger(number) ? number : { $numberLong: integer.toString() };
};

const unwrap = (value: object): unknown => {
  const [first, ...others] = Object.keys(value);
  if (!first?.startsWith('$')) return undefined;

  const { $numberLong, $code, $scope, $ref, $id, $db, ...fields } = value as Readonly<Record<string, unknown>>;
  if (typeof $numberLong === 'string' && others.length === 0 && /^-?\d{1,20}$/.test($numberLong)) {
    const integer = Long.fromString($numberLong);
    return Number.isSafeInteger(integer.toNumber()) ? integer.toNumber() : integer;
  }
  if (typeof $code === 'string') return new Code($code, $scope ? (fromExtendedJson($scope) as object) : undefined);
  if (typeof $ref === 'string' && $id != null) {
    return new DBRef($ref, fromExtendedJson($id) as never, $db as string, fromExtendedJson(fields) as object);
  }
  return unwrapSimple(value);
};

/** A JSON Schema may well describe a field called `$oid`: only what would be written alike is taken for a wrapper. */
const unwrapSimple = (value: object): unknown => {
  try {
    const content: unknown = EJSON.deserialize(value, { relaxed: true });
    return JSON.stringify(EJSON.serialize(content, { relaxed: true })) === JSON.stringify(value) ? content : undefined;
  } catch {
    return undefined;
  }
};

const mapMembers = (value: object, map: (member: unknown) => unknown): object =>
  Object.fromEntries(
    Object.entries(value)
      .filter(([, member]) => member !== undefined && typeof member !== 'function')
      .map(([key, member]) => [key, map(member)]),
  );
