/*
 * Rebuilds the buckets, collections, views and relationships of a model from the properties that
 * the target declares, then finds again what views and relationships refer to. Buckets are fitted
 * before collections, which take container keys from them. Views and relationships are linked to
 * the fitted collections, as fields may have moved in these. Pairs of joined fields and shown
 * references that can't be found there are left out.
 */
import { mapSliced, type Sliced } from '../../../common/breathe.ts';
import { checkFeature, checkStrictlyFeatureByPath, hasNestedEntities } from '../../../config/features/features.ts';
import { getConfigStructureByItemAndCategory } from '../../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Container } from '../../../model/container.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import { getAssociatedId, type IdPath, withIdsOf } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { getProperty, isBlank, omit, pick } from '../../../model/objects.ts';
import { nameKeys, noteKeys, placeKeys } from '../../../model/propertyRoles.ts';
import { getFieldPaths, type RelationshipRecord } from '../../../model/relationship.ts';
import {
  addContainerKeysToEntity,
  getContainerLevelKeyConfig,
  getFieldContainerLevelKeyProperties,
  withNamedKey,
} from '../../convert/containerKeys.ts';
import { hasSeveralParents } from '../../entities/nesting.ts';
import { repairNesting } from '../../entities/repairNesting.ts';
import { indexFields } from '../../fieldIndex.ts';
import { typeOf } from '../../fieldTypes/fieldTypes.ts';
import { getNewContainer, getNewEntity, getView } from '../../items/newEntities.ts';
import type { ModelOfTarget } from '../../edits/modelOfTarget.ts';
import { connectsEntitiesOnly } from '../../items/newFields.ts';
import { getRelationship } from '../../items/newRelationships.ts';
import { placePrimaryKey } from '../../keys/placePrimaryKey.ts';
import { isReference, isThere } from '../../navigation.ts';
import { spreadCustomProperties } from '../../relationships/customProperties.ts';
import { fitKeyActions } from '../../relationships/keyActions.ts';
import { hasOwnPipeline } from '../../views/ownPipeline.ts';
import { isPolyglotTarget } from '../links.ts';

/** Gives containers, entities, views and relationships the target's properties, and updates their links to fields. */
export function* fitObjects(target: TargetConfigs, given: Model): Sliced<Model> {
  const { views = [], relationships = [], decorativeSymbols = [] } = given;
  // Entities read the names of their container keys from these fitted buckets, not from the given
  // ones.
  const buckets = (given.buckets ?? []).map((container) =>
    withIdsOf(container.id, () =>
      withNamedKey(
        target,
        getNewContainer({ target, id: container.id, data: pickDeclared(target, container, 'bucket'), model: given }),
      ),
    ),
  );
  const collections = yield* mapSliced(given.collections, (entity) =>
    fitEntity({ target, model: given }, entity, indexById(buckets).get(entity.bucketId ?? '')),
  );
  const model = withFewParents(target, { ...given, buckets, collections });
  const locate = (path: IdPath): IdPath | undefined => locateField(model, path);
  // Each relationship yields a list, which is empty when an end is lost and has several entries
  // when it is split, so the result is flattened below.
  const joined = yield* mapSliced(checkFeature(target, 'disableRelationships') ? [] : relationships, (relationship) =>
    fitRelationship({ target, model, relationship }),
  );

  return {
    ...model,
    views: (checkFeature(target, 'views.enabled') ? views : []).map((view) => ({
      ...withIdsOf(view.id, () => getView({ target, id: view.id, data: pickDeclared(target, view, 'view'), model })),
      ...pick(view, ['bucketId']),
      viewOn: locate([view.viewOn ?? ''])?.[0] ?? '',
      properties: locateShownFields(view.properties, locate),
    })),
    relationships: joined.flat(),
    graphConnections: [],
    decorativeSymbols,
  };
}

/** Removes all parents but the main one where the target allows only one. */
const withFewParents = (target: TargetConfigs, model: Model): Model => {
  const hasMore = ({ parentCollections = [] }: Entity): boolean => parentCollections.length > 1;
  if (hasSeveralParents(target) || !model.collections?.some(hasMore)) return model;

  // The lists go from all collections, including those with a single parent, before the nesting is
  // repaired.
  return repairNesting({
    ...model,
    collections: mapList(model.collections, (entity) => omit(entity, ['parentCollections'])),
  });
};

