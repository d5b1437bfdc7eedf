import type { ComparedRow, Comparison, Decisions } from '../../compare/visual/comparison.ts';
import { getDifferenceResolution, getMoveResolution } from '../../compare/visual/decisions.ts';
import { mergeValues } from '../../compare/merging/mergeValues.ts';
import type { TreeItem } from '../../model/field.ts';
import { isWithoutFields } from './dependents.ts';
import type { ShownRow } from './shownRows.ts';

/** The object as the merged model will have it. Nothing where it won't be there, or stands elsewhere. */
export const getMergedItem = (comparison: Comparison, decisions: Decisions, shown: ShownRow): TreeItem | undefined => {
  const { row } = shown;
  if (!isThere(decisions, shown) || isWithoutFields(comparison, decisions, row)) return undefined;
  const { left, right, item } = row;
  return left && right ? mergeValues(comparison.target, decisions, { ...row, left, right }) : item;
};

/** An object is missing, too, if anything that it lies in is. */
const isThere = (decisions: Decisions, { row, parent }: ShownRow): boolean =>
  isTaken(decisions, row) && (!parent || isThere(decisions, parent));

const isTaken = (decisions: Decisions, row: ComparedRow): boolean => {
  const { left, right, types, movedTo, category } = row;
  if (types.includes('moved')) return getMoveResolution(decisions, row) === (movedTo === undefined);
  if (category === 'heading' || (left && right)) return true;
  return types.length === 0 && !row.goesWith ? true : getDifferenceResolution(decisions, row);
};
