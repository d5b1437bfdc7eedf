type NamedItem = Readonly<Record<string, unknown>>;

/** Under which key the names must differ: "name", "collectionName", "code", … */
interface NameAmong {
  readonly name: string;
  readonly fieldKeyword: string;
  readonly siblings: readonly NamedItem[] | undefined;
}

/** The name, or one made from it that no sibling has. Also for technical names. */
export const getCheckedName = ({ name, fieldKeyword, siblings }: NameAmong): string =>
  makeUnique(name, takenNames(siblings, fieldKeyword));

/** As getCheckedName, for many new items in a row: each name that it gives is taken from then on. */
export const createNameChecker = ({ fieldKeyword, siblings }: Omit<NameAmong, 'name'>): ((name: string) => string) => {
  const taken = new Set(takenNames(siblings, fieldKeyword));
  // Where the search for a name ended, the next one begins: imports may bring thousands of the same name.
  const lastNumbers = new Map<string, number>();

  return (name) => {
    const unique = makeUnique(name, taken, lastNumbers);
    taken.add(unique);
    return unique;
  };
};

const makeUnique = (name: string, taken: ReadonlySet<unknown>, lastNumbers?: Map<string, number>): string => {
  if (!taken.has(name)) return name;

  // The name of a pattern is an expression. Text behind its end would make it match nothing.
  const end = name.endsWith('$') ? '$' : '';
  const own = name.slice(0, name.length - end.length);
  // The copy of a copy is counted on: "street_2" follows "street_1", where there is a "street".
  const original = own.replace(/_[1-9]\d*$/, '');
  const beginning = taken.has(original + end) ? original : own;
  let number = lastNumbers?.get(beginning) ?? 1;
  while (taken.has(`${beginning}_${number}${end}`)) number += 1;
  lastNumbers?.set(beginning, number);

  return `${beginning}_${number}${end}`;
};

const namesByList = new WeakMap<readonly NamedItem[], Map<string, ReadonlySet<unknown>>>();
const noNames: ReadonlySet<unknown> = new Set();

const takenNames = (siblings: readonly NamedItem[] | undefined, fieldKeyword: string): ReadonlySet<unknown> => {
  if (!siblings) return noNames;

  const byKeyword = namesByList.get(siblings) ?? new Map<string, ReadonlySet<unknown>>();
  const names = byKeyword.get(fieldKeyword) ?? new Set(siblings.map((sibling) => sibling[fieldKeyword]));
  namesByList.set(siblings, byKeyword.set(fieldKeyword, names));

  return names;
};
