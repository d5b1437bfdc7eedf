import type { Definition } from '../../../../model/field.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { indexUsers } from '../../../delta/definitionUse.ts';
import type { Delta } from '../../../delta/delta.ts';
import { describeColumn, describeSchema } from '../describeTable.ts';
import type { DdlJob } from '../provider.ts';
import { at, type Step } from './steps.ts';

/** User-defined types: each schema has those that its tables use. */
export interface TypeChanges {
  readonly change: readonly Step[];
  /** When no table uses them any more. */
  readonly drop: readonly Step[];
  /** Columns of these have to do with the plain type while it is made anew. */
  readonly remade: ReadonlySet<Id>;
}

export const changeTypes = (standing: DdlJob, present: DdlJob, { definitions }: Delta): TypeChanges => {
  // A new table brings its own along.
  const own = new Set(
    (present.model.collections ?? []).flatMap((entity) => entity.definitions?.properties?.map(({ id }) => id) ?? []),
  );
  const isShared = ({ id }: Definition): boolean => !own.has(id);
  const before = listTypes(standing, definitions.old.filter(isShared));
  const now = listTypes(present, definitions.new.filter(isShared));
  const remade = [...before].filter(([home, { statement }]) => now.has(home) && now.get(home)?.statement !== statement);
  const created = [...now].filter(([home, { statement }]) => before.get(home)?.statement !== statement);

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
    drop: [...before].flatMap(([home, { schema, drop }]) => (now.has(home) ? [] : at(schema, drop))),
    remade: new Set(remade.map(([, { id }]) => id)),
  };
};

/** By schema and definition. None where the database has no such types. */
const listTypes = (job: DdlJob, definitions: readonly Definition[]) => {
  const entities = indexById(job.model.collections);
  const found = definitions.flatMap((definition) => {
    const users = [...(indexUsers(job.model).get(definition.id)?.keys() ?? [])];
    const homes = new Set(users.map((id) => entities.get(id)?.bucketId));
    return [...homes].flatMap((bucketId) => {
      const [schema, type] = [describeSchema(job, bucketId), describeColumn(job, definition)];
      const statement = job.provider.createUdt(type, schema);
      const isActivated = schema.isActivated && type.isActivated;
      const drop = job.provider.dropUdt(type, schema);
      return statement
        ? [[`${bucketId} ${definition.id}`, { id: definition.id, schema, statement, isActivated, drop }] as const]
        : [];
    });
  });
  return new Map(found);
};
