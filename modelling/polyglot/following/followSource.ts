import { mapSliced, type Sliced } from '../../../common/breathe.ts';
import { isEqual } from '../../../common/records.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../../model/field.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import { mapFieldsBelow } from '../../../model/mapFields.ts';
import type { Model } from '../../../model/model.ts';
import { isBlank, omit, withChanges } from '../../../model/objects.ts';
import { replaceIdsByMap } from '../../../model/replaceIds.ts';
import { checkAllNames } from '../../checks/checkAllNames.ts';
import { settleManyOwners } from '../../edits/settleLinks.ts';
import { withoutObjects } from '../../edits/withoutObjects.ts';
import { repairNesting } from '../../entities/repairNesting.ts';
import { getEmptyDefinitions } from '../../items/newEntities.ts';
import { createModelSource, withModelSource } from '../../lineage/sources.ts';
import { createFollower, keepShown, type Surroundings, updateFollower } from './followers.ts';
import { followOwnKeys } from './followKeys.ts';
import { followDifferences } from './followDifferences.ts';
import {
  changeObjects,
  findFollowers,
  getDefinitionsOf,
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
import { describeLostWork } from './lostWork.ts';
import { describeNamesakes } from './namesakes.ts';
import { keepExtendedEntities } from './ownFields.ts';
import {
  joinContainers,
  keepInhabitedContainers,
  leaveJoinedContainers,
  leaveRenamedContainers,
} from './sharedContainers.ts';
import { findIdsOfKept } from '../separateObjects.ts';
import { findMissing, findReferredIds, getLineageSourceId, listOffered, type Source } from '../source.ts';
import { describeWaiting, skipWithDependents } from './waiting.ts';

export interface Following {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly source: Source;
  /** Which of the objects that the model lacks it takes. Without it, all that are new in the source. */
  readonly chosen?: ReadonlySet<Id> | undefined;
  /** Nothing is decided about these now: those that the model has stay as they are, the others stay new. */
  readonly skipped?: ReadonlySet<Id> | undefined;
  /** Those that the same update follows after this one. They may have renamed a shared container alike. */
  readonly laterLinks?: readonly PolyglotLink[];
  /** The id of the object that is made for a definition. */
  readonly createId?: (definitionId: Id) => Id;
  /** Objects show afterwards what they showed before: wherever the source says otherwise, that is their difference. */
  readonly keepsShown?: boolean;
}

/** All that has happened to the model's objects, by their ids. */
export interface Followed {
  readonly model: Model;
  readonly addedIds: readonly Id[];
  readonly changedIds: readonly Id[];
  readonly removedIds: readonly Id[];
  /** Sentences for the person. */
  readonly warnings?: readonly string[];
}

/**
 * Deriving and updating, which are the same: the model takes the objects that are chosen, and those that it has from
 * the source follow their definitions there. What is its own stays. The same model comes back when nothing is new.
 */
export function* followSource(given: Following): Sliced<Followed> {
  const following = { ...given, skipped: skipWithDependents(given) };
  const waiting = describeWaiting(given, following.skipped);
  const { target, keepsShown } = following;
  const { model, plan, hasMovedContent } = yield* prepare(following);
  yield;
  if (plan.changedIds.size + plan.added.length === 0 && !hasMovedContent && isNoted(model, plan)) {
    return { model: following.model, addedIds: [], changedIds: [], removedIds: [], warnings: waiting };
  }

  const followed = yield* followDefinitions(following, model, plan);
  const moved = keepsShown ? followed.model : followDifferences({ target, model: followed.model }, model);
  const settled = yield* settle(following, plan, { ...followed, model: moved });
  const checked = checkAllNames(target, settled);
  const remaining = new Set(listObjectIds(settled));
  const former = new Set(listObjectIds(following.model));

  return {
    model: checked,
    addedIds: [...remaining].filter((id) => !former.has(id)),
    changedIds: [...new Set([...followed.changedIds, ...listTouched(following.model, settled)])].filter(
      (id) => former.has(id) && remaining.has(id),
    ),
    removedIds: listObjectIds(model).filter((id) => !remaining.has(id)),
    warnings: [...waiting, ...describeLostWork(following, settled), ...describeNamesakes(following.model, checked)],
  };
}

/** The model with all for its own that it keeps of what the source has lost, and apart from what the source has now. */
function* prepare(following: Following) {
  const extended = yield* keepExtendedEntities(following);
  const { model: parting, link } = leaveJoinedContainers({
    ...following,
    model: withBlocks(extended),
    link: following.source.link,
    containers: following.source.model.buckets,
  });
  const source = { ...following.source, link };
  const plan = makePlan({ ...following, model: parting, source });
  const hasMovedContent = link !== following.source.link || extended !== following.model;
  const idMap = findIdsOfKept(splitKept(following, plan));
  if (isBlank(idMap)) return { model: parting, plan, hasMovedContent };

  const model = replaceIdsByMap(idMap, parting);
  return { model, plan: makePlan({ ...following, model, source }), hasMovedContent };
}

interface FollowedDefinitions {
  readonly model: Model;
  readonly changedIds: ReadonlySet<Id>;
  /** Of those whose definition is gone. */
  readonly lostIds: ReadonlySet<Id>;
}

/** Every object follows its definition by itself, and new ones are made. */
function* followDefinitions({ keepsShown }: Following, model: Model, plan: Plan): Sliced<FollowedDefinitions> {
  const { old, definitions, added } = plan;
  // References may lead to definitions that are new.
  const linked = withLink(model, plan.link, definitions);
  const around = { ...plan.around, model: linked };
  const [changedIds, lostIds] = [new Set<Id>(), new Set<Id>()];
  const follow = (object: TreeItem): TreeItem => {
    const id = getOriginId(object) ?? '';
    const [before, after] = [indexById(old).get(id), indexById(definitions).get(id)];
    if (before && !after) lostIds.add(object.id);
    if (!before || !after || !plan.changedIds.has(id)) return object;

    changedIds.add(object.id);
    return keepsShown ? keepShown(object, { before, after }) : updateFollower(object, { before, after }, around);
  };
  const objects = new Map<ObjectKind, readonly TreeItem[]>();
  for (const kind of objectKinds) {
    const known = yield* mapSliced(getObjects(model, kind), follow);
    const created = yield* mapSliced(
      added.filter(({ definitionEntityType }) => definitionEntityType === kind),
      (each) => createFollower(each, around.objectIds.get(each.id) ?? '', around),
    );
    objects.set(kind, [...known.filter(({ id }) => kind !== 'modelDefinition' || !lostIds.has(id)), ...created]);
  }
  return { model: changeObjects(linked, (_, kind) => objects.get(kind) ?? []), changedIds, lostIds };
}

/** Objects whose definitions are gone go, and containers, nesting, keys and links fit what there is now. */
function* settle(following: Following, { link, around }: Plan, { model, lostIds }: FollowedDefinitions): Sliced<Model> {
  const { target, laterLinks = [] } = following;
  const { model: inhabited, goneIds } = keepInhabitedContainers(model, lostIds);
  const read = new Set([link, ...laterLinks].map(({ vodaravoModelPath }) => vodaravoModelPath));
  const unread = getLinks(inhabited).filter(({ vodaravoModelPath }) => !read.has(vodaravoModelPath));
  const parted = leaveRenamedContainers(withoutObjects(target, inhabited, goneIds), unread);
  // A person may have nested an entity elsewhere than the source has it now.
  const nested = listMembers(joinParents(repairNesting(parted), following.model));
  const keyed = followOwnKeys({ target, model: nested }, following.model);

  return yield* settleManyOwners({ target, model: keyed }, [
    ...around.entityIds,
    ...(keyed.collections ?? []).map(({ id }) => id),
  ]);
}

/** What the source has lost, and what it has. */
const splitKept = ({ source }: Following, { definitions }: Plan) => {
  const offered = new Set(listObjectIds(source.model));
  const isOffered = ({ id }: ObjectDefinition): boolean => offered.has(id);
  return { kept: definitions.filter((each) => !isOffered(each)), taken: definitions.filter(isOffered) };
};

/** Wherever the source puts an entity or its parents, it stays in the container of its main one, as in all edits. */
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
  const collections = mapList(model.collections ?? [], (entity) => {
    const bucketId = findContainer(entity);
    if ((bucketId || undefined) === (entity.bucketId || undefined)) return entity;
    return bucketId ? { ...entity, bucketId } : omit(entity, ['bucketId']);
  });
  return withChanges(model, { collections });
};

