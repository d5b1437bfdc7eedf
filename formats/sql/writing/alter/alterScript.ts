import type { Entity } from '../../../../model/entity.ts';
import type { TreeItem } from '../../../../model/field.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import type { Model } from '../../../../model/model.ts';
import type { View } from '../../../../model/view.ts';
import { getText } from '../../../../config/texts/getText.ts';
import { commentLines } from '../../../writing/comments.ts';
import { type Delta, sortChanges } from '../../../delta/delta.ts';
import type { ScriptJob } from '../../../writing/writer.ts';
import { describeObject, describeTable, nameOf } from '../describeTable.ts';
import { describeView, findSources } from '../describeView.ts';
import { findUsedNames } from '../expressions.ts';
import { isActive } from '../lists.ts';
import { sortByDependencies, sortByNames } from '../order.ts';
import type { Change, DdlJob, SchemaObject, SqlView, Table } from '../provider.ts';
import { withProvider } from '../providers/providers.ts';
import { createTableDdl, createViewDdl, joinStatements } from '../statements.ts';
import { type ChangedTable, changeTable } from './changeTable.ts';
import { changeForeignKeys } from './foreignKeyChanges.ts';
import { changeSchemas } from './schemaChanges.ts';
import { getStandingModels } from './standingModels.ts';
import { at, type Step, withDrops, writeSteps } from './steps.ts';
import { changeTypes } from './typeChanges.ts';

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
  const steps = listSteps(job, delta);
  const applies = appliesDrops(job);
  const written = steps.map(({ schema, change }) =>
    change.losesData && !applies ? { schema, change: { ...change, isActivated: false } } : { schema, change },
  );
  const losing = steps.flatMap(({ change }) => (change.losesData ? change : []));
  const note = job.provider.isDropInStatements(losing)
    ? getText(undefined, applies ? 'SCRIPTS___DELETES_DATA' : 'SCRIPTS___DELETES_IN_COMMENTS')
    : '';
  if (note) job.warn?.(note);
  return `${joinStatements([commentLines(note, '-- '), ...writeSteps(job, written)])}\n`;
};

/** Where a person can choose, statements that lose data are comments until they do. */
const appliesDrops = ({ kind, options }: DdlJob): boolean => {
  const choices = (kind.additionalOptions ?? []).filter((option) => option.isDropInStatements);
  return choices.length === 0 || choices.some(({ id }) => options.additionalOptions?.[id] === true);
};

const listSteps = (job: DdlJob, delta: Delta): readonly Step[] => {
  const jobs = createJobs(job, delta);
  const { created, dropped, changed: pairs } = sortTables(jobs, delta);
  const types = changeTypes(jobs.standing, jobs.present, delta);
  const toKey = ({ schema, name }: Table): string => JSON.stringify([schema.name, name]).toLowerCase();
  const goneNames = dropped.map(({ id }) => toKey(describeOne(jobs.standing, id)));
  const inOrder = sortByNames(pairs, (pair) => ({ old: toKey(pair.standing), new: toKey(pair.table) }), goneNames);
  const changed = inOrder.map(({ item, interimName, needsDrop }) => {
    const changes = changeTable(jobs.present, { ...item, interimName }, types.remade);
    return {
      ...item,
      release: withDrops(changes.release, needsDrop),
      makeWay: withDrops(changes.makeWay, needsDrop),
      alter: withDrops(changes.alter, needsDrop),
      constrain: withDrops(changes.constrain, needsDrop),
      remadeColumns: changes.remadeColumns,
    };
  });
  const late = new Set(inOrder.flatMap(({ item, needsDrop }) => (needsDrop ? item.table.id : [])));
  const remade = new Map(changed.map(({ table, remadeColumns }) => [table.id, remadeColumns]));
  const foreignKeys = changeForeignKeys(jobs, delta, {
    isRemade: ({ id }, parts) => parts.some(({ name }) => remade.get(id)?.has(name.toLowerCase())),
    isDropped: ({ id }) => indexById(dropped).has(id) || late.has(id),
    isSwitchedOff: ({ id }) => indexById(dropped).has(id) && indexById(delta.entities.new).has(id),
  });
  const views = changeViews(jobs, delta);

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
    // Whatever holds on to tables and columns has to let go of them first.
    ...views.drop,
    ...foreignKeys.drop,
    ...schemas.deleted,
    ...schemas.changed,
    ...changed.flatMap(({ standing, release }) => at(standing.schema, release)),
    ...types.change,
    ...dropped.flatMap((entity) => (emptied.has(entity.bucketId ?? '') ? [] : drop(jobs.standing, entity))),
    ...changed.flatMap(({ standing, makeWay }) => at(standing.schema, makeWay)),
    ...changed.flatMap(({ standing, table, alter }) =>
      at(table.schema.databaseName ? table.schema : standing.schema, alter),
    ),
    ...created.flatMap(({ id }) => {
      const table = describeTable(job, findEntity(job, id));
      return at(table.schema, [{ statement: createTableDdl(job, table, []), isActivated: true }]);
    }),
    ...changed.flatMap(({ table, constrain }) => at(table.schema, constrain)),
    ...foreignKeys.add,
    ...schemas.routines,
    ...views.create,
    ...types.drop,
    ...schemas.left,
  ];
};

