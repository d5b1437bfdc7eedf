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

/** An item of a model, its own or another file's, in the tree from which a person picks fields. */
export interface FieldNode {
  readonly item: TreeItem;
  /** The item itself, where it is a reference and `item` what it refers to. */
  readonly source: TreeItem;
  /** Its place among its siblings. */
  readonly itemIndex: number | undefined;
  /** Its own id; of a reference that shows its definition, both ids. */
  readonly ids: IdPath;
  readonly name: string;
  readonly parent?: FieldNode | undefined;
  readonly isRef: boolean;
  readonly isVodaravoRef: boolean;
  /** Made when somebody opens the node: a whole model has too many. */
  readonly getChildren: () => readonly FieldNode[];
}

interface FieldNodeRequest {
  readonly model: Model;
  readonly data: TreeItem;
  readonly parent?: FieldNode | undefined;
  /** References show what they refer to. */
  readonly resolvesReferences?: boolean;
  readonly displayName?: NameKind | undefined;
  /** The lists in which parents of entities are found. */
  readonly collections?: readonly Entity[];
  readonly buckets?: readonly Container[];
  /** The ids above the item. A definition that holds itself isn't walked again. */
  readonly path?: IdPath;
  readonly itemIndex?: number | undefined;
}

/** Links an item to what it stands in, and a reference to its definition. */
export const setParents = (request: FieldNodeRequest): FieldNode => {
  const { model, data, path = [], resolvesReferences, itemIndex } = request;
  const definition =
    resolvesReferences && isReference(data) ? resolveEntityReferenceDiff({ model, reference: data }) : undefined;
  const isRef = definition !== undefined && !path.includes(definition.id);
  const named = isRef ? findNamedDefinition(model, data, definition) : undefined;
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

/** As in the object browser: what has no name is called by its place or its role. */
const getLabel = ({ data, itemIndex, displayName = 'business' }: FieldNodeRequest): string =>
  itemIndex === undefined
    ? getObjectName(data, displayName)
    : getFieldName({ field: data as Field, place: itemIndex, displayName });

/** An entity stands below the one that it is nested in, or else in its container. */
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

/** The id path of a picked item, as the rest of the window has it. */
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
