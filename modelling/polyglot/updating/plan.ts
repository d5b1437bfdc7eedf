import { asInFile, isEqual } from '../../../common/records.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Definition, Field } from '../../../model/field.ts';
import { getAssociatedId, getNewGuid, type Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapFieldsBelow } from '../../../model/mapFields.ts';
import type { Model } from '../../../model/model.ts';
import { isBlank, omit } from '../../../model/objects.ts';
import { collectIds } from '../../../model/replaceIds.ts';
import {
  findDerivedObjects,
  getDefinitionsOf,
  getLinks,
  getObjects,
  listObjectIds,
  type ObjectDefinition,
  objectKinds,
  type PolyglotLink,
} from '../links.ts';
import { findMissing, findReferredIds, listOffered, type Source } from '../source.ts';
import type { Surroundings } from '../updating/derivedObjects.ts';
import { joinContainers } from './sharedContainers.ts';

export interface UpdateRequest {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly source: Source;
  /** The objects to add from the source. Without it, all that are new there. */
  readonly chosen?: ReadonlySet<Id> | undefined;
  /** Objects that are left for a later update: those that the model has stay as they are, the others remain new. */
  readonly skipped?: ReadonlySet<Id> | undefined;
  /**
   * Objects that a person has left as they are, or out, and that stay so until one decides anew. Without it, those that
   * `findKept` names.
   */
  readonly kept?: ReadonlySet<Id> | undefined;
  /** Fields that were deleted from derived objects, and come back. */
  readonly restored?: ReadonlySet<Id> | undefined;
  /** Links that are updated after this one. Their sources may have renamed a shared container in the same way. */
  readonly laterLinks?: readonly PolyglotLink[];
  /** Makes the id of the object that is derived from a definition. */
  readonly createId?: (definitionId: Id) => Id;
  /** Whether objects show the same as before. Whatever the source has changed then becomes a difference. */
  readonly keepsShown?: boolean;
}

export interface Plan {
  readonly old: readonly ObjectDefinition[];
  /** The definitions that the model has after the update. */
  readonly definitions: readonly ObjectDefinition[];
  /** The ids of definitions that are new or have changed. */
  readonly changedIds: ReadonlySet<Id>;
  /** The definitions from which new objects are derived. */
  readonly added: readonly ObjectDefinition[];
  /** The link with its new lists of left out objects and joined containers. */
  readonly link: PolyglotLink;
  readonly around: Surroundings;
}

/** Whoever derives an object from the same definition has the same, unless something else has that id by now. */
const createIdFrom = (model: Model): ((definitionId: Id) => Id) => {
  let taken: ReadonlySet<Id> | undefined;
  return (definitionId) => {
    const id = getAssociatedId(definitionId, model.id);
    return (taken ??= collectIds(model)).has(id) ? getNewGuid() : id;
  };
};

export const makePlan = (request: UpdateRequest): Plan => {
  const { model, source, skipped, kept, createId = createIdFrom(model) } = request;
  const old = getDefinitionsOf(model, source.link);
  const derivedObjects = findDerivedObjects(model);
  const { available, taken } = sortDefinitions(request, old);
  const objects = [...objectKinds.flatMap((kind) => getObjects(model, kind)), ...(model.graphConnections ?? [])];
  const own = objects.map((object) => omit(object, ['refIdPath']));
  const needed = findReferredIds([...taken, ...own], available);
  const lacking = available.filter(
    ({ id }) => !derivedObjects.has(id) && (indexById(taken).has(id) || (needed.has(id) && !indexById(old).has(id))),
  );
  const joinedContainers = joinContainers(model, { link: source.link, taken, added: lacking });
  const objectIds = new Map(joinedContainers.map(({ id, bucketId }) => [id, bucketId]));
  const added = lacking.filter(({ id }) => !objectIds.has(id));
  for (const { id } of added) objectIds.set(id, createId(id));
  for (const { id } of available) {
    const [first] = derivedObjects.get(id) ?? [];
    if (first) objectIds.set(id, first.id);
  }
  const wasLeftOut = new Set(source.link.leftOutIds);
  const isLeftOut = (id: Id): boolean =>
    !objectIds.has(id) && (!skipped?.has(id) || wasLeftOut.has(id) || indexById(old).has(id));
  const { collection = [], view: views = [] } = Object.groupBy(
    available,
    ({ definitionEntityType }) => definitionEntityType,
  );
  const definitions = available.filter(({ id }) => indexById(taken).has(id) || needed.has(id));
  const offeredIds = listObjectIds(source.model);
  const wasKept = new Set(source.link.keptIds);
  const keptIds = offeredIds.filter((id) => kept?.has(id) || (skipped?.has(id) && wasKept.has(id)));
  const lostIds = old.flatMap(({ id }) => (kept?.has(id) && skipped?.has(id) && !offeredIds.includes(id) ? id : []));
  const changed = definitions.filter((after) => !isSame(indexById(old).get(after.id), after));

  return {
    old,
    definitions,
    changedIds: new Set(changed.map(({ id }) => id)),
    added,
    link: {
      ...omit(source.link, ['joinedContainers', 'keptIds', 'lostIds']),
      leftOutIds: offeredIds.filter(isLeftOut),
      ...(keptIds.length > 0 && { keptIds }),
      ...(lostIds.length > 0 && { lostIds }),
      ...(joinedContainers.length > 0 && { joinedContainers }),
    },
    around: { model, objectIds, entityIds: new Set(collection.map(({ id }) => id)), views },
  };
};

