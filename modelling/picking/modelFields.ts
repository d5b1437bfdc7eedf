import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import type { NameKind } from '../labels/objectName.ts';
import { getDrawnDefinitions } from '../references/usage.ts';
import { setParents, type FieldNode } from './fieldNodes.ts';

export interface FieldsRequest {
  readonly target: TargetConfigs;
  /** The open model, or one that was read from another file. */
  readonly model: Model;
  readonly displayName?: NameKind;
  /**
   * The ids of entities, views and edges, in the order in which they are offered. Without it, all entities and the
   * definitions.
   */
  readonly entityIds?: readonly Id[] | undefined;
}

/**
 * The top level of the tree in which fields are chosen: containers with their entities, entities without a container,
 * and definitions.
 */
export const getFields = (request: FieldsRequest): readonly FieldNode[] => {
  const { model, displayName, entityIds = (model.collections ?? []).map(({ id }) => id) } = request;
  const { buckets = [], collections = [] } = model;
  const toNode = (data: TreeItem) =>
    setParents({ model, data, displayName, buckets, collections, resolvesReferences: true });
  const definitions = getDefinitionsNode(request);
  const entities = entityIds.flatMap((id) => {
    const entity = findEntity(model, id);
    return (entity ? toNode(entity) : definitions && findDrawnDefinition(request, definitions, id)) ?? [];
  });

  const byContainer = Map.groupBy(entities, ({ item }) => indexById(buckets).get(String(item.bucketId)));
  const containers = [...byContainer].flatMap(([container, members]) =>
    container ? [{ ...toNode(container), getChildren: () => members }] : [],
  );
  return [
    ...containers,
    ...(byContainer.get(undefined) ?? []),
    ...(definitions && !request.entityIds ? [definitions] : []),
  ];
};

const findEntity = ({ collections, views, graphConnections, relationships }: Model, id: Id): TreeItem | undefined => {
  const edge = indexById(graphConnections).get(id);
  // An edge has the name of its relationship.
  if (edge) return { ...edge, name: indexById(relationships).get(id)?.name ?? '' };
  return indexById(collections).get(id) ?? indexById(views).get(id);
};

const getDefinitionsNode = ({ target, model, displayName }: FieldsRequest): FieldNode | undefined => {
  if (!model.definitions?.properties?.length) return undefined;
  const data = { ...model.definitions, name: getTargetText(target, 'OBJECT___BROWSER_DEFINITIONS') };
  return setParents({ model, data, displayName, resolvesReferences: true });
};

/** Some targets draw their definitions as entities, which can be joined by relationships. */
const findDrawnDefinition = ({ target, model }: FieldsRequest, block: FieldNode, id: Id): FieldNode | undefined =>
  [...getDrawnDefinitions(target, model).rootPath.slice(2), id].reduce<FieldNode | undefined>(
    (node, childId) => node?.getChildren().find(({ source }) => source.id === childId),
    block,
  );
