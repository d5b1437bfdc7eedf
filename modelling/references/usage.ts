import { memoize } from '../../common/memoize.ts';
import { checkFeature, checkStrictlyFeatureByPath } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getDefinitionByReference, getItemByPathWithoutResolvedReferenceDiff, isReference } from '../navigation.ts';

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
  const referrers = new Set<Id>();
  const visited = new Set<string>();
  const waiting = [...paths];
  for (const changed of waiting) {
    // Where one was visited, all above it were.
    for (
      let path = changed;
      path.length > path.indexOf(blockId) + 1 && !visited.has(path.join());
      path = path.slice(0, -1)
    ) {
      visited.add(path.join());
      const item = getItemByPathWithoutResolvedReferenceDiff(model, path) as Definition | undefined;
      for (const referrer of item?.definitionRefs ?? []) {
        if (referrer[1] === blockId) waiting.push(referrer);
        else referrers.add(referrer[0] ?? '');
      }
    }
  }
  return referrers;
};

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
