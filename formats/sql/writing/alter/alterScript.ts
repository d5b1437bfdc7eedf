import { getText } from '../../../../config/texts/getText.ts';
import { commentLines, isComment } from '../../../writing/comments.ts';
import type { Entity } from '../../../../model/entity.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { mapList, without } from '../../../../model/lists.ts';
import { type Delta, deltaGroups } from '../../../delta/delta.ts';
import { isItemActivated } from '../../../writing/deactivated.ts';
import type { ScriptJob } from '../../../writing/writer.ts';
import { appliesDrops, explainDrops } from '../../../writing/drops.ts';
import { describeTable } from '../describeTable.ts';
import type { Change, Column, DdlJob } from '../provider.ts';
import { withProvider } from '../providers/providers.ts';
import { isActive } from '../lists.ts';
import { createTableDdl, joinStatements } from '../statements.ts';
import { when } from '../values.ts';
import { replaceUserTypes, refuseRows, sortTables, type TablesInChange } from './changeTables.ts';
import { freeConstraintNames } from './constraintNames.ts';
import { withoutExchanges } from './exchangedNames.ts';
import { creating, expecting, findProofs, refuseOtherDatabases } from './expected.ts';
import { renameDefaults } from './heldDefaults.ts';
import { judgeKeys } from './judgedKeys.ts';
import { createJobs, describeOne, findEntity, type Jobs } from './jobs.ts';
import { createJobForNow } from './namesForNow.ts';
import { changeTablesAndKeys } from './keepForeignKeys.ts';
import { refuseMisfits } from './misfits.ts';
import { refuseReferences } from './references.ts';
import { deleteReplaced } from './replaced.ts';
import { changeSchemas } from './schemaChanges.ts';
import { restoreSchemaSpelling } from './schemaSpelling.ts';
import type { Certainty } from './signs.ts';
import { keepTablesInPlace } from './stayingTables.ts';
import { asComments, at, splitByConnection, type Step, withDrops, writeSteps } from './steps.ts';
import { withoutLostNotes } from './lostNames.ts';
import { createOnlyMissing, deactivateWithColumns, withKeysInside } from './switchedOn.ts';
import { changeTypes } from './typeChanges.ts';
import { changeViews } from './viewChanges.ts';
import { nameFully } from '../order.ts';

/** Writes the script that changes a database with the old model into one with the new model. */
export const generateAlterScript = (given: ScriptJob, unjudged: Delta): string => {
  const job = withProvider(given);
  const delta = deactivateWithColumns(judgeKeys(withoutLostNotes(unjudged), job.dialect));
  const standing = keepTablesInPlace(delta, job.provider.canMoveTable);
  const spelled = job.provider.canRenameSchemas ? standing.delta : restoreSchemaSpelling(standing.delta);
  const { checks, steps, applies, reason, canContinue } = listSafeSteps(
    job,
    createOnlyMissing(job, deleteReplaced(spelled)),
  );
  const written = mapList(steps, (step) =>
    step.change.losesData && !applies ? { ...step, change: { ...step.change, isActivated: false } } : step,
  );
  const losing = steps.flatMap(({ change }) => (change.losesData ? change : []));
  const explanation = explainDrops(job, canContinue ? undefined : 'SCRIPTS___DELETES_IN_LINES');
  const note = reason || when(job.provider.isDropInStatements(losing), explanation);
  if (note) job.warn?.(note);
  const notes = [note, standing.note].map((each) => commentLines(each, '-- '));
  const statements = splitByConnection(job, written).flatMap((each) => writeGuarded(job, each, checks));
  const opening = statements.every(isComment) ? '' : job.provider.beginAlteration;
  const script = joinStatements([...notes, opening, ...statements]);
  return `${script || explainEmptyScript(delta)}\n`;
};

const writeGuarded = (job: DdlJob, steps: readonly Step[], checks: readonly Step[]): readonly string[] => {
  const written = writeSteps(job, steps);
  // A foreign key that the model doesn't know can stop a drop halfway.
  const isGuarded = steps.some(
    (step) =>
      isActive(step.change) &&
      (checks.includes(step) || (job.provider.undoesFailures && (step.change.dropsParent || step.change.isWhole))),
  );
  return isGuarded ? job.provider.guardScript(written) : written.map(({ statement }) => statement);
};

