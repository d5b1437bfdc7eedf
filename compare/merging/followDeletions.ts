import type { Sliced } from '../../common/breathe.ts';
import { withoutItems } from '../../formats/deletion/withoutItems.ts';
import type { Document } from '../../model/document.ts';
import { indexById } from '../../model/indexById.ts';
import { pick } from '../../model/objects.ts';
import { queryKeys, relationshipEndKeys } from '../../model/propertyRoles.ts';
import { isAddedInReference } from '../../model/referenceDiff.ts';
import { isThere } from '../../modelling/navigation.ts';
import { compareModelObjects } from '../visual/compareModels.ts';
import type { ComparedRow, Comparison, Decision, Decisions } from '../visual/comparison.ts';
import { decideBelow, getDifferenceResolution, withLeftOut } from '../visual/decisions.ts';
import { isAlike } from '../visual/isAlike.ts';
import { listEndDifferences } from '../visual/propertyEnds.ts';
import { getOwnRows } from '../visual/rows.ts';
import { isConsequence } from './consequences.ts';
import { listIds } from './movedFields.ts';

/**
 * What one side has lost by deleting objects is no change of its own: it follows the answer about them. So an object
 * that is kept comes back with its keys, checks, relationships and columns in views, and one that isn't takes along what
 * the other side has added to it. The same goes for one that a side has moved: where it stays, it has what it had.
 */
export function* followDeletions(
  comparison: Comparison,
  decisions: Decisions,
  rows: readonly ComparedRow[],
): Sliced<Decisions> {
  const { differences } = withLeftOut(comparison);
  const otherPlaces = new Set(rows.flatMap(listOtherPlaces));
  const all = otherPlaces.size > 0 ? [...rows, ...differences.filter(({ key }) => otherPlaces.has(key))] : rows;
  let changed = decisions;
  for (const keeper of ['left', 'right'] as const) {
    const listAnswered = (among: readonly ComparedRow[], isKept: boolean) =>
      among.filter(
        (row) =>
          (isOnlyOn(row, keeper) || isMovedFrom(comparison, row, keeper)) &&
          getDifferenceResolution(changed, row) === isKept,
      );
    const kept = listAnswered(all, true);
    const gone = listAnswered(all, false);
    const before = changed;
    changed = yield* follow(
      { comparison, decisions: changed, among: differences },
      { answered: kept, keeper, isKept: true },
    );
    // What comes back with one object may still need another one that is gone.
    const back = differences.filter(({ key }) => changed.get(key) !== before.get(key));
    const others = back.length > 0 ? listAnswered(differences, false) : [];
    changed = yield* follow(
      { comparison, decisions: changed, among: back },
      { answered: others, keeper, isKept: false },
    );
    changed = yield* follow(
      { comparison, decisions: changed, among: differences },
      { answered: gone, keeper, isKept: false },
    );
  }
  return changed;
}

/** What lies in an object that is answered may have come there from another one. */
const listOtherPlaces = (row: ComparedRow): readonly string[] => [
  ...(row.elsewhere === undefined ? [] : [row.elsewhere]),
  ...getOwnRows(row).flatMap(listOtherPlaces),
];

const isOnlyOn = ({ left, right, elsewhere, heldBy, goesWith }: ComparedRow, side: 'left' | 'right'): boolean =>
  (side === 'left' ? left && !right : right && !left) === true && elsewhere === undefined && !heldBy && !goesWith;

/** Whether the side has the object still in its former place, and the other one elsewhere. */
const isMovedFrom = ({ base }: Comparison, { elsewhere, path, ...row }: ComparedRow, side: 'left' | 'right'): boolean =>
  elsewhere !== undefined && row[side] !== undefined && base !== undefined && isThere(base.model, path);

interface Answer {
  readonly answered: readonly ComparedRow[];
  /** The side that has these objects. */
  readonly keeper: 'left' | 'right';
  readonly isKept: boolean;
}

interface Deciding {
  readonly comparison: Comparison;
  readonly decisions: Decisions;
  /** The rows that may follow the answer. */
  readonly among: readonly ComparedRow[];
}

function* follow({ comparison, decisions, among }: Deciding, { answered, keeper, isKept }: Answer): Sliced<Decisions> {
  // Diagram views have rows for what they show, with keys of their own.
  const own = answered.filter(({ key, path, item }) => path.length > 1 || key === item.id);
  if (own.length === 0 || among.length === 0) return decisions;

  // The common version tells what the deletion took, the other one what it would take there. That follows a move.
  const deleted = own.filter(({ elsewhere }) => isKept || elsewhere === undefined);
  const losses: ReadonlyMap<string, ComparedRow>[] = [];
  if (comparison.base) losses.push(yield* listLosses(comparison, comparison.base, own));
  losses.push(yield* listLosses(comparison, comparison[keeper], deleted));
  const decided = new Set(answered.map(({ key }) => key));
  const changed = new Map(decisions);
  for (const row of among) {
    // What is so anyway needs no decision: it would go with others that are decided later.
    const isSo = isOnlyOn(row, keeper) && getDifferenceResolution(changed, row) === isKept;
    if (isSo || decided.has(row.key)) continue;
    for (const lost of losses) {
      const loss = lost.get(row.elsewhere === undefined ? row.key : nameMoved(row));
      const decision = loss && decide(comparison, { row, loss }, { keeper, isKept });
      if (decision) changed.set(row.key, mergeDecisions(changed.get(row.key), decision));
      // All that lies in an object comes or goes with it.
      if (decision?.resolution !== undefined) decideBelow(changed, row, decision.resolution);
    }
  }
  return changed;
}

