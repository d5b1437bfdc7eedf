import type { Sliced } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, getNewGuid, type Id, type IdMap } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mergeOrder } from '../../model/mergeThreeWay.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { collectIds, replaceIdsByMap } from '../../model/replaceIds.ts';
import { mapFields } from '../../model/mapFields.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import { convertFieldToEntity } from '../convert/references.ts';
import { copyDefinitionIntoEntity } from '../edits/polyglotItems.ts';
import { replaceReferenceByAttributes } from '../edits/referenceUse.ts';
import { getName } from '../items/idToNames.ts';
import { getNewContainer, getEmptyDefinitions, getEmptyModel } from '../items/newEntities.ts';
import { deleteRelationshipLinks } from '../items/relationshipLinks.ts';
import { isReference, isThere } from '../navigation.ts';
import { getNonStructureDefinitionsWithPath } from '../references/definitions.ts';
import { updateAllDefinitionRefs } from '../references/updateAllDefinitionRefs.ts';
import { linkFields } from '../relationships/fieldLinks.ts';
import { asOwnField, breakAllLinks, takeOver } from './breakLink.ts';
import { convertModelToTarget } from './converting/convertModel.ts';
import { fitSizes } from './converting/fitSizes.ts';
import { createReplacer } from './converting/fitReferences.ts';
import { updateFromSource } from './updating/updateFromSource.ts';
import { changeObjects, getDefinitionsOf, getObjects, listObjectIds, objectKinds, type PolyglotLink } from './links.ts';
import { fillGaps, type KeptValues } from './fillGaps.ts';
import { listMembers } from './listMembers.ts';
import { describeKept, describeLosses, type Loss } from './converting/losses.ts';
import { collectItemIds, separateObjects } from './separateObjects.ts';
import { getDefinedId } from './updating/derivedObjects.ts';

export interface PolyglotRequest {
  readonly target: TargetConfigs;
  readonly polyglotTarget: TargetConfigs;
  readonly model: Model;
  readonly withViews: boolean;
  /**
   * A polyglot model to merge with. Its items with the same names keep their ids, which its derived models refer to.
   */
  readonly existing?: Model | undefined;
}

export interface MadePolyglot {
  readonly polyglotModel: Model;
  /** The model that was converted, with the content of other polyglot models as its own. */
  readonly own: Model;
  /** From the ids of the model's objects to those in the polyglot model. */
  readonly objectIds: IdMap;
  /** From the ids of its fields to those in the polyglot model, where they differ. */
  readonly fieldIds: IdMap;
  /** What the polyglot model can't contain. */
  readonly losses: readonly Loss[];
  /** What the polyglot model to merge with says otherwise. It stays so. */
  readonly kept: readonly Loss[];
}

/** Makes a polyglot model from the objects of a target's model. */
export function* convertToPolyglot(request: PolyglotRequest): Sliced<MadePolyglot> {
  const { target, polyglotTarget, model, withViews, existing } = request;
  const unlinked = breakAllLinks({ target, model });
  // An entity may get content here that another one has got from the same definition before.
  const own = yield* separateObjects(withOwnContent(target, unlinked), listEntitiesAndViews(unlinked));
  const given = hasOnlyDefinitions(own) ? convertDefinitionsToEntities(request, own) : own;
  const offered = withViews ? given : { ...given, views: [] };
  const converted = yield* separateObjects(
    yield* convertModelToTarget({ from: target, to: polyglotTarget, model: offered }),
    listEntitiesAndViews(given),
  );
  const losses = yield* describeLosses({ from: target, to: polyglotTarget, model: given, converted });
  const frame = existing ?? {
    ...getEmptyModel(polyglotTarget),
    ...pick(model, ['modelName', 'description', 'author', 'comments']),
  };
  const paired = existing ? pairByNames(converted, existing) : { objectIds: {}, fieldIds: {} };
  const objects = [given, converted].flatMap((each) => objectKinds.flatMap((kind) => getObjects(each, kind)));
  const objectIds = {
    ...Object.fromEntries(objects.map(({ id }) => [id, getAssociatedId(id, frame.id)])),
    ...paired.objectIds,
  };
  const definitions = frame.definitions ?? getEmptyDefinitions();
  const frameIds = { [model.id]: frame.id, [model.definitions?.id ?? getNewGuid()]: definitions.id };
  const fieldIds = { ...listIdsInViews([...(own.views ?? []), ...(converted.views ?? [])]), ...paired.fieldIds };
  const renamed = replaceIdsByMap({ ...objectIds, ...fieldIds, ...frameIds }, converted);
  const kept: KeptValues[] = [];
  const merged = changeObjects({ ...frame, definitions }, (present, kind) => {
    const others = getObjects(renamed, kind);
    return mergeOrder({ base: [], ours: present, theirs: others }).flatMap((id): TreeItem | readonly [] => {
      const [own, other] = [present, others].map((objects) => indexById(objects).get(id));
      if (!own || !other) return own ?? other ?? [];
      const filled = fillGaps(own, other);
      kept.push(...filled.kept);
      return filled.object;
    });
  });
  yield;
  const entityIds = new Set(merged.collections?.map(({ id }) => id));
  // Where the type of a field stays, it may have nothing inside that could be joined.
  const relationships = merged.relationships?.filter(
    (each) =>
      indexById(frame.relationships).has(each.id) ||
      [each.parentField, each.childField].flatMap(getFieldPaths).every((path) => isThere(merged, path)),
  );
  const joined = { ...merged, ...(relationships && { relationships }) };

  return {
    polyglotModel: updateAllDefinitionRefs(linkFields(listMembers(withDiagramViews(joined, renamed)), entityIds)),
    own,
    objectIds,
    fieldIds,
    losses,
    kept: describeKept(polyglotTarget, kept),
  };
}

