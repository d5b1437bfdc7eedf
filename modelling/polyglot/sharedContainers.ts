import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { JoinedContainer, Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { getDefinitionsOf, getOriginId, type ObjectDefinition, originKeys, type PolyglotLink } from './links.ts';

// A database has one schema of a name, however many sources fill it. A container of a source joins its namesake in the
// model: that gets the content, and keeps its own values.

/** Those that were joined before and are still there, and those among the added definitions that have a namesake. */
export const joinContainers = (
  model: Model,
  { link, taken, added }: Readonly<{ link: PolyglotLink } & Record<'taken' | 'added', readonly ObjectDefinition[]>>,
): readonly JoinedContainer[] => {
  const held = indexById(getDefinitionsOf(model, link));
  // One that follows the same source may be about to get another name.
  const others = (model.buckets ?? []).filter((container) => !held.has(getOriginId(container) ?? ''));
  const namesakes = Map.groupBy(others, getNames);
  const known = (link.joinedContainers ?? []).filter(
    ({ id, bucketId }) => indexById(taken).has(id) && indexById(model.buckets).has(bucketId),
  );
  const joining = added.flatMap((definition) => {
    const [container] = (definition.definitionEntityType === 'bucket' && namesakes.get(getNames(definition))) || [];
    return container ? { id: definition.id, bucketId: container.id } : [];
  });

  return [...known, ...joining];
};

const getNames = ({ name, code }: TreeItem): string => JSON.stringify([name, code || name]);

/** A container that its source has lost becomes the model's own while something stays in it. */
export const keepInhabitedContainers = (model: Model, lostIds: ReadonlySet<Id>) => {
  const { buckets = [], collections = [], views = [] } = model;
  const inhabited = new Set<unknown>(
    [...collections, ...views].flatMap(({ id, bucketId }) => (lostIds.has(id) ? [] : bucketId)),
  );
  const kept = mapList(buckets, (each) =>
    lostIds.has(each.id) && inhabited.has(each.id) ? omit(each, originKeys) : each,
  );

  return { model: { ...model, buckets: kept }, goneIds: new Set([...lostIds].filter((id) => !inhabited.has(id))) };
};
