/*
 * Turns a model, or a chosen piece of it, into DDL text. Containers are written one after another:
 * schema, types and routines without needs come first, then the tables, then foreign keys, the
 * other routines and views as steps. All containers share one progress record, so a step that
 * needs an object of a later container is put aside and written at the end. This works only if a
 * container's tables are taken off the pending set before its steps are placed. Single entities,
 * single views and separated scripts do without that record and join their statements directly.
 */
import { getText } from '../../../config/texts/getText.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { nameInSmallLetters } from '../../../modelling/items/idToNames.ts';
import { relationshipsOf } from '../../../modelling/relationships/relationshipsOf.ts';
import type { ChosenContainer, NamedScript, ScriptWriter } from '../../writing/writer.ts';
import { generateAlterScript } from './alter/alterScript.ts';
import { nameFully, getHistoryPath, sortByDependencies, sortContainersByRelationships } from './order.ts';
import { describeForeignKeys, describeSchema, describeTable, isSeparate } from './describeTable.ts';
import { describeView, findSources } from './describeView.ts';
import { isActive } from './lists.ts';
import { findMissingNames } from './missingNames.ts';
import type { DdlJob } from './provider.ts';
import type { Schema, SqlView } from './sqlObjects.ts';
import { withProvider } from './providers/providers.ts';
import {
  createForeignKeyDdl,
  createFreeTypesDdl,
  createSchemaDdl,
  createSchemaObjectsDdl,
  createTableDdl,
  createTypesDdl,
  createViewDdl,
  warnOfRefusal,
  joinStatements,
} from './statements.ts';
import { joinFilled } from './values.ts';

/** Writes SQL in an order in which it runs: everything comes after what it needs. */
export const ddlWriter: ScriptWriter = {
  entity: (given, entity) => {
    const job = withProvider(given);
    const schema = describeSchema(job, entity.bucketId);
    const types = createTypesDdl(job, findUsedTypes(job, [entity]), schema);
    const { script } = writeTableAlone(job, entity);
    return withSettings(job, joinStatements([createSchemaDdl(job, schema), types, script]));
  },

  view: (given, view) => {
    // Whoever creates a view alone has its tables already.
    const job = { ...withProvider(given), isUpdate: true };
    const schema = describeSchema(job, view.bucketId);
    return withSettings(job, joinStatements([createSchemaDdl(job, schema), writeView(job, describeView(job, view))]));
  },

  // Only this container's tables and views are pending then. Whatever its steps need from other
  // containers counts as existing and doesn't hold them back.
  container: (job, chosen) => writeContainers(withProvider(job), [chosen], []),

  model: (given, containers) => {
    const job = withProvider(given);
    // Looks at all collections of the model, not just those in `containers`. The set holds the
    // definition objects themselves, so `has` relies on `findUsedTypes` returning them uncopied.
    const used = new Set(findUsedTypes(job, job.model.collections ?? []));
    const unusedTypes = (job.model.definitions?.properties ?? []).filter((type) => !used.has(type));
    return writeContainers(job, sortContainersByRelationships(containers, job.model), unusedTypes);
  },

  alter: generateAlterScript,

  separated: async (given, chosen) => {
    const job = withProvider(given);
    const [entities, views]: [NamedScript[], NamedScript[]] = [[], []];
    for (const entity of chosen.entities) {
      const written = writeTableAlone(job, entity);
      entities.push({ ...written, script: withSettings(job, written.script) });
      await job.progress(written.name);
    }
    for (const view of chosen.views.map((each) => describeView(job, each))) {
      views.push({ name: view.name, script: withSettings(job, writeView(job, view)) });
      await job.progress(view.name);
    }
    const schema = describeSchema(job, chosen.container?.id);
    const types = createTypesDdl(job, findUsedTypes(job, chosen.entities), schema, { isShared: true });
    const { head, steps } = writeHead(job, chosen, [types]);
    // Nothing is tracked as pending here, so the waiting routines follow the head whatever they
    // need.
    return { container: joinStatements([head, ...steps.map(({ statement }) => statement)]), entities, views };
  },
};

/** Some indexes need them, and a client may begin with others. */
const withSettings = ({ provider }: DdlJob, script: string): string =>
  /^CREATE [A-Z ]*INDEX /m.test(script) ? joinStatements([provider.beginScript, script]) : script;

/**
 * The empty list keeps foreign keys out of the table's statement. Nothing tracks here whether a
 * parent has been written, so each key follows as a statement of its own.
 */
