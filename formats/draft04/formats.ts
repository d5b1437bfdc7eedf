/**
 * A table of named text formats, each with a test and the words that describe a failure. Most
 * tests are regular expressions put together from smaller sources, and dates, hosts and short IPv6
 * addresses need some code around them.
 */
interface Format {
  readonly accepts: (text: string) => boolean;
  readonly desc: string;
}

const whole = (source: string) => {
  // The group makes both anchors hold for all alternatives. Without it, `a|b` would accept any
  // text that starts with `a`.
  const expression = new RegExp(`^(?:${source})$`);
  return (text: string) => expression.test(text);
};

const hoursAndMinutes = String.raw`(?:[01]\d|2[0-3]):[0-5]\d`;
/**
 * Second 60 is allowed for leap seconds.
 */
const clock = String.raw`${hoursAndMinutes}:(?:[0-5]\d|60)`;
const isTimeOfDay = whole(String.raw`[T ]${clock}(?:\.\d+)?(?:Z|[+-]${hoursAndMinutes})?`);

const isDate = (text: string): boolean => {
  // A month such as 13 gives an invalid date, whose day is NaN and equals nothing.
  const date = new Date(`${text}T00:00:00Z`);
  // A day beyond the end of its month would be read as one of the next month.
  return /^\d{4}-\d\d-\d\d$/.test(text) && date.getUTCDate() === Number(text.slice(8));
};

const isLabel = whole('(?!-)[A-Za-z0-9-]+(?<!-)');
const isHost = (text: string): boolean => {
  const labels = text.split('.');
  return labels.every(isLabel) && !/^\d/.test(labels.at(-1) ?? '');
};
const isLocalWord = whole("[A-Za-z0-9!#$%&'*+=/?^_`{|}~-]+");

const isEmail = (text: string): boolean => {
  const [local = '', host = '', ...rest] = text.split('@');
  // A second `@` ends up in `rest`. Without any, the host is empty and fails.
  return rest.length === 0 && local.split('.').every(isLocalWord) && isHost(host);
};

const isHostname = (text: string): boolean => isHost(text) && text.split('.').every(({ length }) => length <= 63);

const octet = String.raw`(?:25[0-5]|2[0-4]\d|1\d\d|\d\d?)`;
const quad = String.raw`(?:${octet}\.){3}${octet}`;
const group = '[0-9A-Fa-f]{1,4}';
const isFullIpv6 = whole(`(?:${group}:){7}${group}|(?:${group}:){6}${quad}`);

const isIpv6 = (text: string): boolean => {
  if (isFullIpv6(text)) return true;
  const parts = text.split(':');
  if (text.length > 45 || parts.length > 8 || !text.includes('::')) return false;

  // An IPv4 ending is one part but fills two groups, hence 7. For `fe80::1`, 8 - 2 gives six
  // zeros.
  const missing = (text.includes('.') ? 7 : 8) - parts.filter(Boolean).length;
  const zeros = Array.from({ length: missing }, () => '0').join(':');
  // Replaces the first `::` alone, so a second one makes the address fail.
  return isFullIpv6(text.replace('::', `:${zeros}:`).replace(/^:|:$/g, ''));
};

/**
 * The hyphen is missing here because the classes below add it last, where it forms no range.
 */
const uriCharacters = "A-Za-z0-9._~%!$&'()*+,;=:@/";

/** The formats that the validator knows by itself. */
export const formats: Readonly<Record<string, Format>> = {
  'date-time': {
    // A date alone leaves an empty rest, which is no time of day.
    accepts: (text) => isDate(text.slice(0, 10)) && isTimeOfDay(text.slice(10)),
    desc: 'not a valid date-time per RFC 3339 section 5.6 (use "date" for date-only or "time" for time-only)',
  },
  date: { accepts: isDate, desc: 'not a valid date' },
  time: { accepts: whole(String.raw`${clock}(?:\.\d{1,7})?`), desc: 'not a valid time' },
  duration: {
    accepts: whole(String.raw`/?[+-]?P?(\d+[Yy])?(\d+[Mm])?(\d+[DdWw])?[Tt]?(\d+[Hh])?(\d+|(\d+[Mm])?(\d+[Ss])?)`),
    desc: 'not a valid duration',
  },
  email: { accepts: isEmail, desc: 'not a valid email address' },
  hostname: { accepts: isHostname, desc: 'not a valid hostname per RFC 1034 Preferred Name Syntax' },
  ipv4: { accepts: whole(quad), desc: 'not a valid dotted-quad IPv4 address' },
  ipv6: { accepts: isIpv6, desc: 'not a valid IPv6 address per RFC 2373 section 2.2' },
  // A scheme consists of characters that a path may have, too.
  uri: {
    accepts: whole(String.raw`[[\]${uriCharacters}-]*(?:\?[${uriCharacters}?-]*)?(?:#[${uriCharacters}?-]*)?`),
    desc: 'not a valid URI',
  },
};
