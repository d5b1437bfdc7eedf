/*
 * Asks listSafeSteps for the steps, then writes them as separate statements, one connection at a
 * time. Within a connection, running steps come first, offered ones follow, and those that come
 * last end up as comments. The same steps also decide the single note, which is both warned about
 * and returned.
 */
import { mapList } from '../../../../model/lists.ts';
import type { Delta } from '../../../delta/delta.ts';
import { explainDrops } from '../../../writing/drops.ts';
import { isActive } from '../lists.ts';
import type { DdlJob } from '../provider.ts';
import { when } from '../values.ts';
import { listSafeSteps } from './arrangeSteps.ts';
import { commentParts, splitByConnection, type Step, writeOffered, writeSteps } from './steps.ts';

export interface AlterStatements {
  readonly notes: readonly string[];
  readonly statements: readonly string[];
}

/** The same for databases that can't take changes back. */
export const alterInSteps = (job: DdlJob, delta: Delta): AlterStatements => {
  const { checks, steps, applies, reason, canContinue } = listSafeSteps(job, delta);
  // Catches steps that lose data wherever they stand in the list, not just in the second half.
  // Other steps stay the same objects, because writeGuarded looks them up in checks by reference.
  const written = mapList(steps, (step) => (step.change.losesData && !applies ? { ...step, isOffered: true } : step));
  const losing = steps.flatMap(({ change }) => (change.losesData ? change : []));
  const explanation = explainDrops(job, canContinue ? undefined : 'SCRIPTS___DELETES_IN_LINES');
  const note = reason || when(job.provider.isDropInStatements(losing), explanation);
  if (note) job.warn?.(note);
  const statements = splitByConnection(job, written).flatMap((each) => {
    // Coming last outweighs being offered, so a step with both marks is written once, as a
    // comment.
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
  return { notes: [note], statements };
};

const writeGuarded = (job: DdlJob, steps: readonly Step[], checks: readonly Step[]): readonly string[] => {
  // Guarding covers the whole group: one active step that can stop the script is enough to hand
  // over what was written together.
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
