import type { Change, DdlJob, Schema } from '../provider.ts';

/** A change, and the schema in whose database it is made. */
export interface Step {
  readonly schema: Schema;
  readonly change: Change;
}

export const at = (schema: Schema, changes: readonly Change[]): readonly Step[] =>
  changes.map((change) => ({ schema, change }));

/** The statements of a script that goes from database to database where it has to. */
export const writeSteps = ({ provider }: DdlJob, steps: readonly Step[]): readonly string[] => {
  let databaseName = '';
  return steps.flatMap(({ schema, change }) => {
    const statement = provider.commentIfDeactivated(change.statement, change).trim();
    if (!statement) return [];
    const isElsewhere = change.isActivated && schema.databaseName !== '' && schema.databaseName !== databaseName;
    if (isElsewhere) databaseName = schema.databaseName;
    return isElsewhere ? [provider.enterDatabase(provider.hydrateDatabase(schema)), statement] : [statement];
  });
};
