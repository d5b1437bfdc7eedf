/*
 * Decides whether a text has a format, with patterns that match the whole text and partly share
 * pieces for dates, times, host labels and pointers. Only regex and ipv6 are left to a parser.
 */
import { ownValue } from '../../../model/objects.ts';
import { isExpression, toText } from './expressions.ts';

const date = String.raw`\d{4}-(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01])`;
/**
 * The offset is required: 15:06:21 fails, 15:06:21Z passes. Second 60 is allowed for leap seconds.
 */
const time = String.raw`([01]\d|2[0-3]):[0-5]\d:([0-5]\d|60)(\.\d+)?(z|[+-]([01]\d|2[0-3]):?[0-5]\d)`;
/**
 * A first character, up to 61 more and a last one give at most 63, with no hyphen at either end.
 */
const hostLabel = '[a-z0-9]([a-z0-9-]{0,61}[a-z0-9])?';
const pointer = '(/([^~/]|~[01])*)*';

/**
 * Without a g flag, these shared expressions keep no position between calls of test.
 */
const formats: Readonly<Record<string, RegExp>> = {
  date: new RegExp(`^${date}$`),
  time: new RegExp(`^${time}$`, 'i'),
  'date-time': new RegExp(`^${date}[t ]${time}$`, 'i'),
  duration: /^P(?!$)((\d+Y)?(\d+M)?(\d+D)?(T(?=\d)(\d+H)?(\d+M)?(\d+(\.\d+)?S)?)?|\d+W)$/,
  email: new RegExp(String.raw`^[^\s@]+@${hostLabel}(\.${hostLabel})*$`, 'i'),
  'idn-email': /^[^\s@]+@[^\s@]+$/,
  hostname: new RegExp(String.raw`^(?=.{1,253}$)${hostLabel}(\.${hostLabel})*$`, 'i'),
  'idn-hostname': /^[^\s/@:]{1,253}$/,
  ipv4: /^((25[0-5]|2[0-4]\d|1?\d?\d)(\.(?!$)|$)){4}$/,
  uri: /^[a-z][a-z\d+.-]*:\S+$/i,
  iri: /^[a-z][a-z\d+.-]*:\S+$/i,
  'uri-reference': /^\S*$/,
  'iri-reference': /^\S*$/,
  'uri-template': /^([^\s{}]|\{[^\s{}]+\})*$/,
  uuid: /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i,
  'json-pointer': new RegExp(`^${pointer}$`),
  'relative-json-pointer': new RegExp(String.raw`^(0|[1-9]\d*)(#|${pointer})$`),
};

/** Whether a value violates a format of JSON Schema. Unknown formats allow any value. */
export const breaksFormat = (format: unknown, value: unknown): boolean => {
  if (typeof format !== 'string') return false;
  if (format === 'regex') return !isExpression(value);
  if (format === 'ipv6') return !URL.canParse(`http://[${String(value)}]`);
  // An unknown format gives undefined here, which isn't false, so its value isn't marked.
  return ownValue(formats, format)?.test(toText(value)) === false;
};
