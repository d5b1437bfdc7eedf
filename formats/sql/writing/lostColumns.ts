import { memoize } from '../../../common/memoize.ts';
import type { TreeItem } from '../../../model/field.ts';
import { nameInSmallLetters } from '../../../modelling/items/idToNames.ts';
import { replaceNames, splitIntoTokens, toName, unquote } from './expressions.ts';
import { reservedWords } from './providers/reservedWords.ts';

/**
 * The names in an expression that may only be columns, and that the table doesn't have. A database would refuse the table
 * for them. Where a word may also be a type, a part of a date or a function, it is taken for that.
 */
export const findLostColumns = (expression: string, table: TreeItem): readonly string[] => {
  const columns = listNames(table);
  const tokens = splitIntoTokens(expression);
  const lost: string[] = [];
  replaceNames(expression, (name, place) => {
    if (!columns.has(name) && isColumn(tokens, place, nameInSmallLetters(table)))
      lost.push(unquote(tokens[place] ?? ''));
    return undefined;
  });
  return lost;
};

export const findLostColumn = (expression: string, table: TreeItem): string | undefined =>
  findLostColumns(expression, table)[0];

const listNames = memoize(
  ({ properties = [] }: TreeItem): ReadonlySet<string> => new Set(properties.map((field) => nameInSmallLetters(field))),
);

const isColumn = (tokens: readonly string[], place: number, tableName: string): boolean => {
  const token = tokens[place] ?? '';
  if (!/^["`[]?[\p{L}_]/u.test(token)) return false;

  const [owner, before, after] = [-2, -1, 1].map((distance) => toName(tokens[place + distance]));
  if (before === '.') return owner === tableName;
  // What follows a dot or an arrow is in something else: the function of a schema, or a named operand.
  if (after === '.' || after === ':' || (after === '=' && tokens[place + 2] === '>')) return false;
  const isFirstOfSeveral = before === '(' && (after === ',' || after === 'from');
  if (beforeOthers.has(before ?? '') || (isFirstOfSeveral && withParts.test(owner ?? ''))) return false;
  if (isBesideOperand(tokens, place) || (before === '(' && isType(tokens, place - 2))) return false;
  if (/^["`[]/.test(token)) return true;

  const isPart = dateParts.has(token.toLowerCase()) && tokens.some((each) => withParts.test(toName(each)));
  return !isPart && !otherWords.has(token.toLowerCase()) && !reservedWords.has(token.toUpperCase());
};

/**
 * No column stands beside another operand without an operator between them. It belongs to the language then:
 * `char CHARACTER SET utf8mb4`, `'$.price' RETURNING number`, `interval 1 WEEK`.
 */
const isBesideOperand = (tokens: readonly string[], place: number): boolean => {
  const [before = '', after = ''] = [tokens[place - 1], tokens[place + 1]];
  return (
    (/^[)\]"`[\p{L}\p{N}_]/u.test(before) && !operators.has(before.toLowerCase())) ||
    (/^["`\p{L}\p{N}_]/u.test(after) && !operators.has(after.toLowerCase()))
  );
};

/** What a type has in brackets isn't a column: `::public.geometry(Point, 4326)`. */
const isType = (tokens: readonly string[], place: number): boolean =>
  tokens[place - 1] === '.' ? isType(tokens, place - 2) : beforeOthers.has(toName(tokens[place - 1]));

const wordsOf = (text: string): ReadonlySet<string> => new Set(text.split(/\s+/));

/** Words that may stand before or after a column. */
const operators =
  wordsOf(`and or xor not is in like ilike rlike regexp similar to between case when then else end div mod
  collate at zone from for as using placing escape distinct both leading trailing binary isnull notnull separator over
  persisted`);

/** What stands before a type, a collation or a unit. */
const beforeOthers = wordsOf(': as collate interval using');

/** Functions whose operands are also types and parts of dates: `CONVERT(date, sold)`, `DATEPART(year, sold)`. */
const withParts = /^(?:try_)?(?:convert|extract|trim|trunc|(?:date|time|last_day|next_day)\w*)$/;

const dateParts = wordsOf(`year yyyy yy y quarter qq q month mm mon m dayofyear doy dy day dd d week wk ww w weekday
  dayofweek dow dw iso_week isoweek isowk isoww hour hh h minute mi n second ss s millisecond ms microsecond mcs nanosecond
  ns tzoffset tz epoch`);

const otherWords =
  wordsOf(`at time zone escape next value of separator placing within over partition unknown div mod xor
  both leading trailing sysdate systimestamp system_user session_user current_role rownum level persisted
    signed unsigned max nfc nfd nfkc nfkd`);
