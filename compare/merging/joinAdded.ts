import { memoize } from '../../common/memoize.ts';
import type { Sliced } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Document } from '../../model/document.ts';
import type { Entity } from '../../model/entity.ts';
import type { IdMap } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { withCommonIds } from '../visual/commonIds.ts';
import { joinTwins } from './joinTwins.ts';
import { findLost } from './lostInSource.ts';
import { pairModels, type IdSet } from './pairAdded.ts';
import { takeSaidCardinalities } from './unsaidCardinalities.ts';

type Versions<Base> = readonly [left: Document, right: Document, base: Base];

/**
 * The versions with one object for what both sides have added. One may have renamed or moved something, with its database
 * following: whoever has read that has a new object there, and may still have the former one, which the database has lost.
 */
export function* joinAdded<Base extends Document>(
  target: TargetConfigs,
  versions: Versions<Base>,
): Sliced<Versions<Base>> {
  const [left, right, base] = versions;
  const listIds = createIdLister(versions);
  const pairWith = (own: Document, other: Document): Sliced<IdMap> => {
    const lost = findLost(other.model, base.model);
    const present = listIds(other);
    return pairModels({
      target,
      own: { model: own.model, taken: [{ has: (id) => present.has(id) && !lost.has(id) }] },
      other: { model: other.model, taken: [listIds(base), listIds(own)] },
    });
  };
  const ofRight = yield* pairWith(left, right);
  const ofLeft = yield* pairWith(right, left);
  const found = [...Object.entries(ofRight), ...Object.entries(ofLeft)];
  if (found.length === 0) return versions;

  const joined = [joinTwins(target, left, ofLeft), joinTwins(target, right, ofRight), base] as const;
  const [own, other, common] = withCommonIds(joined, found);
  const withSaid = (one: Document, another: Document): Document => ({
    ...one,
    model: takeSaidCardinalities(target, { model: one.model, other: another.model, base: common.model }),
  });
  return [withSaid(own, other), withSaid(other, own), common];
}

/**
 * Creates a function that lists the ids in a version. Versions share most entities of a large model: what is the same in all
 * of them needn't be looked into.
 */
export const createIdLister = (versions: readonly Document[]): ((version: Document) => IdSet) => {
  const isShared = (entity: Entity): boolean =>
    versions.every(({ model }) => indexById(model.collections).get(entity.id) === entity);
  return memoize(({ model }: Document): IdSet => {
    const { collections = [] } = model;
    const changed = collections.filter((entity) => !isShared(entity));
    return collectIds({ ...model, collections: changed }, new Set(collections.map(({ id }) => id)));
  });
};
