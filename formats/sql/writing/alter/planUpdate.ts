import { appliesDrops } from '../../../writing/drops.ts';
import { getText } from '../../../../config/texts/getText.ts';
import type { Delta } from '../../../delta/delta.ts';
import { findNameFaults } from '../../../../modelling/checks/namesInDatabase.ts';
import { isActive } from '../lists.ts';
import type { DdlJob } from '../provider.ts';
import { nameFully } from '../order.ts';
import { findHalves, type Halves } from './lossless/halves.ts';
import { type PreparedChange, prepareChange } from './change/prepareChange.ts';
import { createJobs, type Jobs } from './common/jobs.ts';
import type { JoinedColumn } from './change/joinedTypes.ts';
import type { MovedColumns } from './change/movedColumns.ts';
import type { ForeignKey } from '../sqlObjects.ts';
import { refuseSecondRun } from './unfinishedUpdate.ts';
import { canRunTwice, handsNamesOn } from './repeatedChange.ts';
import { listSteps, type PlannedSteps } from './statements/listSteps.ts';
import { requireValues } from './statements/neededValues.ts';
import { at, type Step } from './common/steps.ts';

export interface UpdatePlan {
  /** What runs as a whole, or not at all. */
  readonly running: readonly Step[];
  /** The same where nothing would stop a second run, which would exchange names back. So a person runs it, once. */
  readonly once?: readonly Step[];
  /** What a person can run after that. */
  readonly offered: readonly Step[];
  /** What a person can run at last, once the values of these columns are where they belong now. */
  readonly moved?: (Pick<MovedColumns, 'names' | 'tables'> & { readonly steps: readonly Step[] }) | undefined;
  /** Whether deletions are only offered, although a person has asked for them, since others need values first. */
  readonly onlyOffersDeletions?: boolean;
  /** New columns that a person has to fill before running what is offered. */
  readonly unfilled?: readonly string[];
}

/**
 * With deletions, an update is the plain difference between the two models. Without them, it leads to all that the
 * database can become without losing anything, and offers the rest. So it does if a person has to finish columns by hand:
 * what is to go may have the only values for them.
 */
export const planUpdate = (job: DdlJob, given: Delta): UpdatePlan & Pick<PreparedChange, 'note'> => {
  const prepared = prepareChange(job, given);
  const halves = findHalves(prepared);
  const { moved, jobs } = prepared;
  const whole = appliesDrops(job) ? listSteps(job, prepared.delta) : undefined;
  const isPlain = whole?.needsValues === false && halves.unfilled.length === 0;
  // What a person runs by hand is in parts, so that nobody deletes anything along with it.
  const isOnce = isPlain && mayRunTwice(job, jobs, halves);
  const deletes = isPlain && !isOnce;
  const plan =
    deletes && job.provider.undoesFailures
      ? { running: [...requireValues(whole.jobs, whole), ...whole.steps.map(withDeletions)], offered: [] }
      : planHalves(job, prepared, { halves, deletes, isOnce });
  const { repeated } = findNameFaults(jobs.present);
  if (repeated.length > 0) job.warn?.(getText('SCRIPTS___REPEATED_NAMES', { names: repeated.join(', ') }));
  return {
    ...plan,
    moved: moved && { ...moved, steps: listSteps(job, moved.delta).steps },
    onlyOffersDeletions: whole?.needsValues === true,
    unfilled: halves.unfilled,
    running: [...plan.running, ...explainJoined(prepared.joined)],
    note: prepared.note,
  };
};

/** The script without deletions may have run before the one with them. */
const mayRunTwice = (job: DdlJob, jobs: Jobs, { first }: Halves): boolean =>
  handsNamesOn(jobs) && (canRunTwice(jobs) || canRunTwice(createJobs(job, first)));

const withDeletions = ({ change, ...step }: Step): Step => ({
  ...step,
  change: { ...change, ...change.afterDeletions },
});

const planHalves = (
  job: DdlJob,
  prepared: PreparedChange,
  { halves, deletes, isOnce }: { readonly halves: Halves; readonly deletes: boolean; readonly isOnce: boolean },
): UpdatePlan => {
  const { first, second, needing } = halves;
  const [now, later] = [first, second].map((half) => listSteps(job, half)) as [PlannedSteps, PlannedSteps];
  const known = new Set(now.steps.map(({ change }) => change.statement));
  const rest = later.steps.filter(({ change }) => isActive(change) || !known.has(change.statement));
  if (deletes) {
    // Deletions come last, since nothing takes them back.
    const parts = [{ jobs: prepared.jobs, makesRoom: later.makesRoom }, now];
    const checks = [now, later].flatMap((part) => requireValues(prepared.jobs, part));
    const running = refuseSecondRun({ checks, steps: [...now.steps, ...rest.map(withDeletions)], parts });
    return { running, offered: [] };
  }
  const { notes = [], others = [] } = Object.groupBy(rest, ({ change }) =>
    change.afterDeletions === undefined ? 'others' : 'notes',
  );
  const { lossless = [], losing = [] } = Object.groupBy(now.steps, ({ change }) =>
    isActive(change) && change.losesData ? 'losing' : 'lossless',
  );
  const checks = requireValues(now.jobs, now);
  const steps = [...explainNeeding(needing), ...lossless, ...notes];
  const running = job.provider.undoesFailures
    ? [...checks, ...steps]
    : refuseSecondRun({ checks, steps, parts: [now] });
  const offered = [...requireValues(later.jobs, later), ...others, ...losing];
  return isOnce || canRunTwice(now.jobs) ? { running: [], once: running, offered } : { running, offered };
};

const explainJoined = (joined: readonly JoinedColumn[]): readonly Step[] => {
  const columns = joined.map(({ table, name }) => `${nameFully(table)}.${name}`).join(', ');
  const leftOut = getText('SCRIPTS___TYPES_OF_KEYS', { columns });
  return joined.slice(0, 1).flatMap(({ table }) => at(table.schema, [{ statement: '', isActivated: false, leftOut }]));
};

const explainNeeding = (keys: readonly ForeignKey[]): readonly Step[] => {
  const names = keys.map(({ name, foreignTable }) => `${nameFully(foreignTable)}.${name}`).join(', ');
  const statement = getText('SCRIPTS___KEYS_IN_THE_WAY', { names });
  const note = { statement, isActivated: false, warning: statement };
  return keys.slice(0, 1).flatMap(({ foreignTable }) => at(foreignTable.schema, [note]));
};
