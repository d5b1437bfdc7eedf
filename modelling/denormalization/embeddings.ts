import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { type RelationshipRecord, relationshipTypes } from '../../model/relationship.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { isComplexType } from '../fieldTypes/fieldTypes.ts';
import { isJsonRootType } from '../fieldTypes/jsonTypes.ts';
import { connectsEntitiesOnly } from '../items/newFields.ts';
import { isReference } from '../navigation.ts';
import { isForeignReference } from '../references/referenceKinds.ts';
import { isValid } from '../relationships/rules.ts';

/** Embeds the parent as a document into its child, or the children as an array into their parent. */
export type EmbeddingKind = 'document' | 'array';

export interface DenormalizationChoices {
  /** Only relationships between these entities are used. */
  readonly entityIds: ReadonlySet<Id>;
  /** Only these relationships are used. All when left out. */
  readonly relationshipIds?: ReadonlySet<Id>;
  readonly favorEmbedding: EmbeddingKind;
  /** How many further relationships an embedded entity brings along. */
  readonly cascadingLevels: number;
  /** Whether an embedded entity also refers to where it was embedded. */
  readonly twoWayReferencing: boolean;
}

export const mostCascadingLevels = 10;

/** An entity that is copied into another. */
export interface Embedding {
  /** "keys" stands for an array that only contains the keys of the source. */
  readonly kind: EmbeddingKind | 'keys';
  readonly relationship: RelationshipRecord;
  readonly source: Entity;
  readonly destination: Entity;
}

/** Whether the target joins fields, and has a type that holds others. */
export const canDenormalize = (target: TargetConfigs): boolean =>
  !(['disableDenormalization', 'disableRelationships', 'disableChildren'] as const).some((feature) =>
    checkFeature(target, feature),
  ) &&
  !connectsEntitiesOnly(target) &&
  Object.keys(target.fieldConfiguration.options).some(
    (type) => isComplexType(target, type) || isJsonRootType(target, type),
  );

/**
 * Relationships form chains, and the last ones of each chain are embedded: one, and another one for each level. A dense
 * model has too many chains to list them, so the distance to the nearest end decides.
 */
export const findEmbeddings = (request: ModelOfTarget & DenormalizationChoices): readonly Embedding[] => {
  const candidates = listCandidates(request);
  const distances = measureToEnds(candidates);

  return candidates.filter(({ destination }) => (distances.get(destination.id) ?? 0) <= request.cascadingLevels);
};

/**
 * An example of entities that will be embedded into each other, the outermost first. Empty when nothing is embedded.
 */
export const findExample = (request: ModelOfTarget & DenormalizationChoices): readonly Entity[] => {
  const embeddings = findEmbeddings(request);
  const into = Map.groupBy(embeddings, ({ destination }) => destination.id);
  const embedded = new Set(embeddings.map(({ source }) => source.id));
  const listChain = (outermost: Entity): readonly Entity[] => {
    // The loop also reaches the entities that it adds.
    const chain = new Set([outermost]);
    for (const { id } of chain) {
      const next = into.get(id)?.find(({ source }) => !chain.has(source));
      if (next && chain.size < request.cascadingLevels + 2) chain.add(next.source);
    }
    return [...chain];
  };
  const ends = embeddings.map(({ destination }) => destination).filter(({ id }) => !embedded.has(id));
  const chains = [...new Set(ends.length > 0 ? ends : embeddings.slice(0, 1).map((each) => each.destination))].map(
    listChain,
  );

  return chains.toSorted((left, right) => right.length - left.length)[0] ?? [];
};

/** The relationships that can be embedded. Of several from one entity to another, only the first counts. */
const listCandidates = (request: ModelOfTarget & DenormalizationChoices): readonly Embedding[] => {
  const { model, entityIds, relationshipIds, favorEmbedding: kind } = request;
  const findChosen = (id = ''): Entity | undefined => {
    const entity = entityIds.has(id) ? indexById(model.collections).get(id) : undefined;
    // The fields of a definition belong to other entities, too.
    return isReference(entity) && !isForeignReference(entity, model) ? undefined : entity;
  };
  const all = listEmbeddable(model).flatMap((relationship): readonly Embedding[] => {
    const parent = findChosen(relationship.parentCollection);
    const child = findChosen(relationship.childCollection);
    if (!parent || !child || relationshipIds?.has(relationship.id) === false) return [];

    const [source, destination] = kind === 'document' ? [parent, child] : [child, parent];
    return [{ kind, relationship, source, destination }];
  });

  return [...Map.groupBy(all, ({ source, destination }) => `${source.id} ${destination.id}`).values()].flatMap((same) =>
    same.slice(0, 1),
  );
};

export const listEmbeddable = (model: Model): readonly RelationshipRecord[] =>
  (model.relationships ?? []).filter(
    (each) => each.parentCollection !== each.childCollection && !isOfCopy(each) && isValid(each, model),
  );

/** Relationships to copies from an earlier run aren't embedded again. */
const isOfCopy = ({ relationshipType, quorvelanMeta }: RelationshipRecord): boolean =>
  relationshipType === relationshipTypes.foreignMaster || quorvelanMeta?.isDenormalized === true;

/**
 * The distance from each entity to the nearest one that isn't embedded anywhere. For a circle of embedded entities, one
 * of them counts as the end.
 */
const measureToEnds = (embeddings: readonly Embedding[]): ReadonlyMap<Id, number> => {
  const into = Map.groupBy(embeddings, ({ destination }) => destination.id);
  const outOf = Map.groupBy(embeddings, ({ source }) => source.id);
  const distances = new Map<Id, number>();
  const spreadFrom = (ends: readonly Id[]): void => {
    const reached = new Map(ends.map((id) => [id, 0]));
    // The loop also reaches the entities that it adds.
    for (const [id, distance] of reached) {
      distances.set(id, distance);
      for (const { source } of into.get(id) ?? []) {
        if (!distances.has(source.id) && !reached.has(source.id)) reached.set(source.id, distance + 1);
      }
    }
  };

  spreadFrom([...into.keys()].filter((id) => !outOf.has(id)));
  for (const start of into.keys()) {
    const passed = new Set<Id>();
    let id = start;
    while (!distances.has(id) && !passed.has(id)) {
      passed.add(id);
      id = outOf.get(id)?.[0]?.destination.id ?? id;
    }
    if (!distances.has(id)) spreadFrom([id]);
  }
  return distances;
};
