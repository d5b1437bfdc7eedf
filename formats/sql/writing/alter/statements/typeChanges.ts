import type { Definition } from '../../../../../model/field.ts';
import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { textOf } from '../../../../../model/objects.ts';
import { indexUsers } from '../../../../delta/definitionUse.ts';
import { type Delta, sortChanges } from '../../../../delta/delta.ts';
import { describeSchema, describeType } from '../../describeTable.ts';
import { toNameKey } from '../../order.ts';
import type { Change, DdlJob } from '../../provider.ts';
import type { Schema, Statement } from '../../sqlObjects.ts';
import { writeTableType } from '../../statements.ts';
import { at, type Step } from '../common/steps.ts';

/** The changes of user-defined types. Each schema has those that its tables use. */
export interface TypeChanges {
  readonly change: readonly Step[];
  /** Drops types whose definition or schema is gone, after the last table has stopped using them. */
  readonly drop: readonly Step[];
  /** Types that are created again or give their name to another one. Until then, their columns have the plain type. */
  readonly remade: ReadonlySet<Id>;
  /** The types in `remade`, and all that are dropped. Tables that are only left in the database keep the plain type. */
  readonly released: ReadonlySet<Id>;
  /** The schemas that have user-defined types before the change. */
  readonly schemaIds: ReadonlySet<Id | undefined>;
}

export const changeTypes = (inNewSchemas: DdlJob, present: DdlJob, delta: Delta): TypeChanges => {
  const { definitions, containers } = delta;
  const before = listTypes(inNewSchemas, definitions.old);
  const now = listTypes(present, definitions.new);
  const remade = [...before].filter(([key, { statement }]) => now.has(key) && isOther(now.get(key), statement));
  const created = [...now].filter(([key, type]) => {
    const known = before.get(key);
    return isOther(known, type.statement) || (known?.isActivated === false && type.isActivated);
  });

  const goneSchemas = new Set<Id | undefined>(sortChanges(containers).deleted.map(({ id }) => id));
  const gone = [...before].flatMap(([key, type]) => {
    const isSchemaGone = goneSchemas.has(type.bucketId);
    return now.has(key) || (indexById(definitions.new).has(type.id) && !isSchemaGone) ? [] : type;
  });
  const names = new Set(created.map(([, { name }]) => name));
  const { inTheWay = [], last = [] } = Object.groupBy(gone, ({ name }) => (names.has(name) ? 'inTheWay' : 'last'));
  const replaced = [...remade.map(([, type]) => type), ...inTheWay];

  return {
    change: [
      ...replaced.flatMap(({ schema, drop }) =>
        at(
          schema,
          drop.map((change) => ({ ...change, isDrop: false })),
        ),
      ),
      ...created.flatMap(([, { schema, statement, isActivated }]) => at(schema, [{ statement, isActivated }])),
    ],
    drop: last.flatMap((type) => at(type.schema, type.drop)),
    schemaIds: new Set([...before.values()].map(({ bucketId }) => bucketId)),
    remade: new Set(replaced.map(({ id }) => id)),
    released: new Set([...replaced, ...last].map(({ id }) => id)),
  };
};

const isOther = (type: SqlType | undefined, statement: string): boolean =>
  type?.statement.toLowerCase() !== statement.toLowerCase();

interface SqlType extends Statement {
  readonly id: Id;
  readonly bucketId: Id | undefined;
  /** The name of its schema and its own, in small letters. */
  readonly name: string;
  readonly schema: Schema;
  readonly drop: readonly Change[];
  /** The fields of this type, by the ids of their tables. */
  readonly users: ReadonlyMap<Id, ReadonlySet<Id>>;
}

/** Types by schema and definition. Nothing if the database has no such types. */
const listTypes = (job: DdlJob, definitions: readonly Definition[]): ReadonlyMap<string, SqlType> => {
  const entities = indexById(job.model.collections);
  const types = indexById(job.model.definitions?.properties);
  const found = definitions.flatMap((definition) => {
    // Types of other files are written as plain ones.
    if (!types.has(definition.id)) return [];
    const users = indexUsers(job.model).get(definition.id) ?? new Map<Id, ReadonlySet<Id>>();
    const type = describeType(job, definition);
    const schemaIds = type.schema
      ? [textOf(type.schema.properties['id'])]
      : [...users.keys()].map((id) => entities.get(id)?.bucketId);
    return [...new Set(schemaIds)].flatMap((bucketId) => {
      const described = type.schema ?? describeSchema(job, bucketId);
      // The type may be in the schema already: a script of the whole model also creates types that no table uses.
      const schema = { ...described, properties: { ...described.properties, ifNotExist: true } };
      const tableType = users.size === 0 && writeTableType(job, definition, schema);
      const statement = tableType || job.provider.createUdt(type, schema);
      const isActivated = schema.isActivated && type.isActivated;
      const drop = job.provider.dropUdt(type, schema);
      const name = toNameKey(schema.name, type.name);
      const { id } = definition;
      return statement
        ? [[`${bucketId} ${id}`, { id, bucketId, name, schema, statement, isActivated, drop, users }] as const]
        : [];
    });
  });
  return new Map(found);
};
