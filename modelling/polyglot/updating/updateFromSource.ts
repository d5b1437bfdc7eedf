import { mapSliced, type Sliced } from '../../../common/breathe.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Definition, TreeItem } from '../../../model/field.ts';
import type { Id, IdMap } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { isBlank, withChanges } from '../../../model/objects.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { replaceIdsByMap } from '../../../model/replaceIds.ts';
import { checkAllNames } from '../../checks/checkAllNames.ts';
import type { ModelOfTarget } from '../../edits/modelOfTarget.ts';
import { repairLinksOfMany } from '../../edits/repairLinks.ts';
import { withoutObjects } from '../../edits/withoutObjects.ts';
import { withContainer } from '../../entities/membership.ts';
import { repairNesting } from '../../entities/repairNesting.ts';
import { getEmptyDefinitions } from '../../items/newEntities.ts';
import { createModelSource, withModelSource } from '../../lineage/sources.ts';
import { hasEdges, withEdges } from '../../relationships/edges.ts';
import { restRelationships } from '../../relationships/restingRelationships.ts';
import { restoreFields } from './deletedFields.ts';
import { createDerivedObject, preserveShownContent, updateDerivedObject } from '../updating/derivedObjects.ts';
import { markOwnKeys } from '../updating/markOwnKeys.ts';
import { moveDifferences } from '../updating/moveDifferences.ts';
import {
  changeObjects,
  getLinks,
  getObjects,
  getOriginId,
  isDefinitionOf,
  listObjectIds,
  type ObjectDefinition,
  type ObjectKind,
  objectKinds,
  type PolyglotLink,
  withRow,
} from '../links.ts';
import { listMembers } from '../listMembers.ts';
import { describeLostWork } from '../updating/lostWork.ts';
import { describeHeldBack, describeMetChanges } from '../updating/metChanges.ts';
import { followMovedFields } from './followMovedFields.ts';
import { deriveReadByBoth } from './readByBoth.ts';
import { restDifferences } from './restDifferences.ts';
import { nameFilesApart, takeOverNotes } from './sourceNotes.ts';
import { describeNamesakes } from '../updating/namesakes.ts';
import { findKept, findWaiting, takeOverKept } from './keptObjects.ts';
import {
  takeOverInhabitedContainers,
  separateRenamedContainers,
  separateRenamedContainersOf,
} from '../updating/sharedContainers.ts';
import { findIdsOfKept } from '../separateObjects.ts';
import { getLineageSourceId } from '../source.ts';
import { type UpdateRequest, isPlanRecorded, makePlan, type Plan } from '../updating/plan.ts';
import { describeWaiting, skipWithDependents } from './waiting.ts';

/** The result of an update, with the ids of all objects that it has concerned. */
export interface UpdatedModel {
  readonly model: Model;
  /** The ids that fields have now which both models have read, by those that they had. */
  readonly newIds?: IdMap | undefined;
  readonly addedIds: readonly Id[];
  readonly changedIds: readonly Id[];
  readonly removedIds: readonly Id[];
  /** Sentences that are shown to the person. */
  readonly warnings?: readonly string[];
  /** Sentences for where nobody sees the update before it is made. */
  readonly metChanges?: readonly string[];
}

/**
 * Derives a model, or updates it from its source: adds the chosen objects, and updates those that the model has from
 * there. The model's own changes stay. The same model is returned when nothing is new.
 */
export function* updateFromSource(given: UpdateRequest): Sliced<UpdatedModel> {
  const { leavesIdle, ...updated } = yield* updateOnce(given);
  if (!leavesIdle) return updated;

  const rest = yield* updateFromSource({ ...given, model: updated.model });
  const remaining = new Set(listObjectIds(rest.model));
  const join = (...lists: readonly (readonly Id[])[]): readonly Id[] => [...new Set(lists.flat())];
  return {
    model: rest.model,
    newIds: updated.newIds,
    addedIds: updated.addedIds.filter((id) => remaining.has(id)),
    changedIds: join(updated.changedIds, rest.changedIds).filter((id) => remaining.has(id)),
    removedIds: join(updated.removedIds, rest.removedIds),
    warnings: [...new Set([...(updated.warnings ?? []), ...(rest.warnings ?? [])])],
    metChanges: [...new Set([...(updated.metChanges ?? []), ...(rest.metChanges ?? [])])],
  };
}

interface UpdatedOnce extends UpdatedModel {
  /**
   * Whether the update has removed the last use of a definition that the source has lost. Another update then removes
   * the definition.
   */
  readonly leavesIdle?: boolean;
}

