/*
 * Writes a view's name and its query, using the dialect's `quote` and `getFullName` for all names.
 * A query comes from one of three sources, in this order: a person's own SELECT, a union of
 * partitioned tables, or the view's columns with their joined sources.
 */
import { endComment } from '../expressions.ts';
import { commentIfDeactivated, isActive, viewColumnsToString, writeKeyList } from '../lists.ts';
import type { Quote, Schema, SchemaObject, SqlView, ViewColumn, ViewSource } from '../sqlObjects.ts';
import { when } from '../values.ts';

/** Writes the query of a view, which is the same in all dialects, apart from the quotes. */
export const createQueryWriter = (quote: Quote, getFullName: (table: SchemaObject, from: Schema) => string) => {
  /** The view's name. It includes the names of its columns if its query has others, or if columns have notes. */
  const writeViewName = (view: SqlView, writeNote: (column: ViewColumn) => string = () => ''): string => {
    const names = view.columns.map((column) => quote(column.name, view) + writeNote(column));
    const { listsColumns, columns } = view;
    // A note counts only if its text isn't empty. With the default writer no column has one, so
    // 'for notes' then lists nothing.
    const isListed = listsColumns === 'always' || (listsColumns === 'for notes' && columns.some(writeNote));
    return getFullName(view, view.schema) + when(isListed, ` (\n\t${names.join(',\n\t')}\n)`);
  };

  const writeQuery = (view: SqlView): string => {
    const { selectStatement, partitionedTables, sources, schema } = view;
    if (selectStatement) return endComment(selectStatement);
    if (partitionedTables.length > 0) return writeUnion(view);

    // With a single source a bare name is unambiguous; with several, two tables could share it, so
    // the table goes in front.
    const getColumnName = (table: SchemaObject, name: string): string =>
      when(sources.length > 1, `${getFullName(table, schema)}.`) + quote(name, table);
    // A column `id` read from `id` needs no alias, but one called `key` becomes `id AS key`.
    // Without a source it is `NULL AS` its name, which keeps its place in the result.
    const columns = view.columns.map(({ name, source, isActivated }) => ({
      isActivated,
      statement:
        (source ? getColumnName(source.table, source.name) : 'NULL') +
        when(name !== source?.name, ` AS ${quote(name, view)}`),
    }));
    // The first source must have no key, since only then does the text begin with FROM. Columns of
    // a composite key are paired by their position in both lists.
    const writeSource = ({ table, joinedBy: key, isOptional }: ViewSource, place: number): string => {
      if (!key) return `${place === 0 ? 'FROM' : 'CROSS JOIN'} ${getFullName(table, schema)}`;
      const conditions = key.foreignKey.map(({ name }, part) => {
        const parent = getColumnName(key.primaryTable, key.primaryKey[part]?.name ?? '');
        return `${getColumnName(key.foreignTable, name)} = ${parent}`;
      });
      return `${isOptional ? 'LEFT' : 'INNER'} JOIN ${getFullName(table, schema)} ON ${conditions.join(' AND ')}`;
    };
    return [`SELECT\n\t${viewColumnsToString(columns, view.isActivated) || '*'}`, ...sources.map(writeSource)].join(
      '\n',
    );
  };

  const writeUnion = (view: SqlView): string => {
    const columns = writeKeyList(view.columns, { write: ({ name }) => quote(name, view) }) || '*';
    // UNION ALL belongs only between active queries. If the first of three tables is deactivated,
    // `first` is 1: the second starts without the prefix, the third has it, and the query stays
    // valid while the first is a comment.
    const first = view.partitionedTables.findIndex(isActive);
    const queries = view.partitionedTables.map((table, place) =>
      commentIfDeactivated(
        `${when(place > first, 'UNION ALL ')}SELECT ${columns} FROM ${getFullName(table, view.schema)}`,
        table,
      ),
    );
    return endComment(queries.join('\n'));
  };

  return { writeViewName, writeQuery };
};
