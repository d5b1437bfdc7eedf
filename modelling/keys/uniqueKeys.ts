import { memoize } from '../../common/memoize.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { getProperty, isBlank, listRows, textOrEmpty } from '../../model/objects.ts';

/** Columns whose values together are unique, so that foreign keys can refer to them. */
export interface UniqueKey {
  readonly kind: 'primary' | 'unique' | 'index';
  /** In the order of the key. */
  readonly columns: readonly Field[];
}

/**
 * The keys of a table as a database gets them. It has one primary key: the list of the table, or else all marked
 * columns. Beside a list, a column that is marked as well has a unique key of its own.
 */
export const listUniqueKeys = memoize((table: TreeItem): readonly UniqueKey[] => {
  const fields = table.properties ?? [];
  const listed = (kind: UniqueKey['kind'], rows: string, list: string): readonly UniqueKey[] =>
    listRows(getProperty(table, rows)).flatMap((row) => {
      const columns = row['isActivated'] === false ? [] : findWhole(table, row[list]);
      return columns.length > 0 ? [{ kind, columns }] : [];
    });
  const [primary] = listed('primary', 'primaryKey', 'compositePrimaryKey');
  const members = new Set(
    listRows(getProperty(table, 'primaryKey')).flatMap((row) =>
      listRows(row['compositePrimaryKey']).map((part) => part['keyId']),
    ),
  );
  const marked = fields.filter((field) => field.primaryKey === true && !members.has(field.id));
  return [
    ...(primary ? [primary] : marked.length > 0 ? [{ kind: 'primary' as const, columns: marked }] : []),
    ...(primary ? marked : []).map((field) => ({ kind: 'unique' as const, columns: [field] })),
    ...listed('unique', 'uniqueKey', 'compositeUniqueKey'),
    ...fields.flatMap((field) => (field.unique === true ? [{ kind: 'unique' as const, columns: [field] }] : [])),
    ...listRows(table.Indxs).flatMap((row) => {
      const isUnique = row['uniqueIndx'] && row['isActivated'] !== false && isBlank(row['indxFilterExpression']);
      const columns = isUnique ? findWhole(table, row['indxKey']) : [];
      return columns.length > 0 ? [{ kind: 'index' as const, columns }] : [];
    }),
  ];
});

export const findPrimaryKey = (table: TreeItem): readonly Field[] =>
  listUniqueKeys(table).find(({ kind }) => kind === 'primary')?.columns ?? [];

/**
 * The places of these columns in the order of the key that they are. SQL Server refuses a foreign key that names them in
 * another one.
 */
export const orderLikeKey = (table: TreeItem, columnIds: readonly string[]): readonly number[] => {
  const places = [...columnIds.keys()];
  if (places.length < 2) return places;

  const key = listUniqueKeys(table).find(
    ({ columns }) => columns.length === places.length && columns.every(({ id }) => columnIds.includes(id)),
  );
  return key ? key.columns.map(({ id }) => columnIds.indexOf(id)) : places;
};

/** The columns that a key lists. Nothing if one is missing: a shorter key would refuse rows that are right. */
const findWhole = (table: TreeItem, list: unknown): readonly Field[] => {
  const columns = listRows(list).map((part) => indexById(table.properties).get(textOrEmpty(part['keyId'])));
  return columns.every((column) => column !== undefined) ? columns : [];
};
