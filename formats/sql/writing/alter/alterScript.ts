import { getText } from '../../../../config/texts/getText.ts';
import { commentLines, isComment } from '../../../writing/comments.ts';
import type { Entity } from '../../../../model/entity.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { without } from '../../../../model/lists.ts';
import { type Delta, deltaGroups } from '../../../delta/delta.ts';
import { isItemActivated } from '../../../writing/deactivated.ts';
import type { ScriptJob } from '../../../writing/writer.ts';
import { appliesDrops, explainDrops, withoutDrops } from '../../../writing/drops.ts';
import { describeTable } from '../describeTable.ts';
import type { Change, Column, DdlJob } from '../provider.ts';
import { withProvider } from '../providers/providers.ts';
import { isActive } from '../lists.ts';
import { createTableDdl, joinStatements } from '../statements.ts';
import { when } from '../values.ts';
import { replaceUserTypes, refuseRows, sortTables, type TablesInChange } from './changeTables.ts';
import { freeConstraintNames } from './constraintNames.ts';
import { creating, expecting, refuseOtherDatabases } from './expected.ts';
import { renameDefaults } from './heldDefaults.ts';
import { judgeKeys } from './judgedKeys.ts';
import { createJobs, describeOne, findEntity } from './jobs.ts';
import { changeTablesAndKeys } from './keepForeignKeys.ts';
import { refuseMisfits } from './misfits.ts';
import { refuseReferences } from './references.ts';
import { deleteReplaced } from './replaced.ts';
import { changeSchemas } from './schemaChanges.ts';
import { restoreSchemaSpelling } from './schemaSpelling.ts';
import type { Certainty } from './signs.ts';
import { keepTablesInPlace } from './stayingTables.ts';
import { asComments, at, splitByConnection, type Step, withDrops, writeSteps } from './steps.ts';
import { createOnlyMissing, deactivateWithColumns, withKeysInside } from './switchedOn.ts';
import { changeTypes } from './typeChanges.ts';
import { changeViews } from './viewChanges.ts';
import { nameFully } from '../order.ts';

/** Writes the script that changes a database with the old model into one with the new model. */
export const generateAlterScript = (given: ScriptJob, unjudged: Delta): string => {
  const job = withProvider(given);
  const delta = deactivateWithColumns(judgeKeys(unjudged, job.dialect));
  const standing = job.provider.canMoveTables ? { delta, note: '' } : keepTablesInPlace(delta);
  const spelled = job.provider.canRenameSchemas ? standing.delta : restoreSchemaSpelling(standing.delta);
  const { checks, steps, applies, reason } = listSafeSteps(job, createOnlyMissing(job, deleteReplaced(spelled)));
  const written = steps.map(({ schema, change }) =>
    change.losesData && !applies ? { schema, change: { ...change, isActivated: false } } : { schema, change },
  );
  const losing = steps.flatMap(({ change }) => (change.losesData ? change : []));
  const note = reason || when(job.provider.isDropInStatements(losing), explainDrops(job));
  if (note) job.warn?.(note);
  const notes = [note, standing.note].map((each) => commentLines(each, '-- '));
  const statements = splitByConnection(job, [...checks, ...written]).flatMap((each) => writeGuarded(job, each, checks));
  const opening = statements.every(isComment) ? '' : job.provider.beginAlteration;
  const script = joinStatements([...notes, opening, ...statements]);
  return `${script || explainEmptyScript(delta)}\n`;
};

const writeGuarded = (job: DdlJob, steps: readonly Step[], checks: readonly Step[]): readonly string[] => {
  const written = writeSteps(job, steps);
  // A foreign key that the model doesn't know can stop a drop halfway.
  const isGuarded = steps.some(
    (step) =>
      isActive(step.change) && (checks.includes(step) || (job.provider.undoesFailures && step.change.dropsParent)),
  );
  return isGuarded ? job.provider.guardScript(written) : written.map(({ statement }) => statement);
};

/** Without this comment, an empty script for a difference, such as in business names, would look like a fault. */
const explainEmptyScript = (delta: Delta): string =>
  deltaGroups.some((group) => delta[group].old.length + delta[group].new.length > 0)
    ? commentLines(getText('SCRIPTS___NOTHING_TO_ALTER'), '-- ')
    : '';

