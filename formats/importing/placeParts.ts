import { checkFeature } from '../../config/features/features.ts';
import { getSnippet } from '../../config/registry/snippets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { addContainerLevelKeysToCollection } from '../../modelling/convert/containerKeys.ts';
import { getBucket } from '../../modelling/items/newEntities.ts';
import { replaceFieldPaths, type PathChange } from '../../modelling/paths/rewritePaths.ts';
import { findSourcePath } from '../../modelling/references/definitionSources.ts';
import type { ModelParts } from './reader.ts';

/** Puts all into one container: the first that the file has, under this name, or a new one. */
export const gatherInContainer = (target: TargetConfigs, parts: ModelParts, name: string): ModelParts => {
  const [first] = parts.buckets ?? [];
  const container = first ? { ...first, name, code: '' } : getBucket({ target, data: { name } });

  return { ...moveToContainers(parts, () => container.id), buckets: [container] };
};

/** What the file puts into no container gets one of this name. */
export const giveContainer = (target: TargetConfigs, parts: ModelParts, name: string): ModelParts => {
  const { buckets = [], collections = [], views = [] } = parts;
  if ([...collections, ...views].every(({ bucketId }) => bucketId)) return parts;

  const known = buckets.find((each) => each.name === name);
  const container = known ?? getBucket({ target, data: { name } });
  return { ...moveToContainers(parts, (id) => id || container.id), buckets: known ? buckets : [...buckets, container] };
};

export const moveToContainers = (parts: ModelParts, find: (bucketId: Id | undefined) => Id | undefined): ModelParts => {
  const move = <Item extends { readonly bucketId?: Id }>(item: Item): Item => {
    const bucketId = find(item.bucketId);
    return bucketId === item.bucketId ? item : { ...item, bucketId };
  };

  return { ...parts, collections: parts.collections?.map(move), views: parts.views?.map(move) };
};

/** Gives entities the keys that their containers demand, and what joins entities as a whole its container. */
export const fitIntoContainers = (target: TargetConfigs, parts: ModelParts, all: readonly Container[]): ModelParts => {
  const containers = indexById(all);
  const moves: PathChange[] = [];
  const collections = parts.collections?.map((entity) => {
    const container = containers.get(entity.bucketId ?? '');
    if (!container || entity.properties?.some((field) => field.containerLevelKey)) return entity;

    const keyed = addContainerLevelKeysToCollection({ target, entity, container });
    if (keyed !== entity) moves.push(...findFieldsBelowKey(entity, keyed));
    return keyed;
  });

  const entities = indexById(collections);
  const relationships = checkFeature(target, 'relationships.connectOnEntityLevel')
    ? parts.relationships?.map((each) => ({ ...each, bucketId: entities.get(each.childCollection ?? '')?.bucketId }))
    : parts.relationships;
  return followPaths(target, { ...parts, collections, relationships }, moves);
};

/** A key may be the root, below which all other fields stand. */
const findFieldsBelowKey = ({ id, properties }: Entity, keyed: Entity): readonly PathChange[] =>
  (keyed.properties ?? [])
    .filter((key) => key.containerLevelKey)
    .flatMap((key) =>
      (key.properties ?? [])
        .filter((field) => indexById(properties).has(field.id))
        .map((field) => ({ oldPath: [id, field.id], newPath: [id, key.id, field.id] })),
    );

/** Some targets keep new definitions in a folder of their own: references lead there. */
export const followToDefinitionFolder = (target: TargetConfigs, model: Model, parts: ModelParts): ModelParts => {
  const folder = findSourcePath(getSnippet(target, 'definitions').properties ?? [], model.definitions?.properties);
  if (folder.length === 0) return parts;

  const block = [model.id, model.definitions?.id ?? ''];
  const moves = parts.definitions?.map(({ id }) => ({ oldPath: [...block, id], newPath: [...block, ...folder, id] }));
  return followPaths(target, parts, moves ?? []);
};

const followPaths = (target: TargetConfigs, parts: ModelParts, moves: readonly PathChange[]): ModelParts => {
  if (moves.length === 0) return parts;

  const definitions = { id: '', properties: parts.definitions ?? [] };
  const model = replaceFieldPaths(target, { ...parts, id: '', appTarget: '', modelName: '', definitions }, moves);
  const { buckets, collections, views, relationships } = model;
  return { ...parts, buckets, collections, views, relationships, definitions: model.definitions?.properties };
};
