/*
 * Finds the columns that keys, relationships or views use in either version of the model. The
 * outer call reads views and relationships once, the middle one adds the keys of a table pair, and
 * the innermost one looks up a column's id.
 */
import type { Id } from '../../../../../model/ids.ts';
import { describeView, findSources } from '../../describeView.ts';
import { findUsedColumns } from '../../queries.ts';
import type { Column, Table } from '../../sqlObjects.ts';
import type { Versions } from '../../../../delta/delta.ts';
import { listColumnsOf } from '../between/betweenKeys.ts';
import type { Jobs } from '../change/jobs.ts';
import { writePlainly } from '../statements/viewStates.ts';

/** Creates a function that tells whether keys or views use a column of a table, before or after the update. */
export const findHeldColumns = ({ old, present }: Jobs) => {
  const states = [old, present];
  if (present.provider.holdsColumns !== 'always') return () => () => false;
  /** The names that views of a table read. */
  const read = new Map<Id, readonly string[]>();
  for (const job of states) {
    for (const each of job.model.views ?? []) {
      const view = describeView(job, each);
      const names = findUsedColumns(writePlainly(job, view));
      // The names in a view count for each of its sources: if it joins A and B and reads `code`, a
      // column `code` is held in both.
      for (const { id } of findSources(job, view)) read.set(id, [...(read.get(id) ?? []), ...names]);
    }
  }
  const joined = new Set(
    states.flatMap(({ model }) =>
      (model.relationships ?? []).flatMap((each) => [each.parentField, each.childField].flatMap(listColumnsOf)),
    ),
  );
  return (tables: Versions<Table>) => {
    const shown = new Set(read.get(tables.new.id));
    const held = new Set(
      [tables.old, tables.new].flatMap((table) => {
        const names = new Set(table.keys.flatMap(({ parts }) => parts.map(({ name }) => name)));
        // A `*` in a view holds all columns of the table. View names are compared in small
        // letters, key names as they are spelled.
        return table.columns.flatMap(({ name, properties }): Id | readonly Id[] =>
          names.has(name) || shown.has(name.toLowerCase()) || shown.has('*') ? properties.id : [],
        );
      }),
    );
    return ({ properties: { id } }: Column): boolean => joined.has(id) || held.has(id);
  };
};
