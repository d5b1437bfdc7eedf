import { nameInSmallLetters } from '../../../../../modelling/items/idToNames.ts';
import { listReadColumns } from '../../columnUses.ts';
import { findObjectsCalled } from '../../describeView.ts';
import type { DdlJob } from '../../provider.ts';
import { findUsedColumns, getDependentEntityNames } from '../../queries.ts';
import type { SchemaObject, SqlView } from '../../sqlObjects.ts';
import { writePlainly } from './plainView.ts';

/**
 * Creates a function that gives the columns of a table that a view reads, in small letters, and `*` where it shows all of
 * them. The database holds only those for the view.
 */
export const findReadColumns = (job: DdlJob, view: SqlView): ((source: SchemaObject) => ReadonlySet<string>) => {
  const { selectStatement, schema } = view;
  // What such a join compares, it doesn't name.
  if (!selectStatement || /\bnatural\b/i.test(selectStatement)) {
    const names = findUsedColumns(writePlainly(job, view));
    return () => names;
  }
  const read = listReadColumns(
    selectStatement,
    getDependentEntityNames(selectStatement).map((old) => {
      const objects = findObjectsCalled(job, old, schema);
      const fields = objects.flatMap(({ properties }) => properties.properties ?? []);
      return { old, objects, columns: new Map(fields.map((field) => [nameInSmallLetters(field), field])) };
    }),
  );
  return ({ id }) =>
    new Set([...read].flatMap(([{ objects }, names]) => (objects.some((each) => each.id === id) ? [...names] : [])));
};
