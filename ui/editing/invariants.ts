/*
 * Holds a table of example edits and a checker that describes in sentences what doesn't fit
 * together in a model and its layout. The edits are thunks made once, when the module loads, and
 * do nothing until a store runs them. `findFaults` joins the lists of several small checks, each
 * of which gives an empty list when it finds nothing. The checks change neither model nor layout,
 * and only the one on diagrams looks at the layout. Most links are stored at both ends, so a check
 * often follows them in both directions.
 */
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { getItemCategory } from '../../modelling/itemCategory.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getKeyLinksOfEntity } from '../../modelling/keys/keyLinks.ts';
import { getItemByPathWithoutResolvedReferenceDiff } from '../../modelling/navigation.ts';
import { findAllReferences } from '../../modelling/references/allReferences.ts';
import type { ErdLayout } from '../diagrams/layout/record.ts';
import type { Thunk } from '../store/store.ts';
import { addBucket } from './containers/addBucket.ts';
import { changeContainer, removeBucketAndCollections } from './containers/changeContainer.ts';
import { createDiagramViewOfSelection } from './diagramViews/addDiagramView.ts';
import { addToDiagramView } from './diagramViews/members.ts';
import { moveBoxes, resizeBox, shiftDiagram } from './diagramViews/moveBoxes.ts';
import { addCollection } from './entities/addCollection.ts';
import { addViewFromUi } from './entities/addView.ts';
import { insertCollections } from './entities/insertCollections.ts';
import { fieldEdits } from './fields/exampleEdits.ts';
import { addAnnotation } from './items/addAnnotation.ts';
import { cutItem, deleteItem } from './items/deleteItems.ts';
import { duplicateSelected, pasteFromClipboard } from './items/pasteItems.ts';
import { removeFromDiagramView, removeObjects } from './items/removeObjects.ts';
import { renameItem } from './names/renameItem.ts';
import { relationshipEdits } from './relationships/exampleEdits.ts';
import { setSelectedObjects } from './selection/selectObjects.ts';
import { openTab } from './tabs/tabActions.ts';

/**
 * One edit of every kind, for the model of `exampleShop.ts`. Each is done, undone and done again, and must leave a
 * model in which everything that points to something finds it. Whoever adds an operation adds an edit here.
 */
