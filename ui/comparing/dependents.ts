import { atOnce } from '../../common/breathe.ts';
import { memoizeWith } from '../../common/memoize.ts';
import { followDeletions } from '../../compare/merging/followDeletions.ts';
import { decideSingleMarks } from '../../compare/merging/singleMarks.ts';
import type { ComparedRow, Comparison, Decisions } from '../../compare/visual/comparison.ts';
import {
  getDifferenceResolution,
  getMoveResolution,
  getPropertyResolution,
  hasOtherPlace,
  isMoveOnly,
} from '../../compare/visual/decisions.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { textOf } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';

/**
 * What goes with objects, or comes with them, follows the decision about them, as when a person deletes them. What a
 * taken object can't be without comes along: all around it, the tables that it joins or shows, and their columns.
 */
export const decideDependents = (
  comparison: Comparison,
  decisions: Decisions,
  rows: readonly ComparedRow[],
): Decisions => {
  const given = decideSingleMarks(comparison, decisions, rows);
  const gone = listGone(comparison, given);
  const otherPlaces = new Set(rows.flatMap((row) => (hasOtherPlace(row) && row.elsewhere) || []));
  const placed = [...rows, ...comparison.differences.filter(({ key }) => otherPlaces.has(key))];
  const taken = placed.filter((row) => isMoveOnly(row) || getDifferenceResolution(given, row));
  const missing = new Set(taken.flatMap((row) => listNeededBy(comparison, given, row)).filter((id) => gone.has(id)));
  const brought = comparison.differences.filter(
    (each) => !getDifferenceResolution(given, each) && listOneSided(each).some((id) => missing.has(id)),
  );
  const decided = new Map(given);
  for (const { key, category } of brought)
    decided.set(key, { ...decided.get(key), resolution: true, ...(category === 'bucket' && { isBrought: true }) });
  const vain = listVain(comparison, decided);
  for (const { key } of vain) decided.set(key, { resolution: false });
  // A container comes for what was taken, and not with all that lies in it.
  const others = brought.filter(({ category }) => category !== 'bucket');
  return atOnce(followDeletions(comparison, decided, [...rows.flatMap(listDecidedWith), ...others, ...vain]));
};

/** A container that only came for an object in it goes again once none of them is taken. */
const listVain = ({ differences }: Comparison, decisions: Decisions): readonly ComparedRow[] => {
  const isTaken = (row: ComparedRow): boolean =>
    row.category === 'heading' ? (row.children ?? []).some(isTaken) : getDifferenceResolution(decisions, row);
  return differences.filter(({ key, children = [] }) => decisions.get(key)?.isBrought && !children.some(isTaken));
};

const listNeededBy = ({ differences }: Comparison, decisions: Decisions, row: ComparedRow): readonly Id[] => {
  const { key, movedTo = key, left, right, category, types, properties, children } = row;
  // Where both sides have a view, it needs what the query reads that was taken for it.
  const hasQueries = category === 'view' && left && right && properties.some((each) => each.key === 'selectStatement');
  const query = hasQueries ? getPropertyResolution(decisions, row, 'selectStatement') : undefined;
  const item = (query === 'left' ? left : right) ?? row.item;
  const taken = children?.filter((child) => getDifferenceResolution(decisions, child)).map((child) => child.item);
  const columns = category === 'view' ? ((query ? undefined : taken) ?? item.properties ?? []) : [];
  const place = types.includes('moved') ? differences.find((each) => each.key === movedTo) : undefined;
  const placed = place?.[getMoveResolution(decisions, row) ? 'right' : 'left'] ?? item;
  return [...row.path, ...[placed, ...columns].flatMap(listNeeded)];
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
  return listNeeded(row.item).some((id) => listGone(comparison, decisions).has(id));
};

/** What one side lacks and the merged model doesn't take. */
const listGone = memoizeWith(
  ({ differences }: Comparison, decisions: Decisions): ReadonlySet<Id> =>
    new Set(differences.filter((row) => !getDifferenceResolution(decisions, row)).flatMap(listOneSided)),
);

/** An entity or a field that one side has nowhere, or a container with its entities. */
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
  if (category === 'bucket') return [item.id, ...children.flatMap(listOneSided)];
  return category === 'heading' ? children.flatMap(listOneSided) : [];
};

/**
 * The ids of all that an object stands in, joins or shows. Its own is among them, since a diagram view may show what was
 * left out.
 */
const listNeeded = (item: TreeItem): readonly Id[] => {
  const { id, bucketId, viewOn, refType, refIdPath = [] } = item;
  const { parentField, childField, parentCollection, childCollection } = item as Partial<RelationshipRecord>;
  const holders = [bucketId, viewOn, ...(childField ? [parentCollection, childCollection] : [])];
  const ends = [parentField, childField].flatMap((end) => getFieldPaths(end).flat());
  return [
    id,
    ...holders.flatMap((each) => textOf(each) ?? []),
    ...ends,
    ...(refType === 'collectionReference' ? refIdPath : []),
  ];
};
