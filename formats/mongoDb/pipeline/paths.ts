/**
 * The fields of the documents at one point of a pipeline: paths before a rename mapped to paths after it. A path is
 * mapped to `undefined` if the new one isn't the same for all documents, and to `null` if no document has it.
 */
export type Paths = ReadonlyMap<string, string | null | undefined>;

/**
 * Thrown where it isn't certain what a rename does to a query. A query that is renamed only in part would give wrong
 * results without an error.
 */
export class UnclearRename extends Error {}

/** Thrown where a query reads a field that no document has. */
export class LostPath extends UnclearRename {
  readonly path: string;

  constructor(path: string) {
    super();
    this.path = path;
  }
}

export const noPaths: Paths = new Map();

/** The path after the rename. Names below a field that isn't known stay as they are. */
export const renamePath = (paths: Paths, path: string): string => {
  const names = path.split('.');
  for (let length = names.length; length > 0; length -= 1) {
    const above = names.slice(0, length);
    const rest = names.slice(length);
    if (paths.has(above.join('.'))) return [getKnown(paths, above), ...rest].join('.');

    // Indexes in a path don't count: "lines.0.price" is the price in "lines".
    const plain = above.filter((name) => !isIndex(name));
    if (plain.length < above.length && paths.has(plain.join('.')))
      return [...withIndexes(above, getKnown(paths, plain).split('.')), ...rest].join('.');
  }
  return path;
};

const getKnown = (paths: Paths, names: readonly string[]): string => {
  const path = paths.get(names.join('.'));
  if (path === null) throw new LostPath(names.join('.'));
  if (path === undefined) throw new UnclearRename();
  return path;
};

/** The same for a path that the query writes: what isn't there comes into being. */
export const renameWritten = (paths: Paths, path: string): string => {
  try {
    return renamePath(paths, path);
  } catch (error) {
    if (error instanceof LostPath) return path;
    throw error;
  }
};

/** Without what no document has: a stage that isn't known may have added it. */
export const withoutLost = (paths: Paths): Paths => new Map([...paths].filter(([, now]) => now !== null));

const isIndex = (name: string): boolean => /^\d+$/.test(name);

const withIndexes = (names: readonly string[], renamed: readonly string[]): readonly string[] => {
  const left = [...renamed];
  const indexed = names.map((name) => (isIndex(name) ? name : (left.shift() ?? '')));
  if (left.length > 0 || indexed.includes('')) throw new UnclearRename();
  return indexed;
};

/** The fields of the documents in this field, by paths that begin there. */
export const getBelow = (paths: Paths, path: string): Paths => {
  const from = `${path}.`;
  const to = `${renamePath(paths, path)}.`;
  return new Map(
    [...paths].flatMap(([old, now]) =>
      old.startsWith(from)
        ? [[old.slice(from.length), now?.startsWith(to) ? now.slice(to.length) : now && undefined] as const]
        : [],
    ),
  );
};

/** Adds a field at a path, and replaces what was there. */
export const putAt = (
  paths: Paths,
  [from, to]: readonly [from: string, to: string],
  content: Paths = noPaths,
): Paths => {
  const others = [...paths].filter(([old]) => old !== from && !old.startsWith(`${from}.`));
  // The renamed field and this one would have the same name.
  if (others.some(([, now]) => now === to)) throw new UnclearRename();
  return new Map([
    ...others,
    [from, to],
    ...[...content].map(([old, now]) => [`${from}.${old}`, now && `${to}.${now}`] as const),
  ]);
};

export const leaveOut = (paths: Paths, path: string): Paths =>
  new Map([...paths].filter(([old]) => old !== path && !old.startsWith(`${path}.`)));

/** The fields of documents of several kinds that come together in one place. */
export const join = (kinds: readonly (Paths | undefined)[]): Paths | undefined => {
  const [first, ...others] = kinds.flatMap((paths) => paths ?? []);
  if (!first || others.length === 0) return first;

  const joined = new Map(first);
  for (const [old, now] of others.flatMap((paths) => [...paths])) {
    const known = joined.get(old) ?? (joined.has(old) ? joined.get(old) : null);
    if (known === null) joined.set(old, now);
    else if (now !== null && known !== now) joined.set(old, undefined);
  }
  return joined;
};

/** Creates a record, and refuses one in which two keys have become the same. */
export const withKeys = (entries: readonly (readonly [string, unknown])[]): Readonly<Record<string, unknown>> => {
  const record = Object.fromEntries(entries);
  if (Object.keys(record).length < entries.length) throw new UnclearRename();
  return record;
};
