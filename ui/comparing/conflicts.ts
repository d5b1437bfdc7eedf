import type { ComparedRow, Decision, PropertyDifference } from '../../compare/visual/comparison.ts';
import { placeKey } from '../../compare/visual/decisions.ts';
import { listEnds } from '../../compare/visual/propertyEnds.ts';
import type { ShownFile } from './comparing.ts';

type Decided = Pick<ShownFile, 'decisions' | 'startingDecisions' | 'proposals'>;

/** Whether changes of both sides meet in an object, and nobody has decided between them yet. */
export const isUndecided = (file: Decided, row: ComparedRow): boolean => {
  if (!row.isConflict) return false;
  // The former place of an object only asks where it stands.
  if (row.movedTo !== undefined) return listUndecided(file, row).length > 0;
  const decision = file.decisions.get(row.key);
  // One property may be decided, and another one not.
  return decision === file.startingDecisions.get(row.key) || listOpen(row, decision).length > 0;
};

/**
 * The keys of the properties in which changes of both sides meet, and that of the place if they have moved the object
 * apart. What only one of them has changed is decided from the start.
 */
export const listConflicts = ({ proposals }: Pick<ShownFile, 'proposals'>, row: ComparedRow): readonly string[] =>
  row.isConflict ? listOpen(row, proposals.get(row.movedTo ?? row.key)) : [];

/** Those of them that nobody has decided yet. */
export const listUndecided = (file: Decided, row: ComparedRow): readonly string[] => {
  const { key, movedTo = key } = row;
  const conflicts = listConflicts(file, row);
  const decision = file.decisions.get(movedTo);
  // Where the sides were exchanged, what nobody has decided is written down, too.
  if (decision === file.startingDecisions.get(movedTo)) return conflicts;
  const open = new Set(listOpen(row, decision));
  return conflicts.filter((key) => open.has(key));
};

/** What an answer is about: where changes of both sides meet, and there first what is still open. */
export const listAsked = (file: Decided, row: ComparedRow): readonly string[] => {
  const open = listUndecided(file, row);
  return open.length > 0 ? open : listConflicts(file, row);
};

/** Whether a property, or a part of it, is among those with these keys. */
export const isAmong = (keys: readonly string[], { key, decidedBy = key }: PropertyDifference): boolean =>
  keys.some((each) => each === decidedBy || each.startsWith(`${decidedBy}/`));

/** The properties that a decision says nothing about, or only proposes something for, and the place. */
export const listOpen = (
  { left, right, types, properties }: ComparedRow,
  { resolution, moved, met = [], properties: decided = {} }: Decision = {},
): readonly string[] => {
  const place = types.includes('moved') && moved === undefined ? [placeKey] : [];
  if (!left || !right || resolution !== undefined) return place;
  const keys = Object.keys(decided);
  const open = properties
    .filter(({ decidedBy }) => decidedBy === undefined)
    .flatMap(listEnds)
    .filter((end) => met.includes(end) || !keys.some((key) => end === key || end.startsWith(`${key}/`)));
  return [...place, ...open];
};
