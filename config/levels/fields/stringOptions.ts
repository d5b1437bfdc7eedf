/**
 * Supplies the choices for the format, content encoding and media type of texts; the lists of
 * formats are kept per draft and looked up through stringFormats.
 */
const draft04Formats = ['', 'date-time', 'date', 'time', 'email', 'hostname', 'ipv4', 'ipv6', 'uri', 'duration'];

/**
 * Complete in itself, like the lists of the other drafts. Nothing merges them, so a format that
 * several drafts have must be repeated in each.
 */
const draft06Formats = [
  '',
  'date-time',
  'date',
  'time',
  'email',
  'hostname',
  'ipv4',
  'ipv6',
  'uri',
  'uri-reference',
  'uri-template',
  'json-pointer',
];

const draft07Formats = [
  '',
  'date-time',
  'date',
  'time',
  'email',
  'idn-email',
  'hostname',
  'idn-hostname',
  'ipv4',
  'ipv6',
  'uri',
  'uri-reference',
  'iri',
  'iri-reference',
  'uri-template',
  'json-pointer',
  'relative-json-pointer',
  'regex',
];

/**
 * Has the formats of draft-07 plus duration and uuid, 20 entries instead of 18.
 */
const draft2019Formats = [
  '',
  'date-time',
  'date',
  'time',
  'duration',
  'email',
  'idn-email',
  'hostname',
  'idn-hostname',
  'ipv4',
  'ipv6',
  'uri',
  'uri-reference',
  'iri',
  'iri-reference',
  'uri-template',
  'uuid',
  'json-pointer',
  'relative-json-pointer',
  'regex',
];

/** The formats of texts, by the draft of JSON Schema that introduced them. */
export const stringFormats = {
  'draft-04': draft04Formats,
  'draft-06': draft06Formats,
  'draft-07': draft07Formats,
  '2019-09': draft2019Formats,
} as const;

export const contentEncodings: readonly string[] = ['', '7bit', '8bit', 'binary', 'quoted-printable', 'base64'];

export const contentMediaTypes: readonly string[] = [
  '',
  'application/json',
  'application/octet-stream',
  'application/xml',
  'image/gif',
  'image/jpeg',
  'image/png',
  'text/html',
  'text/plain',
  'text/xml',
];