/** The properties that the target has for such an item. */
const pickDeclared = (
  target: TargetConfigs,
  item: TreeItem,
  category: 'bucket' | 'collection' | 'view' | 'relationship',
) => {
  const descriptors = getConfigStructureByItemAndCategory({ target, item: {}, category });
  const keywords = descriptors.flatMap(({ fieldKeyword }) => fieldKeyword ?? []);
  // Records the loss of a query: a view with a `selectStatement` gets `hasLostQuery` if the target
  // declares just `pipeline`. A mark that is already there is kept.
  const quorvelanMeta = {
    ...pick(item.quorvelanMeta ?? {}, ['namingConvention', 'hasLostQuery', 'keyOrder', 'lostFunctions']),
    ...(listQueryKeywords(item).some((keyword) => !keywords.includes(keyword)) && { hasLostQuery: true }),
  };

  // `omit` runs last, so place, type and sources are dropped even if the target declares them.
  // Callers that need the place add it again. Notes and `isActivated` pass even if undeclared.
  return {
    ...omit(pick(item, [...keywords, ...nameKeys, ...noteKeys, 'isActivated']), [...placeKeys, 'type', 'sources']),
    ...(!isBlank(quorvelanMeta) && { quorvelanMeta }),
  };
};

/** The properties by which a view selects rows. */
const listQueryKeywords = (view: TreeItem): readonly string[] => [
  ...(view.selectStatement ? ['selectStatement'] : []),
  ...(hasOwnPipeline(view) ? ['pipeline'] : []),
];

const fitEntity = ({ target, model }: ModelOfTarget, entity: Entity, container: Container | undefined): Entity => {
  const { id, properties = [] } = entity;

  return withIdsOf(id, () => {
    // Later spreads win over what `getNewEntity` creates. Without nested entities, just `bucketId`
    // is kept of the place, so no link to a parent is carried over. The fields must be in before
    // `placePrimaryKey` runs.
    const fitted = placePrimaryKey(target, {
      ...getNewEntity({ target, id, data: pickDeclared(target, entity, 'collection'), model }),
      ...pick(entity, hasNestedEntities(target) ? placeKeys : ['bucketId']),
      ...pick(entity, ['definitions']),
      properties,
    });
    return container ? withKeysOf(target, fitted, container) : fitted;
  });
};

/** Makes fields with the name of a container's key that key: they may have been one before the conversion. */
const withKeysOf = (target: TargetConfigs, entity: Entity, container: Container): Entity => {
  const keys = getContainerLevelKeyConfig(target);
  const properties = mapList(entity.properties ?? [], (field) => {
    // For a key with the keyword `shard`, a field `region` matches when the container's
    // `shardName` is `region`. Unnamed fields are ruled out first, as they could equal a key that
    // the container doesn't name.
    const key =
      field.name && keys.find(({ fieldKeyword }) => getProperty(container, `${fieldKeyword}Name`) === field.name);
    return key
      ? { ...field, ...getFieldContainerLevelKeyProperties({ target, container, key, type: typeOf(field) }) }
      : field;
  });

  return addContainerKeysToEntity({ target, entity: { ...entity, properties }, container });
};

/** The path of a field that has left a choice, or was copied in place of a reference. Undefined when it is gone. */
const locateField = (model: Model, path: IdPath): IdPath | undefined => {
  const [entityId = ''] = path;
  const entity = indexById(model.collections).get(entityId);
  if (!entity || path.length === 1) return entity && path;

  const fields = indexFields(entity);
  // Finds the deepest step that still exists. If it is the last one, its present path is returned,
  // which may be longer than the given one: [entity, city] can become [entity, choice,
  // alternative, city].
  const at = path.findLastIndex((id) => fields.has(id));
  const known = fields.get(path[at] ?? '');
  if (known && at === path.length - 1) return known.path;
  // Copies that replace a reference have ids made from their former id and that of the reference,
  // or of the entity if that was the reference. The same id is rebuilt here from the last step and
  // the deepest one found.
  if (!known || !isReference(known.field))
    return fields.get(getAssociatedId(path.at(-1) ?? '', known?.field.id ?? entityId))?.path;

  // The steps after a reference lead into what it refers to, so they are kept and checked against
  // the whole model. [entity, ref, city] becomes [entity, choice, ref, city] if the reference has
  // moved.
  const through = [...known.path, ...path.slice(at + 1)];
  return isThere(model, through) ? through : undefined;
};