export const edits: Readonly<Record<string, Thunk<unknown>>> = {
  ...fieldEdits,
  ...relationshipEdits,
  'add an entity': addCollection(),
  'add an entity to a container and a diagram view': addCollection({ bucketId: 'sales', diagramId: 'overview' }),
  'add a container': addBucket(),
  'add a container in a diagram view': addBucket({ insertSiblingId: 'archive', diagramId: 'overview' }),
  'move entities and a view to another container': changeContainer({
    ids: ['orders', 'openOrders'],
    bucketId: 'archive',
  }),
  'take an entity out of its container': changeContainer({ ids: ['customers'], bucketId: undefined }),
  'add a view': addViewFromUi(),
  'add a note': addAnnotation({ type: 'annotation' }),
  'add a rectangle to a diagram view': withSelected(['overview'], (dispatch) => {
    // `addAnnotation` is told no diagram here, so the tab of the view has to be opened before it.
    dispatch(openTab({ id: 'overview' }));
    dispatch(addAnnotation({ type: 'rectangle' }));
  }),
  'make a diagram view of a container': withSelected(['sales'], createDiagramViewOfSelection),
  'duplicate a container with what is in it': withSelected(['sales'], duplicateSelected),
  'duplicate entities that are joined': withSelected(['customers', 'orders'], duplicateSelected),
  'cut an entity and paste it': withSelected(['customers'], (dispatch) => {
    // The paste needs what the cut has put on the clipboard. Both run inside one thunk, as the
    // edit has to be a single step for undo.
    dispatch(cutItem);
    dispatch(pasteFromClipboard());
  }),
  'delete what is selected': withSelected(['orders'], deleteItem),
  'insert what a database has': insertCollections({
    buckets: [{ id: 'stock', name: 'stock' }],
    collections: [
      {
        id: 'products',
        type: 'object',
        collectionName: 'products',
        bucketId: 'stock',
        properties: [{ id: 'sku', type: 'string', name: 'sku' }],
      },
      { id: 'reviews', type: 'object', collectionName: 'reviews', bucketId: 'archive', properties: [] },
    ],
    modelDefinitions: [{ id: 'colour', type: 'string', name: 'colour' }],
  }),
  'rename an entity': renameItem({
    category: 'collection',
    id: 'orders',
    fieldKeyword: 'collectionName',
    value: 'customers',
  }),
  'rename a container': renameItem({ category: 'bucket', id: 'sales', fieldKeyword: 'name', value: 'shop' }),
  'remove an entity that others refer to': removeObjects(['customers']),
  'remove a container': removeObjects(['sales']),
  'remove a container and what is in it': removeBucketAndCollections('sales'),
  'remove a view and an annotation': removeObjects(['openOrders', 'note']),
  'remove a relationship': removeObjects(['places']),
  'remove a diagram view': removeObjects(['overview']),
  'show another entity in a diagram view': addToDiagramView('overview', { entities: ['orders'], buckets: [] }),
  'move a box': moveBoxes({ boxes: [{ id: 'orders', x: 700, y: 300 }], containers: [], lines: [] }),
  'drop a box in another container': moveBoxes({
    boxes: [{ id: 'orders', x: 1000, y: 100 }],
    containers: [],
    targetContainerId: 'archive',
    lines: [
      {
        relationshipId: 'places',
        shape: [
          { x: 340, y: 150 },
          { x: 1000, y: 150 },
        ],
        sides: ['right', 'left'],
        autoPositioning: false,
      },
    ],
  }),
  'resize a box of a diagram view': resizeBox(
    { id: 'customers', x: 100, y: 100, width: 300, height: 200, lines: [] },
    'overview',
  ),
  'shift the diagram': shiftDiagram({ x: 20, y: -10 }),
  'remove a diagram view with a rectangle of its own': (dispatch) => {
    // This rectangle stands on the view alone. If it outlived the view in the model,
    // `findDiagramFaults` would no longer excuse it and would report that it has no box in the
    // diagram.
    dispatch(openTab({ id: 'overview' }));
    dispatch(addAnnotation({ type: 'rectangle' }));
    dispatch(removeObjects(['overview']));
  },
  'move an entity that a diagram view shows to another container': (dispatch) => {
    // The view gains an entity while customers is in another container, and then customers comes
    // back. After both moves the view must list the same members and containers in the model as in
    // the layout.
    dispatch(changeContainer({ ids: ['customers'], bucketId: 'archive' }));
    dispatch(addToDiagramView('overview', { entities: ['orders'], buckets: [] }));
    dispatch(changeContainer({ ids: ['customers'], bucketId: 'sales' }));
  },
  'take an entity out of a diagram view': removeFromDiagramView(['customers'], 'overview'),
};

/**
 * Has to stay a function declaration: `edits` calls it while the module loads, before this line is
 * reached, and a `const` would not be initialised by then.
 */
function withSelected(ids: readonly Id[], edit: Thunk<unknown>): Thunk {
  return function withSelectedAction(dispatch, getState, services) {
    const { mainModel } = getState();
    dispatch(
      setSelectedObjects({
        selectedObjects: ids.map((id) => ({ category: getItemCategory(mainModel, [id]), path: [id] })),
      }),
    );
    // Called after the selection is stored, so that the edit finds it through `getState`. It gets
    // the same arguments as the outer thunk and so runs as part of it.
    edit(dispatch, getState, services);
  };
}

