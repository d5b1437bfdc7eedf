export type Rows = readonly (readonly string[])[];

/** For a spreadsheet: with the mark by which it knows UTF-8, and without a cell that it would run as a formula. */
export const writeCsv = (rows: Rows): string =>
  `\uFEFF${rows.map((row) => `${row.map(toCell).join(',')}\r\n`).join('')}`;

const toCell = (value: string): string => {
  const text = value.replace(/^[=+\-@\t\r]/, "'$&");
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
};

/** The first line tells whether commas, semicolons or tabs stand between the cells. Empty lines are left out. */
export const readCsv = (content: string): Rows => {
  const text = content.replace(/^\uFEFF/, '');
  const separator = /^[^,;\t\n]*([,;\t])/.exec(text)?.[1] ?? ',';
  const cells = new RegExp(String.raw`(?:"((?:[^"]|"")*)"|([^${separator}\r\n]*))(${separator}|\r?\n|\r|$)`, 'gy');

  const rows: string[][] = [[]];
  for (const [, quoted, plain = '', end] of text.matchAll(cells)) {
    rows.at(-1)?.push(quoted?.replaceAll('""', '"') ?? plain);
    if (end !== separator) rows.push([]);
  }
  return rows.filter((row) => row.some(Boolean));
};