/** Objects whose definitions are as they were differ when a shared container is parted, or a definition in use changes. */
const listTouched = (before: Model, after: Model): readonly Id[] =>
  objectKinds.flatMap((kind) => {
    const known = indexById(getObjects(before, kind));
    const isAsBefore = ({ id, bucketId, referenceDiff }: TreeItem): boolean =>
      known.get(id)?.['bucketId'] === bucketId && known.get(id)?.referenceDiff === referenceDiff;
    return getObjects(after, kind).flatMap((object) => (isAsBefore(object) ? [] : object.id));
  });

/** Whether the model knows the plan's decisions. A definition whose object was deleted tells as well that it is left out. */
const isNoted = (model: Model, { link, old, definitions }: Plan): boolean => {
  const row = getLinks(model).find(({ vodaravoModelPath }) => vodaravoModelPath === link.vodaravoModelPath);
  const known = new Set([...(row?.leftOutIds ?? []), ...old.map(({ id }) => id)]);
  const followers = findFollowers(model);

  return (
    row !== undefined &&
    (link.leftOutIds ?? []).every((id) => known.has(id)) &&
    (link.joinedContainers ?? []).every(({ id }) => followers.has(id)) &&
    old.every(({ id }) => indexById(definitions).has(id) || !followers.has(id))
  );
};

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

