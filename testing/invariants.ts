import { mongoDbTarget } from '../config/builtInTargets.ts';
import type { TargetConfigs } from '../config/target.ts';
import type { Entity } from '../model/entity.ts';
import type { Definition, Field, TreeItem } from '../model/field.ts';
import type { Id, IdPath } from '../model/ids.ts';
import { indexById } from '../model/indexById.ts';
import type { Model } from '../model/model.ts';
import { isRecord, omit } from '../model/objects.ts';
import { isGroup } from '../model/referenceDiff.ts';
import { getFieldPaths } from '../model/relationship.ts';
import { getShownItem } from '../modelling/edits/shownItems.ts';
import { indexFields } from '../modelling/fieldIndex.ts';
import { hasCompositeKey } from '../modelling/keys/fieldKeys.ts';
import { getKeyLinks, getKeyLinksOf, type KeyRow, mapKeyRows } from '../modelling/keys/keyLinks.ts';
import { exchangeNames } from '../modelling/names/namesInTexts.ts';
import {
  getItemByPath,
  getItemByPathWithoutResolvedReferenceDiff,
  isReference,
  isThere,
} from '../modelling/navigation.ts';
import { findAllReferences } from '../modelling/references/allReferences.ts';
import { listLooseEnds } from '../modelling/references/looseEnds.ts';
import { getShownIds } from '../modelling/references/shownIds.ts';
import { getPathOfMarkedField } from '../modelling/structure.ts';
import type { ErdLayout } from '../model/layout.ts';
import { noteLostNames } from '../formats/following/lostNames.ts';
import { findTextFaults } from './namedInTexts.ts';
import { getParentIds } from '../modelling/entities/nesting.ts';

/** Describes all faults in a model and its layout. No edit may cause any. */
export const findFaults = (
  model: Model,
  layout: ErdLayout,
  target: TargetConfigs = mongoDbTarget,
): readonly string[] => [
  ...findRepeatedIds(model),
  ...findContainerFaults(model),
  ...findNestingFaults(model),
  ...findRelationshipFaults(model),
  ...findEdgeFaults(model),
  ...findFieldLinkFaults(model),
  ...findReferenceFaults(model),
  ...findKeyFaults(model, target),
  ...findKeyMarkFaults(model, target),
  ...findFormerKeys(model),
  ...findViewFaults(model),
  ...listLooseEnds({ target, model }).map((name) => `${name} names what the model doesn't have`),
  ...findDiagramFaults(model, layout),
  ...findTextFaults(model),
  ...findOldMarks(target, model),
];

/** What a text names and the model lacks is marked, and nothing else is. */
const findOldMarks = (target: TargetConfigs, model: Model): readonly string[] => {
  const named = exchangeNames(model);
  const marked = noteLostNames({ target, model: named });
  const compare = (now: readonly TreeItem[] = [], before: readonly TreeItem[] = []): readonly string[] =>
    now.flatMap((item, place) => (item === before[place] ? [] : `${item.id} has marks of what has changed since`));
  return [...compare(marked.collections, named.collections), ...compare(marked.views, named.views)];
};

export const findRepeatedIds = (model: Model): readonly string[] => {
  const seen = new Set<Id>();
  // Each use of another file has a copy of the definition, and the copies contain the same fields.
  const items = allItems(omit(model, ['externalDefinitions']));
  const rows = items.flatMap((item) => listRows(omit(item, ['properties', 'definitions'])));

  return [...items.map(({ id }) => ({ id, key: 'items' })), ...rows].flatMap(({ id, key }) => {
    const isRepeated = seen.has(id);
    seen.add(id);
    return isRepeated ? [`two ${key} have the id ${id}`] : [];
  });
};

/** Lists the rows of keys, indexes and all other groups, at any depth. */
const listRows = (values: object): readonly { readonly id: Id; readonly key: string }[] =>
  Object.entries(values).flatMap(([key, value]: [string, unknown]) => {
    // This contains the foreign keys from before tables were combined, with their former ids.
    if (key === 'lineageForeignKeys') return [];
    // Several uses of a definition may say something of the same field, also of one that it lacks for now.
    if (key === 'referenceDiff' || key === 'restingDifferences') return [];
    if (isGroup(value)) return value.flatMap((row) => [{ id: row.id, key: `rows of ${key}` }, ...listRows(row)]);
    return isRecord(value) ? listRows(value) : [];
  });

/** Checks that a container lists its entities, and that each of them refers to it. */
const findContainerFaults = ({ buckets = [], collections = [] }: Model): readonly string[] => {
  const containerOf = new Map(
    buckets.flatMap(({ id, collectionIds = [] }) => collectionIds.map((member) => [member, id])),
  );
  const listed = [...containerOf].filter(([member]) => !indexById(collections).has(member));

  return [
    ...listed.map(([member, id]) => `container ${id} lists ${member}, which isn't there`),
    ...collections
      .filter(({ id, bucketId }) => (bucketId || undefined) !== containerOf.get(id))
      .map(({ id, bucketId }) => `${id} is in ${bucketId}, and listed by ${containerOf.get(id)}`),
  ];
};

