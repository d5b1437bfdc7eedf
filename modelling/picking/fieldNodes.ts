import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getFieldName } from '../labels/fieldName.ts';
import { getObjectName, type NameKind } from '../labels/objectName.ts';
import { isReference } from '../navigation.ts';
import { findNamedDefinition } from '../polyglot/asOwnItem.ts';
import { resolveEntityReferenceDiff } from '../references/polyglot.ts';
import { isReferenceToPolyglot } from '../references/referenceKinds.ts';

/** An item in the tree where fields are chosen. It belongs to the model or to another file. */
export interface FieldNode {
  readonly item: TreeItem;
  /** The item itself. If it is a reference, `item` is its definition. */
  readonly source: TreeItem;
  /** The place among its siblings. */
  readonly itemIndex: number | undefined;
  /** The item's id. For a reference that shows its definition, both ids. */
  readonly ids: IdPath;
  readonly name: string;
  readonly parent?: FieldNode | undefined;
  readonly isRef: boolean;
  readonly isVodaravoRef: boolean;
  /** Creates the children when the node is opened, since a whole model has too many. */
  readonly getChildren: () => readonly FieldNode[];
}

interface FieldNodeRequest {
  readonly model: Model;
  readonly data: TreeItem;
  readonly parent?: FieldNode | undefined;
  /** Whether references show the content of their definitions. */
  readonly resolvesReferences?: boolean;
  readonly displayName?: NameKind | undefined;
  /** The lists that contain the parents of entities. */
  readonly collections?: readonly Entity[];
  readonly buckets?: readonly Container[];
  /** The ids above the item. They prevent that a definition which contains itself is walked endlessly. */
  readonly path?: IdPath;
  readonly itemIndex?: number | undefined;
}

/** Creates the node of an item, with links to its parent and, for a reference, to its definition. */
export const setParents = (request: FieldNodeRequest): FieldNode => {
  const { model, data, path = [], resolvesReferences, itemIndex } = request;
  const definition =
    resolvesReferences && isReference(data) ? resolveEntityReferenceDiff({ model, reference: data }) : undefined;
  const isRef = definition !== undefined && !path.includes(definition.id);
  // A column of a view shows a field, which is no definition, and mostly has the same name.
  const named =
    isRef && data.refType !== 'collectionReference' ? findNamedDefinition(model, data, definition) : undefined;
  const item: TreeItem = isRef ? { ...definition, bucketId: data.bucketId ?? definition.bucketId } : data;
  const ids = isRef ? [data.id, definition.id] : [data.id];

  let children: readonly FieldNode[] | undefined;
  const node: FieldNode = {
    item,
    source: data,
    itemIndex,
    ids,
    name: getLabel(request) + (named ? `[${getObjectName(named, request.displayName)}]` : ''),
    parent: findParent(request, item),
    isRef,
    isVodaravoRef: isRef && isReferenceToPolyglot(data),
    getChildren: () =>
      (children ??= path.includes(data.id)
        ? []
        : (item.properties ?? []).map((child, index) =>
            setParents({ ...request, data: child, parent: node, path: [...path, ...ids], itemIndex: index }),
          )),
  };
  return node;
};

/** The label, as in the object browser: items without a name have their place or their role. */
const getLabel = ({ data, itemIndex, displayName = 'business' }: FieldNodeRequest): string =>
  itemIndex === undefined
    ? getObjectName(data, displayName)
    : getFieldName({ field: data as Field, place: itemIndex, displayName });

/** The parent of an entity is the one that it is nested in, or else its container. */
const findParent = (request: FieldNodeRequest, item: TreeItem): FieldNode | undefined => {
  const { parent, collections, buckets, path = [] } = request;
  const { parentCollection, bucketId } = item;
  const found: TreeItem | undefined =
    typeof parentCollection === 'string' && !path.includes(parentCollection)
      ? indexById(collections).get(parentCollection)
      : indexById(buckets).get(typeof bucketId === 'string' ? bucketId : '');

  return found
    ? setParents({ ...request, data: found, parent: undefined, itemIndex: undefined, path: [...path, item.id] })
    : parent;
};

/** The id path of a chosen item, as the rest of the window uses it. */
export const getForeign = ({
  model,
  item,
  isExternalDefinition = false,
}: {
  readonly model: Model;
  readonly item: FieldNode;
  readonly isExternalDefinition?: boolean;
}): IdPath => {
  const path: Id[] = [];
  let node: FieldNode | undefined = item;
  for (; node; node = isRoot(model, node) ? undefined : node.parent) {
    path.unshift(...node.ids);
    if (node.item.id === model.definitions?.id && !isExternalDefinition && node.parent?.item.id !== model.id)
      path.unshift(model.id);
  }
  return path;
};

const isRoot = ({ collections, views }: Model, { item, ids }: FieldNode): boolean =>
  item.type !== 'definitions' &&
  (isEntity(item) || isView(item) || indexById(collections).has(ids[0] ?? '') || indexById(views).has(ids[0] ?? ''));

const isEntity = (item: TreeItem): boolean => 'collectionName' in item;
const isView = (item: TreeItem): boolean => 'viewOn' in item;
