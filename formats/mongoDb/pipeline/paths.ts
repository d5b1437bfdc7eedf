/**
 * The fields of the documents at one point of a pipeline: from their paths before a rename to those after it. Nothing
 * where that isn't the same for all documents.
 */
export type Paths = ReadonlyMap<string, string | undefined>;

/** A rename that can't be followed for certain. Half followed, a query would give wrong results in silence. */
export class UnclearRename extends Error {}

export const noPaths: Paths = new Map();

/** The path that a query has to say now. Below a field that isn't known, names stay. */
export const follow = (paths: Paths, path: string): string => {
  const names = path.split('.');
  for (let length = names.length; length > 0; length -= 1) {
    const above = names.slice(0, length);
    const rest = names.slice(length);
    if (paths.has(above.join('.'))) return [getKnown(paths, above), ...rest].join('.');

    // "lines.0.price" is a price in "lines", too.
    const plain = above.filter((name) => !isIndex(name));
    if (plain.length < above.length && paths.has(plain.join('.')))
      return [...withIndexes(above, getKnown(paths, plain).split('.')), ...rest].join('.');
  }
  return path;
};

const getKnown = (paths: Paths, names: readonly string[]): string => {
  const path = paths.get(names.join('.'));
  if (path === undefined) throw new UnclearRename();
  return path;
};

const isIndex = (name: string): boolean => /^\d+$/.test(name);

const withIndexes = (names: readonly string[], renamed: readonly string[]): readonly string[] => {
  const left = [...renamed];
  const indexed = names.map((name) => (isIndex(name) ? name : (left.shift() ?? '')));
  if (left.length > 0 || indexed.includes('')) throw new UnclearRename();
  return indexed;
};

/** The fields of the documents that a field holds. */
export const getBelow = (paths: Paths, path: string): Paths => {
  const from = `${path}.`;
  const to = `${follow(paths, path)}.`;
  return new Map(
    [...paths].flatMap(([old, now]) =>
      old.startsWith(from)
        ? [[old.slice(from.length), now?.startsWith(to) ? now.slice(to.length) : undefined] as const]
        : [],
    ),
  );
};

/** Puts a value under a path, in the place of what stood there. */
export const putAt = (
  paths: Paths,
  [from, to]: readonly [from: string, to: string],
  content: Paths = noPaths,
): Paths => {
  const others = [...paths].filter(([old]) => old !== from && !old.startsWith(`${from}.`));
  // The field that is renamed and this one would be one now.
  if (others.some(([, now]) => now === to)) throw new UnclearRename();
  return new Map([
    ...others,
    [from, to],
    ...[...content].map(([old, now]) => [`${from}.${old}`, now && `${to}.${now}`] as const),
  ]);
};

export const leaveOut = (paths: Paths, path: string): Paths =>
  new Map([...paths].filter(([old]) => old !== path && !old.startsWith(`${path}.`)));

/** Documents of several kinds in one place. */
export const join = (kinds: readonly (Paths | undefined)[]): Paths | undefined => {
  const [first, ...others] = kinds.flatMap((paths) => paths ?? []);
  if (!first || others.length === 0) return first;

  const joined = new Map(first);
  for (const [old, now] of others.flatMap((paths) => [...paths]))
    joined.set(old, !joined.has(old) || joined.get(old) === now ? now : undefined);
  return joined;
};

/** A record under other keys. None may take the place of another. */
export const withKeys = (entries: readonly (readonly [string, unknown])[]): Readonly<Record<string, unknown>> => {
  const record = Object.fromEntries(entries);
  if (Object.keys(record).length < entries.length) throw new UnclearRename();
  return record;
};
