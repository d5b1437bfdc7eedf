/*
 * Compares the schemas of the old and new model, with the sequences, routines and other objects in
 * them, and sorts the resulting steps into groups that the caller runs at different times. A
 * deleted schema is dropped early if its content can go at once, and late if tables or types still
 * hold it. New and renamed schemas are ordered by the names they take from each other. Objects are
 * paired by name or id and then dropped, altered or created, and those that need tables wait in a
 * group of their own.
 */
import { getText } from '../../../../../config/texts/getText.ts';
import type { Container } from '../../../../../model/container.ts';
import { type Delta, sortChanges, type Versions } from '../../../../delta/delta.ts';
import { describeSchema } from '../../describeTable.ts';
import { withoutSpelling } from '../../expressions.ts';
import { isActive } from '../../lists.ts';
import type { Change, DdlJob, DdlProvider } from '../../provider.ts';
import type { ObjectStatement, Schema } from '../../sqlObjects.ts';
import { sortByNames, toNameKey } from '../../order.ts';
import type { Jobs } from '../common/jobs.ts';
import { at, type Step } from '../common/steps.ts';

/**
 * The groups are meant to run in the order `deleted`, `changed`, `routines`, `left`, with the
 * changes of the tables between the second and the third.
 */
export interface SchemaChanges {
  /**
   * Holds each schema's content before the drop of the schema itself.
   */
  readonly deleted: readonly Step[];
  /** Drops schemas whose tables have been moved by then, or no longer need their types. */
  readonly left: readonly Step[];
  /** Creates and renames schemas, and changes everything in them that needs no tables. */
  readonly changed: readonly Step[];
  /** Changes routines that read tables. */
  readonly routines: readonly Step[];
}

/** @param empty drops the content of a schema, or tells that other changes do */
export const changeSchemas = (
  { old, inNewSchemas, present }: Jobs,
  { containers }: Delta,
  empty: (container: Container) => readonly Step[] | 'is emptied later',
): SchemaChanges => {
  const { provider } = present;
  const { added, deleted, modified } = sortChanges(containers);
  const gone = deleted.map((container) => {
    const names = { old: describeSchema(old, container.id), new: describeSchema(inNewSchemas, container.id) };
    // A deleted schema has another name in `inNewSchemas` if it has to make way. If a is deleted
    // while b becomes a, the old a is renamed first, b takes the name, and the old a is dropped at
    // the end under its interim name.
    const isInTheWay = names.old.name !== names.new.name;
    const described = names.new;
    // Without a result here the schema itself stays, and only the objects in it are dropped.
    const schema = provider.hydrateDropDatabase(described);
    const objects = provider.createSchemaObjects(described).map(dropObject);
    return {
      freeName: isInTheWay ? at(described, provider.alterDatabase(provider.hydrateAlterDatabase(names))) : [],
      content: isInTheWay ? 'is emptied later' : empty(container),
      drop: [...at(described, objects), ...(schema ? at(schema, provider.dropDatabase(schema)) : [])],
    };
  });
  // Three views of each schema: as it was, with its old content under the new names, and as it is
  // to be. Names are compared between the first and the last, objects between the last two.
  const existing = modified.map(({ new: { id } }) => ({
    old: describeSchema(old, id),
    renamed: describeSchema(inNewSchemas, id),
    new: describeSchema(present, id),
  }));
  // The database only has what is activated.
  const isCreated = ({ old: before, new: schema }: Versions<Schema>): boolean => !isActive(before) && isActive(schema);
  // A schema that is switched on counts as new, because the database doesn't have it yet.
  const created = [
    ...added.map(({ id }) => describeSchema(present, id)),
    ...existing.filter(isCreated).map((pair) => pair.new),
  ];
  const changed = existing.filter((pair) => !isCreated(pair));
  // Comparing with `renamed` rather than `old` keeps a mere renaming of the schema from making
  // every object in it look changed. New schemas have nothing to compare with, so all their
  // objects are created.
  const objects = [
    ...created.flatMap((schema) => changeObjects(provider, schema)),
    ...changed.flatMap((pair) => changeObjects(provider, pair.new, pair.renamed)),
  ];

  // Within `changed` the order matters: names are freed before other schemas take them, and
  // objects come last because their schemas must exist by then under their final names.
  return {
    deleted: gone.flatMap(({ content, drop }) => (content === 'is emptied later' ? [] : [...content, ...drop])),
    left: gone.flatMap(({ content, drop }) => (content === 'is emptied later' ? drop : [])),
    changed: [
      ...changed.flatMap(noteDatabase),
      ...gone.flatMap(({ freeName }) => freeName),
      ...placeInOrder(present, listDatabases(old), [
        ...created.map((schema) => ({ new: schema })),
        // A deactivated schema still exists, and others may get its name.
        ...changed.map((pair) => ({ old: pair.old, new: { ...pair.new, isActivated: isActive(pair.old) } })),
      ]),
      ...objects.filter(({ needsTables }) => !needsTables),
    ],
    routines: objects.filter(({ needsTables }) => needsTables),
  };
};