const findNestingFaults = ({ collections = [] }: Model): readonly string[] => {
  const entities = indexById(collections);
  const isLinked = (parent: Entity | undefined, child: Entity | undefined): boolean =>
    parent !== undefined && child !== undefined && (parent.childCollection ?? []).includes(child.id);

  return collections.flatMap((entity) => [
    ...getParentIds(entity)
      .filter((parent) => !isLinked(entities.get(parent), entity))
      .map((parent) => `${entity.id} is nested in ${parent}, which doesn't know it`),
    ...(entity.childCollection ?? [])
      .filter((child) => !entities.has(child) || !getParentIds(entities.get(child)!).includes(entity.id))
      .map((child) => `${entity.id} has a nested ${child}, which isn't there or doesn't know it`),
  ]);
};

const findRelationshipFaults = (model: Model): readonly string[] =>
  (model.relationships ?? []).flatMap(({ id, level, parentCollection, childCollection, parentField, childField }) => [
    ...[parentCollection, childCollection]
      .filter((end) => end && !indexById(model.collections).has(end))
      .map((end) => `relationship ${id} ends at ${end}, which isn't there`),
    ...getFieldPaths(childField)
      // A field can only refer to one relationship, even if it is the child of several.
      .filter((path) => level !== 'entity' && path.length > 1 && !findMarked(model, path)?.parentRelationship)
      .map((path) => `${path.join('/')} doesn't know its relationship ${id}`),
    ...getFieldPaths(parentField)
      .filter(
        (path) => level !== 'entity' && path.length > 1 && !findMarked(model, path)?.childRelationships?.includes(id),
      )
      .map((path) => `${path.join('/')} doesn't know that ${id} leads to it`),
  ]);

/** Checks that the fields of a graph's edge belong to a relationship, and have its name and container. */
const findEdgeFaults = ({ graphConnections = [], relationships, buckets }: Model): readonly string[] =>
  graphConnections.flatMap(({ id, name, bucketId = '' }) => {
    const relationship = indexById(relationships).get(id);
    if (!relationship) return [`the data of ${id} have no relationship`];
    if (bucketId && !indexById(buckets).has(String(bucketId)))
      return [`edge ${id} is in ${bucketId}, which isn't there`];
    const isAlike = relationship.name === name && (relationship.bucketId || '') === (bucketId || '');
    return isAlike ? [] : [`edge ${id} has another name or container than its relationship`];
  });

/** Finds the item that refers to the relationships: for fields inside of a reference, that is the reference. */
const findMarked = (model: Model, path: IdPath): Field | undefined =>
  findField(model, getPathOfMarkedField(model, path));

const findFieldLinkFaults = (model: Model): readonly string[] => {
  const relationships = indexById(model.relationships);
  const withMissing = (field: Field): readonly string[] =>
    [field.parentRelationship, ...(field.childRelationships ?? [])]
      .filter((id) => id && !relationships.has(id))
      .map((id) => `${field.id} names the relationship ${id}, which isn't there`);

  return allItems(model).flatMap((item) => [
    ...withMissing(item as Field),
    ...(item.foreignField && !findField(model, item.foreignField as IdPath)
      ? [`${item.id} refers to a field that isn't there`]
      : []),
  ]);
};

/** Checks that a reference leads to its definition, and that the definition lists the reference. */
const findReferenceFaults = (model: Model): readonly string[] => {
  const { buckets = [], collections = [], views = [], graphConnections = [], definitions } = model;
  const roots: readonly TreeItem[] = [...buckets, ...collections, ...views, ...graphConnections];
  const found = [
    ...roots.filter(isReference).map((reference) => ({ reference, path: [reference.id] })),
    ...roots.flatMap((item) => findAllReferences(item)),
    ...(definitions ? findAllReferences(definitions, [model.id]) : []),
  ];
  const references = new Map(found.map(({ reference, path }) => [path.join('/'), reference]));
  const lost = found.flatMap(({ reference: { refIdPath = [], refType }, path }) => {
    const definition: Partial<Definition> | undefined = getItemByPathWithoutResolvedReferenceDiff(model, refIdPath);
    if (!definition || !isThere(model, refIdPath))
      return [`${path.join('/')} refers to ${refIdPath.join('/')}, which isn't there`];
    // The fields of a derived entity are in its definition.
    const isOwnOfDerived =
      refIdPath[2] !== undefined && refIdPath[2] === indexById(collections).get(path[0] ?? '')?.ref;
    const isInReach = { model: refIdPath[0] === model.id, internal: refIdPath[0] === path[0] || isOwnOfDerived };
    if (Reflect.get(isInReach, refType ?? '') === false)
      return [`${path.join('/')} refers to no ${refType} definition`];
    const isKnown = definition.definitionRefs?.some((user) => user.join('/') === path.join('/'));
    return isKnown || refType === 'collectionReference'
      ? []
      : [`${refIdPath.join('/')} doesn't know of ${path.join('/')}`];
  });
  const filled = found.flatMap(({ reference: { properties = [] }, path }) =>
    properties.length > 0 ? [`${path.join('/')} has fields beside those of its definition`] : [],
  );
  const wrong = allItems(model).flatMap(({ id, definitionRefs = [] }: TreeItem & Partial<Definition>) =>
    definitionRefs
      .filter((user) => references.get(user.join('/'))?.refIdPath?.at(-1) !== id)
      .map((user) => `${id} counts on ${user.join('/')}, which doesn't refer to it`),
  );
  return [...lost, ...filled, ...wrong];
};

