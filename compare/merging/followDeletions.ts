import { atOnce } from '../../common/breathe.ts';
import { withoutItems } from '../../formats/deletion/withoutItems.ts';
import type { Document } from '../../model/document.ts';
import type { IdPath } from '../../model/ids.ts';
import { isThere } from '../../modelling/navigation.ts';
import { compareModelObjects } from '../visual/compareModels.ts';
import type { ComparedRow, Comparison, Decision, Decisions, PropertyDifference } from '../visual/comparison.ts';
import { getDifferenceResolution, withLeftOut } from '../visual/decisions.ts';
import { isAlike } from '../visual/isAlike.ts';

/**
 * What one side has lost by deleting objects is no change of its own: it follows the answer about them. So an object
 * that is kept comes back with its keys, checks, relationships and columns in views, and one that isn't takes along what
 * the other side has added to it.
 */
export const followDeletions = (
  comparison: Comparison,
  decisions: Decisions,
  rows: readonly ComparedRow[],
): Decisions => {
  const changed = new Map(decisions);
  for (const keeper of ['left', 'right'] as const) {
    const ofKeeper = rows.filter((row) => isOnlyOn(row, keeper) && !isMember(row));
    for (const isKept of [true, false]) {
      const answered = ofKeeper.filter((row) => getDifferenceResolution(decisions, row) === isKept);
      if (answered.length > 0) follow(changed, { comparison, answered, keeper, isKept });
    }
  }
  return changed;
};

const isOnlyOn = ({ left, right, elsewhere, heldBy, goesWith }: ComparedRow, side: 'left' | 'right'): boolean =>
  (side === 'left' ? left && !right : right && !left) === true && elsewhere === undefined && !heldBy && !goesWith;

/** Diagram views have rows for what they show, with keys of their own. */
const isMember = ({ key, path, item }: ComparedRow): boolean => path.length === 1 && key !== item.id;

interface Answer {
  readonly comparison: Comparison;
  readonly answered: readonly ComparedRow[];
  /** The side that has these objects. */
  readonly keeper: 'left' | 'right';
  readonly isKept: boolean;
}

const follow = (decisions: Map<string, Decision>, { comparison, answered, keeper, isKept }: Answer): void => {
  const { base } = comparison;
  const paths = answered.map(({ path }) => path);
  const own = new Set(answered.map(({ key }) => key));
  // The common version tells what the deletion took, the other one what it would take there.
  const losses = [base, comparison[keeper]].map((version) =>
    version ? listLosses(comparison, version, paths) : noRows,
  );
  for (const row of withLeftOut(comparison).differences) {
    if (own.has(row.key)) continue;
    for (const lost of losses) {
      const loss = lost.get(row.elsewhere === undefined ? row.key : nameMoved(row));
      const decision = loss && decide(row, loss, { keeper, isKept });
      if (decision) decisions.set(row.key, mergeDecisions(decisions.get(row.key), decision));
    }
  }
};

const mergeDecisions = (before: Decision | undefined, decision: Decision): Decision => ({
  ...before,
  ...decision,
  ...(decision.properties && { properties: { ...before?.properties, ...decision.properties } }),
});

/** What the answer means for another object, or for its properties. Nothing where the deletion took something else. */
const decide = (
  row: ComparedRow,
  loss: ComparedRow,
  { keeper, isKept }: Pick<Answer, 'keeper' | 'isKept'>,
): Decision | undefined => {
  const other = otherSide[keeper];
  const side = isKept ? keeper : other;
  if (row.elsewhere !== undefined) return { resolution: isKept === (row[keeper] !== undefined) };
  if (isOnlyOn(row, keeper)) return loss.types.includes('deleted') ? { resolution: isKept } : undefined;

  const isMoved = loss.types.includes('moved') && row.types.includes('moved');
  const ends = listLostEnds(row, loss, other).map((key) => [key, side] as const);
  if (!isMoved && ends.length === 0) return undefined;
  return {
    ...(isMoved && { moved: side === 'right' }),
    ...(ends.length > 0 && { properties: Object.fromEntries(ends) }),
  };
};

const otherSide = { left: 'right', right: 'left' } as const;

type Rows = ReadonlyMap<string, ComparedRow>;

const noRows: Rows = new Map();

/** What the version loses with these objects. */
const listLosses = ({ target }: Comparison, version: Document, paths: readonly IdPath[]): Rows => {
  const present = paths.filter((path) => isThere(version.model, path));
  if (present.length === 0) return noRows;

  const model = withoutItems({ target, model: version.model }, present);
  const { differences } = atOnce(compareModelObjects({ target, left: version, right: { ...version, model } }));
  return new Map(differences.map((row) => [row.elsewhere === undefined ? row.key : nameMoved(row), row]));
};

/** An object with another parent on each side has a row in both places. Which of them has which key depends on the sides. */
const nameMoved = ({ item }: ComparedRow): string => `${item.id} elsewhere`;

/** The properties in which a side has exactly what the deletion leaves. */
const listLostEnds = (row: ComparedRow, loss: ComparedRow, side: 'left' | 'right'): readonly string[] => {
  const left = new Map(loss.properties.flatMap(listEnds).map(({ key, currentValue }) => [key, currentValue]));
  return row.properties
    .flatMap(listEnds)
    .filter(
      ({ key, oldValue, currentValue }) =>
        left.has(key) && isAlike(left.get(key), side === 'left' ? oldValue : currentValue),
    )
    .map(({ key }) => key);
};

const listEnds = (difference: PropertyDifference): readonly PropertyDifference[] =>
  difference.parts?.length ? difference.parts.flatMap(listEnds) : [difference];
