import { getText } from '../../../../config/texts/getText.ts';
import { without } from '../../../../model/lists.ts';
import type { Delta } from '../../../delta/delta.ts';
import { appliesDrops } from '../../../writing/drops.ts';
import { isActive } from '../lists.ts';
import { nameFully } from '../order.ts';
import type { DdlJob } from '../provider.ts';
import type { ForeignKey } from '../sqlObjects.ts';
import type { Certainty } from './signs.ts';
import { refuseRows } from './changeTables.ts';
import { changesType, getExpression } from './columnPairs.ts';
import { withoutExchanges } from './exchangedNames.ts';
import { findProofs, refuseOtherDatabases } from './expected.ts';
import { findHalves } from './halves.ts';
import { createJobs, type Jobs } from './jobs.ts';
import type { JoinedColumn } from './joinedTypes.ts';
import { listSteps, type PlannedSteps } from './listSteps.ts';
import { refuseMisfits } from './misfits.ts';
import { refuseReferences } from './references.ts';
import { at, type Step } from './steps.ts';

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

/** The steps of an update in its two halves, of which the second one deletes. */
interface PlannedHalves {
  /** The states of the whole update. */
  readonly jobs: Jobs;
  readonly delta: Delta;
  readonly first: PlannedSteps;
  readonly second: PlannedSteps;
}

const planHalves = (job: DdlJob, delta: Delta): PlannedHalves => {
  const halves = findHalves(job, delta);
  const [first, second] = [listSteps(job, halves.first), listSteps(job, halves.second)];
  const notes = new Set(first.steps.flatMap(({ change }) => (isActive(change) ? [] : change.statement)));
  const steps = [...second.steps, ...explainJoined(halves.joined)].flatMap((step): Step | readonly Step[] => {
    if (isActive(step.change)) return { ...step, change: { ...step.change, losesData: true } };
    return notes.has(step.change.statement) ? [] : step;
  });
  // What stays for now is only said where nothing is deleted.
  const isNote = ({ change }: Step): boolean => change.afterDeletions !== undefined;
  if (!appliesDrops(job)) {
    const { notes: standing = [], others = [] } = Object.groupBy(steps, (step) => (isNote(step) ? 'notes' : 'others'));
    const [now, later] = [[...explainNeeding(halves.needing), ...first.steps, ...standing], others];
    return {
      jobs: createJobs(job, delta),
      delta,
      first: { ...first, steps: now },
      second: { ...second, steps: later },
    };
  }
  const last = steps.map(({ change, ...step }) => ({
    ...step,
    change: { ...change, statement: change.afterDeletions ?? change.statement },
  }));
  return { jobs: createJobs(job, delta), delta, first, second: { ...second, steps: last } };
};

const explainJoined = (joined: readonly JoinedColumn[]): readonly Step[] => {
  const columns = joined.map(({ table, name }) => `${nameFully(table)}.${name}`).join(', ');
  const statement = getText('SCRIPTS___TYPES_OF_KEYS', { columns });
  return joined.slice(0, 1).flatMap(({ table }) => at(table.schema, [{ statement, isActivated: false }]));
};

const explainNeeding = (keys: readonly ForeignKey[]): readonly Step[] => {
  const names = keys.map(({ name, foreignTable }) => `${nameFully(foreignTable)}.${name}`).join(', ');
  const statement = getText('SCRIPTS___KEYS_IN_THE_WAY', { names });
  return keys.slice(0, 1).flatMap(({ foreignTable }) => at(foreignTable.schema, [{ statement, isActivated: false }]));
};

/**
 * The steps that may run twice by mistake. If nothing would stop the second run, what it would destroy is left to a
 * person, for a reason that the script gives.
 */
