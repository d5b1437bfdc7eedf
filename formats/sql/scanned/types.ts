/*
 * Reads the type of a column, a cast or a member into a plain description. readType settles the
 * name first, through phrases, the dialect's aliases and the general ones, and only then reads
 * what stands in brackets, since the kind of type decides what those mean. Types within types come
 * back to readType through readMembers, one level deeper each time. Each step moves the same
 * cursor, so words must be taken in the order in which they are written.
 */
import type { DdlProperties } from '../parsedDdl.ts';
import { ownValue } from '../../../model/objects.ts';
import type { ColumnType } from '../commands/commands.ts';
import { describeSqlType } from '../sqlTypes.ts';
import { Cursor } from './cursor.ts';
import type { DdlDialectConfig } from './dialect.ts';
import { standard } from './dialects/standard.ts';
import { scanStatements } from './scanner.ts';

/** A type with its sizes and members. The name of a user's own type stays as it is written. */
export const readType = (cursor: Cursor, dialect: DdlDialectConfig, depth = 0): ColumnType => {
  // NATIONAL becomes a leading `n`: NATIONAL CHARACTER VARYING gives `varchar` and then
  // `nvarchar`, while NATIONAL CHARACTER gives `ncharacter`, which the aliases turn into `nchar`.
  const national = cursor.takes('NATIONAL');
  const phrase = firstWords.has(cursor.word) ? cursor.takesOne(phrases) : undefined;
  const path = phrase ? [typesOfSeveralWords[phrase] ?? ''] : cursor.path();
  // The last part of a path is the type and the one before it the schema. Parts further ahead are
  // ignored.
  const [written = '', schema] = path.toReversed();
  const name = (national ? 'n' : '') + written.toLowerCase();
  const type = ownValue(dialect.typeAliases ?? {}, name) ?? aliases.get(name) ?? name;
  const quorvelanTypeData = describeSqlType(type);
  // An unknown type is taken as the user's own, so its spelling is kept instead of the lower-case
  // name.
  if (!quorvelanTypeData) return { type: written, ...(schema && { schema }), ...readSizes(cursor.list(), 'length') };

  // Stops the recursion: a type at the deepest level keeps its name but loses its sizes and
  // members.
  const details = depth < deepestType ? readDetails(cursor, { dialect, name, type, depth }) : {};
  return { type, quorvelanTypeData, ...details, ...(national && { national }) };
};

/**
 * The type that a query converts a value to. Without a size, it isn't as short as that of a column: SQL Server's
 * `CAST(id AS varchar)` holds more than one letter.
 */
export const readTypeOfCast = (text: string, dialect: DdlDialectConfig = standard): ColumnType => {
  let type: ColumnType = { type: '' };
  scanStatements(text, dialect.text, ({ tokens }) => {
    // Runs for each statement found, so the last one counts. If there is none, the type stays
    // empty.
    type = readType(new Cursor(text, tokens), { ...dialect, defaultSizes: {} });
  });
  return type;
};

const deepestType = 50;

const typesOfSeveralWords: Readonly<Record<string, string>> = {
  'CHARACTER VARYING': 'varchar',
  'CHAR VARYING': 'varchar',
  'NCHAR VARYING': 'nvarchar',
  'CHARACTER LARGE OBJECT': 'clob',
  'BINARY VARYING': 'varbinary',
  'BINARY LARGE OBJECT': 'blob',
  'DOUBLE PRECISION': 'double precision',
  'LONG VARCHAR': 'mediumtext',
  'LONG VARBINARY': 'mediumblob',
};
const phrases = Object.keys(typesOfSeveralWords);
/**
 * Spares most types the search through all phrases, because only a few words can begin one.
 */
const firstWords = new Set(phrases.map((phrase) => phrase.split(' ')[0]));

const aliases: ReadonlyMap<string, string> = new Map(
  Object.entries({ character: 'char', ncharacter: 'nchar', dec: 'decimal', fixed: 'decimal', bool: 'boolean' }),
);

interface Typed {
  readonly dialect: DdlDialectConfig;
  /** The name in the script, before aliases were replaced. */
  readonly name: string;
  readonly type: string;
  readonly depth: number;
}