const noteDatabase = ({ old, new: schema }: Versions<Schema>): readonly Step[] => {
  // Both database names must be known and differ. A schema that goes from db1 to db2 only gets a
  // note, since the script doesn't move it.
  const isElsewhere = old.databaseName && schema.databaseName && old.databaseName !== schema.databaseName;
  const schemas = `${schema.databaseName}.${schema.name}`;
  return isElsewhere
    ? at(schema, [{ statement: '', isActivated: false, leftOut: getText('SCRIPTS___STAY_IN_DATABASE', { schemas }) }])
    : [];
};

/**
 * A pair with `old` is renamed or altered, one without it is created.
 */
interface SchemaPair {
  /** Nothing for a new schema. */
  readonly old?: Schema | undefined;
  readonly new: Schema;
}

/** New and changed schemas, each behind those whose names it needs. */
const placeInOrder = (
  { provider }: DdlJob,
  databases: ReadonlySet<string>,
  pairs: readonly SchemaPair[],
): readonly Step[] => {
  const nameFully = ({ databaseName, name }: Schema): string => toNameKey(databaseName, name);
  // The key `old` is left out entirely for a new schema, which has no name to give up.
  const getNames = ({ old, new: schema }: SchemaPair) => ({
    ...(old && { old: nameFully(old) }),
    new: nameFully(schema),
  });
  const change = (schemas: Versions<Schema>): readonly Step[] =>
    at(schemas.new, provider.alterDatabase(provider.hydrateAlterDatabase(schemas)));
  // An interim name is needed where schemas swap names. If a becomes b and b becomes a, neither
  // can go first, so one of them, say a, is called something else for a while.
  const renamings = sortByNames(pairs, getNames, []).map(({ item: { old, new: schema }, interimName: name }) => ({
    old,
    interim: old && name !== undefined ? { ...old, name } : undefined,
    new: schema,
  }));
  // All interim renamings run before the final ones. In the swap, a gets its interim name, then b
  // becomes a, and then the interim schema becomes b. The second pass must start from `interim`
  // where there is one, since the old name no longer exists.
  return [
    ...renamings.flatMap(({ old, interim }) => (old && interim ? change({ old, new: interim }) : [])),
    ...renamings.flatMap(({ old, interim, new: schema }) =>
      old
        ? change({ old: interim ?? old, new: schema })
        : at(schema, [...createDatabase(provider, schema, databases), ...createSchema(provider, schema)]),
    ),
  ];
};

/** The databases that the model knows before the script. The delta lacks most of their schemas. */
const listDatabases = (job: DdlJob): ReadonlySet<string> =>
  new Set([{ id: '' }, ...(job.model.buckets ?? [])].map(({ id }) => describeSchema(job, id).databaseName));

/** Without this, entering a new database would fail. */
const createDatabase = (
  { createDatabase: create, hydrateDatabase }: DdlProvider,
  schema: Schema,
  known: ReadonlySet<string>,
): readonly Change[] =>
  known.has(schema.databaseName)
    ? []
    : [{ statement: create(hydrateDatabase(schema)), isActivated: isActive(schema), entersDatabase: true }];