/** The ids of the objects that are added to the model. */
export const findAddedIds = ({ model, source, chosen, skipped }: UpdateRequest): ReadonlySet<Id> =>
  new Set(
    [...findMissing(model, source)].flatMap(([id, isNew]) =>
      !skipped?.has(id) && (chosen?.has(id) ?? isNew) ? id : [],
    ),
  );

/** The definitions that the source has changed, and whose objects stay because a person has left them as they are. */
export const findHeldBack = ({ model, source, kept }: UpdateRequest): ReadonlySet<Id> => {
  if (!kept?.size) return new Set();
  const old = indexById(getDefinitionsOf(model, source.link));
  const changed = listOffered(model, source).filter(
    (after) => kept.has(after.id) && old.has(after.id) && !isSame(old.get(after.id), omit(after, ['definitionRefs'])),
  );
  return new Set(changed.map(({ id }) => id));
};

/** Lists all definitions, including those that the source has lost, and those that the model will have objects for. */
const sortDefinitions = (request: UpdateRequest, old: readonly ObjectDefinition[]) => {
  const { model, source, skipped } = request;
  const derivedObjects = findDerivedObjects(model);
  const addedIds = findAddedIds(request);
  const asItIs = (definition: ObjectDefinition) => omit(definition, ['definitionRefs']);
  const offered = listOffered(model, source).map((each) =>
    asItIs((skipped?.has(each.id) && indexById(old).get(each.id)) || each),
  );
  const isWanted = (id: unknown): boolean => typeof id === 'string' && (derivedObjects.has(id) || addedIds.has(id));
  const isThere = (end: unknown): boolean => isWanted(end) || !indexById(offered).has(String(end));
  const isTaken = ({ id, definitionEntityType, parentCollection, childCollection }: ObjectDefinition): boolean =>
    derivedObjects.has(id) ||
    (isWanted(id) && (definitionEntityType !== 'relationship' || [parentCollection, childCollection].every(isThere)));
  const lost = old.filter(({ id }) => !indexById(offered).has(id)).map(asItIs);
  // A model definition that the source has lost stays as long as fields of the model use it.
  const stays = ({ id }: ObjectDefinition): boolean =>
    (derivedObjects.get(id) ?? []).some((object) => skipped?.has(id) || !isBlank(object.definitionRefs));

  return { available: [...offered, ...lost], taken: [...offered.filter(isTaken), ...lost.filter(stays)] };
};

const isSame = (before: Definition | undefined, after: Definition): boolean =>
  before !== undefined &&
  (isEqual(omit(before, ['definitionRefs']), after) ||
    isEqual(asInFile(withoutUsers(before)), asInFile(withoutUsers(after))));

/**
 * A definition without the lists of its users. References may also lead to a field in a definition, which then has such
 * a list.
 */
const withoutUsers = (definition: Definition): Definition =>
  mapFieldsBelow(omit(definition, ['definitionRefs']), (field) =>
    'definitionRefs' in field ? (omit(field, ['definitionRefs']) as Field) : field,
  );

/** Whether the model already contains the plan's decisions. A definition without an object counts as left out. */
export const isPlanRecorded = (model: Model, { link, old, definitions }: Plan): boolean => {
  const row = getLinks(model).find(({ vodaravoModelPath }) => vodaravoModelPath === link.vodaravoModelPath);
  const known = new Set([...(row?.leftOutIds ?? []), ...old.map(({ id }) => id)]);
  const derivedObjects = findDerivedObjects(model);

  return (
    row !== undefined &&
    (link.leftOutIds ?? []).every((id) => known.has(id)) &&
    isEqual(link.keptIds, row.keptIds) &&
    isEqual(link.lostIds, row.lostIds) &&
    (link.joinedContainers ?? []).every(({ id }) => derivedObjects.has(id)) &&
    old.every(({ id }) => indexById(definitions).has(id) || !derivedObjects.has(id))
  );
};
