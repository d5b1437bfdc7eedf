import { memoize } from '../../common/memoize.ts';
import { checkFeature, checkStrictlyFeatureByPath } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks } from '../../model/modelParts.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';

/**
 * The entities whose content depends on any of these model definitions, or on something in them. Asked for one after
 * another, definitions that refer to each other would be followed anew each time.
 */
export const getEntityIdsAffectedByDefinition = (
  target: TargetConfigs,
  model: Model,
  ...paths: readonly IdPath[]
): readonly Id[] => {
  const entities = indexById(model.collections);
  const affected = [...findReferrers(model, paths)].filter((id) => entities.has(id));
  return [...new Set([...affected, ...paths.flatMap((path) => getDrawnDefinitionIds(target, model, path))])];
};

/** A change below a definition concerns whoever refers to the definition, too, and whoever refers to those. */
const findReferrers = (model: Model, paths: readonly IdPath[]): ReadonlySet<Id> => {
  const blockId = model.definitions?.id ?? '';
  const trees = definitionBlocks.map((name) => indexById<TreeItem>(model[name]?.properties));
  const referrers = new Set<Id>();
  const visited = new Set<Id>();
  const waiting = [...paths];
  for (const path of waiting) {
    let listed: ReadonlyMap<Id, readonly IdPath[]> | undefined;
    for (const id of path) {
      // Thousands of references stand below the same few definitions, so no path is followed item by item.
      const tree = trees.find((block) => block.has(id))?.get(id);
      if (tree) listed = listReferrers(tree);
      const found = listed?.get(id);
      if (!found || visited.has(id)) continue;
      visited.add(id);
      for (const referrer of found) {
        if (referrer[1] === blockId) waiting.push(referrer);
        else referrers.add(referrer[0] ?? '');
      }
    }
  }
  return referrers;
};

/** By the id of a definition, or of one that stands below it: the references that lead there. */
const listReferrers = memoize((tree: TreeItem): ReadonlyMap<Id, readonly IdPath[]> => {
  const referrers = new Map<Id, readonly IdPath[]>();
  const add = (item: TreeItem & Partial<Definition>): void => {
    if (item.definitionRefs) referrers.set(item.id, item.definitionRefs);
    item.properties?.forEach(add);
    item.definitions?.properties?.forEach(add);
  };
  add(tree);
  return referrers;
});

export interface DrawnDefinitions {
  /** In the form of entities, so that a diagram can draw them. */
  readonly collections: readonly Entity[];
  /** Where those definitions stand in the model. */
  readonly rootPath: IdPath;
}

/** The model definitions that the target draws as if they were entities. */
export const getDrawnDefinitions = (target: TargetConfigs, model: Model): DrawnDefinitions => {
  const { definitions } = model;
  if (!definitions || !checkFeature(target, 'erdDefinitions.enabled')) return { collections: [], rootPath: [] };

  const rootPath = [model.id, definitions.id];
  const names = checkStrictlyFeatureByPath(target, 'erdDefinitions.propertyNames');
  if (!Array.isArray(names) || names.length === 0) {
    return { collections: toEntities(definitions.properties, model), rootPath };
  }

  const group = definitions.properties?.find(({ name }) => names.includes(name ?? ''));
  return group
    ? { collections: toEntities(group.properties, model), rootPath: [...rootPath, group.id] }
    : { collections: [], rootPath: [] };
};

/** The definitions on a path that are drawn as entities. */
const getDrawnDefinitionIds = (target: TargetConfigs, model: Model, path: IdPath): readonly Id[] =>
  getDrawnDefinitions(target, model)
    .collections.map(({ id }) => id)
    .filter((id) => path.includes(id));

const toEntities = (fields: readonly Field[] | undefined, model: Model): readonly Entity[] =>
  (fields ?? []).flatMap((field) => {
    const content = isReference(field) ? getDefinitionByReference(field, model) : field;

    return content?.properties ? [toEntity(field)] : [];
  });

const toEntity = memoize((field: Field): Entity => ({ ...field, collectionName: field.name ?? '', bucketId: '' }));
