import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';

/** A tree that holds only the ways from a model down to some of its fields. */
export interface PathNode {
  readonly id: Id;
  readonly type: string;
  readonly name?: string;
  readonly properties?: readonly PathNode[];
}

/** Adds a branch; where the node has that child already, the two are merged. Known children get their fixed order. */
export const addNodeWithReordering = (parent: PathNode, child: PathNode): PathNode => {
  const { properties = [] } = parent;
  const place = properties.findIndex(({ id }) => id === child.id);
  const same = properties[place];
  const merged = same ? (child.properties ?? []).reduce(addNodeWithReordering, same) : child;
  const children = same ? properties.with(place, merged) : [...properties, merged];

  return { ...parent, properties: reorder(parent.type, children) };
};

const childOrders: Readonly<Record<string, readonly Id[]>> = {
  model: ['databases', 'relationships', 'modelDefinitions'],
  bucket: ['collections', 'views', 'relationships'],
  collection: ['fields', 'internalDefinitions', 'nestedCollections'],
};

const reorder = (type: string, children: readonly PathNode[]): readonly PathNode[] => {
  // What lies in no container comes after all containers.
  if (type === 'databases')
    return children.toSorted((one, other) => Number(one.id === 'noBucket') - Number(other.id === 'noBucket'));

  const order = childOrders[type];
  const rank = ({ id }: PathNode): number => (order?.includes(id) ? order.indexOf(id) : Infinity);
  return order
    ? children.toSorted((one, other) => (rank(one) === rank(other) ? 0 : rank(one) - rank(other)))
    : children;
};

/** Puts the branch of a nested entity below those that it is nested in. */
export const getNestedCollectionsBranch = (model: Model, branch: PathNode, entity: Entity): PathNode => {
  // A damaged file may nest entities in a circle.
  const passed = new Set([entity.id]);
  let wrapped = branch;
  let parent = indexById(model.collections).get(entity.parentCollection ?? '');
  while (parent && !passed.has(parent.id)) {
    const { id, collectionName, parentCollection = '' } = parent;
    const nested = { id: 'nestedCollections', type: 'nestedCollections', properties: [wrapped] };
    wrapped = { id, type: 'collection', name: collectionName, properties: [nested] };
    passed.add(id);
    parent = indexById(model.collections).get(parentCollection);
  }
  return wrapped;
};

/** The branch from a list of fields down along ids; nothing when they lead out of the tree. */
export const makeTreeByProperties = (
  fields: readonly Field[] | undefined,
  [id, ...below]: IdPath,
  finish: (field: Field, index: number, node: PathNode) => PathNode = (_field, _index, node) => node,
): PathNode | undefined => {
  const index = fields?.findIndex((field) => field.id === id) ?? -1;
  const field = fields?.[index];
  if (!field) return undefined;

  const node: PathNode = { id: field.id, type: 'field', ...(field.name && { name: field.name }) };
  if (below.length === 0) return finish(field, index, node);

  const branch = makeTreeByProperties(field.properties, below, finish);
  return branch && finish(field, index, { ...node, properties: [branch] });
};