/** The views of a model that depends on the polyglot one store their fields themselves, and no id may stand twice. */
const listIdsInViews = (views: readonly TreeItem[]): IdMap =>
  Object.fromEntries(
    views.flatMap((view) =>
      [...collectItemIds(view.properties, new Set())].map((id) => [id, getDefinedId(id)] as const),
    ),
  );

/**
 * Adds the diagram views whose names the polyglot model doesn't have, with those of their objects that were converted.
 */
const withDiagramViews = (model: Model, { diagramViews = [] }: Model): Model => {
  const { diagramViews: known = [] } = model;
  const objectIds = new Set(listObjectIds(model));
  const pickObjectIds = (ids: readonly Id[] = []): readonly Id[] => ids.filter((id) => objectIds.has(id));
  const added = diagramViews
    .filter((view) => !known.some(({ id, name }) => id === view.id || name === view.name))
    .map((view) => ({ ...view, entities: pickObjectIds(view.entities), buckets: pickObjectIds(view.buckets) }));

  return added.length > 0 ? { ...model, diagramViews: [...known, ...added] } : model;
};

/**
 * The objects that refer to other files. These references would end if the model were derived from the polyglot one.
 */
export const listTiedToOtherFiles = (model: Model): readonly string[] =>
  [...getObjects(model, 'collection'), ...getObjects(model, 'modelDefinition')]
    .filter((object) => isReference(object) && object.refType === 'external')
    .map(getName);

/** Replaces references to other definitions by content, since an object can have only one origin. */
const withOwnContent = (target: TargetConfigs, model: Model): Model =>
  (model.collections ?? [])
    .filter(isReference)
    .reduce((changed, { id }) => copyDefinitionIntoEntity(target, changed, id), withOwnDefinitions(target, model));

const withOwnDefinitions = (target: TargetConfigs, model: Model): Model => {
  const takenIds = collectIds(model);
  const path = [model.id, model.definitions?.id ?? ''];
  return getObjects(model, 'modelDefinition')
    .filter((definition) => isReference(definition) && definition.refType !== 'model')
    .reduce((changed, { id }) => replaceReferenceByAttributes(target, changed, [...path, id], takenIds), model);
};

/** Whether a model has only definitions, as those of message formats and APIs do. */
export const hasOnlyDefinitions = ({ collections = [], definitions }: Model): boolean =>
  collections.length === 0 && getNonStructureDefinitionsWithPath(definitions?.properties).length > 0;

const convertDefinitionsToEntities = ({ target, polyglotTarget }: PolyglotRequest, model: Model): Model => {
  const container = getNewContainer({
    target: polyglotTarget,
    data: { name: getTargetText(polyglotTarget, 'NEW___BUCKET_NAME') },
  });
  const { definitions = getEmptyDefinitions() } = model;
  const resolve = createReplacer({ target, model, isReplaced: () => true });
  const collections = getNonStructureDefinitionsWithPath(definitions.properties).flatMap(({ item }) =>
    (resolve({ id: '', properties: [item] }).properties ?? []).map((field) =>
      convertFieldToEntity(field, container.id),
    ),
  );
  const fromEntity = (end: RelationshipRecord['parentField']) =>
    getFieldPaths(end).map((path) => path.slice(path.findIndex((id) => indexById(collections).has(id))));

  return {
    ...model,
    buckets: [container],
    collections,
    views: [],
    decorativeSymbols: [],
    definitions: { ...definitions, properties: [] },
    relationships: (model.relationships ?? []).map((relationship) => ({
      ...relationship,
      parentField: fromEntity(relationship.parentField),
      childField: fromEntity(relationship.childField),
    })),
  };
};