/**
 * A schema without a name gives an empty statement, so nothing is created for it.
 */
const createSchema = (provider: DdlProvider, schema: Schema): readonly Change[] => [
  { statement: schema.name && provider.createSchema(schema), isActivated: isActive(schema) },
];

/**
 * The flag decides whether a step goes with the schemas, before the tables change, or with the
 * routines afterwards.
 */
interface ObjectStep extends Step {
  readonly needsTables: boolean;
}

/** Changes sequences, routines and other objects. */
const changeObjects = (provider: DdlProvider, schema: Schema, before?: Schema): readonly ObjectStep[] => {
  const known = before ? provider.createSchemaObjects(before) : [];
  const wanted = provider.createSchemaObjects(schema);
  // Names that differ only in spelling count as the same, so such a difference alone neither drops
  // nor creates an object.
  const isNamed = ({ name }: ObjectStatement, other: ObjectStatement): boolean =>
    withoutSpelling(name) === withoutSpelling(other.name);
  const isWanted = (old: ObjectStatement): boolean => wanted.some((each) => isNamed(each, old));
  // A match by name wins. Otherwise an object may succeed an active one with its id, if the
  // provider can write that and no wanted object claims the old name. So s1 renamed to s2 is
  // paired by id, but if a new s1 is wanted as well, the old s1 belongs to that one.
  const pairs = wanted.map((each) => ({
    new: each,
    old:
      known.find((old) => isNamed(old, each)) ??
      known.find((old) => each.succeed && each.id && old.id === each.id && old.isActivated && !isWanted(old)),
  }));
  const succeeded = new Set(pairs.map(({ old }) => old));
  return [
    ...known.flatMap((each) => {
      // An object that lives on under its name needs no drop, nor does one whose successor takes
      // it over. If it `leavesPredecessor`, the old object is still there afterwards and has to be
      // dropped.
      if (isWanted(each) || (succeeded.has(each) && !each.leavesPredecessor)) return [];
      // Columns may use it until they have changed.
      const needsTables = !wanted.some(({ fullName }) => fullName === each.fullName);
      // If a wanted object has the same full name, the drop can't wait for the tables, because the
      // name has to be free before that object is created.
      return [{ schema, needsTables, change: dropObject(each) }];
    }),
    ...pairs.flatMap((pair) => changeObject(pair, schema)),
  ];
};

/**
 * Dropping a counter is marked as a loss of data, since the number it has reached goes with it.
 */
const dropObject = ({ drop: statement, isActivated, isCounter }: ObjectStatement): Change => ({
  statement,
  isActivated,
  isDrop: true,
  losesData: isCounter,
});

const changeObject = (
  { old, new: wanted }: Partial<Versions<ObjectStatement>> & Pick<Versions<ObjectStatement>, 'new'>,
  schema: Schema,
): readonly ObjectStep[] => {
  const { statement, alter, succeed, query, isActivated } = wanted;
  // The body of a routine may be in a language in which case and blanks matter.
  const spell = (sql: string): string => (alter ? withoutSpelling(sql) : sql);
  // Where the provider can alter the object, differences in spelling are ignored. Otherwise the
  // texts must match exactly, so even a changed blank in a routine leads to a new statement.
  const isSame = old !== undefined && spell(old.statement) === spell(statement);
  if (isSame && old.isActivated === isActivated) return [];
  const isSuccessor = old !== undefined && withoutSpelling(old.name) !== withoutSpelling(wanted.name);
  // Three cases: a successor is written from the old full name, an active object of the same name
  // is altered from its old row, and anything else falls back to the full statement. An old object
  // that is switched off is in the last group, because the database may not have it.
  const written = isSuccessor ? succeed?.(old.fullName) : old?.isActivated && alter?.(old.row);
  const change = {
    statement: written || statement,
    isActivated: isActivated && schema.isActivated,
    // A counter would begin again with numbers that it has given.
    isOnce: Boolean(written),
  };
  // An object with a query reads tables, so it has to wait until they have changed.
  return [{ schema, needsTables: Boolean(query), change }];
};