/** What is wrong with a model and its layout, in words. Nothing after any edit. */
export const findFaults = (model: Model, layout: ErdLayout): readonly string[] => [
  ...findRepeatedIds(model),
  ...findContainerFaults(model),
  ...findNestingFaults(model),
  ...findRelationshipFaults(model),
  ...findFieldLinkFaults(model),
  ...findReferenceFaults(model),
  ...findKeyFaults(model),
  ...findViewFaults(model),
  ...findDiagramFaults(model, layout),
];

const findRepeatedIds = (model: Model): readonly string[] => {
  // One set serves items of all kinds, so a field with the id of a container is a fault too. Each
  // repeat is told: the ids a, b, a, a give two entries.
  const seen = new Set<Id>();
  return allItems(model).flatMap(({ id }) => {
    const isRepeated = seen.has(id);
    seen.add(id);
    return isRepeated ? [`two items have the id ${id}`] : [];
  });
};

/** A container lists its entities, and each of them names it. */
const findContainerFaults = ({ buckets = [], collections = [] }: Model): readonly string[] => {
  const containerOf = new Map(
    buckets.flatMap(({ id, collectionIds = [] }) => collectionIds.map((member) => [member, id])),
  );
  const listed = [...containerOf].filter(([member]) => !indexById(collections).has(member));

  // An empty `bucketId` is turned into undefined, which is also what the map gives for an entity
  // that no container lists, so standing outside all containers is no fault. An entity that names
  // sales but is listed nowhere compares sales with undefined and is reported.
  return [
    ...listed.map(([member, id]) => `container ${id} lists ${member}, which isn't there`),
    ...collections
      .filter(({ id, bucketId }) => (bucketId || undefined) !== containerOf.get(id))
      .map(({ id, bucketId }) => `${id} is in ${bucketId}, and listed by ${containerOf.get(id)}`),
  ];
};

const findNestingFaults = ({ collections = [] }: Model): readonly string[] => {
  const entities = indexById(collections);
  // False as well when the parent isn't in the model, so a missing parent and one that doesn't
  // list the child give the same message.
  const isLinked = (parent: Entity | undefined, child: Entity | undefined): boolean =>
    parent !== undefined && child !== undefined && (parent.childCollection ?? []).includes(child.id);

  return collections.flatMap((entity) => [
    ...(entity.parentCollection && !isLinked(entities.get(entity.parentCollection), entity)
      ? [`${entity.id} is nested in ${entity.parentCollection}, which doesn't know it`]
      : []),
    ...(entity.childCollection ?? [])
      .filter((child) => !entities.has(child))
      .map((child) => `${entity.id} has a nested ${child}, which isn't there`),
  ]);
};

/**
 * An end without an entity is allowed and skipped; one that names an entity must find it. Paths
 * with a single id name no field and are left out. For longer ones the field must point back: the
 * parent field has to list this very id, while the child field needs only some
 * `parentRelationship`. A path that leads to no field is reported by the same messages, since
 * `findField` then gives undefined.
 */
const findRelationshipFaults = (model: Model): readonly string[] =>
  (model.relationships ?? []).flatMap(({ id, parentCollection, childCollection, parentField, childField }) => [
    ...[parentCollection, childCollection]
      .filter((end) => end && !indexById(model.collections).has(end))
      .map((end) => `relationship ${id} ends at ${end}, which isn't there`),
    ...getFieldPaths(childField)
      // A field may be the child of several relationships, but it can name only one.
      .filter((path) => path.length > 1 && !findField(model, path)?.parentRelationship)
      .map((path) => `${path.join('/')} doesn't know its relationship ${id}`),
    ...getFieldPaths(parentField)
      .filter((path) => path.length > 1 && !findField(model, path)?.childRelationships?.includes(id))
      .map((path) => `${path.join('/')} doesn't know that ${id} leads to it`),
  ]);

