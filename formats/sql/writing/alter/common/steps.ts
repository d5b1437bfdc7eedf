import { isActive } from '../../lists.ts';
import type { Change, DdlJob, DdlProvider, WrittenChange } from '../../provider.ts';
import type { Schema } from '../../sqlObjects.ts';
import { joinFilled } from '../../values.ts';
import { commentLines, isComment } from '../../../../writing/comments.ts';

/** A change, and the schema whose database it belongs to. */
export interface Step {
  readonly schema: Schema;
  readonly change: Change;
}

export const at = (schema: Schema, changes: readonly Change[]): readonly Step[] =>
  changes.map((change) => ({ schema, change }));

/**
 * The changes as a comment, for a person to read and maybe to run.
 * @param reason why the database can't have them. None if a person has to decide
 */
export const asComments = ({ provider }: DdlJob, changes: readonly Change[], reason = ''): readonly Change[] => {
  const written = changes.map((change) => ({ ...change, statement: write(provider, change) }));
  const statement = keepTogether(provider, written).join('\n');
  return changes.slice(0, 1).map((change) => ({
    ...change,
    statement,
    isActivated: false,
    leftOut: reason || undefined,
    comesLast: belongTogether(written),
  }));
};

/**
 * Many clients continue after an error, and what comes next might then delete what hasn't been copied. So a person who
 * runs these statements has all of what they do, or none as far as the database can do that.
 */
const keepTogether = (provider: DdlProvider, changes: readonly WrittenChange[]): readonly string[] =>
  belongTogether(changes) ? provider.keepTogether(changes) : changes.map(({ statement }) => statement);

const belongTogether = (changes: readonly WrittenChange[]): boolean => {
  const [first, ...others] = changes.filter(({ statement }) => !isComment(statement) && !statement.startsWith('USE '));
  return others.length > 0 || first?.isWhole === true;
};

/** The statement, or a comment that begins with the reason why it is one. */
const write = ({ commentIfDeactivated }: DdlProvider, change: Change): string =>
  commentIfDeactivated(withReason(change), change);

export const withReason = ({ leftOut = '', statement }: Change): string => joinFilled([leftOut, statement], '\n');

/** The steps for each connection that a script needs. */
const splitByConnection = ({ provider }: DdlJob, steps: readonly Step[]): readonly (readonly Step[])[] =>
  provider.canChangeDatabase ? [steps] : [...Map.groupBy(steps, ({ schema }) => schema.databaseName).values()];

/** The statements of a script. It switches to another database where that is needed. */
const writeSteps = ({ provider }: DdlJob, steps: readonly Step[]): readonly WrittenChange[] => {
  let databaseName = '';
  /** The current one if a person has activated the comments, or runs only these, maybe in another connection. */
  let [databaseWithComments, databaseOfComments] = ['', ''];
  return steps.flatMap(({ schema, change }) => {
    const statement = write(provider, change).trim();
    if (!statement) return [];
    const { isWhole, followsCommit } = change;
    const written = { statement, runsAlone: change.isActivated && change.runsAlone, isWhole, followsCommit };
    // A deactivated change that loses no data is only a comment.
    if (!change.isActivated && !change.losesData) return [written];
    const places = [databaseWithComments, change.isActivated ? databaseName : databaseOfComments];
    if (places.every((place) => ['', place].includes(schema.databaseName))) return [written];
    databaseWithComments = schema.databaseName;
    if (change.isActivated) databaseName = schema.databaseName;
    else databaseOfComments = schema.databaseName;
    if (change.entersDatabase) return [written];
    const enter = provider.enterDatabase(provider.hydrateDatabase(schema));
    return [{ statement: enter.startsWith('--') ? enter : provider.commentIfDeactivated(enter, change) }, written];
  });
};

/** All or nothing of these steps for each connection that they need. */
export const writeTogether = (
  job: DdlJob,
  given: readonly Step[],
  mark = (statement: string) => statement,
): readonly string[] =>
  splitByConnection(job, given).flatMap((steps) => {
    const written = writeSteps(job, steps);
    const start = written.findIndex(({ statement }) => !isComment(statement));
    const notes = written.slice(0, start < 0 ? written.length : start);
    const statements = keepTogether(job.provider, written.slice(notes.length));
    // What stays a comment when a person activates the statements is marked like them.
    const markNote = statements.length > 0 ? mark : (statement: string) => statement;
    return [...notes.map(({ statement }) => markNote(statement)), ...statements.map(mark)];
  });

/** Comments that a person can run once all the rest has, maybe in another connection. */
export const writeOffered = (job: DdlJob, steps: readonly Step[]): readonly string[] => [
  ...(steps.some(({ change }) => isActive(change)) ? [commentParts(job.provider.beginScript)] : []),
  ...writeTogether(job, steps, commentParts),
];

/** Its empty lines stay, so that a long comment can be read. */
export const commentParts = (statement: string): string =>
  statement
    .split('\n\n')
    .map((part) => commentLines(part, '-- '))
    .join('\n\n');
