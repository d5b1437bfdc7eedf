import type { TreeItem } from '../../../model/field.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { JoinedContainer, Model } from '../../../model/model.ts';
import { getProperty, omit } from '../../../model/objects.ts';
import { createDerivedObject } from '../updating/derivedObjects.ts';
import {
  changeObjects,
  getDefinitionsOf,
  getOriginId,
  type ObjectDefinition,
  originKeys,
  type PolyglotLink,
  withRow,
} from '../links.ts';
import { findDefinition } from '../updating/places.ts';

// A database has only one schema with a name, even if several sources fill it. So a container of a source joins the
// container with the same name in the model: that one gets the entities, and keeps its own values.

/**
 * The containers that are joined: those from before that are still there, and those with the name of an added
 * definition.
 */
export const joinContainers = (
  model: Model,
  { link, taken, added }: Readonly<{ link: PolyglotLink } & Record<'taken' | 'added', readonly ObjectDefinition[]>>,
): readonly JoinedContainer[] => {
  const namesakes = groupJoinable(model, link);
  const known = (link.joinedContainers ?? []).filter(
    ({ id, bucketId }) => indexById(taken).has(id) && indexById(model.buckets).has(bucketId),
  );
  const joining = added.flatMap((definition) => {
    const [container] = (definition.definitionEntityType === 'bucket' && namesakes.get(getNames(definition))) || [];
    return container ? { id: definition.id, bucketId: container.id } : [];
  });

  return [...known, ...joining];
};

/**
 * The containers that can be joined, by their names. Those from the same source are left out, as this update may rename
 * them.
 */
const groupJoinable = (model: Model, link: PolyglotLink): ReadonlyMap<string, readonly TreeItem[]> => {
  const held = indexById(getDefinitionsOf(model, link));
  const others = (model.buckets ?? []).filter((container) => !held.has(getOriginId(container) ?? ''));

  return Map.groupBy(others, getNames);
};

interface Separation {
  readonly model: Model;
  readonly link: PolyglotLink;
  /** The containers that the link's source has now. */
  readonly containers: readonly TreeItem[] | undefined;
  readonly skipped?: ReadonlySet<Id> | undefined;
}

/**
 * Separates joined containers after one of their sources has renamed its own: the entities move to the container with
 * the new name, or to a new one. A name that was given in the derived model holds for both sources.
 */
export const separateRenamedContainers = ({
  model,
  link,
  containers,
  skipped,
}: Separation): Pick<Separation, 'model' | 'link'> => {
  const held = indexById(getDefinitionsOf(model, link));
  const namesakes = groupJoinable(model, link);
  const leaving = (link.joinedContainers ?? []).flatMap(({ id, bucketId }) => {
    const before = held.get(id);
    const after = indexById(containers).get(id);
    const joined = indexById(model.buckets).get(bucketId);
    if (!before || !after || !joined || skipped?.has(id)) return [];

    const origin = findDefinition(model, getOriginId(joined));
    const hasOwnName = !origin || getNames(origin) !== getNames(joined);
    if (getNames(joined) === getNames(after) || (hasOwnName && getNames(before) === getNames(after))) return [];

    const around = { model, objectIds: new Map(), entityIds: new Set<Id>(), views: [] };
    const [namesake] = namesakes.get(getNames(after)) ?? [];
    return {
      id,
      bucketId,
      joins: Boolean(namesake),
      container: namesake ?? createDerivedObject(before, getNewGuid(), around),
    };
  });
  if (leaving.length === 0) return { model, link };

  const move = (object: TreeItem): TreeItem => {
    const left = indexById(leaving).get(String(getProperty(held.get(getOriginId(object) ?? ''), 'bucketId')));
    return left && left.bucketId === object.bucketId ? { ...object, bucketId: left.container.id } : object;
  };
  const joinedContainers = [
    ...(link.joinedContainers ?? []).filter(({ id }) => !indexById(leaving).has(id)),
    ...leaving.flatMap(({ id, joins, container }) => (joins ? { id, bucketId: container.id } : [])),
  ];
  const created = leaving.flatMap(({ joins, container }) => (joins ? [] : container));
  const row = { ...link, joinedContainers };
  const moved = changeObjects(model, (objects, kind) =>
    kind === 'bucket' ? [...objects, ...created] : mapList(objects, move),
  );

  return { model: withRow(moved, row), link: row };
};

/**
 * Does the same for sources that aren't read in this update, with the names that their containers had at their last
 * one.
 */
export const separateRenamedContainersOf = (model: Model, links: readonly PolyglotLink[]): Model =>
  links.reduce(
    (changed, link) =>
      separateRenamedContainers({ model: changed, link, containers: getDefinitionsOf(model, link) }).model,
    model,
  );

const getNames = ({ name, code }: TreeItem): string => JSON.stringify([name, code || name]);

/** Makes containers that their source has lost the model's own, as long as something is left in them. */
export const takeOverInhabitedContainers = (model: Model, lostIds: ReadonlySet<Id>) => {
  const { buckets = [], collections = [], views = [] } = model;
  const inhabited = new Set<unknown>(
    [...collections, ...views].flatMap(({ id, bucketId }) => (lostIds.has(id) ? [] : bucketId)),
  );
  const kept = mapList(buckets, (each) =>
    lostIds.has(each.id) && inhabited.has(each.id) ? omit(each, originKeys) : each,
  );

  return { model: { ...model, buckets: kept }, goneIds: new Set([...lostIds].filter((id) => !inhabited.has(id))) };
};
