import { memoize } from '../../common/memoize.ts';
import { checkFeature, checkStrictlyFeatureByPath } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { findInLists, indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks } from '../../model/modelParts.ts';
import { indexFields } from '../fieldIndex.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';

/**
 * The entities whose content depends on any of these model definitions, or on something in them.
 * @param paths where they are stored, not where a reference shows them
 */
export const getEntityIdsAffectedByDefinition = (
  target: TargetConfigs,
  model: Model,
  ...paths: readonly IdPath[]
): readonly Id[] => createUsageSearch(target, model)(...paths);

/** Creates a function that does the same many times, and remembers which definitions refer to which. */
export const createUsageSearch = (
  target: TargetConfigs,
  model: Model,
): ((...paths: readonly IdPath[]) => readonly Id[]) => {
  const entities = indexById(model.collections);
  const findReferrers = createReferrerSearch(model);
  return (...paths) => {
    const affected = [...findReferrers(paths)].filter((id) => entities.has(id));
    return [...new Set([...affected, ...paths.flatMap((path) => getDrawnDefinitionIds(target, model, path))])];
  };
};

/** The items that refer to a definition: entities and other objects, and other definitions. */
interface Referrers {
  readonly ownerIds: ReadonlySet<Id>;
  readonly definitionIds: ReadonlySet<Id>;
}

/** A change inside of a definition affects everything that refers to it, and everything that refers to that. */
const createReferrerSearch = (model: Model): ((paths: readonly IdPath[]) => ReadonlySet<Id>) => {
  const blocks = definitionBlocks.map((name): readonly TreeItem[] | undefined => model[name]?.properties);
  const listed = new Map<Id, readonly IdPath[]>();
  const known = new Map<Id, Referrers>();
  /** The ids along a path that anything refers to. Thousands of paths lead through the same few definitions. */
  const listReferred = ([, , ...path]: IdPath): readonly Id[] => {
    const tree = findInLists(blocks, path[0] ?? '');
    const inTree = tree && listReferrers(tree);
    return path.filter((id) => {
      const referrers = inTree?.get(id);
      if (referrers) listed.set(id, referrers);
      return referrers;
    });
  };
  const findDirect = (id: Id): Referrers => {
    const isInDefinition = ([, second]: IdPath): boolean => second === model.definitions?.id;
    const paths = listed.get(id) ?? [];
    return {
      ownerIds: new Set(paths.flatMap((path) => (isInDefinition(path) ? [] : (path[0] ?? [])))),
      definitionIds: new Set(paths.filter(isInDefinition).flatMap(listReferred)),
    };
  };

  return (paths) => {
    const referrers = new Set<Id>();
    // The loop also reaches the ids that it adds.
    const definitionIds = new Set(paths.flatMap(listReferred));
    for (const id of definitionIds) {
      const direct = known.get(id) ?? findDirect(id);
      known.set(id, direct);
      for (const each of direct.definitionIds) definitionIds.add(each);
      for (const each of direct.ownerIds) referrers.add(each);
    }
    return referrers;
  };
};

/** The references of a tree, by the id of the definition, or of the item below one, that they lead to. */
const listReferrers = memoize((tree: TreeItem): ReadonlyMap<Id, readonly IdPath[]> => {
  const items: readonly Partial<Definition>[] = [tree, ...[...indexFields(tree).values()].map(({ field }) => field)];
  return new Map(items.flatMap(({ id = '', definitionRefs }) => (definitionRefs ? [[id, definitionRefs]] : [])));
});

export interface DrawnDefinitions {
  /** The definitions in the form of entities, as diagrams draw them. */
  readonly collections: readonly Entity[];
  /** The path of these definitions in the model. */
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
    const content = isReference(field) ? getDefinitionByReference(field, model, 'shown') : field;

    return content?.properties ? [toEntity(field)] : [];
  });

const toEntity = memoize((field: Field): Entity => ({ ...field, collectionName: field.name ?? '', bucketId: '' }));
