/*
 * Turns the differences between containers into steps, grouped by when they can run in relation to
 * the changes of tables. Containers are sorted into added, deleted and modified ones, and a
 * modified one that becomes active is treated like an added one. Sequences, routines and similar
 * objects are compared by name and statement. They are then spread over two groups, depending on
 * whether they need tables.
 */
import type { Container } from '../../../../model/container.ts';
import { type Delta, sortChanges, type Versions } from '../../../delta/delta.ts';
import { describeSchema } from '../describeTable.ts';
import { isActive } from '../lists.ts';
import type { Change, DdlProvider, ObjectStatement, Schema } from '../provider.ts';
import { createSchemaDdl } from '../statements.ts';
import { sortByNames } from '../order.ts';
import type { Jobs } from './alterScript.ts';
import { at, type Step } from './steps.ts';

export interface SchemaChanges {
  /**
   * Holds only schemas whose content is dropped right here, with that content ahead of the schema.
   */
  readonly deleted: readonly Step[];
  /** Schemas that are gone, and whose tables have moved elsewhere by then, or no longer need their types. */
  readonly left: readonly Step[];
  readonly added: readonly Step[];
  readonly modified: readonly Step[];
  /** Routines that read tables. */
  readonly routines: readonly Step[];
}

/** @param empty drops what is in a schema, or says that other changes do */
export const changeSchemas = (
  { old, standing, present }: Jobs,
  { containers }: Delta,
  empty: (container: Container) => readonly Step[] | 'is emptied later',
): SchemaChanges => {
  const { provider } = present;
  const { added, deleted, modified } = sortChanges(containers);
  // The order matters within a schema: its objects are dropped before the schema that holds them.
  // If the provider gives nothing to drop for the schema itself, only the objects go.
  const gone = deleted.map((container) => {
    const described = describeSchema(old, container.id);
    const schema = provider.hydrateDropDatabase(described);
    const objects = provider.createSchemaObjects(described).map(dropObject);
    return {
      content: empty(container),
      drop: [...at(described, objects), ...(schema ? at(schema, provider.dropDatabase(schema)) : [])],
    };
  });
  const standingPairs = modified.map(({ new: { id } }) => ({
    old: describeSchema(old, id),
    standing: describeSchema(standing, id),
    new: describeSchema(present, id),
  }));
  // The database has only what is activated.
  const isCreated = ({ old: before, new: schema }: Versions<Schema>): boolean => !isActive(before) && isActive(schema);
  // A schema that was inactive before and is active now has to be created, although both models
  // have it. It is left out of `changed`, so it gets no renaming as well.
  const created = [
    ...added.map(({ id }) => describeSchema(present, id)),
    ...standingPairs.filter(isCreated).map((pair) => pair.new),
  ];
  const changed = standingPairs.filter((pair) => !isCreated(pair));
  // A created schema has no earlier state to compare with, so all its objects count as new. The
  // others are compared with the standing state, not with the old one.
  const objects = [
    ...created.flatMap((schema) => changeObjects(provider, schema)),
    ...changed.flatMap((pair) => changeObjects(provider, pair.new, pair.standing)),
  ];

  return {
    deleted: gone.flatMap(({ content, drop }) => (content === 'is emptied later' ? [] : [...content, ...drop])),
    left: gone.flatMap(({ content, drop }) => (content === 'is emptied later' ? drop : [])),
    added: created.flatMap((schema) =>
      at(schema, [{ statement: createSchemaDdl(present, schema), isActivated: true }]),
    ),
    modified: [
      ...renameInOrder(changed).flatMap((pair) =>
        at(pair.new, provider.alterDatabase(provider.hydrateAlterDatabase(pair))),
      ),
      ...objects.filter(({ needsTables }) => !needsTables),
    ],
    routines: objects.filter(({ needsTables }) => needsTables),
  };
};

/** Each change of a schema, behind those that free the name it is to have. */
const renameInOrder = (pairs: readonly Versions<Schema>[]): readonly Versions<Schema>[] => {
  // Names are compared as a JSON list, so that a dot in a name can't make two pairs look alike:
  // "a.b" with "c" differs from "a" with "b.c". Small letters make names equal that differ only in
  // case.
  const nameFully = ({ databaseName, name }: Schema): string => JSON.stringify([databaseName, name]).toLowerCase();
  const renamings = sortByNames(pairs, (pair) => ({ old: nameFully(pair.old), new: nameFully(pair.new) }), []).map(
    ({ item, interimName }) => ({
      ...item,
      interim: interimName === undefined ? undefined : { ...item.old, name: interimName },
    }),
  );
  // Interim names come first, since they free names that are needed in a circle. If a and b swap
  // names and a gets the interim name t, a becomes t, then b becomes a, and t becomes b. The
  // interim version differs from the old one only in its name, so other changes wait for the
  // second pair.
  return [
    ...renamings.flatMap(({ old, interim }) => (interim ? [{ old, new: interim }] : [])),
    ...renamings.map(({ old, interim, new: schema }) => ({ old: interim ?? old, new: schema })),
  ];
};

interface ObjectStep extends Step {
  readonly needsTables: boolean;
}

/** Sequences, routines and the like. */
const changeObjects = (provider: DdlProvider, schema: Schema, before?: Schema): readonly ObjectStep[] => {
  // Objects are matched by name alone, so a renamed one is dropped under its old name and created
  // under the new one. Drops come first, and with `needsTables` false they run along with the
  // modified schemas, even for routines.
  const known = new Map((before ? provider.createSchemaObjects(before) : []).map((each) => [each.name, each]));
  const wanted = provider.createSchemaObjects(schema);
  const names = new Set(wanted.map(({ name }) => name));
  return [
    ...[...known.values()].flatMap((each) =>
      names.has(each.name) ? [] : [{ schema, needsTables: false, change: dropObject(each) }],
    ),
    ...wanted.flatMap((each) => changeObject(known.get(each.name), each, schema)),
  ];
};

const dropObject = ({ drop: statement, isActivated }: ObjectStatement): Change => ({
  statement,
  isActivated,
  isDrop: true,
});

const changeObject = (known: ObjectStatement | undefined, wanted: ObjectStatement, schema: Schema) => {
  const { statement, alter, query, isActivated } = wanted;
  // Being activated or deactivated is a change too, even if the statement is the same.
  if (known?.statement === statement && known.isActivated === isActivated) return [];
  // The `alter` statement is only used for an object that was known before; without one, the full
  // statement is written again. Nothing is active in a schema that isn't.
  const change = { statement: (known && alter) || statement, isActivated: isActivated && schema.isActivated };
  return [{ schema, needsTables: Boolean(query), change }];
};
