import { hasNestedEntities } from '../../../config/features/features.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { DecorativeSymbolRecord } from '../../../model/decorativeSymbol.ts';
import type { Entity } from '../../../model/entity.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import type { View } from '../../../model/view.ts';
import { groupByParent } from '../../../modelling/entities/nesting.ts';
import { filterRelationshipsByType } from '../../../modelling/relationships/rules.ts';
import { noContainerId } from './treeRow.ts';

type ByContainer<Item> = ReadonlyMap<Id, readonly Item[]>;

/** The objects of a model, each kind by the id of its container. */
export interface GroupedModel {
  readonly containers: readonly TreeItem[];
  /** Stands for the container that some objects lack. It comes last, and only if there are such objects. */
  readonly looseContainer: readonly TreeItem[];
  readonly entities: ByContainer<Entity>;
  readonly views: ByContainer<View>;
  /** The relationships between entities. */
  readonly relationships: ByContainer<RelationshipRecord>;
  readonly allRelationships: readonly RelationshipRecord[];
  /** The nested entities, by each entity that they are nested in. */
  readonly nestedEntities: ByContainer<Entity>;
  readonly decorativeSymbols: readonly DecorativeSymbolRecord[];
}

export const groupByContainer = (target: TargetConfigs, model: Model, diagramId?: Id): GroupedModel => {
  const shown = diagramId ? pickShown(model, diagramId) : model;
  const { buckets = [], collections = [], views = [], relationships = [], decorativeSymbols = [] } = shown;
  const isNesting = hasNestedEntities(target);
  // Entities whose parent isn't there, or isn't shown, stand at the top: they would be out of sight otherwise.
  const isNested = ({ parentCollection = '' }: Entity): boolean =>
    isNesting && indexById(collections).has(parentCollection);
  const free = collections.filter((entity) => !isNested(entity));

  const entities = Map.groupBy(free, containerOf);
  const viewsByContainer = Map.groupBy(views, containerOf);
  const relationshipsByContainer = Map.groupBy(filterRelationshipsByType(relationships, 'entity'), containerOf);
  const hasLoose = [entities, viewsByContainer, relationshipsByContainer].some((groups) => groups.has(noContainerId));
  const name = getTargetText(target, 'OBJECT___BROWSER_NOT_IN_BUCKET');

  return {
    containers: buckets,
    looseContainer: hasLoose ? [{ id: noContainerId, name, code: name }] : [],
    entities,
    views: viewsByContainer,
    relationships: relationshipsByContainer,
    allRelationships: relationships,
    nestedEntities: isNesting ? groupByParent(collections) : new Map(),
    decorativeSymbols,
  };
};

const containerOf = ({ bucketId }: { readonly bucketId?: Id | undefined }): Id => bucketId || noContainerId;

const pickShown = (model: Model, diagramId: Id): Partial<Model> => {
  const view = indexById(model.diagramViews).get(diagramId);
  const entities = new Set(view?.entities);
  const buckets = new Set(view?.buckets);
  const isShown = ({ id }: { readonly id: Id }): boolean => entities.has(id);

  return {
    buckets: model.buckets?.filter(({ id }) => buckets.has(id)),
    collections: model.collections?.filter(isShown),
    views: model.views?.filter(isShown),
    decorativeSymbols: model.decorativeSymbols?.filter(isShown),
    // A relationship that lacks an end is drawn nowhere yet, so every diagram view lists it.
    relationships: model.relationships?.filter(
      ({ parentCollection, childCollection }) =>
        !parentCollection || !childCollection || (entities.has(parentCollection) && entities.has(childCollection)),
    ),
  };
};
