import type { Sliced } from '../../common/breathe.ts';
import type { Document } from '../../model/document.ts';
import { getAssociatedId, type Id, type IdMap } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { collectIds, replaceIdsByMap } from '../../model/replaceIds.ts';
import { isReference } from '../../modelling/navigation.ts';
import { deriveRead } from './deriveRead.ts';
import { createIdLister, joinAdded } from './joinAdded.ts';
import { withFormerJoined } from './joinTwins.ts';
import { pairModels } from './pairAdded.ts';
import { withSameUpdates } from './sameUpdates.ts';
import { withReadByBoth } from './restoreRead.ts';
import { determineMatching, pairObjects } from '../visual/alignIds.ts';
import { withCommonIds } from '../visual/commonIds.ts';
import type { ComparisonRequest } from '../visual/comparison.ts';

interface SameObjects<Base> {
  readonly left: Document;
  readonly right: Document;
  readonly base: Base;
  /** All ids in the base, but for those in entities that are the same in all versions. */
  readonly baseIds: ReadonlySet<Id>;
}

/**
 * All versions with one id for each object. Two people may have read one database, or added the same table or column,
 * each under ids of its own: the merged model would have all that twice, and nobody would be asked about what differs in
 * it. Which id stays doesn't depend on who merges.
 */
export function* findSameObjects<Base extends Document>(
  { target, left: ours, right: theirs, options: { matching = 'id' } = {} }: ComparisonRequest,
  ancestor: Base,
): Sliced<SameObjects<Base>> {
  const [one, another, origin] = yield* withSameUpdates(
    target,
    withCommonIds(withFormerJoined(target, [ours, theirs, ancestor] as const)),
  );
  const derived = { left: deriveRead(target, one, another), right: deriveRead(target, another, one) };
  yield;
  const [left, given, former] = yield* joinAdded(target, [derived.left, derived.right, origin]);
  const versions = { left: left.model, right: given.model, base: former.model };
  const base = { ...former, model: yield* withReadByBoth(target, versions) };
  yield;
  const takenOver = pairTakenOver({ ...versions, base: base.model });
  const right = replaceIds(takenOver, given);
  const listIds = createIdLister([base, left, right]);
  const ofLeft = listIds(left);
  const ofRight = listIds(right);
  const ofBase = listIds(base);
  yield;
  // What was deleted and created anew under its name has another id on that side.
  const replacedByLeft = yield* pairModels({
    target,
    own: { model: left.model, taken: [ofBase, ofRight] },
    other: { model: base.model, taken: [ofLeft] },
  });
  const known = replaceIds(replacedByLeft, base);
  const renamed = replaceIds(replacedByLeft, right);
  const ofKnown = listIds(known);
  const replacedByRight = yield* pairModels({
    target,
    own: { model: known.model, taken: [listIds(renamed)] },
    other: { model: renamed.model, taken: [ofKnown, ofLeft] },
  });
  const followed = replaceIds(replacedByRight, renamed);
  const areApart = matching !== 'id' && determineMatching(left.model, followed.model) !== 'id';
  const matched = areApart ? yield* pairObjects({ target, left, right: followed, matching }) : {};
  const found = [takenOver, replacedByLeft, replacedByRight, matched].flatMap((idMap) =>
    Object.entries(idMap).filter(([id, ownId]) => id !== ownId && (!areApart || ofLeft.has(ownId))),
  );
  if (found.length === 0) return { left, right, base, baseIds: ofBase };

  const [own, other, common] = withCommonIds([left, replaceIds(matched, followed), known] as const, found);
  return { left: own, right: other, base: common, baseIds: listIds(common) };
}

const replaceIds = <Version extends Document>(idMap: IdMap, document: Version): Version =>
  Object.keys(idMap).length > 0 ? replaceIdsByMap(idMap, document) : document;

/**
 * One person may have given a derived entity its content, and the other one may have broken the link with its source:
 * the ids of the first are made of those that the second has kept. From ids of the right version to those of the left.
 */
const pairTakenOver = ({ left, right, base }: Readonly<Record<'left' | 'right' | 'base', Model>>): IdMap => {
  const pairs = (base.collections ?? []).filter(isReference).flatMap(({ id }) => {
    const [own, other] = [left, right].map(({ collections }) => indexById(collections).get(id));
    if (!own || !other || isReference(own) || isReference(other)) return [];

    const ofOwn = collectIds(own);
    const ofOther = collectIds(other);
    return [...ofOwn, ...ofOther].flatMap((keptId): readonly (readonly [Id, Id])[] => {
      if (ofOwn.has(keptId) && ofOther.has(keptId)) return [];

      const madeId = getAssociatedId(keptId, id);
      if (ofOwn.has(keptId)) return ofOther.has(madeId) ? [[madeId, keptId]] : [];
      return ofOwn.has(madeId) ? [[keptId, madeId]] : [];
    });
  });
  if (pairs.length === 0) return {};

  // Where another entity has such an id, or a definition that is still there, each keeps its own.
  const idMap = Object.fromEntries(pairs);
  const inEntities = collectIds(right.collections);
  const inDefinitions = collectIds(right.vodaravoDefinitions);
  const canChange = ([id, ownId]: readonly [Id, Id]): boolean =>
    !inDefinitions.has(id) && (!inEntities.has(ownId) || Object.hasOwn(idMap, ownId));
  return Object.fromEntries(pairs.filter(canChange));
};
