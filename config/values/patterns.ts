const number = /^[+-]?(\d+(\.\d+)?|\.\d+)(e[+-]?\d+)?$/i;
const count = /^\d+$/;

/** Patterns of valid values, by property, by type of field, or by a name in a value editor. */
export const valuePatterns = {
  numeric: number,
  integer: /^[+-]?\d+$/,
  date: /^\d{4}-(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01])$/,
  timestamp: /^\d{4}-(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01]) ([01]\d|2[0-3]):[0-5]\d:[0-5]\d$/,

  minimum: number,
  maximum: number,
  maxValue: number,
  multipleOf: number,
  divisibleBy: number,
  minLength: count,
  maxLength: count,
  minItems: count,
  maxItems: count,
  minProperties: count,
  maxProperties: count,

  // Spaces are allowed, since every new model is called "New Model".
  modelName: /^[^/\\."$*<>:|?]*$/,
};

/** Patterns for the options of MongoDB indexes, for its ids, and for its dates, which include a time. */
export const mongoDbPatterns = {
  date: /^\d{4}-(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01])([T ]([01]\d|2[0-3]):[0-5]\d(:[0-5]\d(\.\d+)?)?(Z|[+-]\d\d:?\d\d)?)?$/i,
  objectId: /^[0-9a-f]{24}$/i,
  min: number,
  max: number,
  /** The precision of a geohash: 1 to 32. */
  bits: /^([1-9]|[12]\d|3[0-2])$/,
  expireAfterSeconds: count,
};
