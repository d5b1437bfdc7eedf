import { memoizeFew } from '../../common/memoize.ts';
import { isEqual } from '../../common/records.ts';
import type { Definition } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getTopItems } from '../../model/modelParts.ts';
import { collectIds } from '../../model/replaceIds.ts';
import {
  digestPlace,
  digestValue,
  getLastReading,
  getPlaceOfEntry,
  getSourceNotes,
  splitDigest,
  type Statement,
} from '../../model/sourceDigest.ts';

// Two people may have read the same source, each on a branch of their own. Both have the same objects then, under the same
// ids, which are made of its names. What it has told stands in the notes of both models, as digests: no value can be read
// from these, but they tell which of the present values are the source's. All others are edits.

type Sides = readonly [earlier: Model, later: Model];

export interface ReadByBoth {
  readonly base: Model;
  /** Of two versions of a source, both have read the earlier one. What the later one says anew is a change of its side. */
  readonly sides: Sides;
  /** The definitions that only the one or the other side has. */
  readonly ownDefinitions: readonly ReadonlyMap<Id, Definition>[];
  /** Whether the common version has an item, wherever it stands there. */
  readonly wasThere: (id: Id) => boolean;
  /** Whether both have got this object since. One of them may have deleted it. */
  readonly isNew: (id: Id) => boolean;
  /** Whether both have read something new of an object that the common version has. */
  readonly isRetold: (id: Id) => boolean;
  readonly getTold: (id: Id) => Told;
}

/** What sources have said of one object. */
export interface Told {
  /** Whether both have read that. */
  readonly hasSaid: (statement: Statement) => boolean;
  /** Whether both have read that since the common version. */
  readonly hasSaidAnew: (statement: Statement) => boolean;
  /** Whether both have read anything about this place. */
  readonly hasToldOf: (place: string) => boolean;
  /** Whether either has read that. */
  readonly isNoted: (statement: Statement) => boolean;
  /** Tells in which order the source has what it says. */
  readonly findOrder: (place: string) => number;
}

/** Returns nothing if one of them hasn't read anything since the common version. */
export const findReadByBoth = ({
  left,
  right,
  base,
}: Readonly<Record<'left' | 'right' | 'base', Model>>): ReadByBoth | undefined => {
  const [notes, ...others] = [base, left, right].map(({ quorvelanMeta }) => quorvelanMeta?.sourceDigests);
  if (others.some((each) => isEqual(each, notes))) return undefined;

  const isLeftLater = getLastReading(right) < getLastReading(left);
  const sides = isLeftLater ? ([right, left] as const) : ([left, right] as const);
  const [known, ...present] = [base, ...sides].map(listTopIds);
  const hasRead = (side: Model, index: number, id: Id): boolean =>
    present[index]?.has(id) === true || Object.hasOwn(side.quorvelanMeta?.sourceDigests ?? {}, id);
  // Whoever has deleted an object has edited nothing in it, and notes no more what was read of it.
  const findTellers = (id: Id): Sides => {
    const [one, other] = sides;
    return [present[0]?.has(id) ? one : other, present[1]?.has(id) ? other : one];
  };
  let ids: ReadonlySet<Id> | undefined;
  return {
    base,
    sides,
    ownDefinitions: sides.map((side, index) => {
      const others = [base, sides[1 - index] ?? base].map(({ definitions }) => indexById(definitions?.properties));
      const own = side.definitions?.properties?.filter(({ id }) => !others.some((list) => list.has(id))) ?? [];
      return new Map(own.map((definition) => [definition.id, definition]));
    }),
    wasThere: (id) => (ids ??= collectIds(base)).has(id),
    isNew: (id) => !known?.has(id) && sides.every((side, index) => hasRead(side, index, id)),
    isRetold: (id) => findTellers(id).every((side) => !isEqual(getSourceNotes(side, id), getSourceNotes(base, id))),
    getTold: memoizeFew((id) => createTold({ base, sides: findTellers(id) }, id)),
  };
};

const listTopIds = (model: Model): ReadonlySet<Id> => new Set(getTopItems(model).map(({ id }) => id));

const createTold = ({ base, sides }: Pick<ReadByBoth, 'base' | 'sides'>, id: Id): Told => {
  const before = listSaid(base, id);
  const [earlier, later] = [listSaid(sides[0], id), listSaid(sides[1], id)];
  // Models of earlier versions don't tell who has read first. Then only what both have read is common.
  const isOrderKnown = getLastReading(sides[0]) !== getLastReading(sides[1]);
  const isIn = (said: Said, { place, value }: Statement): boolean =>
    said.get(digestPlace(place))?.has(digestValue(value)) === true;
  const hasSaid = (statement: Statement): boolean =>
    isIn(earlier, statement) && (isOrderKnown || isIn(later, statement));
  const hasNews = (place: string): boolean => {
    const known = before.get(digestPlace(place));
    return [...(later.get(digestPlace(place)) ?? [])].some((value) => !known?.has(value));
  };
  let order: ReadonlyMap<string, number> | undefined;
  return {
    hasSaid,
    hasSaidAnew: (statement) => hasSaid(statement) && !isIn(before, statement) && hasNews(statement.place),
    hasToldOf: (place) => [earlier, later].every((said) => said.has(digestPlace(place))),
    isNoted: (statement) => isIn(earlier, statement) || isIn(later, statement),
    findOrder: (place) =>
      (order ??= new Map([...earlier.keys()].map((each, index) => [each, index]))).get(digestPlace(place)) ?? -1,
  };
};

/** What was said of an object, by the places. Each source may have said something else there. */
type Said = ReadonlyMap<string, ReadonlySet<string>>;

const listSaid = (model: Model, id: Id): Said => {
  const entries = Object.values(getSourceNotes(model, id)).flatMap(splitDigest);
  return new Map(
    [...Map.groupBy(entries, getPlaceOfEntry)].map(([place, found]) => [
      place,
      new Set(found.map((entry) => entry.slice(place.length))),
    ]),
  );
};
