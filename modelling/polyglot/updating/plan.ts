import { isEqual } from '../../../common/records.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Definition, Field } from '../../../model/field.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapFieldsBelow } from '../../../model/mapFields.ts';
import type { Model } from '../../../model/model.ts';
import { isBlank, omit } from '../../../model/objects.ts';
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

export interface Plan {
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

export const makePlan = (request: UpdateRequest): Plan => {
  const { model, source, skipped, createId = () => getNewGuid() } = request;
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

/** Of the objects that the model lacks, those that it takes. */
export const findAddedIds = ({ model, source, chosen, skipped }: UpdateRequest): ReadonlySet<Id> =>
  new Set(
    [...findMissing(model, source)].flatMap(([id, isNew]) =>
      !skipped?.has(id) && (chosen?.has(id) ?? isNew) ? id : [],
    ),
  );

/** All definitions that there are, the lost ones too, and those of them that objects are to follow. */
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
  // A model definition that the source has lost stays for as long as the model's own fields use it.
  const stays = ({ id }: ObjectDefinition): boolean =>
    (derivedObjects.get(id) ?? []).some((object) => skipped?.has(id) || !isBlank(object.definitionRefs));

  return { available: [...offered, ...lost], taken: [...offered.filter(isTaken), ...lost.filter(stays)] };
};

const isSame = (before: Definition | undefined, after: Definition): boolean =>
  before !== undefined &&
  (isEqual(omit(before, ['definitionRefs']), after) || isEqual(withoutUsers(before), withoutUsers(after)));

/** References may also lead to a field in a definition, which then knows of them. */
const withoutUsers = (definition: Definition): Definition =>
  mapFieldsBelow(omit(definition, ['definitionRefs']), (field) =>
    'definitionRefs' in field ? (omit(field, ['definitionRefs']) as Field) : field,
  );

/** Whether the model knows the plan's decisions. A definition whose object was deleted tells as well that it is left out. */
export const isPlanRecorded = (model: Model, { link, old, definitions }: Plan): boolean => {
  const row = getLinks(model).find(({ vodaravoModelPath }) => vodaravoModelPath === link.vodaravoModelPath);
  const known = new Set([...(row?.leftOutIds ?? []), ...old.map(({ id }) => id)]);
  const derivedObjects = findDerivedObjects(model);

  return (
    row !== undefined &&
    (link.leftOutIds ?? []).every((id) => known.has(id)) &&
    (link.joinedContainers ?? []).every(({ id }) => derivedObjects.has(id)) &&
    old.every(({ id }) => indexById(definitions).has(id) || !derivedObjects.has(id))
  );
};
