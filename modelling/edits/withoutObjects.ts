/*
 * Removes objects from a model or from its layout, and cleans up what pointed to them. For the
 * model, the ids are first extended by the relationships that hang on the removed objects. Then
 * the marks of lost container keys and the links of fields are cleared, and finally each list is
 * filtered and its remaining items lose their mentions of the removed ids. The layout is handled
 * separately, by filtering the boxes of the main diagram and then those of each diagram view. The
 * small helpers return an item unchanged if it mentions none of the ids.
 */
import { checkStrictlyFeatureByPath } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick } from '../../model/objects.ts';
import { mapProperties } from '../../model/treeWalks.ts';
import { mapKeyRows } from '../keys/keyLinks.ts';
import { markKeyFieldsInModel } from '../keys/markKeyFields.ts';
import { relationshipsOf } from '../relationships/relationshipsOf.ts';
import { changeDiagramView } from '../../model/layoutLists.ts';
import type { ErdLayout } from '../../model/layout.ts';
import { pointingKeys } from '../../model/propertyRoles.ts';
import { withRelationships } from '../relationships/fieldLinks.ts';
import { getItemByPath } from '../navigation.ts';
import { withoutShownFields } from './removeFieldUses.ts';

type Ids = ReadonlySet<Id>;

/**
 * The model without these objects: containers, entities, views, relationships, annotations, diagram views. Everything
 * that refers to them is removed or cleared. The entities of a removed container stay.
 */
export const withoutObjects = (target: TargetConfigs, model: Model, ids: Ids): Model => {
  // A relationship between two removed entities turns up twice here, which the set below evens
  // out.
  const orphans = [...ids].flatMap((id) => relationshipsOf(model, id));
  const gone: Ids = new Set([...ids, ...orphans.map(({ id }) => id)]);
  const { relationships = [], buckets, collections, views, graphConnections, diagramViews, decorativeSymbols } = model;
  // Comparing each removed container with one that has nothing but its id makes all its keys count
  // as lost, so the fields lose their marks. This needs the containers as they were, before they
  // are filtered out.
  const unmarked = (buckets ?? [])
    .filter(isIn(gone))
    .reduce(
      (changed, before) =>
        markKeyFieldsInModel(changed, { target, category: 'bucket', before, after: { id: before.id } }),
      model,
    );
  const unlinked = withRelationships(
    unmarked,
    mapList(without(relationships, isIn(gone)), (relationship) => withoutLostContainer(relationship, gone)),
  );

  // Lists that the model doesn't have aren't added. Entities and definitions are read from
  // `unlinked`, not from `model`, as they would otherwise get back the marks and links that were
  // just cleared.
  return {
    ...unlinked,
    ...(graphConnections && {
      graphConnections: mapList(without(graphConnections, isIn(gone)), (edge) => withoutLostContainer(edge, gone)),
    }),
    ...(decorativeSymbols && {
      decorativeSymbols: mapList(without(decorativeSymbols, isIn(gone)), (symbol) =>
        withoutLostContainer(symbol, gone),
      ),
    }),
    ...(collections && {
      collections: mapList(without(unlinked.collections ?? [], isIn(gone)), (entity) =>
        withoutLostParent(
          filterIds(withoutLostContainer(entity, gone), ['childCollection', 'parentCollections'], gone),
          gone,
        ),
      ),
    }),
    ...(buckets && {
      buckets: mapList(without(buckets, isIn(gone)), (container) =>
        mapKeyRows({
          target,
          item: filterIds(container, ['collectionIds'], gone),
          category: 'bucket',
          // A row of a container's key goes if its path begins with a removed id, as `orders,id`
          // does when `orders` is removed.
          change: (row) => (leadsInto(row.path, gone) ? undefined : row),
        }),
      ),
    }),
    ...(views && {
      views: mapList(without(views, isIn(gone)), (view) =>
        withoutLostEntity(withoutLostContainer(makeEdgeFieldsOwn(view, { target, model, gone }), gone), gone),
      ),
    }),
    ...(diagramViews && {
      diagramViews: mapList(without(diagramViews, isIn(gone)), (view) =>
        filterIds(view, ['entities', 'buckets'], gone),
      ),
    }),
    ...(unlinked.definitions && { definitions: withoutLostUsers(unlinked.definitions, gone) }),
    ...(unlinked.externalDefinitions && { externalDefinitions: withoutLostUsers(unlinked.externalDefinitions, gone) }),
    ...(unlinked.vodaravoDefinitions && { vodaravoDefinitions: withoutLostUsers(unlinked.vodaravoDefinitions, gone) }),
  };
};

/** The layout without the boxes of these objects, on every diagram. */
export const withoutBoxes = (layout: ErdLayout, ids: Ids): ErdLayout => {
  const { graphView, diagramViews = [] } = layout;
  const isGone = isIn(ids);
  // A collapsed node is matched by the part of its key before the first dot: `orders.buyer` goes
  // with `orders`.
  const dropped: ErdLayout = {
    ...layout,
    erd: without(layout.erd, isGone),
    buckets: without(layout.buckets, isGone),
    decorativeSymbols: without(layout.decorativeSymbols, isGone),
    ...(layout.options && { options: without(layout.options, isGone) }),
    ...(layout.collapsedNodes && {
      collapsedNodes: without(layout.collapsedNodes, (key) => ids.has(key.slice(0, key.indexOf('.')))),
    }),
    ...(layout.diagramViews && { diagramViews: without(diagramViews, isGone) }),
    ...(graphView && {
      graphView: { ...graphView, erd: without(graphView.erd, isGone), buckets: without(graphView.buckets, isGone) },
    }),
  };

  // Each diagram view has its own lists of members, so the ids are taken out of one after the
  // other, each step building on the result of the last.
  return diagramViews.reduce((changed, { id }) => withoutMembers(changed, id, ids), dropped);
};

