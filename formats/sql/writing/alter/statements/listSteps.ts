/*
 * Plans the whole script as one ordered list of steps. The changes of types, tables, foreign keys,
 * views and schemas are worked out first, each from the results it needs of the earlier ones, and
 * only then joined in the order in which they have to run. Tables to be dropped take one of two
 * paths, either together with their schema or later among the other tables, and the set `emptied`
 * keeps them from being dropped twice.
 */
import { getText } from '../../../../../config/texts/getText.ts';
import type { Entity } from '../../../../../model/entity.ts';
import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import type { Delta } from '../../../../delta/delta.ts';
import { isItemActivated } from '../../../../writing/deactivated.ts';
import { describeIndexes, describeTable } from '../../describeTable.ts';
import { isActive } from '../../lists.ts';
import type { DdlJob } from '../../provider.ts';
import { createTableDdl, listLostParts, warnOfLostParts } from '../../statements.ts';
import { changeTables, replaceUserTypes, sortTables, type TablesInChange } from '../tables/changeTables.ts';
import { renameDefaults } from '../common/defaultNames.ts';
import { createJobs, describeOne, findEntity, type Jobs } from '../common/jobs.ts';
import { changeForeignKeys } from './foreignKeyChanges.ts';
import { changeSchemas } from './schemaChanges.ts';
import { asComments, at, type Step } from '../common/steps.ts';
import { withKeysInside } from '../change/switchedOn.ts';
import { changeTypes } from './typeChanges.ts';
import { changeViews } from './viewChanges.ts';
import { nameFully } from '../../order.ts';
import type { Index } from '../../sqlObjects.ts';

/** What a script does, before it is clear what of it may run. */
export interface PlannedSteps {
  readonly jobs: Jobs;
  readonly tables: TablesInChange;
  /** Whether something is removed that comes back once the rest has changed. */
  readonly makesRoom: boolean;
  /** Whether a person has to finish columns by hand, and may need for that what is to be deleted. */
  readonly needsValues: boolean;
  readonly steps: readonly Step[];
}

/** All steps in an order in which they run: before something changes, everything that depends on it is removed. */
export const listSteps = (job: DdlJob, delta: Delta): PlannedSteps => {
  const jobs = createJobs(job, delta);
  const { created, dropped, changed: pairs } = sortTables(jobs, delta);
  // Types come before tables here because changeTables has to know which types are made anew.
  const types = changeTypes(jobs.inNewSchemas, jobs.present, delta);
  const tables = changeTables({ jobs, delta, pairs, remadeTypes: types.remade });
  const foreignKeys = changeForeignKeys(jobs, delta, { tables, dropped, created });
  const { changed } = tables;
  // Dropped tables are included because their drop may be only a comment, which leaves the table
  // standing. They get a release before the types change and their constraints afterwards, like
  // changed tables.
  const freed = dropped.map(({ id }) => replaceUserTypes(jobs, id, types.released));
  const views = changeViews(jobs, delta, tables);
  const emptied = new Set<Id>();
  // This must run before `steps` is built: changeSchemas calls the function at once for deleted
  // schemas, which fills `emptied`, and the filter on the dropped tables reads it. It isn't called
  // for a schema that first has to give up its name, so the tables of that one are dropped later
  // too.
  const schemas = changeSchemas(jobs, delta, ({ id }) => {
    const movesOut = (entity: Entity): boolean =>
      entity.bucketId === id && indexById(delta.new.collections).has(entity.id);
    // Suppose a deleted schema holds tables a and b. If both go, their drops are returned here and
    // the schema can follow directly. If b lives on elsewhere, the schema can't be dropped before
    // b has moved, so the drop of a is left to the general list as well.
    if (types.schemaIds.has(id) || delta.old.collections?.some(movesOut)) return 'is emptied later';
    emptied.add(id);
    // These drops run before any schema is renamed, so they use the old names. Those in the
    // general list run after the renamings and use `inNewSchemas`.
    return dropped.filter(({ bucketId }) => bucketId === id).flatMap((entity) => drop(jobs.old, entity, delta));
  });

  for (const { renamed, table } of pairs) warnOfLostParts(job, table, listLostParts(job.dialect, renamed));
  // If the new schema names no database, the step is placed at the existing schema instead.
  const altered = changed.flatMap(({ existing, table, alter }) =>
    at(table.schema.databaseName ? table.schema : existing.schema, alter),
  );
  // Views and foreign keys go first because they depend on tables, and return last because they
  // need the finished ones. Releases come before the changes of types, and `freeName` comes before
  // `altered`, so that a name is free when another table takes it. New tables follow the altered
  // ones for the same reason. Types and the remaining schemas are dropped near the end, when
  // nothing should use them any longer.
  const steps = [
    ...views.drop,
    ...foreignKeys.drop,
    ...schemas.deleted,
    ...schemas.changed,
    ...renameDefaults(jobs.old, jobs.inNewSchemas),
    ...[...changed, ...freed].flatMap(({ existing, release }) => at(existing.schema, release)),
    ...dropped
      .filter(({ bucketId = '' }) => !emptied.has(bucketId))
      .flatMap((entity) => drop(jobs.inNewSchemas, entity, delta)),
    ...types.change,
    ...changed.flatMap(({ existing, freeName }) => at(existing.schema, freeName)),
    ...altered,
    ...createTables({ ...job, model: delta.new, hasFunctions: true }, created, delta),
    ...changed.flatMap(({ table, constrain }) => at(table.schema, constrain)),
    ...freed.flatMap(({ existing, constrain }) => at(existing.schema, constrain)),
    ...foreignKeys.add,
    ...schemas.routines,
    ...views.create,
    ...types.drop,
    ...schemas.left,
    ...explainIndexes(jobs, [...created, ...pairs.map(({ table }) => table)]),
  ];
  // One entry is enough for `makesRoom`: without dropped views or keys, a single released change
  // makes the sum 1.
  const released = changed.flatMap(({ release }) => release);
  return {
    jobs,
    tables,
    makesRoom: views.drop.length + foreignKeys.drop.length + released.length > 0,
    needsValues: steps.some(({ change }) => change.needsValues),
    steps,
  };
};