function* updateOnce(asked: UpdateRequest): Sliced<UpdatedOnce> {
  const named = { ...asked, source: nameFilesApart(asked.model, asked.source) };
  const { model: known, newIds } = deriveReadByBoth(named);
  const given = { ...named, model: known };
  const kept = given.kept ?? findKept(given);
  const holding = { ...given, kept, skipped: new Set([...(given.skipped ?? []), ...findWaiting(given, kept)]) };
  const request = { ...holding, skipped: skipWithDependents(holding) };
  const waiting = describeWaiting(holding, request.skipped);
  const heldBack = describeHeldBack(request);
  const { target, keepsShown } = request;
  const { model, plan, hasMovedContent } = prepare(request);
  yield;
  const isSame = plan.changedIds.size + plan.added.length === 0 && !hasMovedContent && given.model === asked.model;
  if (isSame && isPlanRecorded(model, plan)) {
    const nothing = { addedIds: [], changedIds: [], removedIds: [] };
    return { model: request.model, ...nothing, warnings: waiting, metChanges: heldBack };
  }

  const updated = yield* updateObjects(request, model, plan);
  const moved = keepsShown
    ? updated.model
    : followMovedFields(restDifferences(moveDifferences({ target, model: updated.model }, model), model), model);
  const finished = yield* finishUpdate(request, plan, { ...updated, model: moved });
  const checked = takeOverNotes(checkAllNames(target, finished), request.source);
  const { letGo, met } = describeMetChanges(request, finished);
  const remaining = new Set(listObjectIds(finished));
  const former = new Set(listObjectIds(request.model));
  const staying = indexById(splitKept(request, plan).kept);
  const definitions = indexById(getObjects(model, 'modelDefinition'));
  // Each further update must find a definition that has just lost its last use, so the repetition ends.
  const isIdle = (object: TreeItem): boolean =>
    staying.has(getOriginId(object) ?? '') &&
    isBlank(object.definitionRefs) &&
    !isBlank(definitions.get(object.id)?.definitionRefs);

  return {
    leavesIdle: getObjects(checked, 'modelDefinition').some(isIdle),
    model: checked,
    newIds,
    addedIds: [...remaining].filter((id) => !former.has(id)),
    changedIds: [...new Set([...updated.changedIds, ...listTouched(request.model, finished)])].filter(
      (id) => former.has(id) && remaining.has(id),
    ),
    removedIds: listObjectIds(model).filter((id) => !remaining.has(id)),
    warnings: [
      ...waiting,
      ...describeLostWork(request, finished),
      ...letGo,
      ...describeNamesakes({ target, model: checked }, request.model),
    ],
    metChanges: [...met, ...heldBack],
  };
}

/**
 * Makes objects that the source has lost the model's own where they must stay, and gives new ids where these would
 * clash with the source's.
 */
const prepare = (request: UpdateRequest) => {
  const extended = restoreFields(takeOverKept(request), request.restored);
  const { model: parting, link } = separateRenamedContainers({
    ...request,
    model: withBlocks(extended),
    link: request.source.link,
    containers: request.source.model.buckets,
  });
  const source = { ...request.source, link };
  const plan = makePlan({ ...request, model: parting, source });
  const hasMovedContent = link !== request.source.link || extended !== request.model;
  const idMap = findIdsOfKept(splitKept(request, plan));
  if (isBlank(idMap)) return { model: parting, plan, hasMovedContent };

  const model = replaceIdsByMap(idMap, parting);
  return { model, plan: makePlan({ ...request, model, source }), hasMovedContent };
};

interface UpdatedObjects {
  readonly model: Model;
  readonly changedIds: ReadonlySet<Id>;
  /** The ids of the objects whose definitions are gone. */
  readonly lostIds: ReadonlySet<Id>;
}

/** Updates the derived objects one by one, and adds new ones. */
function* updateObjects({ keepsShown }: UpdateRequest, model: Model, plan: Plan): Sliced<UpdatedObjects> {
  const { old, definitions, added } = plan;
  // References may lead to definitions that are new.
  const linked = withLink(model, plan.link, definitions);
  const around = { ...plan.around, model: linked };
  const changedIds = new Set<Id>();
  const lostIds = new Set<Id>();
  const updateObject = (object: TreeItem): TreeItem => {
    const id = getOriginId(object) ?? '';
    const before = indexById(old).get(id);
    const after = indexById(definitions).get(id);
    if (before && !after) lostIds.add(object.id);
    if (!before || !after || !plan.changedIds.has(id)) return object;

    changedIds.add(object.id);
    return keepsShown
      ? preserveShownContent(object, { before, after })
      : updateDerivedObject(object, { before, after }, around);
  };
  const objects = new Map<ObjectKind, readonly TreeItem[]>();
  for (const kind of objectKinds) {
    const known = yield* mapSliced(getObjects(model, kind), updateObject);
    const created = yield* mapSliced(
      added.filter(({ definitionEntityType }) => definitionEntityType === kind),
      (each) => createDerivedObject(each, around.objectIds.get(each.id) ?? '', around),
    );
    objects.set(kind, [...known.filter(({ id }) => kind !== 'modelDefinition' || !lostIds.has(id)), ...created]);
  }
  return { model: changeObjects(linked, (_, kind) => objects.get(kind) ?? []), changedIds, lostIds };
}

