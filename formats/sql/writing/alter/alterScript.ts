import type { Entity } from '../../../../model/entity.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { mapList } from '../../../../model/lists.ts';
import type { Model } from '../../../../model/model.ts';
import { getText } from '../../../../config/texts/getText.ts';
import { commentLines } from '../../../writing/comments.ts';
import { type Delta, sortChanges } from '../../../delta/delta.ts';
import type { ScriptJob } from '../../../writing/writer.ts';
import { describeObject, describeTable } from '../describeTable.ts';
import { isActive } from '../lists.ts';
import { sortByNames, toNameKey } from '../order.ts';
import type { DdlJob, ForeignKey, SchemaObject, SqlView, Table } from '../provider.ts';
import { withProvider } from '../providers/providers.ts';
import { createTableDdl, joinStatements } from '../statements.ts';
import { type ChangedTable, changeTable } from './changeTable.ts';
import { followRenames } from './followRenames.ts';
import { releaseDefaults } from './heldDefaults.ts';
import { changeForeignKeys, findKey } from './foreignKeyChanges.ts';
import { toColumnsKey } from './heldChanges.ts';
import { changeSchemas } from './schemaChanges.ts';
import { deleteReplaced } from './replaced.ts';
import { refuseMisfits } from './misfits.ts';
import { getStandingModels } from './standingModels.ts';
import { keepTablesInPlace } from './stayingTables.ts';
import { appliesDrops, at, type Step, withDrops, writeSteps } from './steps.ts';
import { changeTypes } from './typeChanges.ts';
import { changeViews, joinObstacles, nameFully, type Obstacle } from './viewChanges.ts';

/** The states that a database passes through, each with the model that describes it. */
export interface Jobs {
  readonly old: DdlJob;
  /** Schemas have their new names. */
  readonly standing: DdlJob;
  /** Tables and columns have them as well. */
  readonly renamed: DdlJob;
  readonly present: DdlJob;
}

/** What makes of a database that has the old model one that has the new. */
export const generateAlterScript = (given: ScriptJob, delta: Delta): string => {
  const job = withProvider(given);
  const standing = job.provider.canMoveTables ? { delta, note: '' } : keepTablesInPlace(delta);
  const steps = listSteps(job, deleteReplaced(standing.delta));
  const applies = appliesDrops(job);
  const written = steps.map(({ schema, change }) =>
    change.losesData && !applies ? { schema, change: { ...change, isActivated: false } } : { schema, change },
  );
  const losing = steps.flatMap(({ change }) => (change.losesData ? change : []));
  const note = job.provider.isDropInStatements(losing)
    ? getText(undefined, applies ? 'SCRIPTS___DELETES_DATA' : 'SCRIPTS___DELETES_IN_COMMENTS')
    : '';
  if (note) job.warn?.(note);
  const notes = [note, standing.note].map((each) => commentLines(each, '-- '));
  const statements = writeSteps(job, written);
  const isOnlyComments = statements.every((statement) => statement.split('\n').every((line) => /^(?:--|$)/.test(line)));
  const opening = isOnlyComments ? '' : job.provider.beginAlteration;
  return `${joinStatements([...notes, opening, ...statements])}\n`;
};

