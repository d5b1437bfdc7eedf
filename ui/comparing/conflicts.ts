import type { ComparedRow, Decision, PropertyDifference } from '../../compare/visual/comparison.ts';
import { listEnds } from '../../compare/visual/propertyEnds.ts';
import type { ShownFile } from './comparing.ts';

type Decided = Pick<ShownFile, 'decisions' | 'startingDecisions'>;

/** Whether changes of both sides meet in an object, and nobody has decided between them yet. */
export const isUndecided = ({ decisions, startingDecisions }: Decided, row: ComparedRow): boolean => {
  if (!row.isConflict) return false;
  const decision = decisions.get(row.key);
  // One property may be decided, and another one not.
  return decision === startingDecisions.get(row.key) || listOpen(row, decision).length > 0;
};

/**
 * The keys of the properties in which changes of both sides meet. What only one of them has changed is decided from the
 * start.
 */
export const listConflicts = ({ proposals }: Pick<ShownFile, 'proposals'>, row: ComparedRow): readonly string[] =>
  row.isConflict ? listOpen(row, proposals.get(row.key)) : [];

/** Those of them that nobody has decided yet. */
export const listUndecided = (file: Decided & Pick<ShownFile, 'proposals'>, row: ComparedRow): readonly string[] => {
  const conflicts = listConflicts(file, row);
  const decision = file.decisions.get(row.key);
  // Where the sides were exchanged, what nobody has decided is written down, too.
  if (decision === file.startingDecisions.get(row.key)) return conflicts;
  const open = new Set(listOpen(row, decision));
  return conflicts.filter((key) => open.has(key));
};

/** Whether a property, or a part of it, is among those with these keys. */
export const isAmong = (keys: readonly string[], { key, decidedBy = key }: PropertyDifference): boolean =>
  keys.some((each) => each === decidedBy || each.startsWith(`${decidedBy}/`));

/** The properties that a decision says nothing about. */
const listOpen = (
  { left, right, properties }: ComparedRow,
  { resolution, properties: decided = {} }: Decision = {},
): readonly string[] => {
  if (!left || !right || resolution !== undefined) return [];
  const keys = Object.keys(decided);
  return properties
    .filter(({ decidedBy }) => decidedBy === undefined)
    .flatMap(listEnds)
    .filter((end) => !keys.some((key) => end === key || end.startsWith(`${key}/`)));
};
