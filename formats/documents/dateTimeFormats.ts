/** How a text writes a date, a time or a duration: "YYYY-MM-DD hh:mm:ss.nnn". Nothing for any other text. */
export const detectDateTimeFormat = (value: string): DateTimeFormat | undefined =>
  value.length <= 64 && beginning.test(value) ? formats.find(({ pattern }) => pattern.test(value)) : undefined;

export interface DateTimeFormat {
  readonly kind: 'date' | 'time' | 'dateTime' | 'duration';
  readonly format: string;
  readonly pattern: RegExp;
}

/** Spares nearly all texts the twelve patterns. */
const beginning = /^(\d{4}-|\d\d:|[+-]?P[\dT])/i;

const date = String.raw`\d{4}-(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01])`;
const time = String.raw`([01]\d|2[0-3]):[0-5]\d:([0-5]\d|60)`;
const moment = `${date}[T ]${time}`;
const zone = String.raw`(Z|[+|-]\d\d:?\d\d)`;
const duration = String.raw`[+-]?P(?=T?\d)(\d+Y)?(\d+M)?(\d+[DW])?(T(?=\d)(\d+H)?(\d+M)?(\d+(\.\d+)?S)?)?`;

/** The first that fits is taken. */
const table: readonly (readonly [DateTimeFormat['kind'], string, string])[] = [
  ['dateTime', 'YYYY-MM-DD hh:mm:ss.nnnZ', String.raw`${moment}\.\d{3}${zone}`],
  ['dateTime', 'YYYY-MM-DD hh:mm:ss.nnnnnnZ', String.raw`${moment}\.\d+${zone}`],
  ['dateTime', 'YYYY-MM-DD hh:mm:ss.nnn', String.raw`${moment}\.\d{3}`],
  ['dateTime', 'YYYY-MM-DD hh:mm:ss.nnnnnn', String.raw`${moment}\.\d{6}`],
  ['dateTime', 'YYYY-MM-DD hh:mm:ss.nnnnnnnnn', String.raw`${moment}\.\d+`],
  ['dateTime', 'YYYY-MM-DD hh:mm:ss', `${moment}${zone}?`],
  ['date', 'YYYY-MM-DD', date],
  ['duration', 'PnYnMnDTnHnMnS', duration],
  ['time', 'hh:mm:ss.nnn', String.raw`${time}\.\d{3}`],
  ['time', 'hh:mm:ss.nnnnnn', String.raw`${time}\.\d{6}`],
  ['time', 'hh:mm:ss.nnnnnnnnn', String.raw`${time}\.\d{9}`],
  ['time', 'hh:mm:ss', String.raw`${time}(\.\d{1,7})?${zone}?`],
];

const formats = table.map(([kind, format, source]) => ({ kind, format, pattern: new RegExp(`^${source}$`, 'i') }));