/** Without this comment, an empty script for a difference, such as in business names, would look like a fault. */
const explainEmptyScript = (delta: Delta): string =>
  deltaGroups.some((group) => delta[group].old.length + delta[group].new.length > 0)
    ? commentLines(getText('SCRIPTS___NOTHING_TO_ALTER'), '-- ')
    : '';

interface SafeSteps {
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
const listSafeSteps = (job: DdlJob, delta: Delta): SafeSteps => {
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
  const isRunning = ({ change }: Step): boolean => isActive(change) && (rest.applies || !change.losesData);
  const statements = new Set(isSafe ? rest.steps.filter(isRunning).map(({ change }) => change.statement) : []);
  const steps = without(plan.steps, (step) => plan.checks.includes(step)).map((step) =>
    isRunning(step) && statements.has(step.change.statement)
      ? step
      : { ...step, change: { ...step.change, isActivated: false } },
  );
  const checks = steps.some(isRunning) ? rest.checks : [];
  const reason = getText(steps.some(isRunning) ? 'SCRIPTS___EXCHANGES_ONCE' : 'SCRIPTS___RENAMES_ONCE');
  return { ...rest, checks, steps: [...checks, ...steps], reason };
};

/** All checks, and then all steps: those that delete something come last if they run. */
const arrangeInOne = (planned: Planned, applies: boolean): SafeSteps => {
  const { first, second } = splitAtDeletions(planned);
  const steps = applies ? [...first, ...second] : planned.steps;
  const { checks, certainty } = listChecks({ ...planned, steps }, (losesData) => applies || !losesData);
  return { steps: [...checks, ...steps], checks, certainty, applies, reason: '', canContinue: true };
};

/** What deletes nothing, and then the deletions with the comments on them. */
const splitAtDeletions = ({ steps }: Planned) => {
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
const arrangeInTwoParts = (job: DdlJob, planned: Planned): SafeSteps | undefined => {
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
const describeBetween = ({ jobs, tables }: Planned, earlier: readonly Change[]): Jobs => {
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
  { jobs, tables, created, changed, added, steps }: Planned,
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

interface Planned {
  readonly jobs: Jobs;
  readonly tables: TablesInChange;
  readonly created: readonly Entity[];
  /** The old versions of all tables that differ between the models. */
  readonly changed: readonly Entity[];
  /** The foreign keys that are added. */
  readonly added: readonly Step[];
  readonly steps: readonly Step[];
}

/** All steps in an order in which they run: before something changes, everything that depends on it is removed. */
const listSteps = (job: DdlJob, delta: Delta): Planned => {
  const jobs = createJobs(job, delta);
  const { created, dropped, changed: pairs } = sortTables(jobs, delta);
  const types = changeTypes(jobs.standing, jobs.present, delta);
  const { tables, foreignKeys } = changeTablesAndKeys({ jobs, delta, dropped, pairs, remadeTypes: types.remade });
  const { changed } = tables;
  const freed = dropped.map(({ id }) => replaceUserTypes(jobs, id, types.released));
  const views = changeViews(jobs, delta, tables);
  const emptied = new Set<Id>();
  const schemas = changeSchemas(jobs, delta, ({ id }) => {
    const movesOut = (entity: Entity): boolean =>
      entity.bucketId === id && indexById(delta.new.collections).has(entity.id);
    if (types.schemaIds.has(id) || delta.old.collections?.some(movesOut)) return 'is emptied later';
    emptied.add(id);
    return dropped.filter(({ bucketId }) => bucketId === id).flatMap((entity) => drop(jobs.old, entity, delta));
  });

  // Whatever has a new name is earlier than names that are passed on: if the script stops halfway, it tells that.
  const { last = [], first = [] } = Object.groupBy(changed, (each) => (passesNamesOn(each) ? 'last' : 'first'));
  const listAlterations = (tables: TablesInChange['changed']): readonly Step[] =>
    tables.flatMap(({ standing, table, alter }) =>
      at(table.schema.databaseName ? table.schema : standing.schema, alter),
    );
  const [together, late] = [listAlterations(first), listAlterations(last)];
  const runsAlone = ({ change }: Step): boolean => change.runsAlone === true;
  const leavesNoSign = ({ change }: Step): boolean => change.leavesNoSign === true;
  const standingNames = new Set(changed.map(({ standing }) => nameFully(standing).toLowerCase()));
  const takesName = ({ id }: Entity): boolean =>
    standingNames.has(nameFully(describeOne(jobs.present, id)).toLowerCase());
  const steps = [
    ...views.drop,
    ...foreignKeys.drop,
    ...schemas.deleted,
    ...schemas.changed,
    ...freeConstraintNames(jobs, dropped, foreignKeys.kept),
    ...changed.flatMap(({ standing, freeNames }) => at(standing.schema, freeNames)),
    ...renameDefaults(jobs.old, jobs.standing),
    ...[...changed, ...freed].flatMap(({ standing, release }) => at(standing.schema, release)),
    ...dropped
      .filter(({ bucketId = '' }) => !emptied.has(bucketId))
      .flatMap((entity) => drop(jobs.standing, entity, delta)),
    ...types.change,
    ...changed.flatMap(({ standing, freeName }) => at(standing.schema, freeName)),
    ...without(
      together.toSorted((a, b) => Number(leavesNoSign(b)) - Number(leavesNoSign(a))),
      runsAlone,
    ),
    ...noteStanding(
      { ...job, model: delta.new },
      created.filter(({ id }) => !isItemActivated(indexById(delta.old.collections).get(id) ?? {})),
    ),
    ...created
      .toSorted((a, b) => Number(takesName(a)) - Number(takesName(b)))
      .flatMap(({ id }) => create({ ...job, model: delta.new }, id, tables)),
    ...without(late, runsAlone),
    ...[...together, ...late].filter(runsAlone),
    ...changed.flatMap(({ table, constrain }) => at(table.schema, constrain)),
    ...freed.flatMap(({ standing, constrain }) => at(standing.schema, constrain)),
    ...foreignKeys.add,
    ...schemas.routines,
    ...views.create,
    ...types.drop,
    ...schemas.left,
  ];
  return { jobs, tables, created, changed: delta.entities.old, added: foreignKeys.add, steps };
};

/** Whether the table has the same names afterwards, with other columns. */
const passesNamesOn = ({ standing, table }: TablesInChange['changed'][number]): boolean => {
  const before = new Map(standing.columns.map(({ name, properties }) => [name.toLowerCase(), properties.id]));
  const isPassedOn = ({ name, properties: { id } }: Column): boolean => before.get(name.toLowerCase()) !== id;
  return (
    nameFully(standing) === nameFully(table) &&
    table.columns.length === before.size &&
    table.columns.every(({ name }) => before.has(name.toLowerCase())) &&
    table.columns.some(isPassedOn)
  );
};

const drop = (job: DdlJob, { id }: Entity, { entities }: Delta): readonly Step[] => {
  const table = describeOne(job, id);
  // A deactivated object may come back.
  const isGone = !indexById(entities.new).has(id);
  const changes = expecting(job.provider.dropTable(table), id).map((change) => ({
    ...change,
    dropsParent: { tableId: id },
  }));
  return at(table.schema, isGone ? changes : asComments(changes));
};

/** Tells of tables that are activated again. The model can't know in which form the database has them, if at all. */
const noteStanding = (job: DdlJob, entities: readonly Entity[]): readonly Step[] => {
  const tables = entities.map(({ id }) => describeOne(job, id));
  const text = getText('SCRIPTS___STAY_AS_THEY_ARE', { tables: tables.map(nameFully).join(', ') });
  return tables.slice(0, 1).flatMap(({ schema }) => at(schema, [{ statement: text, isActivated: false }]));
};

const create = (given: DdlJob, id: Id, { isLate }: TablesInChange): readonly Step[] => {
  const entity = findEntity(given, id);
  const job = entity['ifNotExist'] ? withKeysInside(given) : given;
  const table = describeTable(job, entity);
  const statement = createTableDdl(job, table, []);
  const changes = creating([{ statement, isActivated: true }], table.id);
  return at(table.schema, withDrops(changes, isLate(table, new Set())));
};
