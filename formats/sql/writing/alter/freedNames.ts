/*
 * Finds names of constraints that two or more objects would share in the model between two states,
 * and renames all but one of their holders. The names in the standing tables tell which object had
 * a name first, and that one has to give way to a newcomer. Keys and checks in tables, foreign
 * keys and defaults are then rewritten in a copy of the model, while the given one stays
 * unchanged.
 */
import type { Entity } from '../../../../model/entity.ts';
import type { Id } from '../../../../model/ids.ts';
import { findFreeName, getTakenNames, nameKeysOfConstraints } from '../../../delta/madeUpNames.ts';
import { mapList } from '../../../../model/lists.ts';
import type { Model } from '../../../../model/model.ts';
import { listRows, omit, textOf } from '../../../../model/objects.ts';
import type { RelationshipRecord } from '../../../../model/relationship.ts';
import { getNameInDatabase } from '../../../../modelling/items/idToNames.ts';
import { describeObject } from '../describeTable.ts';
import { toNameKey } from '../order.ts';
import type { DdlJob } from '../provider.ts';
import { listConstraints } from './constraintNames.ts';
import { freeDefaultNames } from './heldDefaults.ts';
import type { Jobs } from './jobs.ts';

/**
 * In some databases, names of keys, checks and defaults are unique within a schema. So those that only stay for now give
 * up names that new ones need.
 */
export const freeNamesBetween = ({ standing, present }: Jobs, between: DdlJob): Model => {
  const { model, provider } = between;
  const { collections = [], relationships = [] } = model;
  const [schema] = collections.map((entity) => describeObject(between, entity));
  // Without tables there is nothing to free. A provider that returns nothing for this sample
  // renaming can't rename constraints, so the names stay as well.
  if (!schema || provider.renameConstraint({ old: 'a', new: 'b' }, schema).length === 0) return model;

  const before = new Map(listConstraints(standing, standing.model.collections));
  const names = Map.groupBy(listConstraints(between, collections), ([name]) => name);
  /** Those that give up each name. */
  const givers = new Map<string, ReadonlySet<Id>>();
  for (const [name, own] of names) {
    const ids = new Set(own.map(([, id]) => id));
    if (ids.size < 2) continue;
    // If object 1 had the name before and object 2 wants it, 2 is the heir and 1 gives it up. With
    // a third object, 2 still gets it, and both 1 and 3 give it up.
    const heir = [...ids].find((id) => before.get(name) !== id);
    givers.set(name, new Set([...ids].filter((id) => id !== heir)));
  }
  const free = (name: string, schemaName: string, id: Id): string =>
    name !== '' && givers.get(toNameKey(schemaName, name))?.has(id)
      ? findFreeName(`deleted_${name}`, getTakenNames(model))
      : name;

  const freeInTable = (entity: Entity): Entity => {
    const { name: schemaName } = describeObject(between, entity).schema;
    return nameKeysOfConstraints.reduce((result, [list, keyword]) => {
      const rows = listRows(result[list]);
      const freed = mapList(rows, (row) => {
        const name = textOf(row[keyword]) ?? '';
        const next = free(name, schemaName, entity.id);
        return next === name ? row : { ...row, [keyword]: next };
      });
      // An entity in which no name changes stays the same object, so later comparisons by identity
      // still see it as unchanged.
      return freed === rows ? result : { ...result, [list]: freed };
    }, entity);
  };
  const schemas = new Map(collections.map((entity) => [entity.id, describeObject(between, entity).schema.name]));
  const freeKey = (relationship: RelationshipRecord): RelationshipRecord => {
    const name = getNameInDatabase(relationship);
    const next = free(name, schemas.get(relationship.childCollection ?? '') ?? '', relationship.id);
    // The freed name goes into `name`, and `code` is left out so that no other name stays beside
    // it.
    return next === name ? relationship : ({ ...omit(relationship, ['code']), name: next } as RelationshipRecord);
  };
  const freeDefaults = freeDefaultNames(present.model);
  return {
    ...model,
    collections: mapList(collections, (entity) => freeDefaults(freeInTable(entity))),
    relationships: mapList(relationships, freeKey),
  };
};
