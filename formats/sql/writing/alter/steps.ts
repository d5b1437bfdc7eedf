import { getText, type TextKey } from '../../../../config/texts/getText.ts';
import type { Change, DdlJob, Schema } from '../provider.ts';

/** A change, and the schema in whose database it is made. */
export interface Step {
  readonly schema: Schema;
  readonly change: Change;
}

export const at = (schema: Schema, changes: readonly Change[]): readonly Step[] =>
  changes.map((change) => ({ schema, change }));

/** They go wrong, or hit something else, as long as something isn't deleted: so they are left out with that. */
export const withDrops = (changes: readonly Change[], needsDrop = true): readonly Change[] =>
  needsDrop ? changes.map((change) => ({ ...change, losesData: true })) : changes;

/** They stay in the script for a person to read. */
export const asComments = (changes: readonly Change[]): readonly Change[] =>
  changes.map((change) => ({ ...change, isActivated: false }));

/** What no statement can do. */
export const note = (key: TextKey, statement: string): readonly Change[] => [
  { statement: `${getText(key)}\n${statement}`, isActivated: false },
];

/** The statements of a script that goes from database to database where it has to. */
export const writeSteps = ({ provider }: DdlJob, steps: readonly Step[]): readonly string[] => {
  const homes = new Map(
    steps.flatMap(({ schema, change }) =>
      change.isActivated && schema.databaseName ? [[schema.databaseName, schema] as const] : [],
    ),
  );
  // A schema that names no database lies in that of all others.
  const [onlyHome] = homes.size === 1 ? homes.values() : [];
  let databaseName = '';
  let databaseOfComments = '';
  return steps.flatMap(({ schema, change }) => {
    const statement = provider.commentIfDeactivated(change.statement, change).trim();
    if (!statement) return [];
    const home = schema.databaseName ? schema : onlyHome;
    // A deactivated one that loses nothing is a note.
    if (!change.isActivated && !change.losesData) return [statement];
    const places = change.isActivated ? [databaseName, databaseOfComments] : [databaseOfComments];
    if (!home || places.every((place) => place === home.databaseName)) return [statement];
    // Whoever makes a statement of a comment must not hit another database with it, nor with what follows.
    databaseOfComments = home.databaseName;
    if (change.isActivated) databaseName = home.databaseName;
    const enter = provider.enterDatabase(provider.hydrateDatabase(home));
    return [enter.startsWith('--') ? enter : provider.commentIfDeactivated(enter, change), statement];
  });
};
