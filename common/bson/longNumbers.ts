import { tryParseJson } from '../parseJson.ts';

/**
 * JavaScript rounds numbers with many digits: 9223372036854775807, the greatest of 64 bits, becomes 9223372036854775808,
 * and 999999999999999.99 becomes a whole number. A model holds them as texts of their digits. Schemas and documents have
 * a mark in front, which tells them from texts, and lose both mark and quotes when they are printed.
 */
const mark = '$__number_';

/** A text of JSON with each such number as a text. */
export const quoteLongNumbers = (json: string): string => quote(json, '');

/** The same for a schema or a document. */
export const markLongNumbers = (json: string): string => quote(json, mark);

const quote = (json: string, before: string): string => {
  let seen = 0;
  let isInText = false;

  return json.replace(
    /(^\s*|[[:,]\s*)(-?\d[\d.eE+-]{15,}|-?\d[\d.]*[eE][+-]?\d{3,})(?![\w.+-])/g,
    (whole, start: string, digits: string, offset: number) => {
      if (!isRounded(digits)) return whole;
      const passed = json.slice(seen, offset);
      const line = passed.lastIndexOf('\n') + 1;
      // No text of JSON goes on in the next line.
      isInText = (line === 0 && isInText) !== (countQuotes(passed.slice(line)) % 2 === 1);
      seen = offset;
      return isInText ? whole : `${start}"${before}${digits}"`;
    },
  );
};

const countQuotes = (json: string): number => json.replace(/\\./g, '').split('"').length - 1;

/** The number that a text says, or the text where a number would lose digits or be printed without them: "1e+21". */
export const toExactNumber = (text: string): number | string => {
  const number = Number(text);
  return (Number.isInteger(number) && !Number.isSafeInteger(number)) || isRounded(text) ? text : number;
};

/** Whether a text is a number that JavaScript can't hold. */
export const isRounded = (text: string): boolean => {
  const number = Number(text);
  if (String(number) === text) return false;
  const digits = normalize(text);

  // Some programs print fractions with all 17 digits that tell them apart, where JavaScript needs fewer.
  return digits !== undefined && digits !== normalize(String(number)) && digits !== normalize(number.toPrecision(17));
};

/** The same for each way to write a number: "12e-1" for 1.20 and 0.12e1. */
const normalize = (text: string): string | undefined => {
  const [whole, sign = '', integer = '', fraction = '', exponent = '0'] = numberShape.exec(text) ?? [];
  if (whole === undefined) return undefined;
  const digits = integer + fraction;
  // A pattern for the zeros at the end would be slow for a very long number.
  let end = digits.length;
  while (digits[end - 1] === '0') end -= 1;
  const power = Number(exponent) - fraction.length + digits.length - end;

  return end === 0 ? '' : `${sign}${digits.slice(0, end).replace(/^0+/, '')}e${power}`;
};

const numberShape = /^(-?)(0|[1-9]\d*)(?:\.(\d+))?(?:[eE]([+-]?\d+))?$/;

/** A number as a schema or a document has it. */
export const markLongNumber = (value: unknown): string | undefined => {
  const digits = typeof value === 'string' ? value.trim().replace(/^(?:\+|(-))?0*(?=\d)/, '$1') : '';
  return isRounded(digits) ? mark + digits : undefined;
};

/** Visits the scalars of YAML, while their text is still known. A key is a text in any case. */
export const markLongScalar = (
  place: unknown,
  scalar: { value: unknown; readonly source?: string | undefined },
): void => {
  const marked = typeof scalar.value === 'number' ? markLongNumber(scalar.source) : undefined;
  if (marked) scalar.value = place === 'key' ? scalar.source : marked;
};

/** Scripts print them as they are, so a text that only begins with the mark has none. */
export const getDigits = (value: unknown): string | undefined => {
  const digits = typeof value === 'string' && value.startsWith(mark) ? value.slice(mark.length) : '';
  return numberShape.test(digits) ? digits : undefined;
};

/** What a schema says, as a model holds it. */
export const unmarkLongNumbers = (value: unknown): unknown => {
  if (value === null || typeof value !== 'object') return getDigits(value) ?? value;
  const json = JSON.stringify(value);
  return json.includes(mark) ? JSON.parse(json.replaceAll(`"${mark}`, '"')) : value;
};

/** What a text says as JSON, with its long numbers marked. What is no JSON, or no text, stays as it is. */
export const parseMarkedJson = (value: unknown): unknown => {
  const parsed = typeof value === 'string' ? tryParseJson(markLongNumbers(value)) : undefined;
  return parsed === undefined ? value : parsed;
};

/** Data as JSON of one line, in which marked numbers are numbers. */
export const printMarkedJson = (value: unknown): string => printLongNumbers(JSON.stringify(value) ?? '');

/** Printed JSON with each marked number as a number. */
export const printLongNumbers = (json: string): string =>
  json.includes(mark) ? json.replace(/(?<!\\)"\$__number_(-?\d[\d.eE+-]*)"/g, '$1') : json;

/** The same for YAML, in which marked numbers stand without quotes. */
export const printLongScalars = (yaml: string): string => yaml.replaceAll(mark, '');
