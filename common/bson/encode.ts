/*
 * Writes a value as the literal that its type has in the MongoDB shell and lets `bsonParse` turn
 * that into a marker string. Numbers are wrapped by type; texts pass as they are if they look like
 * a literal, and are quoted otherwise. Decorators then replace the object notations for keys and
 * code, unless the caller excludes them.
 */
import { bsonParse, type SyntaxErrorLog } from './bsonParse.ts';
import type { ValueDecorator } from './literalJson.ts';
import { markers } from './markers.ts';

const extendedTypes = [
  'objectId',
  'date',
  'timestamp',
  'regex',
  'binary',
  'binaryGen',
  'maxKey',
  'minKey',
  'JavaScript(w/scope)',
  'JavaScript',
  'integer32',
  'integer64',
  'double',
  'decimal128',
];

interface Encoding {
  /** The type that the value has in the model, or "all" for the text of a whole document. */
  readonly type?: string;
  readonly data: unknown;
  /**
   * Leaves objects such as `{ "$minKey": 1 }` as they are. Literals such as `Int32(1)` still
   * become markers.
   */
  readonly excludeDecorators?: boolean;
  readonly logger?: SyntaxErrorLog;
}

/** A value with its database values as marker strings. What isn't a text or a number comes back as it is. */
export const encode = ({ type = 'all', data, excludeDecorators = false, logger }: Encoding): unknown => {
  const isKnown = type === 'all' || extendedTypes.includes(type);
  if (!isKnown || (typeof data !== 'string' && typeof data !== 'number')) return data;
  const text = typeof data === 'number' ? numberLiteral(type, data) : textLiteral(type, data);
  return bsonParse(text.trim(), excludeDecorators ? [] : decorators, logger);
};

const numberLiteral = (type: string, value: number): string => {
  switch (type) {
    case 'integer32':
      return `Int32(${value})`;
    case 'integer64':
      return `Long(${value})`;
    case 'double':
      return `Double(${value})`;
    case 'decimal128':
      // The quotes are part of the syntax: the parser refuses `Decimal128(1)`.
      return `Decimal128("${value}")`;
    default:
      return `${value}`;
  }
};

/**
 * Quoting makes `abc` a JSON string, which the parser gives back as `abc` instead of reporting a
 * syntax error.
 */
const textLiteral = (type: string, value: string): string =>
  type === 'all' || literalShapes.some((shape) => shape.test(value)) ? value : JSON.stringify(value);

/**
 * A rough choice that doesn't look at the type. The parser is stricter: a text that fits a shape
 * but can't be read ends as an empty text.
 */
const literalShapes = [
  /^\/.+\/[a-z]*$/i,
  /^ObjectId\("[0-9a-f]+"\)$/i,
  /^ISODate\((?:".+"|\d+)\)$/i,
  /^(?:Timestamp|BinData|Int32|Long|Double|Decimal128)\(.+\)$/i,
  /^".+"$/,
];

/** Sample documents write `{ "$minKey": 1 }`. */
const decorateKey =
  (key: 'minKey' | 'maxKey'): ValueDecorator =>
  (kind, value) => {
    if (kind !== 'object') return value;
    const members = Object.entries(value as object);
    const [name, content] = members[0] ?? [];
    // In a schema, `$minKey` may be the name of a field. Its content is then an object, and the
    // value stays.
    const isKey = members.length === 1 && name === `$${key}` && (content === null || typeof content !== 'object');
    return isKey ? markers[key] + content : value;
  };

/** Sample documents write `{ "_bsontype": "Code", "code": "function(){}", "scope": [] }`. */
const decorateJSCode: ValueDecorator = (kind, value) => {
  if (kind !== 'object') return value;
  const { _bsontype, code, scope } = value as { _bsontype?: unknown; code?: unknown; scope?: unknown };
  if (_bsontype !== 'Code' || typeof code !== 'string') return value;
  // An empty scope such as `[]` counts as a scope; a missing one or null doesn't.
  return (scope == null ? markers.js : markers.jsScope) + code;
};

/**
 * `kind` stays `object` even after an earlier decorator has made a text of the value, so the later
 * ones must cope with texts. `$__minKey_1` has 11 entries, one for each character, and so isn't
 * taken for a key.
 */
const decorators = [decorateKey('minKey'), decorateKey('maxKey'), decorateJSCode];
