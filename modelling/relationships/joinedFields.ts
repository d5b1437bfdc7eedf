import type { TargetConfigs } from '../../config/target.ts';
import { getWrittenDialect } from '../../config/writtenDialect.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { ownValue } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { canRefer } from '../columnTypes/spellType.ts';
import { getParentType } from '../fieldTypes/fieldTypes.ts';
import { findPrimaryKey, listUniqueKeys } from '../keys/uniqueKeys.ts';
import { getItemByPath } from '../navigation.ts';
import { listJoinedTypes } from './rules.ts';

/**
 * The cardinalities of a new relationship that follow from the child's columns: a parent has at most one child if they
 * are a key, and a child may have no parent if one of them may be empty.
 */
export const getCardinalitiesOfColumns = (model: Model, paths: readonly IdPath[]): Partial<RelationshipRecord> => {
  const table = getItemByPath(model, paths[0]?.slice(0, -1) ?? []);
  if (!table) return {};
  const columns = paths.flatMap((path) => getItemByPath(model, path) ?? []);
  const ids = new Set(columns.map(({ id }) => id));
  const primary = indexById(findPrimaryKey(table));
  const isSingle = listUniqueKeys(table).some((key) => key.columns.every(({ id }) => ids.has(id)));
  const isOptional = columns.some(({ id, required }) => !required && !primary.has(id));
  return { ...(isSingle && { childCardinality: '0..1' }), ...(isOptional && { parentCardinality: '0..1' }) };
};

/** Whether a field has a type with which it can refer to another one. */
export const hasTypeToJoin = (target: TargetConfigs, child: Field, parent: Field): boolean => {
  const dialect = getWrittenDialect(target);
  return dialect ? canRefer(dialect, child, parent) : canHaveRelationship(target, child, parent);
};

/** Without columns of a database, types can be joined that are the same, or that the target lists for each other. */
const canHaveRelationship = (target: TargetConfigs, ...fields: readonly [TreeItem, TreeItem]): boolean => {
  const { fieldConfiguration, centralPaneConfigJSON } = target;
  const isRestricted = (type: string): boolean =>
    [type, getParentType(target, type)].some(
      (name) => ownValue(fieldConfiguration.fieldTypesDescriptions ?? {}, name)?.restrictRelationship,
    );
  const others = centralPaneConfigJSON.collectionLevel.relationships?.types ?? {};
  const [ofOne, ofOther] = fields.map((field) =>
    listJoinedTypes(field).flatMap((type) => (isRestricted(type) ? [] : [type, ...(ownValue(others, type) ?? [])])),
  ) as [string[], string[]];
  return ofOne.some((type) => ofOther.includes(type));
};
