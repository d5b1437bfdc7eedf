import { isRecord, omit, ownValue, withChanges } from '../../model/objects.ts';

/** A value in an item, and where another one is read that may stand in the same row. */
interface Place {
  /** "engine", "storage.engine", or "Indxs.[*].weave" for each row of a list. */
  readonly path: string;
  readonly source?: string | undefined;
}

/** Returns the new value. Without one, the key is removed. */
type Change = (present: unknown, read: (source: string) => unknown) => unknown;

/** Changes what a path leads to. Rows and records that aren't there stay so. */
export const changeAlongPath = <Item extends object>(item: Item, { path, source }: Place, change: Change): Item => {
  const read = (from: unknown, keys: readonly string[]): unknown =>
    keys.reduce<unknown>((owner, key) => Reflect.get(Object(owner), key.replace(/^\[(\d+)\]$/, '$1')), from);
  const go = (owner: object, [key = '', ...rest]: readonly string[], steps: readonly string[] | undefined): object => {
    if (rest.length === 0) {
      const present = ownValue(owner as Readonly<Record<string, unknown>>, key);
      const value = change(present, (given) => (steps ? read(owner, steps) : readSource(item, given)));
      if (value === present) return owner;
      return value === undefined || value === null ? omit(owner, [key]) : withChanges(owner, { [key]: value });
    }
    const below = ownValue(owner as Readonly<Record<string, unknown>>, key);
    const onward = steps?.[0] === key ? steps.slice(1) : undefined;
    if (isRecord(below)) return withChanges(owner, { [key]: go(below, rest, onward) });
    const [place = '', ...inside] = rest;
    if (!Array.isArray(below) || inside.length === 0 || !/^\[(?:\*|\d+)\]$/.test(place)) return owner;

    const isMeant = (index: number): boolean => place === '[*]' || place === `[${index}]`;
    const rows = below.map((row: unknown, index) =>
      isRecord(row) && isMeant(index) ? go(row, inside, onward?.[0] === place ? onward.slice(1) : undefined) : row,
    );
    return rows.every((row, index) => row === below[index]) ? owner : { ...owner, [key]: rows };
  };
  return go(item, path.split('.'), source?.split('.')) as Item;
};

/** Reads the value under a key, or along keys as in "storage.files[0]". */
const readSource = (item: object, source: string): unknown =>
  (source in item ? [source] : source.split(/[.[\]]+/).filter(Boolean)).reduce<unknown>(
    (owner, key) => Reflect.get(Object(owner), key),
    item,
  );