const readDetails = (cursor: Cursor, typed: Typed): DdlProperties => {
  const { dialect, name, type } = typed;
  // Must come before the list is read, as the brackets of an interval stand between its words.
  if (type === 'interval') return readInterval(cursor);
  const members = cursor.list();
  const family = describeSqlType(type)?.type;
  // Handled before the check for empty brackets, since a time zone may follow without any
  // precision.
  if (family === 'datetime') return readMoment(cursor, members);
  // The name as written goes first, so a dialect can give an alias another default than the type
  // it stands for.
  if (members.length === 0) return dialect.defaultSizes?.[name] ?? dialect.defaultSizes?.[type] ?? {};
  // SQL Server's XML(schema), and Teradata's XML(20)
  const [schemas] = members;
  if (type === 'xml' && schemas && !/^\d/.test(schemas.peek()?.value ?? '')) {
    return {
      XMLconstraint: schemas.takesOne(['CONTENT', 'DOCUMENT']),
      xml_schema_collection: schemas.path().join('.'),
    };
  }
  if (family === 'numeric') return readSizes(members, 'precision');
  if (type === 'enum' || type === 'set') return { enum: members.map((member) => member.name()) };
  if (family === 'array' || family === 'object' || type === 'period') return readMembers(members, typed);

  const sizes = readSizes(members, 'length');
  // The second check keeps `MAX`: it has no length, which would otherwise equal the missing limit
  // of a dialect without one.
  return sizes['length'] === dialect.unlimitedLength && sizes['length'] !== undefined ? {} : sizes;
};

const readSizes = ([first, second]: readonly Cursor[], keyword: 'length' | 'precision'): DdlProperties => {
  if (first?.word === 'MAX') return { hasMaxLength: true };
  // CLOB(2M), CLOB(2 M), VARCHAR(20 CHAR)
  const [, digits, unit] = /^(\d{1,15})(?:\s*([KMG])\b|\s|$)/i.exec(first?.rest() ?? '') ?? [];
  // K, M and G stand for powers of 1024: `2M` finds M at index 1, so the size is 2 × 1024² =
  // 2097152. Without a unit the power is 0 and the number stays as it is.
  const size = digits ? Number(digits) * 1024 ** (unit ? 'KMG'.indexOf(unit.toUpperCase()) + 1 : 0) : undefined;
  const scale = second?.number();
  // Compared with undefined so that a scale of 0 is kept, as in `decimal(9, 0)`.
  return { ...(size !== undefined && { [keyword]: size }), ...(scale !== undefined && { scale }) };
};

const readMoment = (cursor: Cursor, [first]: readonly Cursor[]): DdlProperties => {
  const digits = first?.number();
  const timezone = cursor.takesOne(['WITH TIME ZONE', 'WITHOUT TIME ZONE', 'WITH LOCAL TIME ZONE']);
  return {
    ...(digits !== undefined && { fractSecPrecision: digits, timePrecision: digits }),
    ...(timezone && { timezone }),
  };
};

/** `INTERVAL DAY(4) TO SECOND(6)`. */
const readInterval = (cursor: Cursor): DdlProperties => {
  const from = cursor.takesOne(periods);
  const [precision, fraction] = cursor.list().map((member) => member.number());
  const toPrecision = cursor.takes('TO') ? cursor.takesOne(periods) : undefined;
  // Both spellings end here: `SECOND(4, 6)` has its fraction in the first brackets, `DAY(4) TO
  // SECOND(6)` in those behind TO.
  const fractSecPrecision = fraction ?? cursor.list()[0]?.number();
  return { subtype: from?.toLowerCase(), precision, toPrecision, fractSecPrecision };
};

const periods = ['YEAR', 'MONTH', 'DAY', 'HOUR', 'MINUTE', 'SECOND'];

const readMembers = (members: readonly Cursor[], { dialect, type, depth }: Typed): DdlProperties => {
  const read = (member: Cursor) => readType(member, dialect, depth + 1);
  if (type === 'struct' || type === 'object') {
    const rows = members.map((member) => {
      const name = member.name() ?? '';
      member.takes(':');
      // The type must be read before COMMENT, which stands behind it.
      return { name, ...read(member), ...(member.takes('COMMENT') && { description: member.value() }) };
    });
    return { properties: { rows } };
  }
  const [first, second] = members.map(read);
  // A map keeps only the name of its key's type, but the whole description of its values, which
  // may have members themselves.
  if (type === 'map') return { keyType: first?.type, itemType: second };
  if (type !== 'period') return { itemType: first };
  return {
    childValueType: first?.type,
    fractSecPrecision: first?.['fractSecPrecision'],
    timezone: first?.['timezone'],
  };
};
