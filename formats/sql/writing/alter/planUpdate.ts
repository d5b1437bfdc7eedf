import { appliesDrops } from '../../../writing/drops.ts';
import { getText } from '../../../../config/texts/getText.ts';
import type { Delta } from '../../../delta/delta.ts';
import { isActive } from '../lists.ts';
import type { DdlJob } from '../provider.ts';
import { indexById } from '../../../../model/indexById.ts';
import { nameFully } from '../order.ts';
import { numbersRows } from './columnPairs.ts';
import { findHalves, type PreparedChange, prepareChange } from './halves.ts';
import { createJobs } from './jobs.ts';
import { canRunTwice, handsNamesOn } from './repeatedChange.ts';
import { listSteps, type PlannedSteps } from './listSteps.ts';
import { explainJoined, explainNeeding } from './planHalves.ts';
import { at, type Step } from './steps.ts';

export interface UpdatePlan {
  /** What runs as a whole, or not at all. */
  readonly running: readonly Step[];
  /** What a person can run after that. */
  readonly offered: readonly Step[];
  /** Whether nothing would stop a second run. */
  readonly isOnce?: boolean;
}

/**
 * With deletions, an update is the plain difference between the two models. Without them, it leads to all that the
 * database can become without losing anything, and offers the rest.
 */
export const planUpdate = (job: DdlJob, given: Delta): UpdatePlan => {
  const prepared = prepareChange(job, given);
  const plan = appliesDrops(job) ? planWhole(job, prepared) : planHalves(job, prepared);
  return { ...plan, running: [...plan.running, ...explainJoined(prepared.joined)] };
};

const planWhole = (job: DdlJob, prepared: PreparedChange): UpdatePlan => {
  const whole = listSteps(job, prepared.delta);
  const steps = whole.steps.map(({ change, ...step }) => ({
    ...step,
    change: { ...change, statement: change.afterDeletions ?? change.statement },
  }));
  // The script without deletions may have run before.
  const isOnce =
    canRunTwice(prepared.jobs) ||
    (handsNamesOn(prepared.jobs) && canRunTwice(createJobs(job, findHalves(prepared).first)));
  return leaveToPerson({ running: [...noteNeededValues(whole), ...steps], offered: [] }, isOnce);
};

const planHalves = (job: DdlJob, prepared: PreparedChange): UpdatePlan => {
  const { first, second, needing } = findHalves(prepared);
  const [now, later] = [first, second].map((half) => listSteps(job, half)) as [PlannedSteps, PlannedSteps];
  const known = new Set(now.steps.map(({ change }) => change.statement));
  const { notes = [], rest = [] } = Object.groupBy(
    later.steps.filter(({ change }) => isActive(change) || !known.has(change.statement)),
    ({ change }) => (change.afterDeletions === undefined ? 'rest' : 'notes'),
  );
  const { lossless = [], losing = [] } = Object.groupBy(now.steps, ({ change }) =>
    isActive(change) && change.losesData ? 'losing' : 'lossless',
  );
  const plan = {
    running: [...noteNeededValues(now), ...explainNeeding(needing), ...lossless, ...notes],
    offered: [...noteNeededValues(later), ...rest, ...losing],
  };
  return leaveToPerson(plan, canRunTwice(now.jobs));
};

/** What could run twice, and would then exchange names back, is for a person to run once. */
const leaveToPerson = ({ running, offered }: UpdatePlan, isOnce: boolean): UpdatePlan =>
  isOnce ? { running: [], offered: [...running, ...offered], isOnce } : { running, offered };

/** The server refuses the script if rows lack these, and a person may want to know that before. */
const noteNeededValues = ({ jobs, tables: { changed } }: PlannedSteps): readonly Step[] => {
  const standing = indexById(jobs.old.model.collections);
  const found = changed.flatMap(({ table, filledColumns }) =>
    table.isActivated && standing.has(table.id) ? filledColumns.map((column) => ({ table, column })) : [],
  );
  const { numbered = [], others = [] } = Object.groupBy(found, ({ column }) =>
    numbersRows(column) ? 'numbered' : 'others',
  );
  const write = (key: 'SCRIPTS___NEEDS_VALUES' | 'SCRIPTS___NEEDS_EMPTY_TABLE', listed: typeof found) => {
    const columns = listed.map(({ table, column }) => `${nameFully(table)}.${column.name}`).join(', ');
    const statement = getText(key, { columns });
    return listed.slice(0, 1).flatMap(({ table }) => at(table.schema, [{ statement, isActivated: false }]));
  };
  return [...write('SCRIPTS___NEEDS_VALUES', others), ...write('SCRIPTS___NEEDS_EMPTY_TABLE', numbered)];
};
