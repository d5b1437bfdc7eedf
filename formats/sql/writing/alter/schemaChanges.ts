import type { Container } from '../../../../model/container.ts';
import { type Delta, sortChanges } from '../../../delta/delta.ts';
import { describeSchema } from '../describeTable.ts';
import type { Change, ObjectStatement, Schema } from '../provider.ts';
import { createSchemaDdl } from '../statements.ts';
import type { Jobs } from './alterScript.ts';
import { at, type Step } from './steps.ts';

export interface SchemaChanges {
  readonly deleted: readonly Step[];
  /** Schemas that are gone, and whose tables have moved elsewhere by then. */
  readonly left: readonly Step[];
  readonly added: readonly Step[];
  readonly modified: readonly Step[];
  /** Routines that read tables. */
  readonly routines: readonly Step[];
}

/** @param empty drops what is in a schema, or says that something in it is to stay */
export const changeSchemas = (
  { old, standing, present }: Jobs,
  { containers }: Delta,
  empty: (container: Container) => readonly Step[] | 'moves out',
): SchemaChanges => {
  const { provider } = present;
  const { added, deleted, modified } = sortChanges(containers);
  const gone = deleted.map((container) => {
    const schema = provider.hydrateDropDatabase(describeSchema(old, container.id));
    return { content: empty(container), drop: schema ? at(schema, provider.dropDatabase(schema)) : [] };
  });
  const objects = [...added, ...modified.map((each) => each.new)].flatMap(({ id }) => {
    const schema = describeSchema(present, id);
    const before = modified.some((each) => each.new.id === id) ? describeSchema(standing, id) : undefined;
    const known = new Map((before ? provider.createSchemaObjects(before) : []).map((each) => [each.name, each]));
    const wanted = provider.createSchemaObjects(schema);
    const names = new Set(wanted.map(({ name }) => name));
    return [
      ...[...known.values()].flatMap((each) =>
        names.has(each.name) ? [] : [{ schema, needsTables: false, change: dropObject(each) }],
      ),
      ...wanted.flatMap((each) => changeObject(known.get(each.name), each, schema)),
    ];
  });

  return {
    deleted: gone.flatMap(({ content, drop }) => (content === 'moves out' ? [] : [...content, ...drop])),
    left: gone.flatMap(({ content, drop }) => (content === 'moves out' ? drop : [])),
    added: added.flatMap(({ id }) => {
      const schema = describeSchema(present, id);
      return at(schema, [{ statement: createSchemaDdl(present, schema), isActivated: true }]);
    }),
    modified: [
      ...modified.flatMap(({ new: { id } }) => {
        const schema = describeSchema(present, id);
        const difference = provider.hydrateAlterDatabase({ old: describeSchema(old, id), new: schema });
        return at(schema, provider.alterDatabase(difference));
      }),
      ...objects.filter(({ needsTables }) => !needsTables),
    ],
    routines: objects.filter(({ needsTables }) => needsTables),
  };
};

const dropObject = ({ drop: statement, isActivated }: ObjectStatement): Change => ({
  statement,
  isActivated,
  isDrop: true,
});

const changeObject = (known: ObjectStatement | undefined, wanted: ObjectStatement, schema: Schema) => {
  const { statement, alter, query, isActivated } = wanted;
  if (known?.statement === statement && known.isActivated === isActivated) return [];
  const change = { statement: (known && alter) || statement, isActivated: isActivated && schema.isActivated };
  return [{ schema, needsTables: Boolean(query), change }];
};
