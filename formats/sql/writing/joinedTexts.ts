import { withoutEnclosingBrackets } from './expressions.ts';
import { typePattern, valuePattern } from './samples.ts';

/** Names of columns in small letters, by what the columns hold. Those of different tables may share a name. */
export interface ColumnKinds {
  readonly texts: ReadonlySet<string>;
  readonly dates: ReadonlySet<string>;
  /** Numbers and everything else. */
  readonly values: ReadonlySet<string>;
}

/**
 * Converts what is joined to a text, for databases that join with a plus and would add up numbers and dates instead:
 * `code || '-' || n`.
 * @param readName finds the name for which a number in quotes stands
 */
export const joinAsTexts = (
  sql: string,
  { texts, dates, values }: ColumnKinds,
  readName: (name: string) => string,
): string => {
  const convert = (value: string, casts: string, inside: string): string => {
    const column = readName(/^\(*(?:[\w"]+\.)*([\w"]+)\)*$/.exec(value)?.[1] ?? '').toLowerCase();
    const castTo = castByName.exec(value)?.[1] ?? 'text';
    const isDate = dates.has(column) || dateCall.test(value) || /^(?:date|time)/i.test(castTo);
    const isValue =
      isDate ||
      !/char|text|string|clob/i.test(castTo) ||
      /^\d/.test(value) ||
      values.has(column) ||
      valueCall.test(value) ||
      calculation.test(value);
    const isText =
      value.startsWith("'") || !casts || (textCast.test(casts) && (texts.has(column) || textCall.test(value)));
    if (!isValue && isText) return inside + casts;

    const others = casts.replace(textCast, '');
    const whole = others ? inside + others : withoutEnclosingBrackets(inside);
    // Without a style, the result would depend on the session, and computed columns couldn't be stored.
    return `CONVERT(NVARCHAR(4000), ${whole}${isDate ? ', 121' : ''})`;
  };
  const write = (code: string): string =>
    code.replace(operand, (_, value: string, casts: string, place: number) => {
      const inside = value.replace(/(?<=^[^(]*\()[^]*(?=\)$)/, write);
      const end = place + value.length + casts.length;
      const isJoined =
        /\|\|\s*$/.test(code.slice(Math.max(0, place - 99), place)) || /^\s*\|\|/.test(code.slice(end, end + 99));
      return isJoined ? convert(value, casts, inside) : inside + casts;
    });
  return sql.includes('||') ? write(sql) : sql;
};

const operand = new RegExp(
  String.raw`(?<![\w.:"'])('\d+'|\d+(?:\.\d+)?|current (?:date|time|timestamp)\b|${valuePattern})((?:::${typePattern})*)`,
  'gi',
);

const textCast = /::(?:text|citext|bpchar|string|character(?: varying)?|n?(?:var)?char)(?:\(\d+\))?$/i;

/** Functions that give a text, so that a cast to one changes nothing. */
const textCall =
  /^\(*(?:upper|lower|initcap|[lrb]?trim|left|right|substr(?:ing)?|replace|concat(?:_ws)?|format|to_char|[lr]pad|repeat|chr)\(/i;

const dateCall = /^\(*(?:current[ _](?:date|time|timestamp)\b|(?:now|getdate|date_trunc)\()/i;

/** Functions that give a number. */
const valueCall =
  /^\(*(?:length|char_length|character_length|extract|date_part|round|floor|ceil|ceiling|abs|mod|count|sum|avg|year|month|day|nextval)\(/i;

/** The type behind the last AS: `CAST(a AS int)` */
const castByName = /^\(*cast\([^]*\bas\s+(\w+)/i;

/** `(a + 1)` */
const calculation = /^\([^'|]*[-+*/%][^'|]*\)$/;
