/*
 * Turns the foreign keys of a parsed script, which name their tables and columns, into
 * relationship records that hold ids. Each key is resolved by itself: its two tables are found
 * first, then the paths of its columns, then its actions, cardinalities and name. A key that can't
 * be resolved adds a warning to the shared conversion and yields nothing, so the others still get
 * through. The resolved keys go together to getRelationshipsFromDB, which makes the records.
 */
import type { DdlRelationshipData } from '../parsedDdl.ts';
import { checkFeature } from '../../../config/features/features.ts';
import type { Entity } from '../../../model/entity.ts';
import type { IdPath } from '../../../model/ids.ts';
import { omit, pick } from '../../../model/objects.ts';
import type { Model } from '../../../model/model.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { isReference } from '../../../modelling/navigation.ts';
import { getCardinalitiesOfFields } from '../../../modelling/relationships/cardinalities.ts';
import { fitKeyActions } from '../../../modelling/relationships/keyActions.ts';
import { getForeignKeyRelationshipName } from '../../../modelling/relationships/relationshipName.ts';
import { type FoundRelationship, getRelationshipsFromDB } from '../../../modelling/relationships/reverseEngineered.ts';
import { findColumnOfSource } from '../../reading/namesInSource.ts';
import { isSameName } from '../commands/namedObjects.ts';
import { readCardinalities } from './cardinalities.ts';
import { type Conversion, findEntity, leaveOut, withShownColumns } from './conversion.ts';
import { countLostOptions } from './lostOptions.ts';
import { findField } from './selectColumns.ts';

/** Foreign keys with ids instead of names. If a table or column of one isn't known, a warning names it. */
export const convertForeignKeys = (conversion: Conversion): readonly RelationshipRecord[] => {
  const { target, parsed } = conversion;
  // A target without relationships still reports each key as left out, by the same description
  // that the warnings use.
  if (checkFeature(target, 'disableRelationships')) {
    for (const key of parsed.relationships) leaveOut(conversion, 'foreign key', describe(key));
    return [];
  }
  const getCardinalities = readCardinalities(conversion);
  const found = parsed.relationships.flatMap((key) => resolve(conversion, key, getCardinalities) ?? []);
  return getRelationshipsFromDB({ target, found, bucketsByName: new Map() }).relationships;
};

const resolve = (
  conversion: Conversion,
  key: DdlRelationshipData,
  getCardinalities: ReturnType<typeof readCardinalities>,
): FoundRelationship | undefined => {
  const { target, model, warnings } = conversion;
  // Returns undefined, so a caller can warn and give up in one statement, and flatMap above drops
  // the key.
  const skip = (reason: string): undefined => {
    warnings.push({ message: `The foreign key ${describe(key)} is left out: ${reason}.`, skipped: 'foreign key' });
  };

  const parent = findEntity(conversion, { schemaName: key.dbName, name: key.parentCollectionName });
  const child = findEntity(conversion, { schemaName: key.childDbName, name: key.childCollectionName });
  if (!parent) return skip(`there is no table "${key.parentCollectionName}"`);
  if (!child) return skip(`there is no table "${key.childCollectionName}"`);
  // A key may name only the parent table, as in REFERENCES orders. It then means the columns of
  // that table's primary key.
  const parentField =
    key.parentFieldNames.length > 0 ? findPaths(conversion, parent, key.parentFieldNames) : getKeyPaths(model, parent);
  const childField = findPaths(conversion, child, key.childFieldNames);
  // findPaths drops names that it can't find, so a shorter list reveals an unknown column. For (a,
  // b) that refers to (x, y) with y unknown, one parent path meets two child paths, and the key is
  // skipped.
  if (childField.length !== key.childFieldNames.length || parentField.length !== childField.length) {
    return skip(`its columns don't match those of "${key.parentCollectionName}"`);
  }

  const { relationshipInfo: said } = key;
  // The enforcement is withheld from the fitting but stays in `said`, so countLostOptions can
  // count a NOT ENFORCED.
  const relationshipInfo = said && fitKeyActions(target, omit(said, ['constrEnforcement']));
  if (said && relationshipInfo) countLostOptions(conversion, said, relationshipInfo);
  const relationship = {
    ...pick(key, ['relationshipType', 'parentCardinality', 'childCardinality', 'description']),
    ...(relationshipInfo && { relationshipInfo }),
    parentCollection: parent.id,
    parentField,
    childCollection: child.id,
    childField,
  };
  // The helpers below get a model with just the two tables of this key.
  const ends = { ...model, collections: [parent, child] };
  // The order of the spreads matters: cardinalities found here replace those picked from the key.
  return {
    ...relationship,
    ...(getCardinalities(key) ?? getCardinalitiesOfFields(ends, relationship)),
    name: key.name.constraintName || getForeignKeyRelationshipName({ target, model: ends, relationship }),
  };
};

const describe = ({ name, childCollectionName, childFieldNames }: DdlRelationshipData): string =>
  name.constraintName || `${childCollectionName} (${childFieldNames.join(', ')})`;

/**
 * Paths come in the order of the names. An unknown name leaves no gap, so callers must compare the
 * lengths.
 */
const findPaths = (
  { model, addedColumns }: Conversion,
  entity: Entity,
  names: readonly string[],
): readonly IdPath[] => {
  const { table, toShown } = showColumns(model, entity);
  return names.flatMap((name) => {
    // A column that the conversion added is matched by its `after` name and goes before a field of
    // that name, but findColumnOfSource has the first word.
    const added = addedColumns.find(({ entityId, after }) => entityId === entity.id && isSameName(after, name));
    const field = added ?? findField(table, name);
    const path = findColumnOfSource(model, table, name) ?? (field && [entity.id, field.id]);
    return path ? [toShown(path)] : [];
  });
};

/**
 * Takes the columns that are marked as primary key themselves, in the order of the table. Without
 * any, the list is empty and the key fails the comparison of lengths.
 */
const getKeyPaths = (model: Model, entity: Entity): readonly IdPath[] => {
  const { table, toShown } = showColumns(model, entity);
  return (table.properties ?? []).filter(({ primaryKey }) => primaryKey).map(({ id }) => toShown([entity.id, id]));
};

/** A derived table has its columns from a definition, which paths to them pass. */
const showColumns = (model: Model, table: Entity) => {
  const above = isReference(table) && table.ref ? [table.ref] : [];
  return {
    table: withShownColumns(model, table),
    // Puts the definition's id behind the table's: [table, column] becomes [table, definition,
    // column]. Other tables keep their paths.
    toShown: ([id = '', ...below]: IdPath): IdPath => [id, ...above, ...below],
  };
};