const findFieldLinkFaults = (model: Model): readonly string[] => {
  const relationships = indexById(model.relationships);
  const withMissing = (field: Field): readonly string[] =>
    [field.parentRelationship, ...(field.childRelationships ?? [])]
      .filter((id) => id && !relationships.has(id))
      .map((id) => `${field.id} names the relationship ${id}, which isn't there`);

  // The cast lets items that aren't fields through: whatever lacks these properties adds nothing.
  // `foreignField` is a path and must lead to a field that exists.
  return allItems(model).flatMap((item) => [
    ...withMissing(item as Field),
    ...(item['foreignField'] && !findField(model, item['foreignField'] as IdPath)
      ? [`${item.id} refers to a field that isn't there`]
      : []),
  ]);
};

/** A reference leads to its definition, and the definition knows who refers to it. */
const findReferenceFaults = (model: Model): readonly string[] => {
  // Works in two directions: `lost` starts from the references and looks for their definitions,
  // `wrong` starts from the users that definitions list and looks for their references. The search
  // in the model's own definitions begins with the model's id, so that those paths start with it.
  const { collections = [], views = [], definitions } = model;
  const found = [
    ...[...collections, ...views].flatMap((item) => findAllReferences(item)),
    ...(definitions ? findAllReferences(definitions, [model.id]) : []),
  ];
  // Paths are joined to strings because a map compares arrays by reference and would not find an
  // equal path.
  const references = new Map(found.map(({ reference, path }) => [path.join('/'), reference]));
  const lost = found.flatMap(({ reference: { refIdPath = [], refType }, path }) => {
    const definition: Partial<Definition> | undefined = getItemByPathWithoutResolvedReferenceDiff(model, refIdPath);
    if (!definition) return [`${path.join('/')} refers to ${refIdPath.join('/')}, which isn't there`];
    // A `collectionReference` needs a target that exists, but the target need not list it.
    const isKnown = definition.definitionRefs?.some((user) => user.join('/') === path.join('/'));
    return isKnown || refType === 'collectionReference'
      ? []
      : [`${refIdPath.join('/')} doesn't know of ${path.join('/')}`];
  });
  // If address lists the user customers/home, the reference at that path must end in address. When
  // that reference is gone, the lookup gives undefined, which differs from the id, so the stale
  // entry is reported.
  const wrong = allItems(model).flatMap(({ id, definitionRefs = [] }: TreeItem & Partial<Definition>) =>
    definitionRefs
      .filter((user) => references.get(user.join('/'))?.refIdPath?.at(-1) !== id)
      .map((user) => `${id} counts on ${user.join('/')}, which doesn't refer to it`),
  );
  return [...lost, ...wrong];
};

/** A view shows an entity, and fields that are there. */
const findViewFaults = (model: Model): readonly string[] =>
  (model.views ?? []).flatMap(({ id, viewOn, properties = [] }) => [
    ...(viewOn && !indexById(model.collections).has(viewOn) ? [`view ${id} is on ${viewOn}, which isn't there`] : []),
    ...properties
      .filter(({ refIdPath }) => refIdPath && !findField(model, refIdPath))
      .map((field) => `view ${id} shows ${field.name}, which isn't there`),
  ]);

/** Keys and indexes are made of fields that are there. */
const findKeyFaults = ({ collections = [] }: Model): readonly string[] =>
  collections.flatMap((entity) => {
    const fields = indexFields(entity);
    // The keys of this map are ids of fields, which is why they can be looked up in `fields`. The
    // links are read by the rules of `mongoDbTarget`, whatever model is passed.
    const named = [...getKeyLinksOfEntity(mongoDbTarget, entity).keys()];
    return named.filter((id) => !fields.has(id)).map((id) => `a key of ${entity.id} has ${id}, which isn't there`);
  });

