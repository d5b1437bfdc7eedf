import { memoize } from '../../common/memoize.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, omit } from '../../model/objects.ts';
import { contentKeys } from '../../model/propertyRoles.ts';
import { createNameChecker, getCheckedName } from './uniqueNames.ts';

/**
 * Creates a function that gives the constraints and indexes of copied tables and columns new names. Databases want
 * these names to be unique in a schema, and not only in a table.
 */
export const createConstraintNamer = (model: Model): (<Item extends object>(copy: Item) => Item) => {
  // Most copies have no named constraints, so the model's names are only collected when they are needed.
  let makeUnique: ((name: string) => string) | undefined;

  return (copy) => mapNames(copy, (name) => (makeUnique ??= createCheckerOf(model))(name));
};

const createCheckerOf = ({ collections, vodaravoDefinitions }: Model): ((name: string) => string) => {
  const siblings: { id: string; name: string }[] = [];
  mapNames([collections, vodaravoDefinitions], (name) => {
    siblings.push({ id: name, name });
    return name;
  });
  return createNameChecker({ fieldKeyword: 'name', siblings });
};

const namesOfSchema: ReadonlySet<string> = new Set(['constraintName', 'defaultConstraintName', 'chkConstrName']);

const nameKeywords: ReadonlySet<string> = new Set([...namesOfSchema, 'indxName']);

/** Whether a row of a list, such as an index, has its name there. */
export const isRowName = (keyword: string): boolean => keyword === 'name' || nameKeywords.has(keyword);

/** A new row of a list, such as an index, with a name that none of the others has. */
export const nameRowApart = <Row extends object>(row: Row, others: readonly Readonly<Record<string, unknown>>[]): Row =>
  Object.entries(row).reduce((named, [keyword, name]) => {
    const isName = isRowName(keyword) && typeof name === 'string' && name !== '';
    const free = isName ? getCheckedName({ name, fieldKeyword: keyword, siblings: others }) : name;
    return free === name ? named : { ...named, [keyword]: free };
  }, row);

/**
 * The keywords under which a column has its constraints. Their names belong to its table, as do the keys themselves. What
 * stands in the column, or is one of its types, may have others.
 */
export const listConstraintKeywords = (column: object): readonly string[] =>
  Object.entries(omit<object>(column, [...contentKeys, 'multipleTypes'])).flatMap(([keyword, value]) =>
    nameKeywords.has(keyword) || [value].flat().some((row) => isRecord(row) && Object.keys(row).some(isNameKeyword))
      ? keyword
      : [],
  );

const isNameKeyword = (keyword: string): boolean => nameKeywords.has(keyword);

export interface ConstraintName {
  readonly name: string;
  readonly isIndex: boolean;
}

/** The names of all active keys, checks, defaults and indexes of a table. */
export const listConstraintNames = memoize((table: object): readonly ConstraintName[] =>
  Object.entries(table).flatMap(([keyword, value]): readonly ConstraintName[] => {
    if (nameKeywords.has(keyword)) {
      return typeof value === 'string' && value ? [{ name: value, isIndex: keyword === 'indxName' }] : [];
    }
    return [value]
      .flat()
      .flatMap((row) => (isRecord(row) && row['isActivated'] !== false ? listConstraintNames(row) : []));
  }),
);

/** Changes the names of keys, checks and defaults. Those of indexes stay. */
export const renameConstraints = <Item extends object>(table: Item, change: (name: string) => string): Item =>
  mapNames(table, change, namesOfSchema);

/** Changes the names at any depth: a table has them in its rows, a column in its options. */
const mapNames = <Value>(value: Value, change: (name: string) => string, keywords = nameKeywords): Value => {
  if (Array.isArray(value)) return mapList(value, (each) => mapNames(each, change, keywords)) as Value;
  if (!isRecord(value)) return value;

  let changed = value;
  for (const [key, own] of Object.entries(value)) {
    const next = keywords.has(key) && typeof own === 'string' && own ? change(own) : mapNames(own, change, keywords);
    if (next !== own) changed = { ...changed, [key]: next };
  }
  return changed;
};
