/** JSON data whose long texts stand apart from the rest, each once. */
export interface PackedTexts {
  /** The data as JSON, with the mark and a number in place of each long text. */
  readonly shape: string;
  readonly mark: string;
  readonly texts: string;
  readonly lengths: readonly number[];
}

/**
 * For data that is mostly texts full of quotes, many of them repeated. Escaping those at each border between two
 * processes takes longer than making them did; one long text crosses as it is.
 */
export const packTexts = (data: unknown): PackedTexts => {
  const mark = crypto.randomUUID();
  const numbers = new Map<string, number>();
  const shape = JSON.stringify(data ?? null, (_key, value: unknown) => {
    if (typeof value !== 'string' || value.length < shortestPacked) return value;
    if (!numbers.has(value)) numbers.set(value, numbers.size);
    return `${mark}${numbers.get(value)}`;
  });
  const texts = [...numbers.keys()];

  return { shape, mark, texts: texts.join(''), lengths: texts.map(({ length }) => length) };
};

const shortestPacked = 200;

export const unpackTexts = ({ shape, mark, texts, lengths }: PackedTexts): unknown => {
  let end = 0;
  const separate = lengths.map((length) => texts.slice(end, (end += length)));

  // A second argument of `JSON.parse` would do the same in more than twice the time.
  const fill = (value: unknown): unknown => {
    if (typeof value === 'string') return value.startsWith(mark) ? separate[Number(value.slice(mark.length))] : value;
    if (typeof value !== 'object' || value === null) return value;
    const members = value as Record<string, unknown>;
    for (const key of Object.keys(members)) members[key] = fill(members[key]);
    return members;
  };
  return fill(JSON.parse(shape));
};
