import { getText } from '../../../../config/texts/getText.ts';
import { without } from '../../../../model/lists.ts';
import type { Delta } from '../../../delta/delta.ts';
import { appliesDrops } from '../../../writing/drops.ts';
import { isActive } from '../lists.ts';
import type { Change, DdlJob } from '../provider.ts';
import { arrangeInParts, type SafeSteps } from './arrangeInParts.ts';
import { withoutExchanges } from './exchangedNames.ts';
import { refuseOtherDatabases } from './expected.ts';
import { listActive } from './listSteps.ts';
import { type PlannedHalves, planHalves } from './planHalves.ts';
import { refuseRowsOf } from './refusedRows.ts';
import type { Step } from './steps.ts';

/**
 * The steps that may run twice by mistake. If nothing would stop the second run, what it would destroy is left to a
 * person, for a reason that the script gives.
 */
export const listSafeSteps = (job: DdlJob, delta: Delta): SafeSteps => {
  const planned = planHalves(job, delta);
  const applies = appliesDrops(job);
  const [now, later] = [planned.first, planned.second].map(listActive) as [readonly Change[], readonly Change[]];
  const deletes = applies && later.length > 0;
  const inParts = now.length > 0 ? arrangeInParts(job, planned, deletes) : undefined;
  // Somebody may have to fill a new table before rows can refer to it, and then runs the script again.
  if (inParts && (deletes || now.some(({ isCheck }) => isCheck))) return inParts;

  // Without a name that tells what has been done, such as after the drop of a key, the other script would do it again.
  const canContinue =
    applies || (job.provider.skipWhatHasRun !== undefined && (inParts?.canContinue ?? now.length === 0));
  const plan = { ...arrangeInOne(planned, applies), canContinue };
  if (plan.certainty === 'always') return plan;
  const keeping = applies ? arrangeInOne(planned, false) : plan;
  if (keeping.certainty === 'always') return { ...keeping, reason: getText('SCRIPTS___DELETES_ONCE') };
  const chosen = [plan, keeping].find(({ certainty }) => certainty === 'after the whole script');
  if (chosen) return chosen;

  // What the script would also do without the exchange of names doesn't depend on it.
  const quiet = { ...job, warn: () => undefined };
  const rest = arrangeInOne(planHalves(quiet, withoutExchanges(job, delta)), applies);
  const isSafe = rest.certainty === 'always';
  const isKept = ({ change }: Step): boolean => rest.applies || !change.losesData;
  const statements = new Set(isSafe ? rest.steps.filter(isKept).map(({ change }) => change.statement) : []);
  const steps = without(plan.steps, (step) => plan.checks.includes(step)).map((step) =>
    isKept(step) && statements.has(step.change.statement) ? step : { ...step, isOffered: true },
  );
  const isRunning = steps.some(({ change, isOffered }) => isActive(change) && !isOffered);
  const checks = isRunning ? rest.checks : [];
  const reason = getText(isRunning ? 'SCRIPTS___EXCHANGES_ONCE' : 'SCRIPTS___RENAMES_ONCE');
  return { ...rest, checks, steps: [...checks, ...steps], reason };
};

/** All checks, and then all steps. */
const arrangeInOne = ({ jobs, first, second }: PlannedHalves, applies: boolean): SafeSteps => {
  const running = [...listActive(first), ...(applies ? listActive(second) : [])];
  const { checks: names, certainty } = refuseOtherDatabases(applies ? jobs : first.jobs, running, jobs);
  const checks = [
    ...names,
    ...refuseRowsOf(first),
    // They are checked before the first half, under the old names.
    ...(applies
      ? refuseRowsOf({
          ...second,
          jobs: { ...second.jobs, old: jobs.old },
          created: [...first.created, ...second.created],
        })
      : []),
  ];
  const later = applies ? second.steps : second.steps.map((step) => ({ ...step, isOffered: true }));
  const steps = [...checks, ...first.steps, ...later];
  return { steps, checks, certainty, applies, reason: '', canContinue: true };
};
