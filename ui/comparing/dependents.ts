import { atOnce } from '../../common/breathe.ts';
import { memoizeWith } from '../../common/memoize.ts';
import { followDeletions } from '../../compare/merging/followDeletions.ts';
import type { ComparedRow, Comparison, Decision, Decisions } from '../../compare/visual/comparison.ts';
import { getDifferenceResolution, getMoveResolution, isMoveOnly } from '../../compare/visual/decisions.ts';
import type { Id } from '../../model/ids.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { findRowsAbove } from './shownRows.ts';

/**
 * What goes with objects, or comes with them, follows the decision about them, as when a person deletes them. A
 * relationship that is taken by itself brings the fields at its ends along, and a moved object its container.
 */
export const decideDependents = (
  comparison: Comparison,
  decisions: Decisions,
  rows: readonly ComparedRow[],
): Decisions => {
  const gone = listGone(comparison, decisions);
  const taken = rows.filter((row) => getDifferenceResolution(decisions, row));
  const missing = new Set(taken.flatMap(listNeeded).filter((id) => gone.has(id)));
  const brought = comparison.differences.filter((each) => listOneSided(each).some((id) => missing.has(id)));
  const decided = new Map(decisions);
  for (const { key } of brought) decided.set(key, { ...decided.get(key), resolution: true });
  for (const row of rows) if (isMoveOnly(row)) takeContainer(comparison, decided, row);
  return atOnce(followDeletions(comparison, decided, [...rows.flatMap(listDecidedWith), ...brought]));
};

/** An object can only stand in a container that the merged model has, so a missing one is taken, too. */
const takeContainer = ({ root }: Comparison, decided: Map<string, Decision>, row: ComparedRow): void => {
  const { key, movedTo = key } = row;
  const place = getMoveResolution(decided, row) ? movedTo : `${movedTo} before`;
  const missing = findRowsAbove(root, place).find(
    (above) => above.types.length > 0 && !(above.left && above.right) && !getDifferenceResolution(decided, above),
  );
  if (missing) decided.set(missing.key, { ...decided.get(missing.key), resolution: true });
};

/** A container that one side lacks comes or goes with the objects in it. */
const listDecidedWith = (row: ComparedRow): readonly ComparedRow[] => {
  const { category, left, right, children = [] } = row;
  const hasObjects = category === 'heading' || (category === 'bucket' && !(left && right));
  return hasObjects ? [row, ...children.flatMap(listDecidedWith)] : [row];
};

/** Whether the merged model can't have an object, although it was taken: the fields that it needs weren't. */
export const isWithoutFields = (comparison: Comparison, decisions: Decisions, row: ComparedRow): boolean => {
  if (row.left && row.right) return false;
  return listNeeded(row).some((id) => listGone(comparison, decisions).has(id));
};

/** What one side lacks and the merged model doesn't take. */
const listGone = memoizeWith(
  ({ differences }: Comparison, decisions: Decisions): ReadonlySet<Id> =>
    new Set(differences.filter((row) => !getDifferenceResolution(decisions, row)).flatMap(listOneSided)),
);

/** An entity or a field that one side has nowhere, or the entities of a container. */
const listOneSided = ({
  key,
  category,
  item,
  left,
  right,
  elsewhere,
  heldBy,
  children = [],
}: ComparedRow): readonly Id[] => {
  if (left && right) return [];
  // Diagram views have rows for what they show, with keys of their own.
  const isOwn = category === 'field' || (category === 'collection' && key === item.id);
  if (isOwn) return elsewhere === undefined && !heldBy ? [item.id] : [];
  return category === 'bucket' || category === 'heading' ? children.flatMap(listOneSided) : [];
};

const isRelationship = ({ category }: ComparedRow): boolean =>
  category === 'relationship' || category === 'graphConnection';

/** The fields at the ends of a relationship; all that leads to what a column of a view shows. */
const listNeeded = (row: ComparedRow): readonly Id[] => {
  if (!isRelationship(row)) return row.item.refType === 'collectionReference' ? (row.item.refIdPath ?? []) : [];
  const { parentField, childField } = row.item as Partial<RelationshipRecord>;
  return [parentField, childField].flatMap((end) => getFieldPaths(end).flatMap((path) => path.slice(1)));
};