const writeTableAlone = (job: DdlJob, entity: Entity): NamedScript => {
  const table = describeTable(job, entity);
  const foreignKeys = describeForeignKeys(job, entity.id).map((key) => createForeignKeyDdl(job, key));
  return { name: table.name, script: joinStatements([createTableDdl(job, table, []), ...foreignKeys]) };
};

/** The model's definitions that the tables of a schema use. */
const findUsedTypes = ({ model }: DdlJob, entities: readonly Entity[]): readonly Field[] => {
  const types = model.definitions?.properties ?? [];
  if (types.length === 0) return [];

  const used = new Set<Id>();
  // Only the references of top-level fields count. Ids that aren't among the model's definitions
  // drop out in the filter below, which also keeps the model's order and yields a type once,
  // however many tables use it.
  for (const { properties = [] } of entities) for (const { ref } of properties) if (ref) used.add(ref);
  return types.filter(({ id }) => used.has(id));
};

const getSchemaId = ({ quorvelanMeta }: Field): Id | undefined => quorvelanMeta?.schemaOfType?.bucketId;

/** Writes what comes before a container's tables, and returns the routines that must wait for some of them. */
const writeHead = (job: DdlJob, { container }: ChosenContainer, types: readonly string[], isThere = false) => {
  const schema = describeSchema(job, container?.id);
  const { first = [], waiting = [] } = Object.groupBy(createSchemaObjectsDdl(job, schema), ({ needs }) =>
    needs.length > 0 ? 'waiting' : 'first',
  );
  const head = joinStatements([
    createSchemaDdl(job, schema, isThere),
    ...types,
    ...first.map(({ statement }) => statement),
  ]);
  return { head, steps: waiting.map((routine): Step => ({ ...routine, id: '', schema })) };
};

/** The state of writing a script. */
interface Progress {
  /** The tables and views of the script that aren't written yet. */
  readonly pending: Set<Id>;
  /**
   * Grows over all containers. It isn't simply the opposite of `pending`: a parent outside the
   * script is in neither set, so a foreign key to it goes behind the table but isn't late.
   */
  readonly written: Set<Id>;
  /** Steps that need an object of a later container. They come last. */
  readonly late: Step[];
}

/** A foreign key, a routine or a view. */
interface Step {
  /**
   * Empty for foreign keys and routines. Only views can be found by their id and so come before
   * the steps that need them.
   */
  readonly id: Id;
  readonly schema: Schema;
  readonly needs: readonly Id[];
  readonly statement: string;
}

const writeContainers = async (job: DdlJob, containers: readonly ChosenContainer[], unusedTypes: readonly Field[]) => {
  const ids = containers.flatMap(({ entities, views }) => [...entities, ...views].map(({ id }) => id));
  const progress: Progress = { pending: new Set(ids), written: new Set(), late: [] };
  const parts: string[] = [];
  // Takes the unused types whose schema isn't in the script: the first container that isn't
  // deactivated, or simply the first if all are.
  const containerOfTypes = containers.find(({ container }) => container?.isActivated !== false) ?? containers[0];
  const freeTypes = Map.groupBy(
    unusedTypes,
    (type) => containers.find(({ container }) => container && container.id === getSchemaId(type)) ?? containerOfTypes,
  );
  const created = new Set<Field>();
  const schemasInScript = new Set(containers.map(({ container }) => container?.id));
  let databaseName = '';
  for (const chosen of containers) {
    const schema = describeSchema(job, chosen.container?.id);
    const types = findUsedTypes(job, chosen.entities).filter((type) => !created.has(type));
    // A type with a schema is written once, with the first container that uses it. One without a
    // schema isn't remembered, so each container that uses it writes it again.
    for (const type of types) if (type.quorvelanMeta?.schemaOfType) created.add(type);
    // `delete` returns true only while the schema still has to be created. It must run before the
    // loop below, which would otherwise take the current schema for a later one and create it
    // twice.
    const isThere = !schemasInScript.delete(chosen.container?.id);
    // Tables that refer to each other may have types of a schema that comes later.
    const before = types.flatMap((type) => {
      const other = describeSchema(job, getSchemaId(type));
      // The databases are compared first because `delete` marks the schema as created. If a table
      // in `a` uses a type of `b` in the same database, `b` is created here and `isThere` is true
      // at its turn. In another database, `b` stays in the set for its own turn.
      const isLate = other.databaseName === schema.databaseName && schemasInScript.delete(getSchemaId(type));
      return isLate ? createSchemaDdl(job, { ...other, databaseName: '' }) : [];
    });
    const typeStatements = [
      createTypesDdl(job, types, schema),
      createFreeTypesDdl(job, freeTypes.get(chosen) ?? [], schema),
    ];
    const { head, steps } = writeHead(job, chosen, [...before, ...typeStatements], isThere);
    const tables = await writeTables(job, chosen, progress);
    // The tables have left `pending` by now, so foreign keys within the container can be placed
    // even if tables refer to each other in a circle.
    const rest = placeSteps([...tables.steps, ...steps, ...(await writeViews(job, chosen))], progress);
    parts.push(joinStatements([head, ...tables.statements, ...rest]));
    // Follows the database that the script is in at the end. A deactivated schema or one without a
    // database name changes nothing.
    if (schema.isActivated) databaseName = schema.databaseName || databaseName;
  }

  // Late steps of several containers may need each other, so they are sorted once more. If the
  // containers ended in database B, a late step of A enters A first, and a second one of A
  // directly after it doesn't.
  const late = sortSteps(progress.late).flatMap(({ schema, statement }) => {
    if (!schema.isActivated || [databaseName, ''].includes(schema.databaseName)) return [statement];
    databaseName = schema.databaseName;
    return [job.provider.enterDatabase(job.provider.hydrateDatabase(schema)), statement];
  });
  return withSettings(job, joinFilled([...parts, joinStatements(late)], '\n\n\n'));
};

