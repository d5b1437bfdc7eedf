/*
 * Reads a type from the parse tree into a flat record: its name, its modifiers under names such as
 * `length` or `precision`, and its array bounds. The child node that is present decides which
 * reader takes over, and most readers then work on the node's text by patterns. Names stay near
 * the script's spelling at first. A separate step, meant to run afterwards, replaces aliases and
 * adds the general description, for which it still needs the earlier name.
 */
import type {
  BitContext,
  CharacterContext,
  Const_date_timeContext,
  Generic_typeContext,
  NumericContext,
  Simple_type_nameContext,
  TypenameContext,
} from '../../../../build/parsers/postgresql/PostgresParser.js';
import type { ParsedRow } from '../../parsedDdl.ts';
import type { ColumnType } from '../../commands/commands.ts';
import { removeQuotes, splitNamePath } from '../names.ts';
import { getNodeText, getTokenTexts } from '../tokens.ts';
import { readWords } from './clauses.ts';
import { aliases, builtInShapes, getQuorvelanTypeData, spatialTypes } from './typeTables.ts';

/** A column's type with the name in the script, and with its length, precision and so on. */
export const readType = (node: TypenameContext): ColumnType => {
  const simple = node.simple_type_name();
  // Of a name with several parts only the last is kept: `a.b` gives `b`.
  if (!simple) return { type: splitNamePath(getNodeText(node.qualified_name())).at(-1)?.toLowerCase() ?? 'string' };
  const array = node.ARRAY() ? (readInteger(node.integer_const()) ?? ['[]']) : readArrayBounds(node);
  return { ...readSimpleType(simple), array_type: array };
};

/** One entry for each dimension, even without a size: `text[]` isn't `text`. */
const readArrayBounds = (node: TypenameContext): readonly (number | string)[] => {
  // Joined without blanks, so that `[ 3 ] []` becomes `[3][]` and gives 3 and `'[]'`. Without
  // bounds the list is empty.
  const texts = getTokenTexts(node.opt_array_bounds()).join('');
  return (texts.match(/\[\d*\]/g) ?? []).map((bounds) => (bounds === '[]' ? bounds : Number(bounds.slice(1, -1))));
};

export const readSimpleType = (node: Simple_type_nameContext): ColumnType => {
  const known = node.numeric() ?? node.bit() ?? node.character() ?? node.const_date_time();
  const vector = node.vector() ?? node.halfvec() ?? node.sparsevec();
  const generic = node.generic_type();
  if (node.const_interval()) {
    // The precision can stand right behind the word, as in `interval(3)`, or behind the seconds,
    // as in `interval day to second(3)`.
    const precision = readInteger(node.integer_const() ?? node.opt_interval()?.interval_second()?.integer_const());
    // The precision is already stored on its own, so `DAY TO SECOND ( 3 )` is cut to `DAY TO
    // SECOND`.
    const fields = readWords(node.opt_interval())?.replace(/ \( \d+ \)/, '');
    return {
      type: 'interval',
      ...(precision !== undefined && { timePrecision: precision }),
      ...(fields && { intervalOptions: fields }),
    };
  }
  if (vector) return readModifiedType(getNodeText(vector).toLowerCase(), 'dimension');
  if (generic) return readGenericType(generic);
  return known ? readBuiltInType(known) : { type: 'string' };
};

const readBuiltInType = (node: NumericContext | BitContext | CharacterContext | Const_date_timeContext): ColumnType => {
  // The words of a type can stand around its numbers: timestamp(3) with time zone.
  const text = getTokenTexts(node).join(' ').toLowerCase();
  // `numeric ( 10 , 2 )` gives 10 and 2. The tokens were joined by blanks, so a minus can be apart
  // from its digits: `- 2` is closed up before it is converted.
  const [first, second] = text.match(/-?\s?\d+/g)?.map((digits) => Number(digits.replace(' ', ''))) ?? [];
  const words = text.replace(/ \( .*? \)/, '');
  // Splits before the word, which stays in the second part: `timestamp with time zone` gives
  // `timestamp` and `with time zone`.
  const [type = words, zone] = words.split(/ (?=with|without)/);

  if (/^(?:time|timestamp)$/.test(type)) {
    const timezone = zone?.toUpperCase();
    return { type, ...(first !== undefined && { timePrecision: first }), ...(timezone && { timezone }) };
  }
  // `float(24)` is `real`; `float(25)`, and `float` without a number, are `double precision`.
  if (type === 'float') return { type: first !== undefined && first < 25 ? 'real' : 'double precision' };
  if (/^(?:dec|decimal|numeric)$/.test(type)) {
    return {
      type: type === 'dec' ? 'decimal' : type,
      ...(first !== undefined && { precision: first }),
      ...(second !== undefined && { scale: second }),
    };
  }
  // What is left are types whose number, if there is one, counts as a length, such as `character
  // varying(20)`.
  return { type: spelledOut(type), ...(first !== undefined && { length: first }) };
};