/** Each object has one box, and each box an object. Annotations may stand on diagram views alone. */
const findDiagramFaults = (model: Model, layout: ErdLayout): readonly string[] => {
  const objects = [model.collections, model.views, model.decorativeSymbols].flatMap(
    (list) => list?.map(({ id }) => id) ?? [],
  );
  const shownInViews = new Set(model.diagramViews?.flatMap(({ entities = [] }) => entities));
  // All three conditions are needed. An annotation on no view at all must have a box in the
  // diagram, and one that has such a box must stay in `drawn`, or `compare` would call the box a
  // stray.
  const isOnViewsOnly = (id: Id): boolean =>
    indexById(model.decorativeSymbols).has(id) && shownInViews.has(id) && !indexById(layout.decorativeSymbols).has(id);
  const drawn = objects.filter((id) => !isOnViewsOnly(id));
  // Both lists go into one, so an id with a box in each of them is told as having two.
  const boxes = [...layout.erd, ...layout.decorativeSymbols].map(({ id }) => id);
  const containers = model.buckets?.map(({ id }) => id) ?? [];

  return [
    ...compare('the diagram', drawn, boxes),
    ...compare(
      'the containers of the diagram',
      containers,
      layout.buckets.map(({ id }) => id),
    ),
    ...compare(
      'the diagram views',
      model.diagramViews?.map(({ id }) => id) ?? [],
      layout.diagramViews?.map(({ id }) => id) ?? [],
    ),
    ...(model.diagramViews ?? []).flatMap(({ id, entities = [], buckets = [] }) => {
      // A view that the layout lacks gives undefined, and the empty lists then report each of its
      // members as well as the view.
      const view = layout.diagramViews?.find((each) => each.id === id);
      return [
        ...compare(`diagram view ${id}`, entities, view?.entities.map((box) => box.id) ?? []),
        ...compare(`the containers of diagram view ${id}`, buckets, view?.buckets?.map((box) => box.id) ?? []),
        ...entities
          .filter((member) => !objects.includes(member))
          .map((member) => `diagram view ${id} shows ${member}, which isn't there`),
      ];
    }),
  ];
};

/**
 * Compares the lists as sets, in both directions, and then looks for repeated boxes; order doesn't
 * matter. Objects a, b against boxes b, c, c give: a has no box, c isn't there (twice, once per
 * box), and c has two boxes.
 */
const compare = (place: string, objects: readonly Id[], boxes: readonly Id[]): readonly string[] => [
  ...objects.filter((id) => !boxes.includes(id)).map((id) => `${id} has no box in ${place}`),
  ...boxes.filter((id) => !objects.includes(id)).map((id) => `${place} has a box of ${id}, which isn't there`),
  ...boxes.filter((id, index) => boxes.indexOf(id) !== index).map((id) => `${id} has two boxes in ${place}`),
];

/** A path that goes on below a field without children leads to that field. */
const findField = (model: Model, path: IdPath): Field | undefined => {
  const field = getItemByPathWithoutResolvedReferenceDiff(model, path) as Field | undefined;
  // Comparing the last id rejects a field at which the lookup stopped early. If total has no
  // children, orders/total/tax leads to total, which isn't tax, so the result is undefined.
  return field?.id === path.at(-1) ? field : undefined;
};

/**
 * Gives entities, views, containers, relationships, diagram views, annotations and blocks of
 * definitions in one flat list, each followed by what lies below it. The blocks are items
 * themselves, so their own ids are checked for repeats too. A new kind of item has to be added
 * here, or the checks that go through this list will pass it by.
 */
const allItems = (model: Model): readonly TreeItem[] => {
  const { collections, views, buckets, relationships, diagramViews, decorativeSymbols } = model;
  const blocks = [model.definitions, model.externalDefinitions, model.vodaravoDefinitions].filter(
    (block) => block !== undefined,
  );
  const roots: readonly TreeItem[] = [
    collections,
    views,
    buckets,
    relationships,
    diagramViews,
    decorativeSymbols,
    blocks,
  ].flatMap((list): readonly TreeItem[] => list ?? []);

  return roots.flatMap(withBelow);
};

/**
 * Goes down to any depth and puts an item before its children. The definitions that an item has of
 * its own are followed like another child.
 */
const withBelow = (item: TreeItem): readonly TreeItem[] => [
  item,
  ...(item.properties ?? []).flatMap(withBelow),
  ...(item.definitions ? withBelow(item.definitions) : []),
];
