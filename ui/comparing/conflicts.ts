import type { ComparedRow, Decision } from '../../compare/visual/comparison.ts';
import { listEnds } from '../../compare/visual/propertyEnds.ts';
import type { ShownFile } from './comparing.ts';

/**
 * The keys of the properties in which changes of both sides meet. What only one of them has changed is decided from the
 * start.
 */
export const listConflicts = (
  { startingDecisions }: Pick<ShownFile, 'startingDecisions'>,
  row: ComparedRow,
): readonly string[] => {
  if (!row.isConflict || !row.left || !row.right) return [];
  return listOpen(row, startingDecisions.get(row.key));
};

/** The properties that a decision says nothing about. */
export const listOpen = ({ properties }: ComparedRow, decision: Decision | undefined): readonly string[] => {
  const decided = Object.keys(decision?.properties ?? {});
  return properties
    .filter(({ decidedBy }) => decidedBy === undefined)
    .flatMap(listEnds)
    .filter((end) => !decided.some((key) => end === key || end.startsWith(`${key}/`)));
};