/** `national char varying` is stored like `character varying`. */
const spelledOut = (type: string): string => {
  const isCharacters = /^(?:national )?(?:character|char|nchar)(?<varying> varying)?$/.exec(type);
  // Types such as `bit varying` or `integer` pass through unchanged.
  if (!isCharacters) return type;
  return isCharacters.groups?.['varying'] ? 'character varying' : 'character';
};

const readGenericType = (node: Generic_typeContext): ColumnType => {
  // `public.mood` gives `public` and `mood`: the last part is the type, the one before it the
  // schema.
  const path = [node.type_function_name(), ...(node.attrs()?.attr_name() ?? [])].map(getNodeText);
  const name = path.at(-1) ?? '';
  // False for a name without a schema; spreading false adds no property.
  const schema = path.length > 1 && { schema: removeQuotes(path.at(-2) ?? '') };
  const modifiers = getNodeText(node.opt_type_modifiers());
  // Quoted names keep their case, others are folded to lower case as PostgreSQL does.
  const type = name.startsWith('"') ? removeQuotes(name) : name.toLowerCase();
  if (builtInShapes.has(type) || spatialTypes.has(type)) return getGeometryWithMode((type + modifiers).toLowerCase());
  return { ...readModifiedType(type + modifiers, modifierNames.get(type) ?? 'length'), ...schema };
};

/** The meaning of the number behind a type's name, if it isn't a length. */
const modifierNames: ReadonlyMap<string, string> = new Map([
  ['vector', 'dimension'],
  ['halfvec', 'dimension'],
  ['sparsevec', 'dimension'],
  ['timetz', 'timePrecision'],
  ['timestamptz', 'timePrecision'],
]);

const readModifiedType = (text: string, property: string): ColumnType => {
  // Takes one whole number: `vector(3)` gives `vector` and 3. With anything else in the
  // parentheses the type is still cut before them, but no modifier is set.
  const [, type = text, modifier] = /^([^(]*)(?:\((\d+)\))?/.exec(text) ?? [];
  return { type, ...(modifier && { [property]: Number(modifier) }) };
};

/** `geometry(point,4326)` is a geometry of the mode "geometry", for points in that reference system. */
const getGeometryWithMode = (text: string): ColumnType => {
  const starts = [...builtInShapes, ...spatialTypes].filter((word) => text.startsWith(word));
  // The longest beginning wins, or `box2d` would be taken for `box`.
  const mode = starts.toSorted((a, b) => b.length - a.length)[0];
  if (!mode) return { type: 'geometry' };
  if (builtInShapes.has(mode)) return { type: 'geometry', mode };

  // `geometry(point,4326)` gives the modifier POINT and the `srid` 4326, which stays a text.
  // Without parentheses the modifier is empty and `srid` is left out.
  const [, modifier = '', srid] = /^\w+\s*\(\s*(\w*)\s*(?:,\s*(.*?))?\s*\)/.exec(text) ?? [];
  return { type: 'geometry', mode, typeModifier: modifier.toUpperCase(), ...(srid && { srid }) };
};

/** Replaces the name of a column's type by the one that models use, and adds a general description. */
export const convertRowTypesToQuorvelanSupported = <Row extends ColumnType>({
  row,
  appTarget,
}: {
  readonly row: Row;
  readonly appTarget?: string | undefined;
}): Row & Pick<ParsedRow, 'quorvelanTypeData'> => {
  // `timetz` becomes `time` with a property for the zone, the same form in which `time with time
  // zone` is read.
  const zoned = /^(?:time|timestamp)tz$/.test(row.type);
  const name = zoned ? row.type.slice(0, -2) : row.type;
  // Without a length, it takes texts of any length, unlike `char`.
  const isOpenEnded = name === 'bpchar' && row['length'] === undefined;
  const type = isOpenEnded ? 'varchar' : (aliases.get(name) ?? name);
  // `type` stands behind the spread so that it replaces the earlier name. That name is still
  // passed on as `writtenType`, since CockroachDB's sizes depend on it.
  return {
    ...row,
    type,
    ...(zoned && { timezone: 'WITH TIME ZONE' }),
    quorvelanTypeData: getQuorvelanTypeData({ type, writtenType: row.type, appTarget }),
  };
};

const readInteger = (node: Parameters<typeof getNodeText>[0]): number | undefined => {
  const text = getNodeText(node);
  // Number('') would be 0, so an absent node has to be told apart from a written zero.
  return text ? Number(text) : undefined;
};