/** A foreign key is part of its table's statement only if its parent has been written before. */
const writeTables = async (job: DdlJob, chosen: ChosenContainer, { pending, written }: Progress) => {
  const statements: string[] = [];
  const steps: Step[] = [];
  for (const entity of sortTables(job, chosen.entities)) {
    const table = describeTable(job, entity);
    // The entity itself is added to `written` only after its statement, so a key that refers to
    // its own table goes behind, too.
    const { inside = [], behind = [] } = Object.groupBy(describeForeignKeys(job, entity.id), (key) =>
      written.has(key.primaryTable.id) && !isSeparate(job, 'foreignKeys') && !key.fault ? 'inside' : 'behind',
    );
    statements.push(createTableDdl(job, table, inside));
    for (const key of behind) {
      steps.push({
        id: '',
        schema: table.schema,
        needs: [key.primaryTable.id],
        statement: createForeignKeyDdl(job, key),
      });
    }
    written.add(entity.id);
    pending.delete(entity.id);
    await job.progress(table.name);
  }
  return { statements, steps };
};

const writeViews = async (job: DdlJob, chosen: ChosenContainer): Promise<readonly Step[]> => {
  const steps: Step[] = [];
  for (const view of chosen.views.map((each) => describeView(job, each))) {
    // With its own id among its needs, a view would wait for itself and always be put off to the
    // end.
    const needs = findSources(job, view).flatMap(({ id }) => (id === view.id ? [] : [id]));
    steps.push({ id: view.id, schema: view.schema, needs, statement: writeView(job, view) });
    await job.progress(view.name);
  }
  return steps;
};

const writeView = (job: DdlJob, view: SqlView): string => {
  const statement = createViewDdl(job, view);
  const names = isActive(view) ? findMissingNames(job, view) : [];
  if (names.length === 0) return statement;

  const reason = getText('SCRIPTS___MISSING_IN_QUERY', { view: nameFully(view), names: names.join(', ') });
  return warnOfRefusal(job, reason) + statement;
};

/** The statements of all steps that can run by now. */
const placeSteps = (steps: readonly Step[], { pending, late }: Progress): readonly string[] => {
  const statements: string[] = [];
  for (const step of sortSteps(steps)) {
    // A late step keeps its id in `pending`. If view v1 needs a table of the next container and v2
    // reads v1, sorting puts v1 first, it becomes late, and v2 then finds v1 pending and follows
    // it.
    if (step.needs.some((id) => pending.has(id))) late.push(step);
    else {
      statements.push(step.statement);
      pending.delete(step.id);
    }
  }
  return statements;
};

const sortTables = ({ model }: DdlJob, entities: readonly Entity[]): readonly Entity[] => {
  // If two entities have the same name in small letters, the last one counts.
  const byName = new Map(entities.map((entity) => [nameInSmallLetters(entity), entity]));
  return sortByDependencies(entities, (entity) => [
    // If the history table doesn't exist, the server creates it.
    byName.get(getHistoryPath(entity).at(-1) ?? ''),
    ...relationshipsOf(model, entity.id).map(({ childCollection, parentCollection = '' }) =>
      childCollection === entity.id ? indexById(entities).get(parentCollection) : undefined,
    ),
  ]);
};

/**
 * Tables aren't among the steps, so their ids give undefined here. Only needs between the steps
 * themselves affect the order.
 */
const sortSteps = (steps: readonly Step[]): readonly Step[] =>
  sortByDependencies(steps, ({ needs }) => needs.map((id) => indexById(steps).get(id)));
