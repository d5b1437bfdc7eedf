import type { Id } from '../../../../../model/ids.ts';
import { describeView, findSources } from '../../describeView.ts';
import type { Column, Table } from '../../sqlObjects.ts';
import type { Versions } from '../../../../delta/delta.ts';
import { listColumnsOf } from '../between/betweenKeys.ts';
import type { Jobs } from '../change/jobs.ts';

/** Creates a function that tells whether keys or views use a column of a table, before or after the update. */
export const findHeldColumns = ({ old, present }: Jobs) => {
  const states = [old, present];
  if (present.provider.holdsColumns !== 'always') return () => () => false;
  const read = new Set(
    states.flatMap((job) =>
      (job.model.views ?? []).flatMap((view) => findSources(job, describeView(job, view)).map(({ id }) => id)),
    ),
  );
  const joined = new Set(
    states.flatMap(({ model }) =>
      (model.relationships ?? []).flatMap((each) => [each.parentField, each.childField].flatMap(listColumnsOf)),
    ),
  );
  return (tables: Versions<Table>) => {
    const keys = new Set(
      [tables.old, tables.new].flatMap((table) => {
        const names = new Set(table.keys.flatMap(({ parts }) => parts.map(({ name }) => name)));
        return table.columns.flatMap(({ name, properties }): Id | readonly Id[] =>
          names.has(name) ? properties.id : [],
        );
      }),
    );
    return ({ properties: { id } }: Column): boolean => read.has(tables.new.id) || joined.has(id) || keys.has(id);
  };
};
