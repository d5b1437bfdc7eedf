/*
 * Gives made-up names to keys, checks, foreign keys and defaults of a model whose names are needed
 * by others. It first collects which owner has which name in the present model and in the lossless
 * one, then goes through the tables and relationships and replaces a name only where both lookups
 * call for it. The result is a new model, and the one in the job stays as it was.
 */
import type { Entity } from '../../../../../model/entity.ts';
import type { Id } from '../../../../../model/ids.ts';
import { findFreeName, getTakenNames, nameKeysOfConstraints } from '../../../../delta/madeUpNames.ts';
import { mapList } from '../../../../../model/lists.ts';
import type { Model } from '../../../../../model/model.ts';
import { listRows, omit, textOf } from '../../../../../model/objects.ts';
import type { RelationshipRecord } from '../../../../../model/relationship.ts';
import { getNameInDatabase } from '../../../../../modelling/items/idToNames.ts';
import { describeObject } from '../../describeTable.ts';
import { toNameKey } from '../../order.ts';
import type { DdlJob } from '../../provider.ts';
import { listConstraints } from './constraintNames.ts';
import { freeDefaultNames } from './defaultNames.ts';
import type { Jobs } from './jobs.ts';

/**
 * In some databases, names of keys and checks are unique within a schema. So those that only stay for now give up names
 * that new ones need.
 */
export const freeNamesForNew = ({ present }: Jobs, lossless: DdlJob): Model => {
  const { model, provider } = lossless;
  const { collections = [], relationships = [] } = model;
  if (!provider.sharesNames) return model;

  // Its table may be in another schema until the deletions.
  const toOwned = ([key, id]: readonly [key: string, id: Id]): string =>
    `${id} ${(JSON.parse(key) as readonly string[]).at(-1)}`;
  const wanted = new Set(listConstraints(present, present.model.collections).map(toOwned));
  const names = Map.groupBy(listConstraints(lossless, collections), ([name]) => name);
  const schemas = new Map(collections.map((entity) => [entity.id, describeObject(lossless, entity).schema.name]));
  const free = (name: string, tableId: Id, id = tableId): string => {
    const key = toNameKey(schemas.get(tableId) ?? '', name);
    // If tables A and B of one schema both have a check "ck" here, but only B has it in the
    // present model, A's is renamed from "deleted_ck" and B's stays. The same name twice under one
    // owner is no clash.
    const isWanted =
      name !== '' && !wanted.has(toOwned([key, id])) && names.get(key)?.some(([, other]) => other !== id);
    return isWanted ? findFreeName(`deleted_${name}`, getTakenNames(model)) : name;
  };
  // Each pass takes the result of the one before, so changes to several lists of a table add up.
  const freeInTable = (entity: Entity): Entity =>
    nameKeysOfConstraints.reduce((result, [list, keyword]) => {
      const rows = listRows(result[list]);
      const freed = mapList(rows, (row) => {
        const name = textOf(row[keyword]) ?? '';
        const next = free(name, entity.id);
        return next === name ? row : { ...row, [keyword]: next };
      });
      return freed === rows ? result : { ...result, [list]: freed };
    }, entity);
  const freeKey = (relationship: RelationshipRecord): RelationshipRecord => {
    const name = getNameInDatabase(relationship);
    // The name is looked up in the schema of the child table, but its owner is the relationship
    // itself, as in the list of constraints.
    const next = free(name, relationship.childCollection ?? '', relationship.id);
    // The code goes when the name is set, so that no earlier one remains beside the freed name.
    return next === name ? relationship : ({ ...omit(relationship, ['code']), name: next } as RelationshipRecord);
  };
  const freeDefaults = freeDefaultNames(present.model);
  return {
    ...model,
    collections: mapList(collections, (entity) => freeDefaults(freeInTable(entity))),
    relationships: mapList(relationships, freeKey),
  };
};
