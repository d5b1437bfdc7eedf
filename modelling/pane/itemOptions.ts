/*
 * Fills in what a property of the pane can be set to when its value is chosen among items of the
 * model. `withItemOptions` is the way in: it asks `prepareOptions`, which looks at nesting and at
 * the ends of relationships before the rules that the descriptor itself states. Among those last
 * rules, undefined lets the next one be tried, while an empty list is an answer and ends the
 * search. Descriptors are copied, not changed.
 */
import { checkDependency } from '../../config/descriptors/checkDependency.ts';
import type { DependencyCondition } from '../../config/descriptors/dependencyCondition.ts';
import type { FieldFilter, PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { checkFeature, checkNestingFeature } from '../../config/features/features.ts';
import { findText, getTargetText } from '../../config/texts/getText.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { DiagramView } from '../../model/diagramView.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { beginsWith } from '../itemPaths.ts';
import { getDrawnDefinitions } from '../references/usage.ts';
import { getSuperclassOfRow } from './diagramRelationships.ts';
import { withNested } from '../entities/membership.ts';
import { getNestableEntities, getParentIds } from '../entities/nesting.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import { getProperty, textOrEmpty } from '../../model/objects.ts';
import { getDefinitionByReference, getItemByPath } from '../navigation.ts';

/** The selected item, and its model. */
export interface Selection {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly category: ItemCategory;
  /**
   * Ids from the outermost item down to the selected one: `['customers', 'name']` for a field of
   * an entity, or the model's own id first for something in its definitions.
   */
  readonly path: IdPath;
  /** The open view of the diagram. Only the containers that it shows are offered. */
  readonly diagramView?: DiagramView;
  /** How the item is drawn. Some properties only apply to a look, as a border's colour does. */
  readonly look?: object;
}

/** Adds the options of properties that are chosen among items of the model. All others keep their own. */
export const withItemOptions = (
  selection: Selection,
  descriptor: PropertyDescriptor,
  item: object,
): PropertyDescriptor => {
  const options = prepareOptions(selection, descriptor, item);
  // Undefined options don't count here: only an empty list says that children were looked for and
  // none can be nested.
  const isWithoutChild = descriptor.fieldKeyword === 'childCollection' && isEntity(selection) && options?.length === 0;
  return {
    ...descriptor,
    ...(options !== descriptor.options && { options }),
    ...nameEndAtDefinition(selection, descriptor, item),
    ...(isWithoutChild && {
      fixedTooltipMessage: findText(selection.target, 'TOOLTIPS___CHILD_COLLECTION_MESSAGE'),
    }),
  };
};

/** Where relationships may join definitions, too, an end says which of the two it is at. */
const nameEndAtDefinition = (
  { target, model }: Selection,
  descriptor: PropertyDescriptor,
  item: object,
): Partial<PropertyDescriptor> | undefined => {
  if (!isEnd(descriptor) || !checkFeature(target, 'relationships.definitionRelationships')) return undefined;

  const id = textOrEmpty(getProperty(item, descriptor.fieldKeyword ?? ''));
  // An id that no entity has is taken for a definition's; an end that is still empty keeps its
  // usual name.
  if (!id || indexById(model.collections).has(id)) return undefined;
  const isParent = descriptor.fieldKeyword === 'parentCollection';
  return { fieldName: getTargetText(target, `PROPERTIES_PANE___${isParent ? 'PARENT' : 'CHILD'}_DEFINITION`) };
};

/** The items to choose from, or the descriptor's own options where it doesn't choose among items. */
const prepareOptions = (
  selection: Selection,
  descriptor: PropertyDescriptor,
  item: object,
): PropertyDescriptor['options'] => {
  if (descriptor.fieldKeyword === 'physicalType' && !descriptor.options?.length) {
    return selection.target.fieldConfiguration.parentChildMap.jsonTypes.jsonRootTypes;
  }
  // The row `ordersorders` with the parent `orders` stands for the nesting of `orders`.
  // `nestingOptions` finds its entity by `path[0]`, so the path is replaced by that id. No later
  // rule is asked for such a row.
  const superclass = getSuperclassOfRow({ ...item });
  if (superclass) return nestingOptions({ ...selection, path: [superclass] }, descriptor);

  const ofNesting = isEntity(selection) ? nestingOptions(selection, descriptor) : undefined;
  if (ofNesting) return ofNesting;

  // Asked after the nesting, because an entity's own `parentCollection` and `childCollection` have
  // the same keywords as a relationship's ends but must leave out what would make a cycle.
  if (isEnd(descriptor) && checkFeature(selection.target, 'relationships.definitionRelationships')) {
    const { target, model } = selection;
    return idsOf([...getDrawnDefinitions(target, model).collections, ...(model.collections ?? [])]);
  }
  if (isEndOfEdge(selection, descriptor, item)) {
    const bucketId: unknown = Reflect.get(item, 'bucketId');
    // A missing container and an empty id count as the same, so nodes without a container can be
    // joined with one another.
    return idsOf((selection.model.collections ?? []).filter((entity) => (entity.bucketId ?? '') === (bucketId ?? '')));
  }
  // The template comes first, and the descriptor's own options remain only if no rule applies.
  return (
    optionsOfTemplate(selection, descriptor) ??
    siblingFields(selection, descriptor) ??
    filteredEntities(selection, descriptor) ??
    descriptor.options
  );
};

const isEntity = ({ category }: Selection): boolean => category === 'collection' || category === 'nestedCollection';

/** The entities that a nested entity can have as parents or as children, so that no entity contains itself. */
const nestingOptions = (
  { target, model, path }: Selection,
  { fieldKeyword, canBeUnlinked }: PropertyDescriptor,
): readonly Id[] | undefined => {
  const entities = model.collections ?? [];
  const selected = indexById(entities).get(path[0] ?? '');
  if (!selected) return undefined;

  if (fieldKeyword === 'parentCollection') {
    // The set holds the selected entity, too. With `lines` nested in `orders`, the parents left
    // for `orders` are `''` and `customers`; the empty id stands for no parent.
    const below = withNested(model, [selected.id]);
    const parents = idsOf(entities.filter(({ id }) => !below.has(id)));
    // The empty id is left out only where `canBeUnlinked` is exactly false, so an unset flag still
    // offers it.
    return canBeUnlinked === false ? parents : ['', ...parents];
  }
  if (fieldKeyword === 'childCollection') return idsOf(getNestableEntities(model, selected.id));
  if (fieldKeyword === 'parentCollections') {
    const below = withNested(model, [selected.id]);
    // Parents that the entity already has aren't offered again, and neither are entities of
    // another container.
    const taken = new Set(getParentIds(selected));
    // With virtual nesting, an entity that has a `parentCollection` of its own is left out as
    // well.
    const isVirtual = checkNestingFeature(target, 'isVirtual');
    return idsOf(
      entities.filter(
        (entity) =>
          entity.bucketId === selected.bucketId &&
          !taken.has(entity.id) &&
          !below.has(entity.id) &&
          !(isVirtual && entity.parentCollection),
      ),
    );
  }
  return undefined;
};

const isEnd = ({ fieldKeyword }: PropertyDescriptor): boolean =>
  fieldKeyword === 'parentCollection' || fieldKeyword === 'childCollection';

/** An edge of a graph joins nodes of the same container. */
const isEndOfEdge = ({ target, category }: Selection, descriptor: PropertyDescriptor, item: object): boolean =>
  isEnd(descriptor) &&
  (category === 'model' || category === 'graphConnection') &&
  Reflect.get(item, 'level') !== 'field' &&
  checkFeature(target, 'relationships.hasData');

const optionsOfTemplate = (
  selection: Selection,
  { fieldType, template = [], templateOptions }: PropertyDescriptor,
): readonly Id[] | undefined => {
  if (fieldType !== 'selecthashed' && fieldType !== 'multiselect') return undefined;
  // `template` may be one source or a list of them; `flat` makes a list of both, and the default
  // `[]` leaves no source.
  const sources = [template].flat();
  if (sources.length === 0) return undefined;

  const items = sources.flatMap((source) => itemsOf(selection, source));
  const selectedId = selection.path[0];
  // For a container, `path[0]` is its own id. Items without a container stay on offer, and only
  // those that belong to another are dropped.
  const isInContainer = selection.category === 'bucket' && templateOptions?.selectedBucketEntitiesOnly;
  return idsOf(isInContainer ? items.filter(({ bucketId }) => !bucketId || bucketId === selectedId) : items);
};

interface Choosable {
  readonly id: Id;
  readonly bucketId?: unknown;
}

const itemsOf = ({ target, model, path, diagramView }: Selection, source: string): readonly Choosable[] => {
  switch (source) {
    case 'containers':
      // A view that lists no containers offers none; without an open view, all of them are
      // offered.
      return (model.buckets ?? []).filter(({ id }) => !diagramView || diagramView.buckets?.includes(id));
    case 'entities':
      return drawnAsEntities(target, model, path) ?? model.collections ?? [];
    case 'views':
      return model.views ?? [];
    case 'relationships':
      return model.relationships ?? [];
    case 'definitions': {
      const entity = indexById(model.collections).get(path[0] ?? '');
      return [...(entity?.definitions?.properties ?? []), ...(model.definitions?.properties ?? [])];
    }
    default:
      return [];
  }
};

/** In the diagram of the model's definitions, relationships join definitions instead of entities. */
export const drawnAsEntities = (target: TargetConfigs, model: Model, path: IdPath): readonly Entity[] | undefined => {
  const { collections, rootPath } = getDrawnDefinitions(target, model);
  // The path of the block is too short to begin with a longer root path, so the two are compared
  // the other way round.
  const isBlock = path.length === 2 && beginsWith(rootPath, path);
  return rootPath.length > 0 && (isBlock || beginsWith(path, rootPath)) ? collections : undefined;
};

/** The fields beside the selected one. Here, a filter names what can't be chosen. */
const siblingFields = (
  { model, path }: Selection,
  { fieldType, data, filter }: PropertyDescriptor,
): readonly Id[] | undefined => {
  if (fieldType !== 'multiselect' || !data) return undefined;

  const isLeftOut = (field: Field): boolean => {
    if (!filter || !isFieldFilter(filter)) return false;
    // A reference is judged by the definition it points to, so a filter on the type sees the
    // definition's type.
    const shown = getDefinitionByReference(field, model, 'stored') ?? field;
    return filter.list.includes(String(getProperty(shown, filter.field)));
  };
  const siblings = getItemByPath(model, path.slice(0, -1))?.properties ?? [];
  return idsOf(siblings.filter((field) => field.id !== path.at(-1) && !isLeftOut(field)));
};

const filteredEntities = (
  selection: Selection,
  { fieldType, filter, canBeUnlinked }: PropertyDescriptor,
): readonly Id[] | undefined => {
  // A condition, unlike a field filter, names the entities that can be chosen.
  if (!filter || isFieldFilter(filter) || !isEntity(selection)) return undefined;
  if (fieldType !== 'selecthashed' && fieldType !== 'multiselect') return undefined;

  const { target, model } = selection;
  const matches = (model.collections ?? []).filter((entity) =>
    checkDependency({ condition: filter, item: entity, context: { target, model, root: entity } }),
  );
  // Unlike in the nesting, the empty id is offered only where `canBeUnlinked` is set.
  return canBeUnlinked ? ['', ...idsOf(matches)] : idsOf(matches);
};

/**
 * Both kinds of filter are in the same property of a descriptor, so their keys have to tell them
 * apart.
 */
const isFieldFilter = (filter: FieldFilter | DependencyCondition): filter is FieldFilter =>
  'field' in filter && 'list' in filter;

const idsOf = (items: readonly Choosable[]): readonly Id[] => items.map(({ id }) => id);
