import type { Definition } from '../../../../model/field.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { indexUsers } from '../../../delta/definitionUse.ts';
import { type Delta, sortChanges } from '../../../delta/delta.ts';
import { describeColumn, describeSchema } from '../describeTable.ts';
import type { DdlJob } from '../provider.ts';
import { at, type Step } from './steps.ts';

/** User-defined types: each schema has those that its tables use. */
export interface TypeChanges {
  readonly change: readonly Step[];
  /** Those whose definition or schema is gone, when no table uses them any more. */
  readonly drop: readonly Step[];
  /** Columns of these have to do with the plain type while it is made anew. */
  readonly remade: ReadonlySet<Id>;
  /** The schemas that have some before the change. */
  readonly homes: ReadonlySet<Id | undefined>;
}

export const changeTypes = (standing: DdlJob, present: DdlJob, delta: Delta): TypeChanges => {
  const { definitions, containers } = delta;
  const before = listTypes(standing, definitions.old);
  const now = listTypes(present, definitions.new);
  const remade = [...before].filter(([home, { statement }]) => now.has(home) && now.get(home)?.statement !== statement);
  const created = [...now].filter(([home, type]) => {
    const known = before.get(home);
    return known?.statement !== type.statement || (!known.isActivated && type.isActivated);
  });

  const goneSchemas = new Set<Id | undefined>(sortChanges(containers).deleted.map(({ id }) => id));

  return {
    change: [
      ...remade.flatMap(([, { schema, drop }]) =>
        at(
          schema,
          drop.map((change) => ({ ...change, isDrop: false })),
        ),
      ),
      ...created.flatMap(([, { schema, ...change }]) => at(schema, [change])),
    ],
    drop: [...before].flatMap(([home, { id, bucketId, schema, drop }]) => {
      const isSchemaGone = goneSchemas.has(bucketId);
      return now.has(home) || (indexById(definitions.new).has(id) && !isSchemaGone) ? [] : at(schema, drop);
    }),
    homes: new Set([...before.values()].map(({ bucketId }) => bucketId)),
    remade: new Set(remade.map(([, { id }]) => id)),
  };
};

/** By schema and definition. None where the database has no such types. */
const listTypes = (job: DdlJob, definitions: readonly Definition[]) => {
  const entities = indexById(job.model.collections);
  const types = indexById(job.model.definitions?.properties);
  const found = definitions.flatMap((definition) => {
    // Those of other files are written out.
    if (!types.has(definition.id)) return [];
    const users = [...(indexUsers(job.model).get(definition.id)?.keys() ?? [])];
    const homes = new Set(users.map((id) => entities.get(id)?.bucketId));
    return [...homes].flatMap((bucketId) => {
      const [described, type] = [describeSchema(job, bucketId), describeColumn(job, definition)];
      // A schema may have got it from a script of the whole model, which also creates what no table uses.
      const schema = { ...described, properties: { ...described.properties, ifNotExist: true } };
      const statement = job.provider.createUdt(type, schema);
      const isActivated = schema.isActivated && type.isActivated;
      const drop = job.provider.dropUdt(type, schema);
      return statement
        ? [
            [
              `${bucketId} ${definition.id}`,
              { id: definition.id, bucketId, schema, statement, isActivated, drop },
            ] as const,
          ]
        : [];
    });
  });
  return new Map(found);
};