export const listSafeSteps = (job: DdlJob, delta: Delta): SafeSteps => {
  const planned = planHalves(job, delta);
  const applies = appliesDrops(job);
  const inTwoParts = arrangeInTwoParts(job, planned);
  if (applies && inTwoParts) return inTwoParts;

  // Without a name that tells what has been done, such as after the drop of a key, the other script would do it again.
  const canContinue =
    applies ||
    (job.provider.skipWhatHasRun !== undefined && (inTwoParts !== undefined || listActive(planned.first).length === 0));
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

const listActive = ({ steps }: PlannedSteps) => steps.map(({ change }) => change).filter(isActive);

/** All checks, and then all steps. */
const arrangeInOne = ({ jobs, first, second }: PlannedHalves, applies: boolean): SafeSteps => {
  const running = [...listActive(first), ...(applies ? listActive(second) : [])];
  const { checks: names, certainty } = refuseOtherDatabases(applies ? jobs : first.jobs, running, jobs);
  const checks = [
    ...names,
    ...refuseReferences(applies ? jobs : first.jobs, running),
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
  const later = applies
    ? second.steps
    : [...refuseEmptying(second), ...second.steps].map((step) => ({ ...step, isOffered: true }));
  const steps = [...checks, ...first.steps, ...later];
  return { steps, checks, certainty, applies, reason: '', canContinue: true };
};

/** Where a person runs the second half by hand, a column with values isn't replaced by an empty one either. */
const refuseEmptying = (second: PlannedSteps): readonly Step[] => {
  const replacing = listActive(second).filter(({ demand }) => demand?.kind === 'type' && demand.isReplaced);
  return refuseMisfits(second.jobs, replacing, second);
};

/** Stops the script before it changes anything if rows would stop it halfway. */
const refuseRowsOf = (planned: PlannedSteps): readonly Step[] => {
  const { jobs, tables, created, changed, added } = planned;
  const demanding = [
    ...tables.changed.flatMap(({ alter, constrain }) => [...alter, ...constrain]),
    ...added.map(({ change }) => change),
  ].filter(isActive);
  return [...refuseRows(jobs, tables), ...refuseMisfits(jobs, demanding, { created, changed })];
};

/**
 * Names tell that the first part has run, but maybe for an earlier version of the model, in which a column needed no
 * value yet.
 */
const requireValues = ({ provider }: DdlJob, { tables }: PlannedSteps): readonly Step[] =>
  tables.changed.flatMap(({ standing, table }) => {
    const required = new Set(standing.columns.flatMap((each) => (each.isRequired ? each.properties.id : [])));
    return table.columns.flatMap((column) => {
      const isDemanded = isActive(column) && column.isRequired && !required.has(column.properties.id);
      const changes = isDemanded ? provider.requireValues(column, table) : [];
      if (changes.length === 0) return [];
      const message = getText('SCRIPTS___NEEDS_VALUES', { columns: `${nameFully(table)}.${column.name}` });
      return at(table.schema, [...provider.refuseRows({ table, column, wanted: column, message }), ...changes]);
    });
  });

/** The same for the default of a new column. */
const addDefaults = ({ provider }: DdlJob, { tables }: PlannedSteps): readonly Step[] =>
  tables.changed.flatMap(({ standing, table }) => {
    const known = new Set(standing.columns.map(({ properties }) => properties.id));
    const added = table.columns.filter((column) => isActive(column) && !known.has(column.properties.id));
    return at(
      table.schema,
      added.flatMap((column) => provider.addMissingDefault(column, table)),
    );
  });

/** The same for its type, which only a person can change by then: keys, indexes and values may depend on it. */
const refuseOtherTypes = (job: DdlJob, { tables }: PlannedSteps): readonly Step[] =>
  tables.changed.flatMap(({ renamed, table }) =>
    table.columns.flatMap((column) => {
      if (!table.isActivated || !isActive(column) || getExpression(column)) return [];
      const old = renamed.columns.find((each) => isActive(each) && each.properties.id === column.properties.id);
      const difference = old && job.provider.hydrateAlterColumn({ old, new: column }, table);
      if (difference && !changesType(job, difference, table)) return [];
      const { types } = job.provider.hydrateAlterColumn({ old: column, new: column }, table);
      const message = getText('SCRIPTS___OTHER_TYPE', {
        column: `${nameFully(table)}.${column.name}`,
        type: types.new,
      });
      return at(table.schema, job.provider.refuseOtherType(column, table, message));
    }),
  );

/**
 * First everything that deletes nothing, then the deletions. So the script also does what is left where it has run without
 * them. Nothing if the database can't tell that.
 */
const arrangeInTwoParts = (job: DdlJob, { jobs, first, second }: PlannedHalves): SafeSteps | undefined => {
  // No name tells whether a history goes on again.
  const switchesHistory = first.tables.changed.some((each) => each.switchesHistory);
  const isInOneDatabase =
    new Set([...first.steps, ...second.steps].map(({ schema }) => schema.databaseName)).size === 1;
  const canSplit = isInOneDatabase && !switchesHistory && listActive(second).length > 0;
  const proofs = canSplit ? findProofs(first.jobs, listActive(first), jobs) : undefined;
  const frame = proofs && job.provider.skipWhatHasRun?.(proofs);
  const schema = first.steps[0]?.schema;
  if (!frame || !schema) return undefined;

  const before = refuseOtherDatabases(first.jobs, listActive(first), jobs);
  const between = refuseOtherDatabases(second.jobs, listActive(second));
  if (before.certainty !== 'always' || between.certainty !== 'always') return undefined;
  const write = (statement: string, isActivated = true): readonly Step[] => at(schema, [{ statement, isActivated }]);
  const note = write(getText('SCRIPTS___DELETES_LAST'), false);
  const message = getText('SCRIPTS___REFUSED_BEFORE');
  // Nothing is deleted if the first part has been refused, or has failed.
  const isDone = at(schema, job.provider.refuseOtherDatabase({ ...proofs, message }));
  const listChecks = (half: PlannedSteps): readonly Step[] => [
    ...refuseReferences(half.jobs, listActive(half)),
    ...refuseRowsOf(half),
  ];
  const opening = [...write(frame[0]), ...before.checks, ...listChecks(first)];
  const middle = [
    ...write(frame[1]),
    ...isDone,
    ...between.checks,
    ...refuseOtherTypes(job, first),
    ...requireValues(job, first),
    ...addDefaults(job, first),
    // If the first part has ended before them, nothing tells that.
    ...first.steps.filter(({ change }) => isActive(change) && change.altersView),
    ...listChecks(second),
  ];
  return {
    steps: [...note, ...opening, ...first.steps, ...middle, ...second.steps],
    checks: [...opening, ...middle],
    certainty: 'always',
    applies: true,
    reason: '',
    canContinue: true,
  };
};
