/*
 * Collects the ids of columns in keys and relationships from both versions of the model.
 * Relationships are searched once for the whole model, keys for the table pair at hand, and the
 * innermost function only looks up an id.
 */
import type { Column, Table } from '../../sqlObjects.ts';
import type { Versions } from '../../../../delta/delta.ts';
import { listColumnsOf } from '../common/keyColumns.ts';
import type { Jobs } from '../common/jobs.ts';

/** Creates a function that tells whether keys use a column of a table, before or after the update. */
export const createKeyUseCheck = ({ old, present }: Jobs) => {
  if (present.provider.holdsColumns !== 'always') return () => () => false;
  const joined = new Set(
    [old, present].flatMap(({ model }) =>
      (model.relationships ?? []).flatMap((each) => [each.parentField, each.childField].flatMap(listColumnsOf)),
    ),
  );
  return (tables: Versions<Table>) => {
    const inKeys = new Set(
      [tables.old, tables.new].flatMap(({ keys, columns }) => {
        // Key parts hold names, so each version is searched by its own: a renamed column still
        // yields its id.
        const names = new Set(keys.flatMap(({ parts }) => parts.map(({ name }) => name)));
        return columns.flatMap(({ name, properties }) => (names.has(name) ? properties.id : []));
      }),
    );
    return ({ properties: { id } }: Column): boolean => joined.has(id) || inKeys.has(id);
  };
};
