import { argument } from './samples.ts';

/** The functions' names for the parts of a formatted time. */
const parts = {
  to_char: ['YYYY', 'YY', 'MM', 'DD', 'HH24', 'MI', 'SS'],
  date_format: ['%Y', '%y', '%m', '%d', '%H', '%i', '%s'],
  format: ['yyyy', 'yy', 'MM', 'dd', 'HH', 'mm', 'ss'],
};

export type DateWriter = keyof typeof parts;

/** Rewrites `to_char(day, 'YYYY-MM')` as `FORMAT(day, 'yyyy-MM')`. A format with other parts stays as it is. */
export const writeDatesBy = (writer: DateWriter, sql: string): string =>
  sql.replace(call, (all, name: string, start: string, format: string) => {
    const from = name.toLowerCase() as DateWriter;
    const written = from === writer ? undefined : rewrite(format, parts[from], parts[writer]);
    return written === undefined ? all : `${writer.toUpperCase()}${start}'${written}'`;
  });

/** Db2's `'2024-01-31-23.59.59.5'`, which no other database takes for a time, in quotes or without them. */
export const withPlainTime = (text: string): string =>
  text.replace(/^('?\d{4}-\d\d-\d\d)-(\d\d)\.(\d\d)\.(\d\d(?:\.\d+)?'?)$/, '$1 $2:$3:$4');

const call = new RegExp(
  String.raw`(?<![\w.])(to_char|date_format|format)(\s*\(${argument},\s*)'([^']+)'(?:::text)?(?=\s*\))`,
  'gi',
);

const rewrite = (format: string, from: readonly string[], to: readonly string[]): string | undefined => {
  const isSmall = from === parts.to_char && format === format.toLowerCase();
  const known = isSmall ? from.map((part) => part.toLowerCase()) : from;
  let written = '';
  for (let rest = format; rest;) {
    const place = known.findIndex((part) => rest.startsWith(part));
    const length = place < 0 ? 1 : (known[place]?.length ?? 1);
    if (place < 0 && /^[\w%]/.test(rest)) return undefined;
    written += place < 0 ? rest.charAt(0) : to[place];
    rest = rest.slice(length);
  }
  return written;
};