const isSame = (before: Definition | undefined, after: Definition): boolean =>
  before !== undefined &&
  (isEqual(omit(before, ['definitionRefs']), after) || isEqual(withoutUsers(before), withoutUsers(after)));

/** References may also lead to a field in a definition, which then knows of them. */
const withoutUsers = (definition: Definition): Definition =>
  mapFieldsBelow(omit(definition, ['definitionRefs']), (field) =>
    'definitionRefs' in field ? (omit(field, ['definitionRefs']) as Field) : field,
  );

interface Plan {
  readonly old: readonly ObjectDefinition[];
  /** Those that the model keeps from now on. */
  readonly definitions: readonly ObjectDefinition[];
  /** Of those that are new or say something else than the old ones. */
  readonly changedIds: ReadonlySet<Id>;
  /** Those of them that get an object. */
  readonly added: readonly ObjectDefinition[];
  /** With what is left out and joined from now on. */
  readonly link: PolyglotLink;
  readonly around: Surroundings;
}

const makePlan = (following: Following): Plan => {
  const { model, source, skipped, createId = () => getNewGuid() } = following;
  const old = getDefinitionsOf(model, source.link);
  const followers = findFollowers(model);
  const { available, taken } = sortOut(following, old);
  const objects = [...objectKinds.flatMap((kind) => getObjects(model, kind)), ...(model.graphConnections ?? [])];
  const own = objects.map((object) => omit(object, ['refIdPath']));
  const needed = findReferredIds([...taken, ...own], available);
  const lacking = available.filter(
    ({ id }) => !followers.has(id) && (indexById(taken).has(id) || (needed.has(id) && !indexById(old).has(id))),
  );
  const joinedContainers = joinContainers(model, { link: source.link, taken, added: lacking });
  const objectIds = new Map(joinedContainers.map(({ id, bucketId }) => [id, bucketId]));
  const added = lacking.filter(({ id }) => !objectIds.has(id));
  for (const { id } of added) objectIds.set(id, createId(id));
  for (const { id } of available) {
    const [first] = followers.get(id) ?? [];
    if (first) objectIds.set(id, first.id);
  }
  const wasLeftOut = new Set(source.link.leftOutIds);
  const isLeftOut = (id: Id): boolean =>
    !objectIds.has(id) && (!skipped?.has(id) || wasLeftOut.has(id) || indexById(old).has(id));
  const entities = available.filter(({ definitionEntityType }) => definitionEntityType === 'collection');
  const definitions = available.filter(({ id }) => indexById(taken).has(id) || needed.has(id));
  const changed = definitions.filter((after) => !isSame(indexById(old).get(after.id), after));

  return {
    old,
    definitions,
    changedIds: new Set(changed.map(({ id }) => id)),
    added,
    link: {
      ...omit(source.link, ['joinedContainers']),
      leftOutIds: listObjectIds(source.model).filter(isLeftOut),
      ...(joinedContainers.length > 0 && { joinedContainers }),
    },
    around: { model, objectIds, entityIds: new Set(entities.map(({ id }) => id)) },
  };
};

/** All definitions that there are, the lost ones too, and those of them that objects are to follow. */
const sortOut = ({ model, source, chosen, skipped }: Following, old: readonly ObjectDefinition[]) => {
  const followers = findFollowers(model);
  const missing = findMissing(model, source);
  const asItIs = (definition: ObjectDefinition) => omit(definition, ['definitionRefs']);
  const offered = listOffered(model, source).map((each) =>
    asItIs((skipped?.has(each.id) && indexById(old).get(each.id)) || each),
  );
  const isWanted = (id: unknown): boolean =>
    typeof id === 'string' &&
    (followers.has(id) || (!skipped?.has(id) && (chosen?.has(id) ?? missing.get(id) === true)));
  const isThere = (end: unknown): boolean => isWanted(end) || !indexById(offered).has(String(end));
  const isTaken = ({ id, definitionEntityType, parentCollection, childCollection }: ObjectDefinition): boolean =>
    followers.has(id) ||
    (isWanted(id) && (definitionEntityType !== 'relationship' || [parentCollection, childCollection].every(isThere)));
  const lost = old.filter(({ id }) => !indexById(offered).has(id)).map(asItIs);
  // A model definition that the source has lost stays for as long as the model's own fields use it.
  const stays = ({ id }: ObjectDefinition): boolean =>
    (followers.get(id) ?? []).some((object) => skipped?.has(id) || !isBlank(object['definitionRefs']));

  return { available: [...offered, ...lost], taken: [...offered.filter(isTaken), ...lost.filter(stays)] };
};