const listSteps = (job: DdlJob, delta: Delta): readonly Step[] => {
  const jobs = createJobs(job, delta);
  const { created, dropped, changed: pairs } = sortTables(jobs, delta);
  const types = changeTypes(jobs.standing, jobs.present, delta);
  const tables = changeTables({ jobs, delta, dropped, pairs, remadeTypes: types.remade });
  const { changed, changes, isLate } = tables;
  const kept = dropped.filter(({ id }) => !appliesDrops(job) || indexById(delta.entities.new).has(id));
  const freed = kept.map(({ id }) => freeOfTypes(jobs, id, types.released));
  const foreignKeys = changeForeignKeys(jobs, delta, {
    findObstacle: ({ id }, parts) =>
      joinObstacles(parts.map(({ name }) => changes.get(id)?.remadeColumns.get(name.toLowerCase()))),
    isLost: ({ id }, parts) =>
      parts.some(({ name }) => changes.get(id)?.lostColumns.get(name.toLowerCase()) === 'deletion'),
    isKeyLate: ({ id }, parts) => changes.get(id)?.lateKeys.has(toColumnsKey(parts.map(({ name }) => name))) === true,
    isNameTaken: tables.isNameTaken,
    isNarrowed: ({ id }, parts) => parts.some(({ name }) => changes.get(id)?.narrowedColumns.has(name.toLowerCase())),
    isDropped: ({ id }) => indexById(dropped).has(id),
    isLate: (table, parts) => isLate(table, new Set(parts.map(({ name }) => name.toLowerCase()))),
    isSwitchedOff: ({ id }) => indexById(dropped).has(id) && indexById(delta.entities.new).has(id),
    appliesDrops: appliesDrops(job),
  });
  const views = changeViews(jobs, delta, tables);
  const demanding = [
    ...changed.flatMap(({ alter, constrain }) => [...alter, ...constrain]),
    ...foreignKeys.add.map(({ change }) => change),
  ];
  const run = demanding.filter((change) => change.isActivated && (!change.losesData || appliesDrops(job)));
  const refused = [...refuseRows(jobs, tables), ...refuseMisfits(jobs, run, ({ id }) => indexById(created).has(id))];

  const drop = (from: DdlJob, entity: Entity): readonly Step[] => {
    const table = describeOne(from, entity.id);
    // One that is only deactivated may come back.
    const isGone = !indexById(delta.entities.new).has(entity.id);
    const changes = job.provider.dropTable(table);
    return at(table.schema, isGone ? changes : changes.map((change) => ({ ...change, isActivated: false })));
  };
  const emptied = new Set<Id>();
  const schemas = changeSchemas(jobs, delta, ({ id }) => {
    const movesOut = (entity: Entity): boolean =>
      entity.bucketId === id && indexById(delta.new.collections).has(entity.id);
    if (types.homes.has(id) || delta.old.collections?.some(movesOut)) return 'is emptied later';
    emptied.add(id);
    return dropped.filter(({ bucketId }) => bucketId === id).flatMap((entity) => drop(jobs.old, entity));
  });

  return [
    ...refused,
    // Whatever holds on to tables and columns has to let go of them first.
    ...views.drop,
    ...foreignKeys.drop,
    ...schemas.deleted,
    ...schemas.changed,
    ...releaseNames(jobs, kept, foreignKeys.kept),
    ...releaseDefaults(jobs.old, jobs.standing),
    ...changed.flatMap(({ standing, release }) => at(standing.schema, release)),
    ...freed.flatMap(({ standing, release }) => at(standing.schema, release)),
    ...dropped.flatMap((entity) => (emptied.has(entity.bucketId ?? '') ? [] : drop(jobs.standing, entity))),
    ...types.change,
    ...changed.flatMap(({ standing, makeWay }) => at(standing.schema, makeWay)),
    ...changed.flatMap(({ standing, table, alter }) =>
      at(table.schema.databaseName ? table.schema : standing.schema, alter),
    ),
    ...created.flatMap(({ id }) => {
      const table = describeTable(job, findEntity(job, id));
      const statement = createTableDdl(job, table, []);
      return at(table.schema, withDrops([{ statement, isActivated: true }], isLate(table, new Set())));
    }),
    ...changed.flatMap(({ table, constrain }) => at(table.schema, constrain)),
    ...freed.flatMap(({ standing, constrain }) => at(standing.schema, constrain)),
    ...foreignKeys.add,
    ...schemas.routines,
    ...views.create,
    ...types.drop,
    ...schemas.left,
    ...refused
      .filter(({ change }) => change.isActivated)
      .slice(0, 1)
      .flatMap(({ schema }) => at(schema, job.provider.endRefusal)),
  ];
};

/** Gives a table that stays, although the model doesn't have it, the plain types in place of a person's own. */
const freeOfTypes = ({ standing: job, present }: Jobs, id: Id, types: ReadonlySet<Id>) => {
  const standing = describeOne(job, id);
  const columns = standing.columns.map((column) =>
    column.userType && types.has(column.userType.properties.id) ? { ...column, userType: undefined } : column,
  );
  const isFree = columns.every((column, place) => column === standing.columns[place]);
  const table = { ...standing, columns };
  const changes = changeTable(present, { standing, renamed: standing, table, interimName: undefined }, types);
  return { standing, release: isFree ? [] : changes.release, constrain: isFree ? [] : changes.constrain };
};

