import type { ChosenSide, ComparedRow, Comparison, Decision, Decisions } from '../../compare/visual/comparison.ts';
import {
  getDifferenceResolution,
  getMoveResolution,
  getPropertyResolution,
  placeKey,
  withLeftOut,
} from '../../compare/visual/decisions.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { isRecordOrList } from '../../common/records.ts';
import { listEnds } from '../../compare/visual/propertyEnds.ts';
import { listOpen } from './conflicts.ts';

interface Swap {
  readonly before: Comparison;
  readonly after: Comparison;
  readonly decisions: Decisions;
}

/**
 * The decisions that make the same model of two exchanged sides. What nobody has decided is written down, too: it would
 * come from the other side now.
 */
export const swapDecisions = ({ decisions, ...comparisons }: Swap): Decisions => {
  const before = withLeftOut(comparisons.before);
  const after = withLeftOut(comparisons.after);
  const rows = new Map(before.differences.map((row) => [identify(row, row.left, row.right), row]));
  // Both comparisons go by the ids of their left side.
  const ids = pairIds(after.left, before.right);
  const movesTaken = new Map(
    before.differences.flatMap((row) =>
      row.types.includes('moved') ? [[nameList(row), getMoveResolution(decisions, row)] as const] : [],
    ),
  );
  const swapped = new Map<string, Decision>();
  for (const each of after.differences) {
    const { key, left, right, types, properties } = each;
    const row = rows.get(identify(each, right, left, ids));
    // If two neighbours have changed places, the other one counts as moved now.
    const isMoveTaken = row?.types.includes('moved')
      ? getMoveResolution(decisions, row)
      : (movesTaken.get(nameList(each, ids)) ?? true);
    const place = types.includes('moved') && { moved: !isMoveTaken };
    if (!row) {
      if (place) swapped.set(key, place);
      continue;
    }
    const met = row.isConflict ? listOpen(row, decisions.get(row.key)).filter((open) => open !== placeKey) : [];
    swapped.set(key, {
      ...(met.length > 0 && { met }),
      ...(!(left && right) && { resolution: getDifferenceResolution(decisions, row) }),
      ...place,
      ...(properties.length > 0 && {
        properties: Object.fromEntries(
          properties
            .flatMap(listEnds)
            .map((property) => [property, otherSides[getPropertyResolution(decisions, row, property)]]),
        ),
      }),
    });
  }
  return swapped;
};

/**
 * The way to an object may lead through the definition that one of the sides has for it. So it goes by its owner, and by
 * the sides that have it there: a field may have another parent on each.
 */
const identify = (
  { path: [owner = ''], item }: ComparedRow,
  left: unknown,
  right: unknown,
  ids: ReadonlyMap<Id, Id> = new Map(),
): string => [ids.get(owner) ?? owner, ids.get(item.id) ?? item.id, Boolean(left), Boolean(right)].join();

/** What an object has its place in. */
const nameList = ({ category, path }: ComparedRow, ids: ReadonlyMap<Id, Id> = new Map()): string =>
  [category, ...path.slice(0, -1).map((id) => ids.get(id) ?? id)].join();

const otherSides: Readonly<Record<ChosenSide, ChosenSide>> = { left: 'right', right: 'left', both: 'both' };

/** The ids of one version of a model by those of the other. Apart from them, both are the same. */
const pairIds = (one: Document, other: Document): ReadonlyMap<Id, Id> => {
  const pairs = new Map<Id, Id>();
  const visit = (from: unknown, to: unknown): void => {
    if (from === to || !isRecordOrList(from) || !isRecordOrList(to)) return;
    if (typeof from['id'] === 'string' && typeof to['id'] === 'string') pairs.set(from['id'], to['id']);
    for (const key of Object.keys(from)) visit(from[key], to[key]);
  };
  visit(one.model, other.model);
  return pairs;
};
