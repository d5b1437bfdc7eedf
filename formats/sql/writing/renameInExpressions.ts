import { memoize } from '../../../common/memoize.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import { getProperty, listRows, textOrEmpty, withChanges } from '../../../model/objects.ts';
import { withNote } from '../../../model/systemData.ts';
import { getNameInDatabase, nameInSmallLetters } from '../../../modelling/items/idToNames.ts';
import { findNames, quoteLike, replaceNames } from './expressions.ts';
import { findLostColumn, findLostColumns } from './lostColumns.ts';

interface Renaming {
  /** The table with its old names. */
  readonly before: Entity | undefined;
  readonly now: Entity | undefined;
  /** Quotes a name in the style of the expression. */
  readonly quote: (expression: string, name: string) => string;
}

/**
 * Renames columns in the expressions of checks and computed columns, which people may forget when they rename a column.
 * The database would refuse the table otherwise.
 */
export const renameInExpressions = (entity: Entity, { before, now, quote }: Renaming): Entity => {
  // Few columns are used in an expression, and a naming convention renames thousands. So the names are only collected
  // when they are needed.
  let names: ReadonlyMap<string, string> | undefined;

  const rewrite = <Item extends object>(item: Item, keyword: string): Item => {
    const expression = (item as Readonly<Record<string, unknown>>)[keyword];
    if (typeof expression !== 'string') return item;
    names ??= listNewNames(before, now);
    const written = replaceColumns(expression, names, quote);
    return written === expression ? item : { ...item, [keyword]: written };
  };
  const rewriteRows = (list: string, keyword: string) =>
    getProperty(entity, list)
      ? { [list]: mapList(listRows(getProperty(entity, list)), (row) => rewrite(row, keyword)) }
      : {};
  const rewriteField = (field: Field): Field => {
    const written = rewrite(field, 'expression');
    if (written === field || !now) return written;
    // What the old expression lacked may be the column that it names now.
    return withNote(written, 'lostColumn', findLostColumn(textOrEmpty(written['expression']), now));
  };
  return withChanges(entity, {
    ...rewriteRows('chkConstr', 'constrExpression'),
    ...rewriteRows('Indxs', 'indxFilterExpression'),
    ...(entity.properties && {
      properties: mapList(entity.properties, rewriteField),
    }),
  });
};

type Versions = Readonly<Record<'old' | 'now', Entity>>;

/**
 * The expression of a table, as that has been, with the names that its columns have now. It stays as it is if one of them
 * is also what it calls a column that is gone: after `total - tax`, `tax - tax` would be something else.
 */
export const renameInSql = (expression: string, columns: Versions) => {
  const names = listAllNames(columns);
  const { gone, taken, kept } = listGone(columns);
  const named = gone.length + names.size > 0 ? findNames(expression) : new Set<string>();
  const meetings = [...named].flatMap((name) => {
    const newName = names.get(name)?.toLowerCase() ?? '';
    return named.has(newName) && !names.has(newName) ? newName : [];
  });
  const met = new Set(meetings.length > 0 ? findLostColumns(expression, kept).map((name) => name.toLowerCase()) : []);
  const isMistakable = meetings.some((name) => met.has(name));
  return {
    text: isMistakable ? expression : replaceColumns(expression, names, quoteLike),
    lost: gone.filter((name) => {
      const key = name.toLowerCase();
      return named.has(key) && (!taken.has(key) || (isMistakable && met.has(key)));
    }),
  };
};

/** The columns that are gone, the names that others have now, and the former table without those. */
const listGone = memoize(({ old, now }: Versions) => {
  const present = indexById(now.properties);
  const [kept = [], gone = []] = [true, false].map((isThere) =>
    (old.properties ?? []).filter(({ id }) => present.has(id) === isThere),
  );
  const taken = new Set(gone.length > 0 ? now.properties?.map((field) => nameInSmallLetters(field)) : []);
  return { gone: gone.map(getNameInDatabase).filter(Boolean), taken, kept: { ...old, properties: kept } };
});

const replaceColumns = (expression: string, names: ReadonlyMap<string, string>, quote: Renaming['quote']): string =>
  replaceNames(expression, (name) => {
    const newName = names.get(name);
    return newName === undefined ? undefined : quote(expression, newName);
  });

/** The same for an expression that surely has the old names: two columns may have changed theirs for each other's. */
const listAllNames = memoize(({ old, now }: Versions): ReadonlyMap<string, string> => {
  const known = indexById(now.properties);
  return new Map(
    (old.properties ?? []).flatMap((field) => {
      const renamed = known.get(field.id);
      const [before, after] = [field, renamed ?? field].map(getNameInDatabase) as [string, string];
      return renamed && before !== after && hasOwnName(field, old.properties) && hasOwnName(renamed, now.properties)
        ? [[before.toLowerCase(), after] as const]
        : [];
    }),
  );
});

/** New names by the old ones in small letters, without old names that another column has now. */
const listNewNames = (before?: Entity, { properties = [] }: Partial<Entity> = {}): ReadonlyMap<string, string> => {
  const known = indexById(before?.properties);
  const taken = new Set(properties.map((field) => nameInSmallLetters(field)));
  return new Map(
    properties.flatMap((field) => {
      const existing = known.get(field.id);
      const name = existing && nameInSmallLetters(existing);
      return name && !taken.has(name) && hasOwnName(field, properties)
        ? [[name, getNameInDatabase(field)] as const]
        : [];
    }),
  );
};

/**
 * Whether no sibling has the same name. SQL that is renamed to another item's name would mean that item from then on,
 * even after a third name was chosen.
 */
export const hasOwnName = (item: TreeItem, siblings: readonly TreeItem[] = []): boolean => {
  const name = nameInSmallLetters(item);
  return siblings.every((each) => each === item || nameInSmallLetters(each) !== name);
};