/** No script knows whether the tables have rows. If they lack values, it stops before it has changed anything. */
const refuseRows = (
  { old, present }: Jobs,
  { changed, isLate }: Pick<ReturnType<typeof changeTables>, 'changed' | 'isLate'>,
): readonly Step[] => {
  const write = (columns: string): string => getText(undefined, 'SCRIPTS___NEEDS_VALUES', { columns });
  const found = changed.flatMap(({ table, filledColumns, narrowedColumns }) => {
    const standing = describeOne(old, table.id);
    return filledColumns.flatMap((wanted) => {
      const key = wanted.name.toLowerCase();
      const waits = !appliesDrops(present) && (isLate(table, new Set([key])) || narrowedColumns.has(key));
      if (!table.isActivated || waits) return [];
      const column = standing.columns.find(({ properties }) => properties.id === wanted.properties.id);
      const name = `${nameFully(table)}.${wanted.name}`;
      const rows = { table: standing, column: column?.isActivated ? column : undefined, wanted, message: write(name) };
      const changes = present.provider.refuseRows(rows);
      return changes.length > 0 ? { name, steps: at(standing.schema, changes) } : [];
    });
  });
  const steps = found.flatMap((each) => each.steps);
  const note = { statement: write(found.map(({ name }) => name).join(', ')), isActivated: false };
  return [...steps.slice(0, 1).flatMap(({ schema }) => at(schema, [note])), ...steps];
};

interface StandingTables {
  readonly jobs: Jobs;
  readonly delta: Delta;
  readonly dropped: readonly Entity[];
  readonly pairs: SortedTables['changed'];
  readonly remadeTypes: ReadonlySet<Id>;
}

/** All tables that stand, each behind those whose names it is to have. */
const changeTables = ({ jobs, delta, dropped, pairs, remadeTypes }: StandingTables) => {
  const { old, standing, present } = jobs;
  const toKey = ({ schema, name }: SchemaObject): string => toNameKey(schema.name, name);
  /** They are free only once something is deleted. */
  const heldNames = new Set(dropped.map(({ id }) => toKey(describeOne(standing, id))));
  const getNames = (pair: (typeof pairs)[number]) => ({ old: toKey(pair.standing), new: toKey(pair.table) });
  const taken = listConstraintNames(present, present.model.collections);
  const isNameTaken = ({ schema }: Pick<SchemaObject, 'schema'>, name: string): boolean =>
    name !== '' && taken.has(toNameKey(schema.name, name));
  const changed = sortByNames(pairs, getNames, [...heldNames]).map(({ item, interimName, needsDrop }) => {
    if (needsDrop) heldNames.add(toKey(item.standing));
    const given = { ...item, interimName, isNameTaken: (name: string) => isNameTaken(item.standing, name) };
    const changes = changeTable(present, given, remadeTypes);
    return {
      ...item,
      ...changes,
      release: withDrops(changes.release, needsDrop),
      makeWay: withDrops(changes.makeWay, needsDrop),
      alter: withDrops(changes.alter, needsDrop),
      constrain: withDrops(changes.constrain, needsDrop),
    };
  });
  const changes = new Map(changed.map((each) => [each.table.id, each]));
  const gone = indexById(sortChanges(delta.entities).deleted);

  const isLate = (table: SchemaObject, columns: ReadonlySet<string>): boolean =>
    heldNames.has(toKey(table)) || [...(changes.get(table.id)?.lateColumns ?? [])].some((name) => columns.has(name));
  const findObstacle = (table: SchemaObject, view: SqlView, usedColumns: ReadonlySet<string>): Obstacle | undefined => {
    const held = old.provider.holdsSources(view);
    if (held === 'nothing') return undefined;
    const now = indexById(present.model.collections).get(table.id);
    const names = [describeObject(standing, table.properties), ...(now ? [describeObject(present, now)] : [])];
    if (held === 'columns and names' && names.some((each) => toKey(each) !== toKey(table))) return 'change';
    if (gone.has(table.id)) return 'deletion';
    const columns = [...(changes.get(table.id)?.reshapedColumns ?? [])];
    return joinObstacles(
      columns.map(([name, obstacle]) => (usedColumns.has(name) || usedColumns.has('*') ? obstacle : undefined)),
    );
  };
  return { changed, changes, isLate, findObstacle, isNameTaken };
};

