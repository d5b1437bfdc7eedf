import { memoize } from '../../common/memoize.ts';
import { checkFeature, checkStrictlyFeatureByPath } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getDefinitionByReference, getItemByPathWithoutResolvedReferenceDiff, isReference } from '../navigation.ts';

/** The entities whose content depends on a model definition, or on something in it. */
export const getCollectionsIdsThatModelDefinitionCanAffect = (
  target: TargetConfigs,
  model: Model,
  path: IdPath,
): readonly Id[] => {
  const referrers = new Map<string, IdPath>();
  collectReferrers(model, path, referrers, new Set());

  const entities = indexById(model.collections);
  const affected = [...referrers.values()].flatMap(([id = '']) => (entities.has(id) ? id : []));
  return [...new Set([...affected, ...getDefinitionCollectionRefs(target, model, path)])];
};

/** A change below a definition concerns whoever refers to the definition, too, and whoever refers to those. */
const collectReferrers = (model: Model, path: IdPath, referrers: Map<string, IdPath>, visited: Set<string>): void => {
  const blockLength = path.indexOf(model.definitions?.id ?? '') + 1;
  if (path.length <= blockLength || visited.has(path.join())) return;
  visited.add(path.join());
  collectReferrers(model, path.slice(0, -1), referrers, visited);

  const item: Definition | undefined = getItemByPathWithoutResolvedReferenceDiff(model, path) as Definition | undefined;
  for (const referrer of item?.definitionRefs ?? []) {
    referrers.set(referrer.join(), referrer);
    if (referrer[1] === model.definitions?.id) collectReferrers(model, referrer, referrers, visited);
  }
};

export interface DefinitionCollections {
  /** In the form of entities, so that a diagram can draw them. */
  readonly collections: readonly Entity[];
  /** Where those definitions stand in the model. */
  readonly rootPath: IdPath;
}

/** The model definitions that the target draws as if they were entities. */
export const getDefinitionCollectionsData = (target: TargetConfigs, model: Model): DefinitionCollections => {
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
const getDefinitionCollectionRefs = (target: TargetConfigs, model: Model, path: IdPath): readonly Id[] =>
  getDefinitionCollectionsData(target, model)
    .collections.map(({ id }) => id)
    .filter((id) => path.includes(id));

const toEntities = (fields: readonly Field[] | undefined, model: Model): readonly Entity[] =>
  (fields ?? []).flatMap((field) => {
    const content = isReference(field) ? getDefinitionByReference(field, model) : field;

    return content?.properties ? [toEntity(field)] : [];
  });

const toEntity = memoize((field: Field): Entity => ({ ...field, collectionName: field.name ?? '', bucketId: '' }));