/**
 * Drops references to entities or fields that are gone, at each depth. A parent stays even if none
 * of its children is left.
 */
const locateShownFields = (
  fields: readonly Field[] = [],
  locate: (path: IdPath) => IdPath | undefined,
): readonly Field[] =>
  fields.flatMap((field) => {
    if (field.refType !== 'collectionReference') {
      return field.properties ? { ...field, properties: locateShownFields(field.properties, locate) } : field;
    }
    const refIdPath = locate(field.refIdPath ?? []);
    return refIdPath ? { ...field, refIdPath, ref: refIdPath.at(-1) } : [];
  });

/**
 * Splits a relationship into one for each pair of fields where the target has no composite ones. Empty when no pair is
 * left.
 */
const fitRelationship = ({
  target,
  model,
  relationship,
}: {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly relationship: RelationshipRecord;
}): readonly RelationshipRecord[] => {
  const { id, parentCollection = '', childCollection = '' } = relationship;
  if (![parentCollection, childCollection].every((end) => indexById(model.collections).has(end))) return [];

  const spread = fitKeyActions(target, spreadCustomProperties(target, relationship));
  const values = {
    ...omit(pickDeclared(target, spread, 'relationship'), ['level']),
    // Properties such as the action on a delete. Targets that have one take it from here.
    ...(isPolyglotTarget(target) && pick(relationship, ['customProperties'])),
  };
  const create = (data: Partial<RelationshipRecord>): RelationshipRecord =>
    getRelationship({ target, data: { ...values, id, parentCollection, childCollection, ...data } });
  const parents = getFieldPaths(relationship.parentField);
  const children = getFieldPaths(relationship.childField);
  const joinsEntities = relationship.level === 'entity' && parents.length + children.length === 0;
  if (joinsEntities || connectsEntitiesOnly(target)) {
    return [create({ level: 'entity', parentField: [], childField: [] })];
  }

  // Fields are paired by position, up to the longer side. A side without a path at an index gives
  // an empty list, which passes the filter, whereas a path that can't be located gives undefined
  // and removes the whole pair. Parents [a, b] and children [x] give the pair of a and x, and b
  // alone.
  const pairs = Array.from({ length: Math.max(parents.length, children.length) }, (_, index) =>
    [parents[index], children[index]].map((path) => (path ? [locateField(model, path)] : [])),
  ).filter((pair): pair is IdPath[][] => pair.flat().every(Boolean));
  // Losing all pairs ends the relationship, but one that had no fields from the start goes on and
  // is created once, with empty lists.
  if (pairs.length === 0 && parents.length + children.length > 0) return [];

  const isWhole = checkStrictlyFeatureByPath(target, 'relationships.compositeRelationships');
  const findEnds = ([from, to]: readonly IdPath[][] = []) => ({
    parentCollection: from?.[0]?.[0] ?? parentCollection,
    childCollection: to?.[0]?.[0] ?? childCollection,
  });
  // Normalizing may have put the joined fields into several entities.
  const groups = isWhole
    ? [...Map.groupBy(pairs, (pair) => Object.values(findEnds(pair)).join()).values()]
    : pairs.map((pair) => [pair]);
  // The first group keeps the id and the name. If `fk` has three pairs and the target has no
  // composite relationships, the result is `fk`, `fk_2` and `fk_3`.
  return (pairs.length === 0 ? [[]] : groups).map((group, index) =>
    create({
      ...(index > 0 && { id: getAssociatedId(`pair ${index}`, id), name: `${relationship.name}_${index + 1}` }),
      ...findEnds(group[0]),
      parentField: group.flatMap(([parent = []]) => parent),
      childField: group.flatMap(([, child = []]) => child),
    }),
  );
};