/** Some databases have each name of a key or check once in a schema. Tables that stay hand theirs on. */
const releaseNames = (
  { standing, present }: Jobs,
  kept: readonly Entity[],
  foreignKeys: readonly ForeignKey[],
): readonly Step[] => {
  const stays = indexById(kept);
  const others = present.model.collections?.filter(({ id }) => !stays.has(id));
  const taken = listConstraintNames(present, others);
  const listForeign = (keys: readonly ForeignKey[]) =>
    keys.map(({ name, foreignTable: { schema } }) => ({ schema, name }));
  return [...kept.flatMap(({ id }) => listConstraints(describeOne(standing, id))), ...listForeign(foreignKeys)].flatMap(
    (held) =>
      held.name && taken.has(toNameKey(held.schema.name, held.name))
        ? at(held.schema, present.provider.renameConstraint({ old: held.name, new: `deleted_${held.name}` }, held))
        : [],
  );
};

const listConstraints = ({ schema, keys, checks }: Table) => [...keys, ...checks].map(({ name }) => ({ schema, name }));

/** Of these tables, and of all foreign keys. */
const listConstraintNames = (job: DdlJob, entities: readonly Entity[] = []): ReadonlySet<string> => {
  const relationships = (job.model.relationships ?? []).flatMap(({ id }) => findKey(job, id) ?? []);
  return new Set([
    ...entities.flatMap(({ id }) =>
      listConstraints(describeOne(job, id)).map(({ schema, name }) => toNameKey(schema.name, name)),
    ),
    ...relationships.filter(isActive).map(({ foreignTable, name }) => toNameKey(foreignTable.schema.name, name)),
  ]);
};

/** The keys and checks of tables that stand are statements of their own. */
const createJobs = (job: DdlJob, delta: Delta): Jobs => {
  const choices = { ...job.options.scriptGenerationOptions };
  for (const keyword of ['primaryKeys', 'uniqueKeys', 'checkConstraints']) choices[keyword] = 'separate';
  const options = { ...job.options, scriptGenerationOptions: choices };
  const { standing, renamed } = getStandingModels(delta);
  const follow = followRenames(delta, job.provider);
  const withFollowers = (model: Model): Model => ({ ...model, collections: mapList(model.collections ?? [], follow) });
  const withModel = (model: Model): DdlJob => ({ ...job, options, model });
  return {
    old: withModel(delta.old),
    standing: withModel(standing),
    renamed: withModel(withFollowers(renamed)),
    present: withModel(withFollowers(delta.new)),
  };
};

interface SortedTables {
  readonly created: readonly Entity[];
  readonly dropped: readonly Entity[];
  readonly changed: readonly Omit<ChangedTable, 'interimName'>[];
}

/** The database has only what is activated. */
const sortTables = (jobs: Jobs, { entities }: Delta): SortedTables => {
  const { added, deleted, modified } = sortChanges(entities);
  const isThere = (job: DdlJob, { id }: Entity): boolean => describeObject(job, findEntity(job, id)).isActivated;
  const groups = Object.groupBy(modified, ({ old, new: entity }) => {
    const [wasThere, isWanted] = [isThere(jobs.old, old), isThere(jobs.present, entity)];
    return wasThere === isWanted ? 'changed' : isWanted ? 'created' : 'dropped';
  });
  return {
    created: [...added, ...(groups.created ?? []).map((each) => each.new)],
    dropped: [
      ...deleted.filter((entity) => isThere(jobs.old, entity)),
      ...(groups.dropped ?? []).map((each) => each.old),
    ],
    changed: (groups.changed ?? []).map(({ new: { id } }) => ({
      standing: describeOne(jobs.standing, id),
      renamed: describeOne(jobs.renamed, id),
      table: describeOne(jobs.present, id),
    })),
  };
};

const findEntity = ({ model }: DdlJob, id: Id): Entity => {
  const entity = indexById(model.collections).get(id);
  if (!entity) throw new Error(`The delta model lacks the entity ${id}`);
  return entity;
};

const describeOne = (job: DdlJob, id: Id): Table => describeTable(job, findEntity(job, id));
