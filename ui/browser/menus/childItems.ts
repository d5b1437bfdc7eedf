import type { Entity } from '../../../model/entity.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';

/** An entry of a menu that offers items of the model. */
export interface ChildItem {
  readonly name: string;
  /** The name of the operation that a click runs. Empty for an entry that only opens a menu. */
  readonly click: string;
  readonly actionData?: unknown;
  readonly children?: { readonly properties: readonly ChildItem[] };
  readonly id?: string;
  readonly type?: string | undefined;
  readonly icon_src?: string;
  readonly label?: string;
  /** A line follows the entry. */
  readonly lastInGroup?: boolean;
  readonly [key: string]: unknown;
}

/** The menu entry with the entities that can be nested in the selected one. */
export const generateListOfChildItems = ({
  path,
  mainModel,
  item,
}: {
  readonly path: IdPath;
  readonly mainModel: Model;
  readonly item: ChildItem;
}): ChildItem => {
  const [currentId = ''] = path;
  const properties = getNestableEntities(mainModel, currentId).map(({ id, collectionName }) => ({
    name: collectionName,
    click: 'addCollectionChild',
    actionData: { path: [currentId], value: id },
  }));

  return { ...item, children: { properties } };
};

/** Entities of the same container that aren't nested yet, so that none ever contains itself. */
export const getNestableEntities = ({ collections = [] }: Model, currentId: Id): readonly Entity[] => {
  const current = indexById(collections).get(currentId);
  if (!current) return [];

  const above = findAncestors(collections, current);
  return collections.filter(
    ({ id, parentCollection, bucketId }) =>
      !parentCollection && (bucketId ?? '') === (current.bucketId ?? '') && !above.has(id),
  );
};

/** The entity and all that it is nested in. A damaged file may nest entities in a circle. */
const findAncestors = (entities: readonly Entity[], entity: Entity): ReadonlySet<Id> => {
  const found = new Set([entity.id]);
  for (const id of found) {
    const { parentCollection, parentCollections = [] } = indexById(entities).get(id) ?? {};
    for (const parentId of [parentCollection, ...parentCollections]) if (parentId) found.add(parentId);
  }
  return found;
};
