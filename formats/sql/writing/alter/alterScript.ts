import { getText } from '../../../../config/texts/getText.ts';
import { commentLines, isComment } from '../../../writing/comments.ts';
import { mapList } from '../../../../model/lists.ts';
import { type Delta, deltaGroups } from '../../../delta/delta.ts';
import type { ScriptJob } from '../../../writing/writer.ts';
import { explainDrops } from '../../../writing/drops.ts';
import type { DdlJob } from '../provider.ts';
import { withProvider } from '../providers/providers.ts';
import { isActive } from '../lists.ts';
import { joinStatements } from '../statements.ts';
import { when } from '../values.ts';
import { judgeKeys } from './judgedKeys.ts';
import { deleteReplaced } from './replaced.ts';
import { restoreSchemaSpelling } from './schemaSpelling.ts';
import { keepTablesInPlace } from './stayingTables.ts';
import { keepTogether, splitByConnection, type Step, writeSteps } from './steps.ts';
import { withoutLostNotes } from './lostNames.ts';
import { createOnlyMissing, deactivateWithColumns } from './switchedOn.ts';
import { listSafeSteps } from './arrangeSteps.ts';

/** Writes the script that changes a database with the old model into one with the new model. */
export const generateAlterScript = (given: ScriptJob, unjudged: Delta): string => {
  const job = withProvider(given);
  const delta = deactivateWithColumns(judgeKeys(withoutLostNotes(unjudged), job.dialect));
  const standing = keepTablesInPlace(delta, job.provider.canMoveTable);
  const spelled = job.provider.canRenameSchemas ? standing.delta : restoreSchemaSpelling(standing.delta);
  const { checks, steps, applies, reason, canContinue } = listSafeSteps(
    job,
    createOnlyMissing(job, deleteReplaced(spelled)),
  );
  const written = mapList(steps, (step) => (step.change.losesData && !applies ? { ...step, isOffered: true } : step));
  const losing = steps.flatMap(({ change }) => (change.losesData ? change : []));
  const explanation = explainDrops(job, canContinue ? undefined : 'SCRIPTS___DELETES_IN_LINES');
  const note = reason || when(job.provider.isDropInStatements(losing), explanation);
  if (note) job.warn?.(note);
  const notes = [note, standing.note].map((each) => commentLines(each, '-- '));
  const statements = splitByConnection(job, written).flatMap((each) => {
    const {
      running = [],
      offered = [],
      last = [],
    } = Object.groupBy(each, ({ change, isOffered }) =>
      change.comesLast ? 'last' : isOffered ? 'offered' : 'running',
    );
    return [
      ...writeGuarded(job, running, checks),
      ...writeOffered(job, offered),
      ...last.map(({ change }) => commentParts(change.statement)),
    ];
  });
  const opening = statements.every(isComment) ? '' : job.provider.beginAlteration;
  const script = joinStatements([...notes, opening, ...statements]);
  return `${script || explainEmptyScript(delta)}\n`;
};

const writeGuarded = (job: DdlJob, steps: readonly Step[], checks: readonly Step[]): readonly string[] => {
  const written = writeSteps(job, steps);
  // A foreign key that the model doesn't know can stop a drop halfway.
  const isGuarded = steps.some(
    (step) =>
      isActive(step.change) &&
      (checks.includes(step) ||
        step.change.isCheck ||
        (job.provider.undoesFailures && (step.change.dropsParent || step.change.isWhole))),
  );
  return isGuarded ? job.provider.guardScript(written) : written.map(({ statement }) => statement);
};

/** Comments that a person can run once all the rest has. */
const writeOffered = (job: DdlJob, steps: readonly Step[]): readonly string[] => {
  const written = writeSteps(job, steps);
  const start = written.findIndex(({ statement }) => !isComment(statement));
  const notes = written.slice(0, start < 0 ? written.length : start);
  const statements = keepTogether(job.provider, written.slice(notes.length));
  return [...notes.map(({ statement }) => statement), ...statements.map(commentParts)];
};

/** Its empty lines stay, so that a long comment can be read. */
const commentParts = (statement: string): string =>
  statement
    .split('\n\n')
    .map((part) => commentLines(part, '-- '))
    .join('\n\n');

/** Without this comment, an empty script for a difference, such as in business names, would look like a fault. */
const explainEmptyScript = (delta: Delta): string =>
  deltaGroups.some((group) => delta[group].old.length + delta[group].new.length > 0)
    ? commentLines(getText('SCRIPTS___NOTHING_TO_ALTER'), '-- ')
    : '';
