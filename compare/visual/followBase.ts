import type { Sliced } from '../../common/breathe.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { compareModelObjects } from './compareModels.ts';
import type {
  ChosenSide,
  ComparedRow,
  Comparison,
  ComparisonRequest,
  Decision,
  Decisions,
  PropertyDifference,
} from './comparison.ts';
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
  readonly rows: ReadonlyMap<string, ComparedRow>;
  /** What it has put into another entity or container. */
  readonly movedIds: ReadonlySet<Id>;
  /** Siblings that it has put into another order. */
  readonly reordered: ReadonlySet<string>;
}

interface BothChanges {
  readonly left: Changes;
  readonly right: Changes;
}

const indexChanges = ({ root }: Comparison): Changes => {
  const rows = new Map<string, ComparedRow>();
  const movedIds = new Set<Id>();
  const reordered = new Set<string>();
  const visit = (row: ComparedRow): void => {
    const { types, below, item, elsewhere, movedTo, children = [] } = row;
    if (movedTo === undefined && types.length + below.length > 0) {
      // One that has another parent now was in one place before.
      if (elsewhere === undefined || row.left) rows.set(identify(row), row);
      if (elsewhere !== undefined || isInOtherContainer(row)) movedIds.add(item.id);
    }
    const isReordered = children.some((child) => child.types.includes('moved') && !isInOtherContainer(child));
    for (const child of isReordered ? children : []) reordered.add(identify(child));
    children.forEach(visit);
  };
  visit(root);
  return { rows, movedIds, reordered };
};

/** Each comparison may lead to a field through another definition. In its entity it stands once. */
const identify = ({ key, path, item }: ComparedRow): string =>
  path.length > 1 ? `${path[0]} ${item.id}` : key.replace(/ before$/, '');

const isInOtherContainer = ({ left, right, types }: ComparedRow): boolean =>
  types.includes('moved') && (left?.['bucketId'] || '') !== (right?.['bucketId'] || '');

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
  const { left, right, item, elsewhere, types } = row;
  const hasOtherHolder = elsewhere !== undefined || isInOtherContainer(row);
  const isMovedBy = ({ movedIds, reordered }: Changes): boolean =>
    hasOtherHolder ? movedIds.has(item.id) : reordered.has(identify(row));
  const isMovedHere = isMovedBy(changes.left) && !isMovedBy(changes.right);
  // An object that has two places stands where the side has put it that moved it.
  if (elsewhere !== undefined) return isMovedHere ? { resolution: left !== undefined } : undefined;

  const [own, other] = [changes.left, changes.right].map(({ rows }) => rows.get(identify(row)));
  if (!left || !right) {
    const isDeletion = (left ? other : own)?.types.includes('deleted') ?? false;
    return isDeletion ? { resolution: false } : undefined;
  }
  const properties = row.properties.flatMap((difference) =>
    decideProperty(difference, own?.properties, other?.properties),
  );
  return {
    ...(types.includes('moved') && isMovedHere && { moved: false }),
    ...(properties.length > 0 && { properties: Object.fromEntries(properties) }),
  };
};

/** From the side that has changed it; where both have, part by part. */
const decideProperty = (
  { key, parts = [] }: PropertyDifference,
  ownChanges: readonly PropertyDifference[] = [],
  otherChanges: readonly PropertyDifference[] = [],
): readonly (readonly [string, ChosenSide])[] => {
  const [own, other] = [ownChanges, otherChanges].map((changes) => changes.find((each) => each.key === key));
  if (own && other) return parts.flatMap((part) => decideProperty(part, own.parts, other.parts));
  if (own) return [[key, 'left']];
  return other ? [[key, 'right']] : [];
};
