import { memoize } from '../../../../common/memoize.ts';
import type { Model } from '../../../../model/model.ts';
import { textOf } from '../../../../model/objects.ts';
import { typeOf } from '../../../../modelling/fieldTypes/fieldTypes.ts';
import { nameInSmallLetters } from '../../../../modelling/items/idToNames.ts';
import { getValue, readSelectList } from '../../views/selectList.ts';
import { findNames, unquote } from '../expressions.ts';
import type { SpokenDialect } from './findForeign.ts';

interface Query {
  readonly key: SpokenDialect;
  readonly model: Model;
  readonly given: string;
  /** The same as this database takes it. */
  readonly written: string;
}

/**
 * The columns of a query for which it uses a function that this database has, too, and that gives other values elsewhere:
 * `share (avg)`. Only a query that comes from another database is judged: the model was read from one, or parts of the
 * query had to be translated.
 */
export const listOtherMeanings = ({ key, model, given, written }: Query): readonly string[] => {
  const source = model.quorvelanMeta?.dialect;
  if ((!source || source === key) && withoutQuotes(given, key) === withoutQuotes(written, key)) return [];
  const wholeNumbers = listWholeNumbers(model);
  const isWhole = (expression: string): boolean => {
    const names = [...findNames(expression)];
    return names.length > 0 && names.every((name) => wholeNumbers.has(name)) && !/\d\.\d|\bcast\b|::/i.test(expression);
  };
  return (readSelectList(given)?.items ?? []).flatMap((item, place) => {
    const value = getValue(given, item);
    const found = meanings.flatMap(({ name, pattern, dialects, sameFor, alike = [], needsWhole }) => {
      const isSame = source ? [...dialects, ...alike].includes(source) : sameFor?.test(given);
      const calls = dialects.includes(key) && !isSame ? [...value.matchAll(pattern)] : [];
      return calls.some(([, operand = '']) => !needsWhole || isWhole(operand)) ? name : [];
    });
    return found.length > 0 ? `${item.name ? unquote(item.name) : place + 1} (${found.join(', ')})` : [];
  });
};

interface Meaning {
  readonly name: string;
  readonly pattern: RegExp;
  /** The databases in which it differs from others. */
  readonly dialects: readonly SpokenDialect[];
  /** Further databases in which it means the same as in these. */
  readonly alike?: readonly string[];
  /** A sign of such a database in a query whose source isn't known. */
  readonly sameFor?: RegExp;
  /** Whether only whole numbers lose something. */
  readonly needsWhole?: boolean;
}

const meanings: readonly Meaning[] = [
  // Some cut the decimals off.
  {
    name: 'avg',
    pattern: /\bavg\s*\(([^()]*)\)/gi,
    dialects: ['mssql', 'redshift'],
    alike: ['db2'],
    sameFor: /\[/,
    needsWhole: true,
  },
  {
    name: '/',
    pattern: /([\w."]+\s*\/\s*[\w."]+)/g,
    dialects: ['mssql', 'redshift'],
    alike: ['postgres', 'db2', 'teradata'],
    sameFor: /::|\[/,
    needsWhole: true,
  },
  // With a natural base, with 10, or with one that is given.
  { name: 'log', pattern: /\blog\s*\(/gi, dialects: ['mssql'], alike: ['mysql', 'mariadb', 'db2'] },
  { name: 'log', pattern: /\blog\s*\(/gi, dialects: ['redshift'], alike: ['postgres', 'teradata'] },
  { name: 'log', pattern: /\blog\s*\(/gi, dialects: ['snowflake'], alike: ['oracle', 'hive'] },
  // With an empty part, the whole text is empty, or only that part is.
  {
    name: 'concat',
    pattern: /\bconcat\s*\(/gi,
    dialects: ['snowflake', 'redshift'],
    alike: ['mysql', 'mariadb', 'db2', 'hive', 'teradata'],
    sameFor: /`/,
  },
  // The first week of a year has one day or four.
  {
    name: 'week',
    pattern: /\b(?:week\s*\(|datepart\s*\(\s*(?:week|wk|ww)\b)/gi,
    dialects: ['mssql', 'snowflake', 'redshift'],
  },
  // Whole years, or each New Year.
  { name: 'timestampdiff', pattern: /\btimestampdiff\s*\(/gi, dialects: ['snowflake'] },
];

/** The same without blanks and the quotes that the database has itself. */
const withoutQuotes = (sql: string, key: SpokenDialect): string =>
  sql.replaceAll(key === 'mssql' ? /[\s"[\]]/g : /[\s"]/g, '').toLowerCase();

/** In small letters, the names that only columns with whole numbers have. */
const listWholeNumbers = memoize(({ collections = [] }: Model): ReadonlySet<string> => {
  const fields = collections.flatMap(({ properties = [] }) => properties);
  const isWhole = (field: (typeof fields)[number]): boolean =>
    /int|serial/i.test(textOf(field.childType) ?? typeOf(field));
  const others = new Set(fields.filter((field) => !isWhole(field)).map((field) => nameInSmallLetters(field)));
  return new Set(fields.map((field) => nameInSmallLetters(field)).filter((name) => !others.has(name)));
});
