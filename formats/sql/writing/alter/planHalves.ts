/*
 * Splits an update into what can run while nothing is deleted and what deletes, and lists the
 * steps of both. The change is prepared and divided first, and each half is listed with the same
 * job. The second list is then compared with the first, so that no note is given twice. Whether
 * the job applies drops decides where the remaining notes go and which wording they get.
 */
import { getText } from '../../../../config/texts/getText.ts';
import type { Delta } from '../../../delta/delta.ts';
import { appliesDrops } from '../../../writing/drops.ts';
import { isActive } from '../lists.ts';
import { nameFully } from '../order.ts';
import type { DdlJob } from '../provider.ts';
import type { ForeignKey } from '../sqlObjects.ts';
import { findHalves, prepareChange } from './halves.ts';
import { createJobs, type Jobs } from './jobs.ts';
import type { JoinedColumn } from './joinedTypes.ts';
import { listSteps, type PlannedSteps } from './listSteps.ts';
import { at, type Step } from './steps.ts';

/** The steps of an update in its two halves, of which the second one deletes. */
export interface PlannedHalves {
  /** The states of the whole update. */
  readonly jobs: Jobs;
  /** The first half as a change. */
  readonly before: Delta;
  readonly first: PlannedSteps;
  readonly second: PlannedSteps;
}

export const planHalves = (job: DdlJob, delta: Delta): PlannedHalves => {
  const prepared = prepareChange(job, delta);
  const halves = findHalves(prepared);
  const [first, second] = [listSteps(job, halves.first), listSteps(job, halves.second)];
  // Only inactive steps are collected, so an active statement that is in both halves stays in
  // both.
  const notes = new Set(first.steps.flatMap(({ change }) => (isActive(change) ? [] : change.statement)));
  const steps = [...second.steps, ...explainJoined(prepared.joined)].flatMap((step): Step | readonly Step[] => {
    if (isActive(step.change)) return { ...step, change: { ...step.change, losesData: true } };
    return notes.has(step.change.statement) ? [] : step;
  });
  const plan = { jobs: createJobs(job, delta), before: halves.first };
  // What stays for now is only said where nothing is deleted.
  const isNote = ({ change }: Step): boolean => change.afterDeletions !== undefined;
  if (!appliesDrops(job)) {
    const { notes: standing = [], others = [] } = Object.groupBy(steps, (step) => (isNote(step) ? 'notes' : 'others'));
    // If the second half has a drop and a note with `afterDeletions`, the note ends the first half
    // and the drop stays behind alone.
    const [now, later] = [[...explainNeeding(halves.needing), ...first.steps, ...standing], others];
    return { ...plan, first: { ...first, steps: now }, second: { ...second, steps: later } };
  }
  // With drops applied, a note takes its `afterDeletions` wording, and steps without one keep
  // their statement.
  const last = steps.map(({ change, ...step }) => ({
    ...step,
    change: { ...change, statement: change.afterDeletions ?? change.statement },
  }));
  return { ...plan, first, second: { ...second, steps: last } };
};

/**
 * Gives one step for any number of columns, placed in the schema of the first column's table, and
 * none for an empty list.
 */
export const explainJoined = (joined: readonly JoinedColumn[]): readonly Step[] => {
  const columns = joined.map(({ table, name }) => `${nameFully(table)}.${name}`).join(', ');
  const statement = getText('SCRIPTS___TYPES_OF_KEYS', { columns });
  return joined.slice(0, 1).flatMap(({ table }) => at(table.schema, [{ statement, isActivated: false }]));
};

export const explainNeeding = (keys: readonly ForeignKey[]): readonly Step[] => {
  const names = keys.map(({ name, foreignTable }) => `${nameFully(foreignTable)}.${name}`).join(', ');
  const statement = getText('SCRIPTS___KEYS_IN_THE_WAY', { names });
  return keys.slice(0, 1).flatMap(({ foreignTable }) => at(foreignTable.schema, [{ statement, isActivated: false }]));
};
