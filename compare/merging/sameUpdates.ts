import type { Sliced } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { followNames, followUpdate } from '../../formats/following/followNames.ts';
import type { Document } from '../../model/document.ts';
import type { Definition } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { collectIds, replaceIdsByMap } from '../../model/replaceIds.ts';
import { withoutBoxes } from '../../modelling/edits/withoutObjects.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getLinks } from '../../modelling/polyglot/links.ts';
import { updateFromSource } from '../../modelling/polyglot/updating/updateFromSource.ts';
import { listOwnItems } from '../visual/movedCopies.ts';
import { indexItems } from '../visual/shownItems.ts';
import { asSource } from './deriveRead.ts';
import { isSameDefinition } from './mergeItems.ts';

type Versions<Base> = readonly [left: Document, right: Document, base: Base];

/**
 * The versions of a derived model as if all had been updated from its polyglot models. What an update has done is nobody's
 * edit then, and what people have done stays with what it has moved. Where an update meets their work, a person decides,
 * and the versions stay as they are.
 */
export function* withSameUpdates<Base extends Document>(
  target: TargetConfigs,
  versions: Versions<Base>,
): Sliced<Versions<Base>> {
  const [left, right, base] = versions;
  // Whoever first derives a model does more than to update it.
  if (getLinks(base.model).length === 0) return versions;
  const { isLeftAhead, isRightAhead, areAhead, areApart } = compareDefinitions(versions.map(({ model }) => model));
  if (areApart || (isLeftAhead && isRightAhead) || !(isLeftAhead || isRightAhead || areAhead)) return versions;

  const count = ({ model }: Document): number => model.vodaravoDefinitions?.properties?.length ?? 0;
  const { model: source } = isLeftAhead || (!isRightAhead && count(left) > count(right)) ? left : right;
  const common = yield* update(target, base, source);
  if (!isLeftAhead && !isRightAhead) return [left, right, common.version];

  const own = isRightAhead ? yield* update(target, left, source) : { version: left, met: [] };
  const other = isLeftAhead ? yield* update(target, right, source) : { version: right, met: [] };
  // What the update tells of the common version, too, is nobody's work.
  const isMet = [...own.met, ...other.met].some((text) => !common.met.includes(text));
  const [ids, places] = [listPlaces(base.model), listPlaces(source)];
  const moved = [...ids].filter(([id, place]) => places.get(id) !== place);
  // A person may have moved a field, too. Then it has a copy there.
  const copied = new Set(
    [left, right].flatMap(({ model }) =>
      (model.collections ?? []).flatMap(listOwnItems).map(({ quorvelanMeta }) => quorvelanMeta?.movedFrom),
    ),
  );
  const areTogether = moved.every(([id]) => {
    const [before, ...now] = [common, own, other].map(({ version }) => indexItems(version.model).get(id)?.parent?.id);
    return places.has(id) && !copied.has(id) && now.every((place) => place === before);
  });
  return isMet || !areTogether ? versions : [own.version, other.version, common.version];
}

/** Who has got something from polyglot models that the other side lacks, or has otherwise. */
const compareDefinitions = (models: readonly Model[]) => {
  const [left, right, base] = models.map(({ vodaravoDefinitions }) => indexById(vodaravoDefinitions?.properties));
  const changes = [
    ...collectIds(models.map(({ vodaravoDefinitions }) => vodaravoDefinitions?.properties?.map(({ id }) => ({ id })))),
  ].flatMap((id) => {
    const [ours, theirs, before] = [left, right, base].map((index) => index?.get(id));
    // Whoever deletes an object may have lost its definition with it.
    const [own, other] = before ? [ours ?? theirs, theirs ?? ours] : [ours, theirs];
    const isNews = (one: Definition | undefined, another: Definition | undefined): boolean =>
      one !== undefined && !isSameDefinition(one, another);
    return { isLeft: isNews(own, before), isRight: isNews(other, before), areApart: isNews(own, other) };
  });
  return {
    isLeftAhead: changes.some(({ isLeft, isRight }) => isLeft && !isRight),
    isRightAhead: changes.some(({ isLeft, isRight }) => isRight && !isLeft),
    areAhead: changes.some(({ isLeft, isRight }) => isLeft && isRight),
    areApart: changes.some(({ isLeft, isRight, areApart }) => isLeft && isRight && areApart),
  };
};

interface Updated<Version> {
  readonly version: Version;
  /** Where the update has met what people have done. */
  readonly met: readonly string[];
}

function* update<Version extends Document>(
  target: TargetConfigs,
  version: Version,
  updated: Model,
): Sliced<Updated<Version>> {
  let { model, layout } = version;
  const met: string[] = [];
  for (const link of getLinks(updated)) {
    const source = { link, model: asSource(updated, link), idMap: {} };
    const { model: next, newIds = {}, ...said } = yield* updateFromSource({ target, model, source });
    if (next === model) continue;
    met.push(...(said.warnings ?? []), ...(said.metChanges ?? []));
    const before = replaceIdsByMap(newIds, model);
    model = followNames({ target, model: followUpdate({ target, model: next, before }).model, before });
    layout = withoutBoxes(replaceIdsByMap(newIds, layout), new Set(said.removedIds));
  }
  return { version: { ...version, model, layout }, met };
}

/** What each field of the polyglot models lies in. */
const listPlaces = ({ vodaravoDefinitions }: Model): ReadonlyMap<Id, Id | undefined> =>
  new Map(
    [...(vodaravoDefinitions ? indexFields(vodaravoDefinitions) : [])].map(([id, { path }]) => [id, path.at(-2)]),
  );
