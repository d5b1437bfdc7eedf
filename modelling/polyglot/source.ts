import type { Sliced } from '../../common/breathe.ts';
import { mapValues } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id, type IdMap, withIdsOf } from '../../model/ids.ts';
import { getFormerIds } from '../../model/formerIds.ts';
import { indexById } from '../../model/indexById.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import { withDifferences } from '../../model/treeWalks.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, omit, ownValue } from '../../model/objects.ts';
import { collectIds, replaceIdsByMap } from '../../model/replaceIds.ts';
import { getLinkKind } from '../external/links.ts';
import { extendEntityWithPlaces, extendEntityWithSource, type Origin } from '../lineage/sources.ts';
import { isReference } from '../navigation.ts';
import { findAllReferences } from '../references/allReferences.ts';
import { canNormalize, convertModelToTarget } from './converting/convertModel.ts';
import { fitSizes } from './converting/fitSizes.ts';
import {
  findDerivedObjects,
  getDefinitionsOf,
  getObjects,
  type ObjectDefinition,
  objectKinds,
  type PolyglotLink,
} from './links.ts';
import { separateObjects } from './separateObjects.ts';
import { avoidTakenIds } from './takenIds.ts';

/** A polyglot model, converted for one derived model. */
export interface Source {
  readonly link: PolyglotLink;
  /**
   * The model in the terms of the derived model's target. Its objects have the ids that they have as definitions there.
   */
  readonly model: Model;
  /** From the ids in the file to those in this model, where they differ. */
  readonly idMap: IdMap;
}

export interface SourceRequest {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly polyglotTarget: TargetConfigs;
  readonly polyglotModel: Model;
  /** A link of the derived model, or a new one. */
  readonly link: PolyglotLink;
}

export function* prepareSource({ target, model, polyglotTarget, polyglotModel, link }: SourceRequest): Sliced<Source> {
  const former = getDefinitionsOf(model, link);
  const knownIds = findKnownIds(polyglotModel, former);
  const isSplit = Boolean(link.normalization) && canNormalize(target);
  const trace = (whole: Model): Model => (model.isLineageEnabled ? traceOrigin(whole, link, isSplit) : whole);
  const plain = yield* convertModelToTarget({
    from: polyglotTarget,
    to: target,
    model: isBlank(knownIds) ? polyglotModel : replaceIdsByMap(knownIds, polyglotModel),
    targetModel: model,
    normalization: link.normalization,
    traceBeforeSplit: trace,
    former,
  });
  const converted = isSplit ? plain : trace(plain);
  const idMap = avoidTakenIds(model, { link, source: converted });
  const renamed = isBlank(idMap) ? converted : replaceIdsByMap(idMap, converted);

  const ofKnown = mapValues(knownIds, (id) => ownValue(idMap, id) ?? id);
  const separated = yield* separateObjects(renamed, former);
  return { link, model: fitSizes(target, separated, former), idMap: { ...idMap, ...ofKnown } };
}

/**
 * From ids of the polyglot model to those that its objects had before a merge there, where the derived model still has
 * these: they are the same objects, and not new ones.
 */
const findKnownIds = (polyglotModel: Model, former: readonly ObjectDefinition[]): IdMap => {
  const formerIds = getFormerIds(polyglotModel);
  if (formerIds.size === 0) return {};

  const known = collectIds(former);
  return Object.fromEntries(
    [...formerIds].flatMap(([id, formers]) => {
      const own = known.has(id) ? undefined : formers.find((each) => known.has(each));
      return own ? [[id, own]] : [];
    }),
  );
};

/** The id of the polyglot model among the sources of the derived model's lineage. */
export const getLineageSourceId = ({ id = '' }: PolyglotLink): Id => getAssociatedId('lineage', id);

const traceOrigin = (model: Model, link: PolyglotLink, isSplit: boolean): Model => {
  const sourceId = getLineageSourceId(link);
  const extend = isSplit ? extendEntityWithPlaces : extendEntityWithSource;
  const trace = <Item extends TreeItem>(item: Item, origin: Partial<Origin>): Item =>
    withIdsOf(getAssociatedId('lineage', item.id), () => extend(item, { sourceId, ...origin }));
  const collections = model.collections?.map((entity) =>
    trace(entity, { entity, container: indexById(model.buckets).get(entity.bucketId ?? '') }),
  );
  const properties = model.definitions?.properties?.map((entity) => trace(entity, { entity }));
  // These become tables, too, when the others are split.
  const ofDefinitions = link.normalization &&
    model.definitions && { definitions: { ...model.definitions, properties } };
  return { ...model, collections, ...ofDefinitions };
};

