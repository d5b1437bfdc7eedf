// In the file, a date is a number: days since the end of 1899, or since 1904. Only its format shows that it is a date.

/** The formats for dates that are built into every spreadsheet program. */
const builtIn: readonly (readonly [first: number, last: number])[] = [
  [14, 22],
  [27, 36],
  [45, 47],
  [50, 58],
];

/** @param code only for a format that is defined in the file */
export const isDateFormat = (id: number, code: string | undefined): boolean =>
  code === undefined
    ? builtIn.some(([first, last]) => id >= first && id <= last)
    : /[dmyhs]/i.test(code.replace(/"[^"]*"|\\.|_.|\[(?![hms]+\])[^\]]*\]|General/gi, ''));

/** "2026-05-17", "2026-05-17 08:30:00" or "08:30:00". */
export const writeDate = (days: number, hasLaterStart: boolean): string => {
  const start = Date.UTC(1899, 11, 30) / 1000 + (hasLaterStart ? 1462 * 86_400 : 0);
  const date = new Date((start + Math.round(days * 86_400)) * 1000);
  if (Number.isNaN(date.getTime())) return String(days);
  const [day = '', time = ''] = date.toISOString().replace(/\..*$/, '').split('T');
  if (days < 1) return time;
  return time === '00:00:00' ? day : `${day} ${time}`;
};
