import { type MarkerKind, markers } from './markers.ts';

/** A text that may use the groups of the pattern (`ObjectId("$1")`), or a function of the match and its groups. */
type MarkerSerializer = string | ((match: string, ...groups: string[]) => string);
export type MarkerSerializers = { readonly [Kind in MarkerKind | 'default']?: MarkerSerializer };

/** JSON text with an indent of 4, in which the serializers write the values that marker strings stand for. */
export const decodeBsonValuesByDecorators = (value: unknown, serializers: MarkerSerializers): string => {
  // One pass through JSON first: what JSON can't hold is dropped, as everywhere.
  const plain = JSON.stringify(value, undefined, 4) ?? '';
  return plain.includes('$__') ? write({ value: JSON.parse(plain), serializers, indent: '' }) : plain;
};

interface Writing {
  readonly value: unknown;
  readonly serializers: MarkerSerializers;
  readonly indent: string;
}

const write = ({ value, serializers, indent }: Writing): string => {
  if (typeof value === 'string') return writeText(value, serializers);
  if (value === null || typeof value !== 'object') return JSON.stringify(value);

  const inner = `${indent}    `;
  const writeItem = (item: unknown) => write({ value: item, serializers, indent: inner });
  const items = Array.isArray(value)
    ? value.map(writeItem)
    : Object.entries(value).map(([key, member]) => `${JSON.stringify(key)}: ${writeItem(member)}`);
  const [open, close] = Array.isArray(value) ? '[]' : '{}';
  return items.length === 0 ? `${open}${close}` : `${open}\n${inner}${items.join(`,\n${inner}`)}\n${indent}${close}`;
};

const writeText = (text: string, serializers: MarkerSerializers): string => {
  const kind = text.includes('$__') ? markerKinds.find((candidate) => patterns[candidate].test(text)) : undefined;
  const serializer = kind && (serializers[kind] ?? serializers.default);
  if (!kind || serializer === undefined) return JSON.stringify(text);
  // `replace` takes either form, but its type has no signature for both.
  return text.replace(patterns[kind], serializer as string);
};

// A text that only mentions a marker is a text. The flag lets a dot stand for a line break: code has several lines.
const marked = (kind: MarkerKind, content: string) => new RegExp(`^\\${markers[kind]}${content}$`, 's');
const number = '(-?[0-9]+(?:\\.[0-9]+)?(?:[eE][+-]?[0-9]+)?)';

/** In the order in which a text is tried. */
const patterns: Readonly<Record<MarkerKind, RegExp>> = {
  objectId: marked('objectId', '(.*)'),
  timestamp: marked('timestamp', '([0-9]+)(,[0-9]+)?'),
  regexp: marked('regexp', '/(.+)/([a-z]*)'),
  binary: marked('binary', '[0-9]*_(.*)'),
  jsScope: marked('jsScope', '(.*)'),
  js: marked('js', '(.*)'),
  minKey: marked('minKey', '(.*)'),
  maxKey: marked('maxKey', '(.*)'),
  date: marked('date', '(.*)'),
  integer32: marked('integer32', number),
  integer64: marked('integer64', number),
  double: marked('double', number),
  decimal128: marked('decimal128', number),
};
const markerKinds = Object.keys(patterns) as readonly MarkerKind[];
