import { getText } from '../../../../config/texts/getText.ts';
import type { Entity } from '../../../../model/entity.ts';
import { indexById } from '../../../../model/indexById.ts';
import { mapList, without } from '../../../../model/lists.ts';
import type { Delta } from '../../../delta/delta.ts';
import { appliesDrops } from '../../../writing/drops.ts';
import type { Change, DdlJob } from '../provider.ts';
import { isActive } from '../lists.ts';
import { refuseRows } from './changeTables.ts';
import { withoutExchanges } from './exchangedNames.ts';
import { findProofs, refuseOtherDatabases } from './expected.ts';
import type { Jobs } from './jobs.ts';
import { createJobForNow } from './namesForNow.ts';
import { refuseMisfits } from './misfits.ts';
import { refuseReferences } from './references.ts';
import type { Certainty } from './signs.ts';
import { at, type Step } from './steps.ts';
import { listSteps, type PlannedSteps } from './listSteps.ts';

export interface SafeSteps {
  readonly steps: readonly Step[];
  /** Those of the steps that stop the script before its first change if that isn't meant for this database or its rows. */
  readonly checks: readonly Step[];
  readonly certainty: Certainty;
  /** Whether statements that lose data run. */
  readonly applies: boolean;
  /** Why a person has to run something. */
  readonly reason: string;
  /** Whether the script with the deletions knows what this one has done. */
  readonly canContinue: boolean;
}

/**
 * The steps that may run twice by mistake. If nothing would stop the second run, what it would destroy is left to a
 * person, for a reason that the script gives.
 */
