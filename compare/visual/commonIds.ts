import { isEqual } from '../../common/records.ts';
import type { Document } from '../../model/document.ts';
import { getFormerIds, withFormerIds } from '../../model/formerIds.ts';
import type { Id } from '../../model/ids.ts';
import { isBlank } from '../../model/objects.ts';
import { collectIds, replaceIdsByMap } from '../../model/replaceIds.ts';
import { withOriginalIds } from './movedCopies.ts';

type IdPair = readonly [Id, Id];

/**
 * The versions with one id for each object, whatever ids it has had: those that earlier merges have noted, and those that
 * were found now. It is the smallest one, so it doesn't matter who merges, nor in which order.
 * @param found pairs of ids that mean the same object
 */
export const withCommonIds = <Versions extends readonly Document[]>(
  given: Versions,
  found: readonly IdPair[] = [],
): Versions => {
  const versions = given.map(withOriginalIds) as readonly Document[] as Versions;
  const notes = versions.map(({ model }) => model.quorvelanMeta?.formerIds);
  if (found.length === 0 && notes.every((each) => isEqual(each, notes[0]))) return versions;

  const known = versions.flatMap(({ model }) => [...getFormerIds(model)]);
  const pairs = joinPairs([
    ...known.flatMap(([id, formers]) => formers.map((former): IdPair => [former, id])),
    ...found,
  ]);
  const idsOfVersions = versions.map(({ model }) => collectIds(model));
  const formerIds = new Map(
    [...Map.groupBy(pairs, ([, id]) => id)].flatMap(([id, group]) => {
      const formers = group.map(([former]) => former);
      const counts = idsOfVersions.map((ids) => [id, ...formers].filter((each) => ids.has(each)).length);
      // A version may have an object from before a merge beside the present one. And what is gone can be forgotten.
      return Math.max(...counts) === 1 ? [[id, formers] as const] : [];
    }),
  );
  return versions.map((version, place) => {
    const isThere = ([former, id]: IdPair): boolean => formerIds.has(id) && idsOfVersions[place]?.has(former) === true;
    const idMap = Object.fromEntries(pairs.filter(isThere));
    const renamed = isBlank(idMap) ? version : replaceIdsByMap<Document>(idMap, version);
    return { ...renamed, model: withFormerIds(renamed.model, formerIds) };
  }) as readonly Document[] as Versions;
};

/** From each id to the smallest one of the same object. */
const joinPairs = (pairs: readonly IdPair[]): readonly IdPair[] => {
  const smaller = new Map<Id, Id>();
  const findSmallest = (id: Id): Id => {
    let smallest = id;
    for (let next = smaller.get(id); next !== undefined; next = smaller.get(next)) smallest = next;
    return smallest;
  };
  for (const pair of pairs) {
    const [first = '', second = ''] = pair.map(findSmallest).toSorted();
    if (first !== second) smaller.set(second, first);
  }
  return [...smaller.keys()].map((id) => [id, findSmallest(id)]);
};
