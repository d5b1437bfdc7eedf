import { memoize } from '../../../common/memoize.ts';
import type { TreeItem } from '../../../model/field.ts';
import { nameInSmallLetters } from '../../../modelling/items/idToNames.ts';
import { replaceNames, splitIntoTokens, toName, unquote } from './expressions.ts';
import { reservedWords } from './providers/reservedWords.ts';

/**
 * The first name in an expression that may only be a column, and that the table doesn't have. A database would refuse
 * the table for it. Where a word may also be a type, a part of a date or a function, it is taken for that.
 */
export const findLostColumn = (expression: string, table: TreeItem): string | undefined => {
  const columns = listNames(table);
  const tokens = splitIntoTokens(expression);
  let lost: string | undefined;
  replaceNames(expression, (name, place) => {
    if (lost === undefined && !columns.has(name) && isColumn(tokens, place, nameInSmallLetters(table)))
      lost = unquote(tokens[place] ?? '');
    return undefined;
  });
  return lost;
};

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
  if (/^["`[]/.test(token)) return true;

  const isPart = dateParts.has(token.toLowerCase()) && tokens.some((each) => withParts.test(toName(each)));
  return !isPart && !otherWords.has(token.toLowerCase()) && !reservedWords.has(token.toUpperCase());
};

const wordsOf = (text: string): ReadonlySet<string> => new Set(text.split(/\s+/));

/** What stands before a type, a collation or a unit. */
const beforeOthers = wordsOf(': as collate interval using');

/** Functions whose operands are also types and parts of dates: `CONVERT(date, sold)`, `DATEPART(year, sold)`. */
const withParts = /^(?:try_)?(?:convert|extract|trim|trunc|(?:date|time|last_day|next_day)\w*)$/;

const dateParts = wordsOf(`year yyyy yy y quarter qq q month mm mon m dayofyear doy dy day dd d week wk ww w weekday
  dayofweek dow dw iso_week isoweek isowk isoww hour hh h minute mi n second ss s millisecond ms microsecond mcs nanosecond
  ns tzoffset tz epoch`);

const otherWords =
  wordsOf(`at time zone escape next value of separator placing within over partition unknown div mod xor
  both leading trailing sysdate systimestamp system_user session_user current_role rownum level persisted`);
