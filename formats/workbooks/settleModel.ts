import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdMap, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { textOrEmpty, withChanges } from '../../model/objects.ts';
import { mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { getContainerLevelKeyConfig } from '../../modelling/convert/containerKeys.ts';
import { withContainerKeys } from '../../modelling/edits/containerKeyFields.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { markKeyFields } from '../../modelling/keys/markKeyFields.ts';
import { findItemByNames } from '../../modelling/names/namePaths.ts';
import { isReference, isThere } from '../../modelling/navigation.ts';
import { updateReferenceNames } from '../../modelling/references/referenceNames.ts';

export interface Settling {
  readonly target: TargetConfigs;
  readonly before: Model;
  readonly isRenamed: boolean;
  /** Of fields whose GUID another item has: the ids that they got in its place. */
  readonly renewedIds: IdMap;
  /** Entities that a person has typed in: they get what their containers demand. */
  readonly typedIds: readonly Id[];
  /** Hears of references that lead nowhere. */
  readonly onBroken: (reference: TreeItem) => void;
}

/** What items repeat of each other, after rows have changed some of them. */
export const settleModel = (model: Model, settling: Settling): Model => {
  const { target, before, isRenamed, typedIds } = settling;
  const led = leadReferences(model, settling);
  const contained = typedIds.length > 0 ? withContainerKeys({ target, model: led }, typedIds) : led;
  const keyed = withChanges<Model>(contained, {
    collections:
      contained.collections &&
      mapList(contained.collections, (entity) => markNewKeys({ target, model: contained, before }, entity)),
    graphConnections:
      contained.graphConnections && mapList(contained.graphConnections, (edge) => nameEdge(contained, edge)),
  });
  return isRenamed ? updateReferenceNames(keyed, []) : keyed;
};

/** The fields of an entity repeat what its keys say. A new one's don't know it yet. */
const markNewKeys = ({ target, model, before }: Changed, entity: Entity): Entity => {
  const old = indexById(before.collections).get(entity.id);
  if (old) return old === entity ? entity : markKeyFields({ target, entity, before: old });

  const container = indexById(model.buckets).get(entity.bucketId ?? '');
  const marked = getContainerLevelKeyConfig(target).reduce<Entity>((changed, { fieldKeyword }) => {
    const name = container?.[`${fieldKeyword}Name`];
    const mark = (field: Field): Field =>
      name && field.name === name ? { ...field, containerLevelKey: true, [fieldKeyword]: true } : field;
    return withChanges<Entity>(changed, { properties: mapList(changed.properties ?? [], mark) });
  }, entity);
  return markKeyFields({ target, entity: marked, before: { id: entity.id } });
};

interface Changed {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly before: Model;
}

/** The data of a relationship have its name and its container. */
const nameEdge = <Edge extends TreeItem>({ relationships }: Model, edge: Edge): Edge => {
  const relationship = indexById(relationships).get(edge.id);
  return relationship
    ? (withChanges<TreeItem>(edge, {
        name: relationship.name,
        bucketId: relationship.bucketId,
      } as Partial<TreeItem>) as Edge)
    : edge;
};

/**
 * Rows bring references by the ids that their definitions had in another model, or, as a person types them, by names
 * alone.
 */
const leadReferences = (model: Model, { before, renewedIds, onBroken }: Settling): Model => {
  let paths: ReadonlyMap<Id, IdPath> | undefined;
  const lead =
    (owner: TreeItem) =>
    <Item extends TreeItem>(item: Item): Item => {
      if (!isReference(item) || isThere(model, item.refIdPath ?? [])) return item;
      paths ??= listDefinitionPaths(model);
      const given = item.refIdPath?.at(-1) ?? item.ref ?? '';
      const ref = renewedIds[given] ?? given;
      const refIdPath = paths.get(ref) ?? findByNames(model, owner, textOrEmpty(item.$ref));
      if (!refIdPath) onBroken(item);
      return refIdPath
        ? { ...item, refIdPath, ref: refIdPath.at(-1), refType: item.refType ?? getReferenceType(item) }
        : item;
    };
  const leadAll = <Item extends TreeItem>(items: readonly Item[] | undefined, old: readonly Item[] | undefined) =>
    items &&
    mapList(items, (item) =>
      indexById(old).get(item.id) === item ? item : mapPropertiesWithDefinitions(item, lead(item)),
    );

  const { collections, views, graphConnections, definitions } = model;
  return withChanges<Model>(model, {
    collections: leadAll(collections, before.collections),
    views: leadAll(views, before.views),
    graphConnections: leadAll(graphConnections, before.graphConnections),
    definitions:
      definitions && definitions !== before.definitions
        ? mapPropertiesWithDefinitions(definitions, lead(definitions))
        : definitions,
  });
};

const listDefinitionPaths = (model: Model): ReadonlyMap<Id, IdPath> => {
  const paths = new Map<Id, IdPath>();
  for (const entity of model.collections ?? []) {
    paths.set(entity.id, [entity.id]);
    for (const [id, { path }] of indexFields(entity)) paths.set(id, path);
  }
  for (const [id, { path }] of model.definitions ? indexFields(model.definitions) : [])
    paths.set(id, [model.id, ...path]);
  return paths;
};

const getReferenceType = ({ $ref }: TreeItem): Field['refType'] => ($ref?.startsWith('#model') ? 'model' : 'internal');

const findByNames = (model: Model, owner: TreeItem, text: string): IdPath | undefined => {
  const [scope, names] = text.split(/\/definitions\/(.*)/s);
  const block = scope === '#model' ? model.definitions : owner.definitions;
  const found = names && block ? findItemByNames(block, names.split('/')) : undefined;
  const path = found && block && indexFields(block).get(found.id)?.path;
  return path && [scope === '#model' ? model.id : owner.id, ...path];
};
