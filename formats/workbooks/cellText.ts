import { isRecordOrList } from '../../common/records.ts';
import { tryParseJson } from '../../common/parseJson.ts';
import { deepPickBy, isBlank, isRecord } from '../../model/objects.ts';
import type { Cell } from './sheet.ts';

// A list is written as "a | b", a record as "key: value; other: value", and nested values as JSON. Texts that could be
// mistaken for something else are in quotes, such as a single "a, b", which a person would type for two. So everything that
// is written here can be read back.

/** A value as a person sees it in a cell. */
export const writeValue = (value: unknown): Cell => {
  if (value === undefined) return null;
  if (value === null) return 'null';
  if (Array.isArray(value))
    return value.map((each) => writeElement(each, value.length > 1 ? /\|/ : /[|,]/)).join(' | ');
  if (isRecord(value)) return writeRecord(value);
  return typeof value === 'number' || typeof value === 'boolean' ? value : String(value);
};

const writeElement = (element: unknown, marks: RegExp): string =>
  Array.isArray(element)
    ? `[${element.map((inner) => writeWord(inner, /["[\]|]/)).join(' | ')}]`
    : writeWord(element, marks);

const writeRecord = (record: Readonly<Record<string, unknown>>): string => {
  const members = Object.entries(record).filter(([, member]) => member !== undefined);
  if (members.some(([key]) => !isPlainKey(key))) return JSON.stringify(record);

  return members.map(([key, member]) => `${key}: ${member === '' ? '' : writeWord(member, /;/)}`).join('; ');
};

const isPlainKey = (key: string): boolean => /^[^\s:;{][^:;]*$/.test(key) && key.trim() === key;

const writeWord = (value: unknown, marks: RegExp): string => {
  if (isRecordOrList(value)) return JSON.stringify(deepPickBy(value, (member) => !isBlank(member)));
  if (typeof value !== 'string') return String(value);
  const isPlain = value !== '' && !/^["{[]/.test(value) && !marks.test(value) && readWord(value) === value;
  return isPlain ? value : JSON.stringify(value);
};

/** The elements of a list. */
export const readList = (text: string, mark: '|' | ',' = '|'): readonly unknown[] => {
  const elements: unknown[] = [];
  for (let place = 0; place <= text.length && text.trim() !== '';) {
    const end = findEnd(text, place, mark);
    elements.push(readElement(text.slice(place, end).trim()));
    place = end + 1;
  }
  return elements;
};

const readElement = (text: string): unknown => {
  const isList = text.startsWith('[') && text.endsWith(']');
  return isList ? (tryParseJson(text) ?? readList(text.slice(1, -1))) : readWord(text);
};

/** The members of a record. A part without a key belongs to the text before it: a person may have typed a semicolon. */
export const readRecord = (text: string): Readonly<Record<string, unknown>> => {
  const whole = text.startsWith('{') ? tryParseJson(text) : undefined;
  if (isRecord(whole)) return whole;

  const members: { readonly key: string; text: string }[] = [];
  for (let place = 0; place < text.length;) {
    const { 0: start = '', 1: key } = /^\s*([^\s:;][^:;]*):/.exec(text.slice(place)) ?? [];
    const end = findEnd(text, place + start.length, ';');
    const value = text.slice(place + start.length, end);
    const last = members.at(-1);
    if (key) members.push({ key, text: value });
    else if (last) last.text += `;${value}`;
    place = end + 1;
  }
  return Object.fromEntries(members.map((member) => [member.key, readWord(member.text.trim())]));
};

/** JSON, or a text without quotes. */
const readWord = (text: string): unknown => {
  const isJson = /^(?:["{[].*["}\]]|-?\d.*|true|false|null)$/s.test(text);
  return (isJson ? tryParseJson(text) : undefined) ?? (text === 'null' ? null : text.trim());
};

/** The end of the value that begins here: the next mark, but behind its JSON. */
const findEnd = (text: string, start: number, mark: string): number => {
  const { length } = /^\s*/.exec(text.slice(start))?.[0] ?? '';
  const begin = start + length;
  const behind = '"{['.includes(text[begin] ?? ' ') ? findJsonEnd(text, begin) : begin;
  const end = text.indexOf(mark, behind);
  const found = end < 0 ? text.length : end;
  // The value only looked like JSON at its start.
  if (text.slice(behind, found).trim() !== '' && behind !== begin) {
    const next = text.indexOf(mark, begin);
    return next < 0 ? text.length : next;
  }
  return found;
};

const findJsonEnd = (text: string, start: number): number => {
  let depth = 0;
  let isQuoted = false;
  for (let place = start; place < text.length; place += 1) {
    const letter = text[place] ?? '';
    if (isQuoted && letter === '\\') place += 1;
    else if (letter === '"') isQuoted = !isQuoted;
    else if (!isQuoted && '{['.includes(letter)) depth += 1;
    else if (!isQuoted && '}]'.includes(letter)) depth -= 1;
    if (!isQuoted && depth === 0) return place + 1;
  }
  return text.length;
};
