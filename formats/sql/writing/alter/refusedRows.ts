import { isActive } from '../lists.ts';
import { refuseRows } from './changeTables.ts';
import type { PlannedSteps } from './listSteps.ts';
import { refuseMisfits } from './misfits.ts';
import type { Step } from './steps.ts';

/** Stops the script before it changes anything if rows would stop it halfway. */
export const refuseRowsOf = (planned: PlannedSteps): readonly Step[] => {
  const { jobs, tables, created, changed, added } = planned;
  const demanding = [
    ...tables.changed.flatMap(({ alter, constrain }) => [...alter, ...constrain]),
    ...added.map(({ change }) => change),
  ].filter(isActive);
  return [...refuseRows(jobs, tables), ...refuseMisfits(jobs, demanding, { created, changed })];
};