/**
 * Finds the items that both models have: objects with the same names in containers with the same names, their fields
 * with the same names, and relationships with the same ends.
 */
const pairByNames = (model: Model, existing: Model): Pick<MadePolyglot, 'objectIds' | 'fieldIds'> => {
  const [objectIds, fieldIds]: [Record<Id, Id>, Record<Id, Id>] = [{}, {}];
  const getKey = (item: TreeItem, index: number): string => {
    const { parentField, childField, parentCollection, childCollection } = item as RelationshipRecord;
    const ids = childField
      ? [parentCollection, childCollection, ...getFieldPaths(parentField).flat(), ...getFieldPaths(childField).flat()]
      : [item.bucketId as Id | undefined];
    const name = childField ? '' : getName(item) || String(index);
    return [name, ...ids.map((id = '') => objectIds[id] ?? fieldIds[id] ?? id)].join();
  };
  const pair = (items: readonly TreeItem[] = [], others: readonly TreeItem[] = [], found: Record<Id, Id>): void => {
    const partners = Map.groupBy(others, getKey);
    items.forEach((item, index) => {
      const partner = partners.get(getKey(item, index))?.shift();
      if (!partner) return;
      found[item.id] = partner.id;
      if (item.definitions && partner.definitions) fieldIds[item.definitions.id] = partner.definitions.id;
      pair(item.properties, partner.properties, fieldIds);
      pair(item.definitions?.properties, partner.definitions?.properties, fieldIds);
    });
  };
  for (const kind of objectKinds) pair(getObjects(model, kind), getObjects(existing, kind), objectIds);

  return { objectIds, fieldIds };
};

/**
 * Derives the model from the polyglot one that was made from it. Its objects keep their ids and content: whatever only
 * the model's target supports becomes a difference.
 */
export function* dependOnPolyglot({
  target,
  polyglotTarget,
  made: { own, polyglotModel, objectIds, fieldIds },
  link,
}: Pick<PolyglotRequest, 'target' | 'polyglotTarget'> & {
  readonly made: MadePolyglot;
  readonly link: PolyglotLink;
}): Sliced<Model> {
  const ownIds = new Map(Object.entries(objectIds).map(([id, definitionId]) => [definitionId, id]));
  const unmarked = mapFields(own, (field): Field =>
    omit(deleteRelationshipLinks(asOwnField(field)), ['definitionRefs', 'error']),
  );
  const asItIs = { link, model: replaceIdsByMap({ ...objectIds, ...fieldIds }, unmarked), idMap: {} };
  const { model: created } = yield* updateFromSource({
    target,
    model: changeObjects(own, () => []),
    source: asItIs,
    createId: (id) => ownIds.get(id) ?? getNewGuid(),
  });
  const derived = replaceIdsByMap(listIdsToKeep(own, fieldIds), created);
  const converted = yield* convertModelToTarget({
    from: polyglotTarget,
    to: target,
    model: polyglotModel,
    targetModel: own,
  });
  const offered = new Set(listObjectIds(converted));
  const ownOnly = getDefinitionsOf(derived, link).filter(({ id }) => !offered.has(id));

  const model = takeOver({ target, model: derived }, ownOnly);
  // The definitions are those that the next update gets, or it would find changes that nobody has made.
  const fitted = fitSizes(target, converted, getDefinitionsOf(model, link));
  const updated = yield* updateFromSource({
    target,
    model,
    source: { link, model: fitted, idMap: {} },
    chosen: new Set(),
    keepsShown: true,
  });
  return updated.model;
}

/** From the new ids of the fields of views to those that they had. */
const listIdsToKeep = ({ views = [] }: Model, fieldIds: IdMap): IdMap =>
  Object.fromEntries(
    views.flatMap(({ id: viewId, properties }) =>
      [...collectItemIds(properties, new Set())].flatMap((id) => {
        const definedId = getDefinedId(id);
        return fieldIds[id] === definedId ? [[getAssociatedId(definedId, viewId), id] as const] : [];
      }),
    ),
  );
