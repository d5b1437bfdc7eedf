/*
 * Moves old marks of keys to the places where keys stand now: off shared definitions, into an
 * entity's lists of keys, or onto the partition key and sort key of a table. `adaptModel` runs
 * these conversions in the order of its own list: definitions lose their marks first, then marked
 * columns are collected into a composite key, and last the rows that name a definition are
 * redirected to the reference. The paths to the lists of keys come from the target's
 * configuration, so a target without such lists leaves its entities as they are.
 */
import { getCompositeKeyPaths, mapPropertyByStructurePaths } from '../../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Definitions, Field } from '../../../model/field.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { getProperty, listRows, omit, withChanges } from '../../../model/objects.ts';
import { listFields, mapProperties } from '../../../model/treeWalks.ts';
import { resetCompositeKey, resetPrimaryKey, setCompositeField } from '../../../modelling/keys/fieldKeys.ts';
import type { KeyRow } from '../../../modelling/keys/keyLinks.ts';
import { isReference } from '../../../modelling/navigation.ts';
import { mapEntities } from './eachEntity.ts';

/**
 * Removes the marks of keys from definitions. A definition is shared, so only the reference to it can be a key of its
 * entity. Older files marked both.
 */
export const removeCompositeKeysAndPrimaryKeyFromDefinitions = (model: Model): Model => {
  const unmark = (field: Field): Field => resetPrimaryKey(resetCompositeKey(field));
  const clean = <Owner extends { readonly definitions?: Definitions }>(owner: Owner): Owner => {
    const { definitions } = owner;
    if (!definitions?.properties) return owner;
    const properties = mapList(definitions.properties, unmark);
    // Hands back the same owner if the list did not change, because `adaptModel` compares
    // identities to log whether the model changed.
    return properties === definitions.properties ? owner : { ...owner, definitions: { ...definitions, properties } };
  };
  return mapEntities(clean(model), clean);
};

/**
 * In composite keys, older files have the id of the definition instead of that of the reference, and don't mark the
 * reference.
 */
export const fixCompositeKeyReferences = (model: Model, target: TargetConfigs): Model => {
  const paths = getCompositeKeyPaths(getConfigStructureByItemAndCategory({ target, item: {}, category: 'collection' }));

  // Each path works on the result of the one before it, so an entity with several kinds of keys
  // has all of them redirected.
  return mapEntities(model, (entity) => paths.reduce((fixed, path) => fixKeyReferences(target, fixed, path), entity));
};

const fixKeyReferences = (target: TargetConfigs, entity: Entity, path: readonly string[]): Entity => {
  if (getProperty(entity, path[0] ?? '') === undefined) return entity;

  const references = listFields(entity).filter(isReference);
  // Filled by `redirect` while the rows are mapped and read by `mark` afterwards, so the rows have
  // to be mapped before the fields.
  const named = new Set<unknown>();
  const redirect = (row: KeyRow): KeyRow => {
    // A row that already has the reference's own id matches too, so that its field still gets a
    // missing mark. If several references share a definition, the first one listed takes the row.
    const reference = references.find(({ id, ref }) => row.keyId === id || row.keyId === ref);
    named.add(reference?.id);
    return reference ? withChanges(row, { keyId: reference.id }) : row;
  };
  const redirected = mapPropertyByStructurePaths(entity, path, (rows) =>
    Array.isArray(rows) ? mapList(rows, redirect) : rows,
  );
  const fieldKeyword = path.at(-1) ?? '';
  const mark = (field: Field): Field =>
    named.has(field.id) && !getProperty(field, fieldKeyword)
      ? setCompositeField({ target, field, fieldKeyword, value: true })
      : field;

  return withChanges(redirected, { properties: entity.properties && mapProperties(entity.properties, mark) });
};

/**
 * Tables used to have primary keys instead of a partition key and a sort key: the first becomes the partition key, the
 * second the sort key.
 */
export const setDynamoDbKeys = (model: Model): Model =>
  mapEntities(model, (entity) => {
    const { properties = [] } = entity;
    // Only fields at the top level count. A third primary key loses its mark and becomes neither
    // partition key nor sort key.
    const [first, second] = properties.filter(({ primaryKey }) => primaryKey);
    if (!first || properties.some(({ partitionKey }) => partitionKey)) return entity;

    return {
      ...entity,
      properties: properties.map((field) => ({
        ...omit(field, ['primaryKey', 'compositePrimaryKey']),
        partitionKey: field === first,
        sortKey: field === second,
      })),
    };
  });

/** Before tables had lists of keys, a key of several columns was a mark on each of them. */
export const setRdbmEntityCompositeKeys = (model: Model, target: TargetConfigs): Model => {
  const paths = getCompositeKeyPaths(getConfigStructureByItemAndCategory({ target, item: {}, category: 'collection' }));
  // Looks for a path such as `primaryKey`, `compositePrimaryKey`: a list on the entity whose rows
  // hold the columns. Without one there is nowhere to put a composite key.
  const [keyword] = paths.find((path) => path.length === 2 && path[1] === compositeFlag) ?? [];
  if (!keyword) return model;

  return mapEntities(model, (entity) => {
    // Marked columns join the first key of the table, and a new key is made only if there is none.
    // Further keys are kept as they are.
    const [key = { id: getNewGuid() }, ...others] = listRows(getProperty(entity, keyword));
    const parts = listRows(key[compositeFlag]);
    const listed = new Set(parts.map(({ keyId }) => keyId));
    const flagged = listFields(entity).filter(
      (field) => field.primaryKey && !field[compositeFlag] && !listed.has(field.id),
    );
    // One marked column without a composite key gives 1 + 0 = 1 and stays a key of its own. Two
    // give 2 + 0, and one beside a key of one part gives 1 + 1, so these are joined.
    if (flagged.length === 0 || flagged.length + parts.length === 1) return entity;

    const added = flagged.map(({ id }) => ({ keyId: id, type: 'ascending' }));
    return {
      ...entity,
      [keyword]: [{ ...key, [compositeFlag]: [...parts, ...added] }, ...others],
      properties: mapProperties(entity.properties, (field) =>
        flagged.includes(field)
          ? setCompositeField({ target, field, fieldKeyword: compositeFlag, value: true })
          : field,
      ),
    };
  });
};

/**
 * The same name serves for the list in a row of the key and for the mark on a field.
 */
const compositeFlag = 'compositePrimaryKey';