const mergeDecisions = (before: Decision | undefined, decision: Decision): Decision => ({
  ...before,
  ...decision,
  ...(decision.properties && { properties: { ...before?.properties, ...decision.properties } }),
});

interface Loss {
  readonly row: ComparedRow;
  /** What the deletion does to the same object. */
  readonly loss: ComparedRow;
}

/** What the answer means for another object, or for its properties. Nothing where the deletion took something else. */
const decide = (
  comparison: Comparison,
  { row, loss }: Loss,
  { keeper, isKept }: Pick<Answer, 'keeper' | 'isKept'>,
): Decision | undefined => {
  const side = isKept ? keeper : otherSide[keeper];
  if (row.elsewhere !== undefined) return { resolution: isKept === (row[keeper] !== undefined) };
  if (isOnlyOn(row, keeper)) {
    // What was added to a reference is its own, and stays without the definition. So does a relationship that has left the
    // deleted object with its column.
    const [before, now] = [loss, row].map(({ item }) => pick(item, relationshipEndKeys));
    const isOwn = isAddedInReference(row.item) || !(isKept || isAlike(before, now));
    return loss.types.includes('deleted') && !isOwn ? { resolution: isKept } : undefined;
  }

  const isMoved = loss.types.includes('moved') && row.types.includes('moved');
  const isInBase = indexById(comparison.base?.model.views).has(row.item.id);
  const ends = [
    ...listLostEnds(comparison, { row, loss }, { keeper, isKept }).filter((key) => !isInBase || !queryKeys.has(key)),
    ...listLostQueries(comparison, { row, loss }, otherSide[side]),
  ].map((key) => [key, side] as const);
  if (!isMoved && ends.length === 0) return undefined;
  return {
    ...(isMoved && { moved: side === 'right' }),
    ...(ends.length > 0 && { properties: Object.fromEntries(ends) }),
  };
};

const otherSide = { left: 'right', right: 'left' } as const;

/** What the version loses with these objects. */
function* listLosses(
  { target }: Comparison,
  version: Document,
  rows: readonly ComparedRow[],
): Sliced<ReadonlyMap<string, ComparedRow>> {
  const present = rows.flatMap(({ path }) => (isThere(version.model, path) ? [path] : []));
  if (present.length === 0) return new Map();

  const model = withoutItems({ target, model: version.model }, present);
  yield;
  const { differences } = yield* compareModelObjects({ target, left: version, right: { ...version, model } });
  return new Map(differences.map((row) => [row.elsewhere === undefined ? row.key : nameMoved(row), row]));
}

/** An object with another parent on each side has a row in both places. Which of them has which key depends on the sides. */
const nameMoved = ({ item }: ComparedRow): string => `${item.id} elsewhere`;

/**
 * The properties of a view that hold its query, where the deletion changes that. What a side has written there is its own,
 * and no part of the answer. Otherwise the query goes along, also where somebody has given other fields other names.
 */
const listLostQueries = (
  { target, base, left, right }: Comparison,
  { row, loss }: Loss,
  refused: 'left' | 'right',
): readonly string[] => {
  const before = indexById(base?.model.views).get(row.item.id);
  const keys = row.properties.flatMap(({ key }) => (queryKeys.has(key) ? key : []));
  const isLost = keys.some((key) => loss.properties.some((each) => each.key === key));
  if (!base || !before || !isLost) return [];
  const version = refused === 'left' ? left : right;
  return isConsequence({ target, left: base, right: version }, { left: before, right: row[refused] }) ? keys : [];
};

/**
 * The properties in which a side has exactly what the deletion leaves. Where that goes, nobody has changed them besides. An
 * index that the side has taken along to another table comes back with its columns.
 */
const listLostEnds = (
  comparison: Comparison,
  { row, loss }: Loss,
  { keeper, isKept }: Pick<Answer, 'keeper' | 'isKept'>,
): readonly string[] => {
  const lost = new Map(loss.properties.flatMap(listEndDifferences).map((each) => [each.key, each]));
  const present = listIds(comparison[otherSide[keeper]].model);
  return row.properties
    .flatMap(listEndDifferences)
    .filter(({ key, id = '', oldValue, currentValue }) => {
      const [kept, left] = keeper === 'left' ? [oldValue, currentValue] : [currentValue, oldValue];
      const isTakenAlong = isKept && left === undefined && present.has(id);
      if (isTakenAlong && [...lost.keys()].some((each) => each.startsWith(`${key}/`))) return true;
      const end = lost.get(key);
      return end && isAlike(end.currentValue, left) && (isKept || isAlike(end.oldValue, kept));
    })
    .map(({ key }) => key);
};
