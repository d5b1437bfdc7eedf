import type { ComparedRow, Decision, PropertyDifference } from '../../compare/visual/comparison.ts';
import { listEnds } from '../../compare/visual/propertyEnds.ts';
import type { ShownFile } from './comparing.ts';

type Decided = Pick<ShownFile, 'decisions' | 'startingDecisions'>;

/** Whether changes of both sides meet in an object, and nobody has decided between them yet. */
export const isUndecided = ({ decisions, startingDecisions }: Decided, row: ComparedRow): boolean => {
  if (!row.isConflict) return false;
  // The former place of an object that has moved is decided with the present one.
  const { key, movedTo = key } = row;
  const decision = decisions.get(movedTo);
  // One property may be decided, and another one not.
  return decision === startingDecisions.get(movedTo) || listOpen(row, decision).length > 0;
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

/** What an answer is about: where changes of both sides meet, and there first what is still open. */
export const listAsked = (file: Decided & Pick<ShownFile, 'proposals'>, row: ComparedRow): readonly string[] => {
  const open = listUndecided(file, row);
  return open.length > 0 ? open : listConflicts(file, row);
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