/** All objects of the source as definitions of the derived model. References between them lead to these definitions. */
export const listOffered = (model: Model, { link, model: source }: Source): readonly ObjectDefinition[] => {
  const origin = { link: link.vodaravoModelPath, kind: getLinkKind(link.vodaravoModelPath) };
  const block = [model.id, model.vodaravoDefinitions?.id ?? ''];
  const bind = <Item extends TreeItem>(field: Item, isInView: boolean): Item => {
    const { refIdPath = [], refType } = field;
    // The fields of a view refer to those of the derived model's entities.
    if (!isReference(field) || (isInView && refType === 'collectionReference')) return field;
    if (refType === 'model') return { ...field, refType: 'vodaravo', refIdPath: [...block, ...refIdPath.slice(2)] };
    return refIdPath[0] === model.id ? field : { ...field, refIdPath: [...block, ...refIdPath] };
  };

  return objectKinds.flatMap((kind) =>
    getObjects(source, kind).map((object) => {
      const own = kind === 'modelDefinition' ? bind(object, false) : omit(object, ['collectionIds']);
      const bound = mapFieldsBelow(
        own,
        withDifferences((item) => bind(item, kind === 'view')),
      );
      return { ...bound, definitionEntityType: kind, ...origin } as ObjectDefinition;
    }),
  );
};

/**
 * The ids of all objects that the source has and the model lacks, each with whether it is new since the last update.
 */
export const findMissing = (model: Model, { link, model: source }: Source): ReadonlyMap<Id, boolean> => {
  const derivedObjects = findDerivedObjects(model);
  const { leftOutIds = [], keptIds = [] } = link;
  const known = new Set([...getDefinitionsOf(model, link).map(({ id }) => id), ...leftOutIds, ...keptIds]);
  const isLeftOut = (id: unknown): boolean => typeof id === 'string' && known.has(id) && !derivedObjects.has(id);
  const isNew = (item: TreeItem): boolean =>
    ![item.id, item.bucketId, item.parentCollection, getProperty(item, 'childCollection')].some(isLeftOut);
  const objects = objectKinds.flatMap((kind) => getObjects(source, kind));

  return new Map(objects.filter(({ id }) => !derivedObjects.has(id)).map((object) => [object.id, isNew(object)]));
};

/**
 * The source's relationships between entities that the model has embedded into each other. The model doesn't need them.
 */
export const findEmbeddedRelationships = (model: Model, { model: source }: Source): ReadonlySet<Id> => {
  const getOrigin = (id: Id = ''): Id | undefined => indexById(model.collections).get(id)?.ref;
  const tied = new Set(
    model.relationships
      ?.filter(({ quorvelanMeta }) => quorvelanMeta?.isDenormalized)
      .map(({ parentCollection, childCollection }) => [parentCollection, childCollection].map(getOrigin).sort().join()),
  );
  const embedded = source.relationships?.filter(({ parentCollection, childCollection }) =>
    tied.has([parentCollection, childCollection].sort().join()),
  );

  return new Set(embedded?.map(({ id }) => id));
};

/** The relationships that weren't chosen although their entities were, or are in the model already. */
export const findNotSelectedRelationships = (model: Model, source: Source, chosen: ReadonlySet<Id>): readonly Id[] => {
  const derivedObjects = findDerivedObjects(model);

  return (source.model.relationships ?? [])
    .filter(({ id, parentCollection = '', childCollection = '' }) => {
      const ends = [parentCollection, childCollection];
      const isJoined =
        ends.every((end) => chosen.has(end) || derivedObjects.has(end)) && ends.some((end) => chosen.has(end));
      return isJoined && !chosen.has(id) && !derivedObjects.has(id);
    })
    .map(({ id }) => id);
};

/** The definitions that these items refer to, and those that they refer to in turn. */
export const findReferredIds = (
  items: readonly TreeItem[],
  definitions: readonly ObjectDefinition[],
): ReadonlySet<Id> => {
  const referred = new Set<Id>();
  const open = [...items];
  for (const item of open) {
    for (const { refIdPath = [] } of [item, ...findAllReferences(item).map(({ reference }) => reference)]) {
      const definition = indexById(definitions).get(refIdPath[2] ?? '');
      if (!definition || definition.id === item.id || referred.has(definition.id)) continue;
      referred.add(definition.id);
      open.push(definition);
    }
  }
  return referred;
};
