import type { Sliced } from '../../common/breathe.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { compareModelObjects } from './compareModels.ts';
import { takeSide } from './decisions.ts';
import type { ComparedRow, Comparison, ComparisonRequest, Decision, Decisions } from './comparison.ts';
import { followLayout } from './followLayout.ts';
import { listEnds } from './propertyEnds.ts';

export interface FollowedComparison {
  /** Only what both sides have changed is in conflict. */
  readonly comparison: Comparison;
  /** Each change as the side has it that made it. */
  readonly decisions: Decisions;
}

/** Compares two versions that come from a third one, which tells who has changed what. */
export function* followBase(request: ComparisonRequest, base: Document): Sliced<FollowedComparison> {
  const { target, left, right, options } = request;
  const changes = {
    left: indexChanges(yield* compareModelObjects({ target, left: base, right: left })),
    right: indexChanges(yield* compareModelObjects({ target, left: base, right })),
  };
  const conflicts = findConflicts(changes);
  const comparison = yield* compareModelObjects({
    ...request,
    left: { ...left, layout: followLayout(base.layout, left.layout, right.layout) },
    options: { ...options, guidsToTreatAsGitConflicts: conflicts },
  });
  return { comparison, decisions: followChanges(comparison, changes) };
}

/** What one side has made of the base, by the keys of the rows. */
type Changes = ReadonlyMap<string, ComparedRow>;

interface BothChanges {
  readonly left: Changes;
  readonly right: Changes;
}

const indexChanges = ({ root }: Comparison): Changes => {
  const changes = new Map<string, ComparedRow>();
  const visit = (row: ComparedRow): void => {
    if (row.movedTo === undefined && row.types.length + row.below.length > 0) changes.set(row.key, row);
    row.children?.forEach(visit);
  };
  visit(root);
  return changes;
};

const findConflicts = ({ left, right }: BothChanges): readonly Id[] =>
  [...left].flatMap(([key, own]) => {
    const other = right.get(key);
    return other && own.category !== 'heading' && clash(own, other) ? own.item.id : [];
  });

const clash = (own: ComparedRow, other: ComparedRow): boolean => {
  // Taken away here, and changed there.
  if (own.types.includes('deleted') || other.types.includes('deleted')) return !isEachDeleted(own, other);
  if (own.types.includes('moved') && other.types.includes('moved')) return true;
  const keys = new Set(own.properties.flatMap(listEnds));
  return other.properties.flatMap(listEnds).some((key) => keys.has(key));
};

const isEachDeleted = (...rows: readonly ComparedRow[]): boolean =>
  rows.every(({ types }) => types.includes('deleted'));

const followChanges = (comparison: Comparison, changes: BothChanges): Decisions => {
  const wholly = { left: takeSide(comparison, 'left'), right: takeSide(comparison, 'right') };
  const decisions = new Map<string, Decision>();
  const visit = (row: ComparedRow, above: Side | undefined): void => {
    const [own, other] = [changes.left.has(row.key), changes.right.has(row.key)];
    // What lies in a new object, or in one of another type, came with it.
    const side = own && other ? undefined : own ? 'left' : other ? 'right' : above;
    const decision = side ? wholly[side].get(row.key) : joinChanges(row, changes);
    if (row.types.length > 0 && row.movedTo === undefined && decision) decisions.set(row.key, decision);
    for (const child of row.children ?? []) visit(child, side);
  };
  visit(comparison.root, undefined);
  return decisions;
};

type Side = 'left' | 'right';

/** Both sides have changed the object. Where they differ in the same thing, the right one counts at first. */
const joinChanges = (row: ComparedRow, { left, right }: BothChanges): Decision => {
  // One has deleted it, which must not take away what the other has done.
  if (!row.left || !row.right) return { resolution: true };

  const [own, other] = [left.get(row.key), right.get(row.key)];
  const changed = new Set(other?.properties.flatMap(listEnds));
  return {
    moved: other?.types.includes('moved') || !own?.types.includes('moved'),
    properties: Object.fromEntries(
      row.properties.flatMap(listEnds).map((key) => [key, changed.has(key) ? 'right' : 'left']),
    ),
  };
};
