import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { findRulesOf } from '../../modelling/columnTypes/dialectRules.ts';
import { listConstraintNames, renameConstraints } from '../../modelling/names/constraintNames.ts';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';

/**
 * Some databases have each name of a key, a check or a default once in a schema. A source that has renamed a table may
 * still use those names, and the model keeps the former table. That gets others.
 * @param readIds the tables that were read
 */
export const freeConstraintNames = (target: TargetConfigs, model: Model, readIds: ReadonlySet<Id>): Model => {
  const { collections = [] } = model;
  if (readIds.size === 0 || !findRulesOf(target)?.hasKeyNamesInSchema) return model;

  const schemas = Map.groupBy(collections, ({ bucketId = '' }) => bucketId);
  const renamed = [...schemas.values()].flatMap((tables) => {
    const list = (some: readonly Entity[]) =>
      some.flatMap(listConstraintNames).flatMap(({ name, isIndex }) => (isIndex ? [] : name));
    const { read = [], others = [] } = Object.groupBy(tables, ({ id }) => (readIds.has(id) ? 'read' : 'others'));
    const ofOthers = list(others);
    // Most often all tables were read, and going through thousands of them takes a while.
    if (ofOthers.length === 0) return [];
    const taken = new Set(list(read).map((name) => name.toLowerCase()));
    if (!ofOthers.some((name) => taken.has(name.toLowerCase()))) return [];
    const siblings = list(tables).map((name) => ({ name }));
    const nameApart = createNameChecker({ fieldKeyword: 'name', siblings, ignoresCase: true });
    return others.map((table) =>
      renameConstraints(table, (name) => (taken.has(name.toLowerCase()) ? nameApart(name) : name)),
    );
  });
  const found = indexById(renamed);
  return withChanges(model, { collections: mapList(collections, (table) => found.get(table.id) ?? table) });
};