/** Checks that a view shows an entity, and fields that exist. */
const findViewFaults = (model: Model): readonly string[] =>
  (model.views ?? []).flatMap(({ id, viewOn, properties = [] }) => [
    ...(viewOn && !indexById(model.collections).has(viewOn) ? [`view ${id} is on ${viewOn}, which isn't there`] : []),
    ...properties
      .filter(({ refIdPath }) => refIdPath && !findField(model, refIdPath))
      .map((field) => `view ${id} shows ${field.name}, which isn't there`),
  ]);

/** Checks that keys and indexes only contain fields of the entity, including those of references. */
const findKeyFaults = (model: Model, target: TargetConfigs): readonly string[] => [
  ...(model.collections ?? []).flatMap((entity) =>
    [...getKeyLinksOf(target, getShownItem(model, entity)).keys()]
      .filter((id) => !getShownIds(model, entity).has(id))
      .map((id) => `a key of ${entity.id} has ${id}, which isn't there`),
  ),
  ...(model.buckets ?? []).flatMap((item) => {
    const lost: string[] = [];
    const change = (row: KeyRow): KeyRow => {
      if (row.path && !(isThere(model, row.path) && item.collectionIds?.includes(row.path[0] ?? '')))
        lost.push(`a key of ${item.id} has ${row.path.join('/')}, which isn't in it`);
      return row;
    };
    mapKeyRows({ target, item, category: 'bucket', change });
    return lost;
  }),
];

/** Checks that a field which is marked as part of a composite key is listed in one, or shows a field that is. */
const findKeyMarkFaults = (model: Model, target: TargetConfigs): readonly string[] =>
  (model.collections ?? []).flatMap((entity) =>
    [...indexFields(entity).values()]
      .filter(({ field }) => {
        const ids = isReference(field) ? [...getShownIds(model, field)] : [field.id];
        return hasCompositeKey(field) && ids.every((id) => getKeyLinks(target, model, id).length === 0);
      })
      .map(({ path }) => `${path.join('/')} counts as part of a key that doesn't list it`),
  );

/** Checks that a column is only called not null by its key as long as it is in one. */
const findFormerKeys = (model: Model): readonly string[] =>
  (model.collections ?? []).flatMap((entity) =>
    [...indexFields(entity).values()]
      .filter(({ field }) => field.quorvelanMeta?.isOptionalWithoutKey && !field.primaryKey)
      .map(({ path }) => `${path.join('/')} is still required by a key that it has left`),
  );

/** Checks that each object has one box, and each box an object. Annotations may exist on diagram views only. */
const findDiagramFaults = (model: Model, layout: ErdLayout): readonly string[] => {
  const objects = [model.collections, model.views, model.graphConnections, model.decorativeSymbols].flatMap(
    (list) => list?.map(({ id }) => id) ?? [],
  );
  const shownInViews = new Set(model.diagramViews?.flatMap(({ entities = [] }) => entities));
  const isOnViewsOnly = (id: Id): boolean =>
    indexById(model.decorativeSymbols).has(id) && shownInViews.has(id) && !indexById(layout.decorativeSymbols).has(id);
  const drawn = objects.filter((id) => !isOnViewsOnly(id));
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

const compare = (place: string, objects: readonly Id[], boxes: readonly Id[]): readonly string[] => [
  ...objects.filter((id) => !boxes.includes(id)).map((id) => `${id} has no box in ${place}`),
  ...boxes.filter((id) => !objects.includes(id)).map((id) => `${place} has a box of ${id}, which isn't there`),
  ...boxes.filter((id, index) => boxes.indexOf(id) !== index).map((id) => `${id} has two boxes in ${place}`),
];

/**
 * Finds the field at a path. For a path that continues below a field without children, `getItemByPath` returns that
 * field, so the id is compared.
 */
const findField = (model: Model, path: IdPath): Field | undefined => {
  const field = getItemByPath(model, path) as Field | undefined;
  return field?.id === path.at(-1) ? field : undefined;
};

const allItems = (model: Model): readonly TreeItem[] => {
  const { collections, views, buckets, relationships, diagramViews, decorativeSymbols, graphConnections = [] } = model;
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

  // The fields of a relationship are found by its id.
  return [...roots, ...graphConnections.flatMap(({ properties = [] }) => properties)].flatMap(withBelow);
};

const withBelow = (item: TreeItem): readonly TreeItem[] => [
  item,
  ...(item.properties ?? []).flatMap(withBelow),
  ...(item.definitions ? withBelow(item.definitions) : []),
];
