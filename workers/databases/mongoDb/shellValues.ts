/*
 * Maps the constructors that a shell script may call to functions that build the driver's values.
 * Script readers look them up by name, so several names can share one function.
 */
import {
  Binary,
  BSONRegExp,
  BSONSymbol,
  Code,
  Decimal128,
  Double,
  Int32,
  Long,
  MaxKey,
  MinKey,
  ObjectId,
  Timestamp,
  UUID,
} from 'mongodb';
import type { Constructors } from '../../../formats/writing/readValues.ts';

/**
 * Without an argument it is the current time, as in the shell.
 */
const toDate = (moment?: string | number): Date => {
  const date = moment === undefined ? new Date() : new Date(moment);
  // The driver would store it as 1 January 1970.
  if (Number.isNaN(date.getTime())) throw new Error(`"${moment}" is no date.`);
  return date;
};
const toInt32 = (value: string | number) => new Int32(value);
/**
 * Going through text keeps all digits of a long number that the script wrote as a string. A
 * JavaScript number is exact only up to 2^53.
 */
const toLong = (value: string | number) => Long.fromString(String(value));
const toDecimal = (value: string | number) => Decimal128.fromString(String(value));

/** The driver's types for the shell's own values. */
export const shellValues: Constructors = {
  // Without an id, a new one is generated on every call.
  ObjectId: (id?: string) => new ObjectId(id),
  ISODate: toDate,
  Date: toDate,
  Timestamp: (t: number = 0, i: number = 0) => new Timestamp({ t, i }),
  BSONRegExp: (pattern: string, flags?: string) => new BSONRegExp(pattern, flags),
  BSONSymbol: (text: string) => new BSONSymbol(text),
  // The shell puts the subtype first, the driver the data.
  BinData: (subtype: number, data: string) => Binary.createFromBase64(data, subtype),
  UUID: (id?: string) => new UUID(id),
  Code: (code: string, scope?: Record<string, unknown>) => new Code(code, scope),
  MinKey: () => new MinKey(),
  MaxKey: () => new MaxKey(),
  Double: (value: number) => new Double(value),
  Int32: toInt32,
  NumberInt: toInt32,
  Long: toLong,
  NumberLong: toLong,
  Decimal128: toDecimal,
  NumberDecimal: toDecimal,
};