/** Says which new indexes are missing in a database that has none. */
const explainIndexes = ({ old, present }: Jobs, tables: readonly Pick<Entity, 'id'>[]): readonly Step[] => {
  // Lists the active indexes with at least one key column for which the provider gives nothing to
  // write.
  const list = (job: DdlJob, id: Id): readonly Index[] => {
    const table = describeOne(job, id);
    return describeIndexes(job, table.properties, table.findKeys).filter(
      (index) => isActive(index) && index.keys.length > 0 && !job.provider.hydrateIndex(index, table),
    );
  };
  const before = indexById(old.model.collections);
  const left = tables.flatMap(({ id }) => {
    // Only indexes that are new since the old model are told. If the old table had i1 and the
    // present one has i1 and i2, just i2 is listed; for a table that the old model lacks, both
    // are.
    const known = new Set((before.has(id) ? list(old, id) : []).map(({ properties }) => properties['id']));
    const added = list(present, id).filter(({ properties }) => !known.has(properties['id']));
    const table = describeOne(present, id);
    return isActive(table) ? added.map(({ name }) => ({ table, name: `${nameFully(table)}.${name}` })) : [];
  });
  const part = `INDEX ${left.map(({ name }) => name).join(', ')}`;
  const leftOut = getText('SCRIPTS___FOREIGN_PART', { part, foreign: 'indexes' });
  // One note covers all tables and is placed at the schema of the first. If no index is left out,
  // the slice is empty and there is no step.
  return left.slice(0, 1).flatMap(({ table }) => at(table.schema, [{ statement: '', isActivated: false, leftOut }]));
};

const drop = (job: DdlJob, { id }: Entity, { entities }: Delta): readonly Step[] => {
  const table = describeOne(job, id);
  // A deactivated object may come back.
  const isGone = !indexById(entities.new).has(id);
  const runsAlone = job.provider.changesAlone(table);
  const changes = job.provider.dropTable(table).map((change) => ({ ...change, runsAlone }));
  return at(table.schema, isGone ? changes : asComments(job, changes));
};

const createTables = (job: DdlJob, created: readonly Entity[], { old }: Delta): readonly Step[] => {
  // These tables are in the old model but switched off there, so the database may still have them
  // from an earlier time. The note about them goes ahead of the statements that create tables.
  const switchedOn = created.filter(({ id }) => !isItemActivated(indexById(old.collections).get(id) ?? {}));
  return [...noteStanding(job, switchedOn), ...created.flatMap(({ id }) => create(job, id))];
};

/** Tells of tables that are activated again. The model can't know in which form the database has them, if at all. */
const noteStanding = (job: DdlJob, entities: readonly Entity[]): readonly Step[] => {
  // All names go into one text, which appears once, at the schema of the first table. An empty
  // list gives no step.
  const tables = entities.map(({ id }) => describeOne(job, id));
  const text = getText('SCRIPTS___STAY_AS_THEY_ARE', { tables: tables.map(nameFully).join(', ') });
  return tables
    .slice(0, 1)
    .flatMap(({ schema }) => at(schema, [{ statement: text, isActivated: false, warning: text }]));
};

const create = (given: DdlJob, id: Id): readonly Step[] => {
  const entity = findEntity(given, id);
  // The description and the statement must both use this job, since a table with `ifNotExist` is
  // written under other settings than the rest.
  const job = entity['ifNotExist'] ? withKeysInside(given) : given;
  const table = describeTable(job, entity);
  const statement = createTableDdl(job, table, []);
  return at(table.schema, [{ statement, isActivated: true, runsAlone: job.provider.changesAlone(table) }]);
};
