import type { ChosenSide, Comparison, Decision, Decisions } from '../../compare/visual/comparison.ts';
import { getDifferenceResolution, getMoveResolution, getPropertyResolution } from '../../compare/visual/decisions.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { isRecordOrList } from '../../common/records.ts';
import { listEnds } from '../../compare/visual/propertyEnds.ts';

interface Swap {
  readonly before: Comparison;
  readonly after: Comparison;
  readonly decisions: Decisions;
}

/**
 * The decisions that make the same model of two exchanged sides. What nobody has decided is written down, too: it would
 * come from the other side now.
 */
export const swapDecisions = ({ before, after, decisions }: Swap): Decisions => {
  const rows = new Map(before.differences.map((row) => [row.path.join('/'), row]));
  // Both comparisons go by the ids of their left side.
  const ids = pairIds(after.left, before.right);
  const swapped = new Map<string, Decision>();
  for (const { key, path, left, right, types, properties } of after.differences) {
    const row = rows.get(path.map((id) => ids.get(id) ?? id).join('/'));
    if (!row) continue;
    swapped.set(key, {
      ...(!(left && right) && { resolution: getDifferenceResolution(decisions, row) }),
      ...(types.includes('moved') && { moved: !getMoveResolution(decisions, row) }),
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
