import { memoizeWith } from '../../common/memoize.ts';
import { followDeletions } from '../../compare/merging/followDeletions.ts';
import type { ComparedRow, Comparison, Decisions } from '../../compare/visual/comparison.ts';
import { getDifferenceResolution } from '../../compare/visual/decisions.ts';
import type { Id } from '../../model/ids.ts';
import { getProperty, textOrEmpty } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';

/**
 * Entities and fields that one side lacks come and go with the relationships that it lacks too, and with their columns
 * in views, as when a person deletes them. A relationship that is taken by itself brings the fields at its ends along.
 */
export const decideDependents = (comparison: Comparison, before: Decisions, row: ComparedRow): Decisions => {
  const decisions = followDeletions(comparison, before, [row]);
  const decided = new Set(listOneSided(row));
  const gone = listGone(comparison, decisions);
  const missing = new Set(getDifferenceResolution(decisions, row) ? listNeeded(row).filter((id) => gone.has(id)) : []);
  if (decided.size + missing.size === 0) return decisions;

  const changed = new Map(decisions);
  const decide = ({ key }: ComparedRow, resolution: boolean): unknown =>
    changed.set(key, { ...changed.get(key), resolution });
  for (const each of comparison.differences) {
    if (each.left && each.right) continue;
    const mentioned = [...listEnds(each), ...listNeeded(each)];
    if (listOneSided(each).some((id) => missing.has(id))) decide(each, true);
    else if (mentioned.some((id) => decided.has(id))) decide(each, !mentioned.some((id) => gone.has(id)));
  }
  return changed;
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

const listEnds = (row: ComparedRow): readonly Id[] =>
  isRelationship(row) ? [row.item.parentCollection, getProperty(row.item, 'childCollection')].map(textOrEmpty) : [];

/** The fields at the ends of a relationship; all that leads to what a column of a view shows. */
const listNeeded = (row: ComparedRow): readonly Id[] => {
  if (!isRelationship(row)) return row.item.refType === 'collectionReference' ? (row.item.refIdPath ?? []) : [];
  const { parentField, childField } = row.item as Partial<RelationshipRecord>;
  return [parentField, childField].flatMap((end) => getFieldPaths(end).flatMap((path) => path.slice(1)));
};
