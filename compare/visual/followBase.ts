import type { Sliced } from '../../common/breathe.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { compareModelObjects } from './compareModels.ts';
import type { ChosenSide, ComparedRow, Comparison, ComparisonRequest, Decision, Decisions } from './comparison.ts';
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
  const decisions = new Map<string, Decision>();
  for (const row of comparison.differences) {
    const decision = row.isConflict && !(row.left && row.right) ? undefined : decide(row, changes);
    if (decision) decisions.set(row.key, decision);
  }
  return { comparison, decisions };
}

/** What one side has made of the base. */
interface Changes {
  /** By their keys. */
  readonly rows: ReadonlyMap<string, ComparedRow>;
  /** What it has put into another entity or container. */
  readonly movedIds: ReadonlySet<Id>;
}

interface BothChanges {
  readonly left: Changes;
  readonly right: Changes;
}

const indexChanges = ({ root }: Comparison): Changes => {
  const rows = new Map<string, ComparedRow>();
  const movedIds = new Set<Id>();
  const visit = (row: ComparedRow): void => {
    if (row.movedTo === undefined && row.types.length + row.below.length > 0) rows.set(row.key, row);
    if (row.elsewhere !== undefined) movedIds.add(row.item.id);
    row.children?.forEach(visit);
  };
  visit(root);
  return { rows, movedIds };
};

const findConflicts = ({ left, right }: BothChanges): readonly Id[] =>
  [...left.rows].flatMap(([key, own]) => {
    const other = right.rows.get(key);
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

/** Nothing where the change stays as every comparison has it. */
const decide = (row: ComparedRow, changes: BothChanges): Decision | undefined => {
  const [own, other] = [changes.left.rows.get(row.key), changes.right.rows.get(row.key)];
  if (row.elsewhere !== undefined) return decidePlace(row, changes);
  if (!row.left || !row.right) {
    const isDeletion = (row.left ? other : own)?.types.includes('deleted') ?? false;
    return isDeletion ? { resolution: false } : undefined;
  }
  const [ownKeys, otherKeys] = [own, other].map((change) => new Set(change?.properties.flatMap(listEnds)));
  const properties = Object.fromEntries(
    row.properties.flatMap(listEnds).flatMap((key): readonly (readonly [string, ChosenSide])[] => {
      const [isOwn, isOther] = [ownKeys?.has(key), otherKeys?.has(key)];
      return isOwn === isOther ? [] : [[key, isOwn ? 'left' : 'right']];
    }),
  );
  const isMovedHere = own?.types.includes('moved') && !other?.types.includes('moved');
  return {
    ...(isMovedHere && { moved: false }),
    ...(Object.keys(properties).length > 0 && { properties }),
  };
};

/** An object that has two places stands where the side has put it that moved it. */
const decidePlace = ({ item, left }: ComparedRow, changes: BothChanges): Decision | undefined =>
  changes.left.movedIds.has(item.id) && !changes.right.movedIds.has(item.id)
    ? { resolution: left !== undefined }
    : undefined;