/** The keys and checks of tables that stand are statements of their own. */
const createJobs = (job: DdlJob, delta: Delta): Jobs => {
  const choices = { ...job.options.scriptGenerationOptions };
  for (const keyword of ['primaryKeys', 'uniqueKeys', 'checkConstraints']) choices[keyword] = 'separate';
  const options = { ...job.options, scriptGenerationOptions: choices };
  const { standing, renamed } = getStandingModels(delta);
  const withModel = (model: Model): DdlJob => ({ ...job, options, model });
  return {
    old: withModel(delta.old),
    standing: withModel(standing),
    renamed: withModel(renamed),
    present: withModel(delta.new),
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

/** A view has no rows of its own, so it is made anew. None stands above what it reads, nor goes before what reads it. */
const changeViews = (jobs: Jobs, { views }: Delta) => {
  const describe = (job: DdlJob, list: readonly View[]): readonly SqlView[] => {
    const described = list.flatMap(({ id }) => {
      const view = indexById(job.model.views).get(id);
      return view ? [describeView(job, view)] : [];
    });
    return sortByDependencies(described, (view) =>
      findSources(job, view).map(({ id }) => indexById(described).get(id)),
    );
  };
  const [before, now] = [describe(jobs.old, views.old), describe(jobs.present, views.new)];
  const write = (job: DdlJob, view: SqlView | undefined): string =>
    view ? createViewDdl({ ...job, warn: () => undefined }, view) : '';
  const isSame = ({ id }: SqlView): boolean =>
    write(jobs.old, indexById(before).get(id)) === write(jobs.present, indexById(now).get(id));
  const notes = new Map(
    now.map((view) => [view.id, noteOldNames(jobs, { old: indexById(before).get(view.id), new: view })]),
  );
  // A database refuses a query with such names: what stands there stays until a person has changed the query.
  const isStuck = ({ id }: SqlView): boolean => (notes.get(id) ?? []).length > 0;
  const drop = (view: SqlView): readonly Change[] => {
    if (!isActive(view) || isSame(view)) return [];
    const wanted = indexById(now).get(view.id);
    // One that is only deactivated may come back.
    const isActivated = !wanted || (isActive(wanted) && !isStuck(view));
    return jobs.old.provider.dropView(view).map((change) => ({ ...change, isDrop: !wanted, isActivated }));
  };
  return {
    drop: before.toReversed().flatMap((view) => (isStuck(view) ? [] : at(view.schema, drop(view)))),
    create: now.flatMap((view) => {
      const old = indexById(before).get(view.id);
      return at(view.schema, [
        ...(notes.get(view.id) ?? []),
        ...(old && isStuck(view) ? drop(old) : []),
        ...(isSame(view) ? [] : [{ statement: createViewDdl(jobs.present, view), isActivated: !isStuck(view) }]),
      ]);
    }),
  };
};

/** Nobody but a person can change a query that a person wrote. */
const noteOldNames = (
  jobs: Jobs,
  { old, new: view }: { readonly old: SqlView | undefined; readonly new: SqlView },
): readonly Change[] => {
  const { selectStatement } = view;
  if (!old || !selectStatement || old.selectStatement !== selectStatement) return [];

  const [before, now] = [findSources(jobs.old, old), findSources(jobs.present, view)];
  const lost = before.filter(({ id }) => !indexById(now).has(id));
  const present = indexById([...(jobs.present.model.collections ?? []), ...(jobs.present.model.views ?? [])]);
  const listColumns = (items: readonly (TreeItem | undefined)[]) =>
    items.flatMap((item) => (item?.properties ?? []).map((field) => nameOf(field)));
  const columns = new Set(listColumns(before.map(({ id }) => present.get(id))).map((name) => name.toLowerCase()));
  const used = findUsedNames(selectStatement);
  const lostColumns = listColumns(before.map(({ properties }) => properties)).filter(
    (name) => used.has(name.toLowerCase()) && !columns.has(name.toLowerCase()),
  );
  const names = new Set([...lost.map(nameFully), ...lostColumns]);
  if (names.size === 0) return [];
  const statement = getText(undefined, 'SCRIPTS___OLD_NAMES_IN_QUERY', {
    view: nameFully(view),
    names: [...names].join(', '),
  });
  return [{ statement, isActivated: false }];
};

const nameFully = ({ schema, name }: SchemaObject): string => [schema.name, name].filter(Boolean).join('.');