/** Removes objects whose definitions are gone, and repairs containers, nesting, keys and links. */
function* finishUpdate(
  request: UpdateRequest,
  { link, around }: Plan,
  { model, lostIds }: UpdatedObjects,
): Sliced<Model> {
  const { target, laterLinks = [] } = request;
  const { model: inhabited, goneIds } = takeOverInhabitedContainers(model, lostIds);
  const read = new Set([link, ...laterLinks].map(({ vodaravoModelPath }) => vodaravoModelPath));
  const unread = getLinks(inhabited).filter(({ vodaravoModelPath }) => !read.has(vodaravoModelPath));
  const parted = separateRenamedContainersOf(withoutObjects(target, inhabited, goneIds), unread);
  // Nesting may have been changed in the derived model as well as in the source.
  const nested = listMembers(joinParents(repairNesting(parted), request.model));
  const placed = withEdges({ target, model: placeNewEdges({ target, model: nested }, request.model) });
  const keyed = markOwnKeys({ target, model: placed }, request.model);

  const owners = [...around.entityIds, ...(keyed.collections ?? []).map(({ id }) => id)];
  return yield* repairLinksOfMany({ target, model: restRelationships(keyed) }, owners, { before: request.model });
}

/** Separates the definitions that the source has lost from those that it has. */
const splitKept = ({ source }: UpdateRequest, { definitions }: Plan) => {
  const offered = new Set(listObjectIds(source.model));
  const isOffered = ({ id }: ObjectDefinition): boolean => offered.has(id);
  return { kept: definitions.filter((each) => !isOffered(each)), taken: definitions.filter(isOffered) };
};

/** Sources have no containers for relationships. A new edge of a graph lies where it ends, as one that is imported does. */
const placeNewEdges = ({ target, model }: ModelOfTarget, before: Model): Model => {
  if (!model.relationships || !hasEdges(target)) return model;

  const place = (edge: RelationshipRecord): RelationshipRecord => {
    const bucketId = indexById(model.collections).get(edge.childCollection ?? '')?.bucketId;
    const isPlaced = edge.level !== 'entity' || edge.bucketId || indexById(before.relationships).has(edge.id);
    return isPlaced || !bucketId ? edge : { ...edge, bucketId };
  };
  return withChanges(model, { relationships: mapList(model.relationships, place) });
};

/** Moves entities to the container of their main parent where the update has changed either. */
const joinParents = (model: Model, before: Model): Model => {
  const parentOf = ({ parentCollection = '' }: Entity) => indexById(model.collections).get(parentCollection);
  const isPutAnew = ({ id, parentCollection, bucketId }: Entity): boolean => {
    const was = indexById(before.collections).get(id);
    return was?.parentCollection !== parentCollection || was?.bucketId !== bucketId;
  };
  const findContainer = (entity: Entity): Id | undefined => {
    const parent = parentOf(entity);
    return parent && isPutAnew(entity) ? findContainer(parent) : entity.bucketId;
  };
  const collections = mapList(model.collections ?? [], (entity) => withContainer(entity, findContainer(entity)));
  return withChanges(model, { collections });
};

/**
 * The ids of objects that have changed although their definitions haven't, because a shared container was separated or
 * a definition that they use has changed.
 */
const listTouched = (before: Model, after: Model): readonly Id[] =>
  objectKinds.flatMap((kind) => {
    const known = indexById(getObjects(before, kind));
    const isAsBefore = ({ id, bucketId, referenceDiff }: TreeItem): boolean =>
      known.get(id)?.bucketId === bucketId && known.get(id)?.referenceDiff === referenceDiff;
    return getObjects(after, kind).flatMap((object) => (isAsBefore(object) ? [] : object.id));
  });

const withLink = (model: Model, link: PolyglotLink, definitions: readonly Definition[]): Model => {
  const { vodaravoDefinitions: block } = withBlocks(model);
  const others = (block.properties ?? []).filter((each) => !isDefinitionOf(link, each));
  const linked = {
    ...withRow(model, link),
    vodaravoDefinitions: { ...block, properties: [...others, ...definitions] },
  };
  const source = { ...createModelSource('polyglot', link.vodaravoModelPath), id: getLineageSourceId(link) };

  return model.isLineageEnabled ? withModelSource(linked, source) : linked;
};

const withBlocks = (model: Model) => {
  const { definitions = getEmptyDefinitions(), vodaravoDefinitions = getEmptyDefinitions() } = model;
  return { ...model, definitions, vodaravoDefinitions };
};