interface AlterSteps {
  /** Stop the script before its first change if that isn't meant for this database, or for its rows. */
  readonly checks: readonly Step[];
  readonly steps: readonly Step[];
  readonly certainty: Certainty;
}

/**
 * The steps that may run twice by mistake. If nothing would stop the second run, what it would destroy is left to a
 * person, for a reason that the script gives.
 */
const listSafeSteps = (job: DdlJob, delta: Delta) => {
  const wanted = plan(job, delta);
  const keeping = wanted.certainty !== 'always' && wanted.applies ? withoutDrops(job) : undefined;
  const kept = keeping && { ...plan(keeping, delta), reason: getText('SCRIPTS___DELETES_ONCE') };
  const chosen =
    [wanted, kept].find((each) => each?.certainty === 'always') ??
    [wanted, kept].find((each) => each?.certainty === 'after the whole script');
  for (const warning of (chosen ?? wanted).warnings) job.warn?.(warning);
  if (chosen) return chosen;

  const steps = wanted.steps.map(({ schema, change }) => ({ schema, change: { ...change, isActivated: false } }));
  return { checks: [], steps, applies: false, reason: getText('SCRIPTS___RENAMES_ONCE') };
};

const plan = (job: DdlJob, delta: Delta) => {
  const warnings: string[] = [];
  const steps = listSteps({ ...job, warn: (warning) => warnings.push(warning) }, delta);
  return { ...steps, applies: appliesDrops(job), reason: '', warnings };
};

/** All steps in an order in which they run: before something changes, everything that depends on it is removed. */
const listSteps = (job: DdlJob, delta: Delta): AlterSteps => {
  const jobs = createJobs(job, delta);
  const { created, dropped, changed: pairs } = sortTables(jobs, delta);
  const types = changeTypes(jobs.standing, jobs.present, delta);
  const { tables, foreignKeys } = changeTablesAndKeys({ jobs, delta, dropped, pairs, remadeTypes: types.remade });
  const { changed } = tables;
  const kept = dropped.filter(({ id }) => !appliesDrops(job) || indexById(delta.entities.new).has(id));
  const freed = kept.map(({ id }) => replaceUserTypes(jobs, id, types.released));
  const views = changeViews(jobs, delta, tables);
  const refusedRows = [
    ...refuseRows(jobs, tables),
    ...refuseMisfits(jobs, listDemanding(job, tables, foreignKeys.add), { created, changed: delta.entities.old }),
  ];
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
  const standingNames = new Set(changed.map(({ standing }) => nameFully(standing).toLowerCase()));
  const takesName = ({ id }: Entity): boolean =>
    standingNames.has(nameFully(describeOne(jobs.present, id)).toLowerCase());
  const steps = [
    ...views.drop,
    ...foreignKeys.drop,
    ...schemas.deleted,
    ...schemas.changed,
    ...freeConstraintNames(jobs, kept, foreignKeys.kept),
    ...changed.flatMap(({ standing, freeNames }) => at(standing.schema, freeNames)),
    ...renameDefaults(jobs.old, jobs.standing),
    ...[...changed, ...freed].flatMap(({ standing, release }) => at(standing.schema, release)),
    ...dropped
      .filter(({ bucketId = '' }) => !emptied.has(bucketId))
      .flatMap((entity) => drop(jobs.standing, entity, delta)),
    ...types.change,
    ...changed.flatMap(({ standing, freeName }) => at(standing.schema, freeName)),
    ...without(together, runsAlone),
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
  const running = steps.map(({ change }) => change).filter((change) => isRunning(job, change));
  const { checks, certainty } = refuseOtherDatabases(jobs, running);
  return { checks: [...checks, ...refuseReferences(jobs, running), ...refusedRows], steps, certainty };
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

const isRunning = (job: DdlJob, { isActivated, losesData }: Change): boolean =>
  isActivated && (!losesData || appliesDrops(job));

/** The changes that run, and may fail because of existing rows. */
const listDemanding = (job: DdlJob, { changed }: TablesInChange, foreignKeys: readonly Step[]): readonly Change[] =>
  [
    ...changed.flatMap(({ alter, constrain }) => [...alter, ...constrain]),
    ...foreignKeys.map(({ change }) => change),
  ].filter((change) => isRunning(job, change));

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
