import { getText } from '../../../../config/texts/getText.ts';
import { isActive } from '../lists.ts';
import type { DdlJob, ShapedColumn, ShapedColumns } from '../provider.ts';
import { changesType, getExpression } from './columnPairs.ts';
import { adaptEarlierForms } from './earlierForms.ts';
import { findProofs, noNames, refuseOtherDatabases } from './expected.ts';
import { listActive, listSteps, type PlannedSteps } from './listSteps.ts';
import type { PlannedHalves } from './planHalves.ts';
import { refuseRowsOf } from './refusedRows.ts';
import { changeShapesFirst, onlyIfMissing } from './shapesFirst.ts';
import type { Certainty } from './signs.ts';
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

/**
 * An update in parts that can begin again, also where it has run before without its deletions, maybe for an earlier
 * version of the model. Nothing if the database can't tell what has been done.
 *
 * 1. Names and types change, unless the database has them already.
 * 2. Everything that is missing is added.
 * 3. The deletions follow.
 */
export const arrangeInParts = (job: DdlJob, planned: PlannedHalves, applies: boolean): SafeSteps | undefined => {
  const { first, second } = planned;
  // No name tells whether a history goes on again.
  const switchesHistory = first.tables.changed.some((each) => each.switchesHistory);
  const isInOneDatabase =
    new Set([...first.steps, ...second.steps].map(({ schema }) => schema.databaseName)).size === 1;
  if (!job.provider.skipWhatHasRun || !isInOneDatabase || switchesHistory) return undefined;
  const divided = divide(job, planned);
  // Once something has been deleted, even what comes before that may not run again.
  const { checks: expected, certainty } = refuseOtherDatabases(second.jobs, listActive(second));
  if (!divided || (applies && certainty !== 'always')) return undefined;

  const { opening, once, closing, rest } = divided;
  const listed = new Set(once?.steps.flatMap(({ change }) => (isActive(change) ? [] : change.statement)));
  const added = rest?.steps.filter(({ change }) => isActive(change) || !listed.has(change.statement)) ?? [];
  const middle = [...closing, ...(applies ? expected : []), ...(rest ? refuseRowsOf(rest) : [])];
  const last = applies ? checkBeforeDeletions(job, planned) : adaptEarlierForms(job, first);
  return {
    steps: [
      ...opening,
      ...(once?.steps ?? []),
      ...middle,
      ...added,
      ...last,
      ...second.steps.map((step) => (applies ? step : { ...step, isOffered: true })),
    ],
    checks: [...opening, ...middle, ...last],
    certainty: 'always',
    applies,
    reason: '',
    canContinue: certainty === 'always',
  };
};

/** Nothing is deleted if something has been refused, or has failed. */
const checkBeforeDeletions = (job: DdlJob, { jobs, first, second }: PlannedHalves): readonly Step[] => {
  const proofs = findProofs(first.jobs, listActive(first), jobs);
  const message = getText('SCRIPTS___REFUSED_BEFORE');
  const isDone = proofs ? job.provider.refuseOtherDatabase({ ...proofs, message }) : [];
  return [
    ...first.steps.slice(0, 1).flatMap(({ schema }) => at(schema, isDone)),
    ...adaptEarlierForms(job, first),
    ...refuseRowsOf(second),
  ];
};

interface Divided {
  readonly opening: readonly Step[];
  /** What isn't done again. */
  readonly once?: PlannedSteps;
  readonly closing: readonly Step[];
  readonly rest?: PlannedSteps;
}

/** Divides what comes before the deletions. Nothing if the database can't tell whether names have changed. */
const divide = (given: DdlJob, { jobs, before, first }: PlannedHalves): Divided | undefined => {
  const job = { ...given, warn: () => undefined, isRepeatable: true };
  const delta = changeShapesFirst(job, before);
  const shapes = listSteps(job, delta.shapes);
  const columns = listChangedColumns(job, shapes);
  const whole = listSteps(job, onlyIfMissing(before));
  const changesNames = listActive(shapes).some(({ expects, isOnce }) => expects || isOnce);
  if (!changesNames && columns.length === 0) return { opening: [], closing: [], rest: whole };

  const message = getText('SCRIPTS___REFUSED_BEFORE');
  const enclose = (once: PlannedSteps, signs: Signs | undefined, shaped: readonly ShapedColumns[]) => {
    const frame = signs && job.provider.skipWhatHasRun?.({ ...signs, message }, shaped);
    const names = changesNames ? refuseOtherDatabases(once.jobs, listActive(once), first.jobs, jobs) : undefined;
    const [step] = first.steps;
    if (!frame || !step || (names && names.certainty !== 'always')) return undefined;
    const write = (statement: string, isActivated = true) => at(step.schema, [{ statement, isActivated }]);
    const note = write(getText('SCRIPTS___NAMES_FIRST'), false);
    return {
      opening: [
        ...note,
        ...write(frame[0]),
        ...(names?.checks ?? []),
        // What is only added may be there, with values, although names and types have to change.
        ...refuseRowsOf(once === first ? first : whole),
      ],
      once,
      closing: write(frame[1]),
    };
  };
  const signs = changesNames
    ? findProofs(shapes.jobs, listActive(shapes), first.jobs, jobs)
    : { present: noNames, absent: noNames };
  const enclosed = enclose(shapes, signs, columns);
  if (enclosed) return { ...enclosed, rest: listSteps(job, delta.rest) };
  // Where names are exchanged, only what is added after that can tell.
  return enclose(first, findProofs(first.jobs, listActive(first), jobs), listChangedColumns(job, first));
};

type Signs = ReturnType<typeof findProofs>;

/** Columns that get another type, or begin or end to need values. */
const listChangedColumns = (job: DdlJob, { tables }: PlannedSteps): readonly ShapedColumns[] =>
  tables.changed.flatMap(({ renamed, table }) => {
    const columns = table.columns.flatMap((column): ShapedColumn | readonly ShapedColumn[] => {
      const old = renamed.columns.find((each) => isActive(each) && each.properties.id === column.properties.id);
      if (!old || !isActive(column) || getExpression(column)) return [];
      const difference = job.provider.hydrateAlterColumn({ old, new: column }, table);
      const isRequired = old.isRequired === column.isRequired ? undefined : column.isRequired;
      return changesType(job, difference, table) || isRequired !== undefined
        ? { column, isRequired, hasOwnType: [old, column].some(({ userType }) => userType !== undefined) }
        : [];
    });
    return table.isActivated && columns.length > 0 ? { table, columns } : [];
  });