/** The layout of one diagram view without these objects, which stay in the model. */
export const withoutMembers = (layout: ErdLayout, diagramId: Id, ids: Ids): ErdLayout =>
  changeDiagramView(layout, diagramId, (view) => ({
    ...view,
    entities: without(view.entities, isIn(ids)),
    ...(view.buckets && { buckets: without(view.buckets, isIn(ids)) }),
    ...(view.graphView && { graphView: { ...view.graphView, erd: without(view.graphView.erd, isIn(ids)) } }),
  }));

const isIn =
  (ids: Ids) =>
  ({ id }: { readonly id: Id }): boolean =>
    ids.has(id);

/**
 * Only the first id of a path counts, which is that of the entity or edge it starts from. Anything
 * but an array leads nowhere.
 */
const leadsInto = (path: unknown, ids: Ids): boolean => Array.isArray(path) && ids.has((path as IdPath)[0] ?? '');

const withoutLostContainer = <Item extends { readonly id: Id; readonly bucketId?: Id }>(item: Item, ids: Ids): Item =>
  item.bucketId && ids.has(item.bucketId) ? omit(item, ['bucketId']) : item;

/** The next one of several parents becomes the main parent. */
const withoutLostParent = (entity: Entity, ids: Ids): Entity => {
  if (!ids.has(entity.parentCollection ?? '')) return entity;

  // Relies on `parentCollections` having been filtered already, or a removed parent could move up.
  // If `a` goes from the parents `a` and `b`, the list is down to `b`, which becomes the main
  // parent.
  const [parentCollection] = entity.parentCollections ?? [];
  return parentCollection ? { ...entity, parentCollection } : omit(entity, ['parentCollection']);
};

const filterIds = <Item extends object>(item: Item, keys: readonly string[], ids: Ids): Item =>
  keys.reduce((changed, key) => {
    const list: unknown = Reflect.get(changed, key);
    // Values that aren't lists, and lists without any of these ids, leave the item as the same
    // object. A list that loses its last id stays as an empty one.
    if (!Array.isArray(list) || !list.some((id: Id) => ids.has(id))) return changed;
    return { ...changed, [key]: list.filter((id: Id) => !ids.has(id)) };
  }, item);

/** A view without the entity that it showed, and without the fields of it. */
const withoutLostEntity = <View extends TreeItem>(view: View, ids: Ids): View => {
  const { viewOn } = view;
  const changed = withoutShownFields(view, (path) => leadsInto(path, ids));

  // The key `viewOn` stays, with an empty value, unlike the container's id, which is omitted
  // altogether.
  return typeof viewOn === 'string' && ids.has(viewOn) ? { ...changed, viewOn: '' } : changed;
};

/**
 * Turns the fields of a view that show a removed edge into fields of its own. Views that are tied to edges by their
 * level don't need this.
 */
const makeEdgeFieldsOwn = <View extends TreeItem>(
  view: View,
  { target, model, gone }: { readonly target: TargetConfigs; readonly model: Model; readonly gone: Ids },
): View => {
  const level = checkStrictlyFeatureByPath(target, 'views.viewLevel');
  // Fields of these views keep pointing to the edge, so they are dropped in the next step,
  // together with the fields of removed entities.
  if (level === 'model' || level === 'container' || !view.properties) return view;

  // The edges come from the model before the removal, since the type of a removed edge's field is
  // read there.
  const edges = indexById(model.graphConnections);
  const properties = mapProperties(view.properties, <Item extends TreeItem>(field: Item): Item => {
    const { refIdPath: path = [] } = field;
    // A path into a removed entity fails the test for edges, so such a field isn't turned into an
    // own one.
    const shown = leadsInto(path, gone) && edges.has(path[0] ?? '') && getItemByPath(model, path);
    if (!shown || shown.type === 'reference') return field;
    // The reference has to go before the fields that lead into removed objects are filtered out,
    // or this field would go with them. It keeps its own id and name: a view field `since` that
    // showed a numeric field becomes numeric itself.
    return { ...omit(field, pointingKeys), ...pick(shown, ['type', 'childType']) } as Item;
  });
  return properties === view.properties ? view : { ...view, properties };
};

/** Removes references from these objects from the lists of users that definitions have. */
const withoutLostUsers = <Block extends TreeItem>(block: Block, ids: Ids): Block => {
  const properties = mapProperties(block.properties ?? [], <Item extends TreeItem>(item: Item): Item => {
    const { definitionRefs } = item as TreeItem as Definition;
    const stay = definitionRefs?.filter((path) => !leadsInto(path, ids));
    // Users are only ever taken away, so equal lengths mean that nothing changed. Items without a
    // list compare undefined with undefined and stay as they are, too.
    return stay?.length === definitionRefs?.length ? item : { ...item, definitionRefs: stay };
  });

  return properties === block.properties ? block : { ...block, properties };
};
