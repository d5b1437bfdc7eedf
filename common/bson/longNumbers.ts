/**
 * JavaScript rounds whole numbers beyond 2^53: 9223372036854775807, the greatest of 64 bits, becomes
 * 9223372036854775808. A model holds them as texts of their digits. Schemas and documents have a mark in front, which
 * tells them from texts, and lose both mark and quotes when they are printed.
 */
const mark = '$__number_';

/** A text of JSON with each such number as a text. */
export const quoteLongNumbers = (json: string): string => quote(json, '');

/** The same for a schema or a document. */
export const markLongNumbers = (json: string): string => quote(json, mark);

const quote = (json: string, before: string): string => {
  let [seen, isInText] = [0, false];

  return json.replace(
    /([[:,]\s*)(-?\d{16,}(?:\.\d+)?)(?![\w.])/g,
    (whole, start: string, digits: string, offset: number) => {
      const passed = json.slice(seen, offset);
      const line = passed.lastIndexOf('\n') + 1;
      // No text of JSON goes on in the next line.
      isInText = (line === 0 && isInText) !== (countQuotes(passed.slice(line)) % 2 === 1);
      seen = offset;
      return isInText || !isRounded(digits) ? whole : `${start}"${before}${digits}"`;
    },
  );
};

const countQuotes = (json: string): number => json.replace(/\\./g, '').split('"').length - 1;

const isRounded = (digits: string): boolean => String(Number(digits)) !== digits;

/** A number as a schema or a document has it. */
export const markLongNumber = (value: unknown): string | undefined => {
  const digits = typeof value === 'string' ? value.trim() : '';
  return /^-?\d{16,}(?:\.\d+)?$/.test(digits) && isRounded(digits) ? mark + digits : undefined;
};

/** Of YAML, while its text is still known. */
export const markLongScalar = (scalar: { value: unknown; readonly source?: string | undefined }): void => {
  if (typeof scalar.value === 'number') scalar.value = markLongNumber(scalar.source) ?? scalar.value;
};

export const getDigits = (value: unknown): string | undefined =>
  typeof value === 'string' && value.startsWith(mark) ? value.slice(mark.length) : undefined;

/** What a schema says, as a model holds it. */
export const unmarkLongNumbers = (value: unknown): unknown => {
  if (value === null || typeof value !== 'object') return getDigits(value) ?? value;
  const json = JSON.stringify(value);
  return json.includes(mark) ? JSON.parse(json.replaceAll(`"${mark}`, '"')) : value;
};

/** Printed JSON with each marked number as a number. */
export const printLongNumbers = (json: string): string =>
  json.includes(mark) ? json.replace(/(?<!\\)"\$__number_(-?\d+(?:\.\d+)?)"/g, '$1') : json;