export const listSafeSteps = (job: DdlJob, delta: Delta): SafeSteps => {
  const planned = listSteps(job, delta);
  const inTwoParts = arrangeInTwoParts(job, planned);
  const applies = appliesDrops(job);
  if (applies && inTwoParts) return inTwoParts;

  const { skipWhatHasRun } = job.provider;
  const isSkipped = inTwoParts !== undefined || !findProofs(planned.jobs, splitAtDeletions(planned).earlier);
  const canContinue = applies || (skipWhatHasRun !== undefined && isSkipped);
  const plan = { ...arrangeInOne(planned, applies), canContinue };
  if (plan.certainty === 'always') return plan;
  const keeping = applies ? arrangeInOne(planned, false) : plan;
  if (keeping.certainty === 'always') return { ...keeping, reason: getText('SCRIPTS___DELETES_ONCE') };
  const chosen = [plan, keeping].find(({ certainty }) => certainty === 'after the whole script');
  if (chosen) return chosen;

  // What the script would also do without the exchange of names doesn't depend on it.
  const quiet = { ...job, warn: () => undefined };
  const rest = arrangeInOne(listSteps(quiet, withoutExchanges(job, delta)), applies);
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

/** All checks, and then all steps: those that delete something come last if they run. */
const arrangeInOne = (planned: PlannedSteps, applies: boolean): SafeSteps => {
  const { first, second } = splitAtDeletions(planned);
  const steps = applies ? [...first, ...second] : planned.steps;
  const { checks, certainty } = listChecks({ ...planned, steps }, (losesData) => applies || !losesData);
  return { steps: [...checks, ...steps], checks, certainty, applies, reason: '', canContinue: true };
};

/** What deletes nothing, and then the deletions with the comments on them. */
const splitAtDeletions = ({ steps }: PlannedSteps) => {
  const isLater = ({ losesData, afterDeletions }: Change): boolean => losesData || afterDeletions !== undefined;
  const { first = [], second = [] } = Object.groupBy(steps, ({ change }) => (isLater(change) ? 'second' : 'first'));
  return {
    first,
    second: second.map(({ change, ...step }) => ({
      ...step,
      change: { ...change, statement: change.afterDeletions ?? change.statement },
    })),
    earlier: first.map(({ change }) => change).filter(isActive),
  };
};

/**
 * First everything that deletes nothing, then the deletions. So the script also does what is left where it has run without
 * them. Nothing if the database can't tell that.
 */
const arrangeInTwoParts = (job: DdlJob, planned: PlannedSteps): SafeSteps | undefined => {
  const { jobs, tables, steps } = planned;
  const { first, second, earlier } = splitAtDeletions(planned);
  // No name tells whether a history goes on again.
  const switchesHistory = tables.changed.some((each) => each.switchesHistory);
  const isInOneDatabase = new Set(steps.map(({ schema }) => schema.databaseName)).size === 1;
  const canSplit = isInOneDatabase && !switchesHistory && second.some(({ change }) => isActive(change));
  const proofs = canSplit ? findProofs(jobs, earlier) : undefined;
  const frame = proofs && job.provider.skipWhatHasRun?.(proofs);
  const schema = first[0]?.schema;
  if (!frame || !schema) return undefined;

  const made = new Set(earlier.flatMap(({ creates }) => creates ?? []));
  const createdLater = without(planned.created, ({ id }) => made.has(id));
  const parts = [
    listChecks(planned, (losesData) => !losesData),
    listChecks({ ...planned, created: createdLater }, (losesData) => losesData, {
      earlier,
      states: describeBetween(planned, earlier),
    }),
  ] as const;
  if (parts.some(({ certainty }) => certainty !== 'always')) return undefined;
  const write = (statement: string, isActivated = true): readonly Step[] => at(schema, [{ statement, isActivated }]);
  const note = write(getText('SCRIPTS___DELETES_LAST'), false);
  const message = getText('SCRIPTS___REFUSED_BEFORE');
  // Nothing is deleted if the first part has been refused, or has failed.
  const isDone = at(schema, job.provider.refuseOtherDatabase({ ...proofs, message }));
  const opening = [...write(frame[0]), ...parts[0].checks];
  const between = [...write(frame[1]), ...isDone, ...parts[1].checks];
  return {
    steps: [...note, ...opening, ...first, ...between, ...second],
    checks: [...opening, ...between],
    certainty: 'always',
    applies: true,
    reason: '',
    canContinue: true,
  };
};

/** The states of the database during the second part, which begins where the first one has ended. */
const describeBetween = ({ jobs, tables }: PlannedSteps, earlier: readonly Change[]): Jobs => {
  const { model, ...job } = createJobForNow(jobs, tables);
  const created = new Set(earlier.flatMap(({ creates }) => creates ?? []));
  const addCreated = (entity: Entity): Entity => {
    const { properties = [] } = entity;
    const now = indexById(jobs.present.model.collections).get(entity.id)?.properties ?? [];
    const added = now.filter(({ id }) => created.has(id) && !indexById(properties).has(id));
    return added.length > 0 ? { ...entity, properties: [...properties, ...added] } : entity;
  };
  return { ...jobs, old: { ...job, model: { ...model, collections: mapList(model.collections ?? [], addCreated) } } };
};

/**
 * The checks before the changes that run.
 * @param isMeant whether these are the changes that lose data, or the others
 * @param before the changes that have been made by then, and the states of the database from there on
 */
const listChecks = (
  { jobs, tables, created, changed, added, steps }: PlannedSteps,
  isMeant: (losesData: boolean) => boolean,
  { earlier, states }: { readonly earlier: readonly Change[]; readonly states: Jobs } = { earlier: [], states: jobs },
) => {
  const isRunning = (change: Change): boolean => isActive(change) && isMeant(change.losesData === true);
  const running = steps.map(({ change }) => change).filter(isRunning);
  const { checks, certainty } = refuseOtherDatabases(states, running, earlier);
  const demanding = [
    ...tables.changed.flatMap(({ alter, constrain }) => [...alter, ...constrain]),
    ...added.map(({ change }) => change),
  ].filter(isRunning);
  return {
    certainty,
    checks: [
      ...checks,
      ...refuseReferences(states, running),
      ...refuseRows(states, tables, isMeant),
      ...refuseMisfits(states, demanding, { created, changed }),
    ],
  };
};
