import { refuseRows } from './changeTables.ts';
import type { PlannedSteps } from './listSteps.ts';
import type { Step } from './steps.ts';

/** Stops the script before it changes anything if rows would stop it halfway. */
export const refuseRowsOf = ({ jobs, tables }: PlannedSteps): readonly Step[] => refuseRows(jobs, tables);
