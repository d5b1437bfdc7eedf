/*
 * Recognizes texts that hold a date, a time or a duration and names their notation. A text must
 * first pass a cheap check of its length and beginning, then the entries of the table are tried in
 * order, each through its own pattern or a check of the validator.
 */
import { formats as validatorFormats } from '../draft04/formats.ts';

/** The notation of a date, a time or a duration: "YYYY-MM-DD hh:mm:ss.nnn". Nothing for any other text. */
export const detectDateTimeFormat = (value: string): DateTimeFormat | undefined =>
  value.length <= 64 && beginning.test(value) ? formats.find(({ accepts }) => accepts(value)) : undefined;

export interface DateTimeFormat {
  readonly kind: 'date' | 'time' | 'dateTime' | 'duration';
  readonly format: string;
  readonly accepts: (text: string) => boolean;
}

/** Rules out nearly all texts before the twelve patterns are tried. */
const beginning = /^(\d{4}-|\d\d:|[+-]?P[\dT])/i;

const time = String.raw`\d\d:\d\d:\d\d`;
const moment = String.raw`\d{4}-\d\d-\d\d[T ]${time}`;
const zone = String.raw`(Z|[+|-]\d\d:?\d\d)`;
/**
 * The lookaheads demand a digit after "P" or "PT" and after "T": "PT5M" fits, but "P" and "P1DT"
 * don't.
 */
const duration = String.raw`[+-]?P(?=T?\d)(\d+Y)?(\d+M)?(\d+[DW])?(T(?=\d)(\d+H)?(\d+M)?(\d+(\.\d+)?S)?)?`;

/**
 * The pattern is compiled once and, without a global flag, keeps no position between calls.
 */
const whole = (source: string): DateTimeFormat['accepts'] => {
  const pattern = new RegExp(`^${source}$`, 'i');
  return (text) => pattern.test(text);
};

const ofValidator =
  (name: string): DateTimeFormat['accepts'] =>
  (text) =>
    validatorFormats[name]?.accepts(text) === true;

/** The first that fits is taken. */
const table: readonly (readonly [DateTimeFormat['kind'], string, DateTimeFormat['accepts']])[] = [
  ['dateTime', 'YYYY-MM-DD hh:mm:ss.nnnZ', whole(String.raw`${moment}\.\d{3}${zone}`)],
  ['dateTime', 'YYYY-MM-DD hh:mm:ss.nnnnnnZ', whole(String.raw`${moment}\.\d+${zone}`)],
  ['dateTime', 'YYYY-MM-DD hh:mm:ss.nnn', whole(String.raw`${moment}\.\d{3}`)],
  ['dateTime', 'YYYY-MM-DD hh:mm:ss.nnnnnn', whole(String.raw`${moment}\.\d{6}`)],
  ['dateTime', 'YYYY-MM-DD hh:mm:ss.nnnnnnnnn', whole(String.raw`${moment}\.\d+`)],
  ['dateTime', 'YYYY-MM-DD hh:mm:ss', ofValidator('date-time')],
  ['date', 'YYYY-MM-DD', ofValidator('date')],
  ['duration', 'PnYnMnDTnHnMnS', whole(duration)],
  ['time', 'hh:mm:ss.nnn', whole(String.raw`${time}\.\d{3}`)],
  ['time', 'hh:mm:ss.nnnnnn', whole(String.raw`${time}\.\d{6}`)],
  ['time', 'hh:mm:ss.nnnnnnnnn', whole(String.raw`${time}\.\d{9}`)],
  ['time', 'hh:mm:ss', ofValidator('time')],
];

/**
 * Order matters: a fraction of three digits also fits the later rows for any number of digits.
 * Without a zone, a date-time with four ends up as "nnnnnnnnn".
 */
const formats = table.map(([kind, format, accepts]) => ({ kind, format, accepts }));
