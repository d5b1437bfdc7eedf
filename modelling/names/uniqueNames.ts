import { getNameInDatabase } from '../items/idToNames.ts';

type NamedItem = Readonly<Record<string, unknown>>;

/** The key of the names that must differ: "name", "collectionName", "code", … */
interface NameAmong {
  readonly name: string;
  readonly fieldKeyword: string;
  readonly siblings: readonly NamedItem[] | undefined;
}

/** Returns the name, or one made from it that no sibling has. Also used for technical names. */
export const getCheckedName = ({ name, fieldKeyword, siblings }: NameAmong): string => {
  const taken = takenNames(siblings, fieldKeyword);
  return makeUnique(name, (each) => taken.has(each));
};

interface Names extends Omit<NameAmong, 'name'> {
  /** For names that no person has chosen: most databases take "team_id" and "Team_id" for the same. */
  readonly ignoresCase?: boolean;
}

/** Creates a function like `getCheckedName` for many new items: it never returns a name twice. */
export const createNameChecker = ({ fieldKeyword, siblings, ignoresCase }: Names): ((name: string) => string) => {
  const spell = (name: unknown): unknown => (ignoresCase && typeof name === 'string' ? name.toLowerCase() : name);
  const taken = new Set([...takenNames(siblings, fieldKeyword)].map(spell));
  // Each search goes on where the last one for the same name ended, since an import may contain thousands of the same
  // name.
  const lastNumbers = new Map<string, number>();

  return (name) => {
    const unique = makeUnique(name, (each) => taken.has(spell(each)), lastNumbers);
    taken.add(spell(unique));
    return unique;
  };
};

const makeUnique = (name: string, isTaken: (name: string) => boolean, lastNumbers?: Map<string, number>): string => {
  if (!isTaken(name)) return name;

  // The name of a pattern is an expression. A number after its end would keep it from matching anything.
  const end = name.endsWith('$') ? '$' : '';
  const own = name.slice(0, name.length - end.length);
  // A copy of a copy gets the next number: "street_2" comes after "street_1", if there is a "street".
  const original = own.replace(/_[1-9]\d*$/, '');
  const beginning = isTaken(original + end) ? original : own;
  let number = lastNumbers?.get(beginning) ?? 1;
  while (isTaken(`${beginning}_${number}${end}`)) number += 1;
  lastNumbers?.set(beginning, number);

  return `${beginning}_${number}${end}`;
};

/**
 * What has no technical name has its name in the database. That says nothing of schemas, since two databases may have one
 * of the same name.
 */
export const getCodeOrName = (item: NamedItem): unknown =>
  item['code'] || (item['databaseName'] ? undefined : getNameInDatabase(item));

const namesByList = new WeakMap<readonly NamedItem[], Map<string, ReadonlySet<unknown>>>();
const noNames: ReadonlySet<unknown> = new Set();

const takenNames = (siblings: readonly NamedItem[] | undefined, fieldKeyword: string): ReadonlySet<unknown> => {
  if (!siblings) return noNames;

  const byKeyword = namesByList.get(siblings) ?? new Map<string, ReadonlySet<unknown>>();
  const nameOf = (sibling: NamedItem): unknown =>
    fieldKeyword === 'code' ? getCodeOrName(sibling) : sibling[fieldKeyword];
  const names = byKeyword.get(fieldKeyword) ?? new Set(siblings.map(nameOf));
  namesByList.set(siblings, byKeyword.set(fieldKeyword, names));

  return names;
};
