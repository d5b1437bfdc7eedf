const number = /^[+-]?(\d+(\.\d+)?|\.\d+)(e[+-]?\d+)?$/i;
const count = /^\d+$/;

/** What values must look like, by property, by type of field, or by the name that a value editor gives. */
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

  // Spaces are let through, or every new model would begin with a wrong name: "New Model".
  modelName: /^[^/\\."$*<>:|?]*$/,
};

/** Of the options of MongoDB indexes, of its ids, and of its dates, which have a time of day. */
export const mongoDbPatterns = {
  date: /^\d{4}-(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01])([T ]([01]\d|2[0-3]):[0-5]\d(:[0-5]\d(\.\d+)?)?(Z|[+-]\d\d:?\d\d)?)?$/i,
  objectId: /^[0-9a-f]{24}$/i,
  min: number,
  max: number,
  /** The precision of a geohash: 1 to 32. */
  bits: /^([1-9]|[12]\d|3[0-2])$/,
  expireAfterSeconds: count,
};
