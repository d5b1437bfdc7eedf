import type { TextKey } from '../../config/texts/getText.ts';
import type { Comparison, Decisions } from '../../compare/visual/comparison.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getTakenSide } from './decide.ts';
import { getDeviationMark } from './deviations.ts';
import { getMergedItem } from './mergedItem.ts';
import type { ShownRow } from './shownRows.ts';

export type Column = 'left' | 'merged' | 'right';

/** What is said of an object in one column, by a sign and a word. */
export type Mark =
  | 'added'
  | 'deleted'
  | 'kept'
  | 'modified'
  | 'moved'
  | 'conflicted'
  | 'referenceDiffAdded'
  | 'referenceDiffModified'
  | 'ghost';

export const markTexts: Readonly<Record<Exclude<Mark, 'ghost'>, TextKey>> = {
  added: 'TOOLTIPS___ADDED_ITEM',
  deleted: 'TOOLTIPS___DELETED_ITEM',
  kept: 'TOOLTIPS___KEPT_ITEM',
  modified: 'TOOLTIPS___MODIFIED_ITEM',
  moved: 'TOOLTIPS___MOVED_ITEM',
  conflicted: 'TOOLTIPS___CONFLICTED_ITEM',
  referenceDiffAdded: 'TOOLTIPS___REFERENCE_DIFF_ADDED',
  referenceDiffModified: 'TOOLTIPS___REFERENCE_DIFF_MODIFIED',
};

interface Place {
  readonly comparison: Comparison;
  readonly shown: ShownRow;
  readonly column: Column;
  readonly decisions: Decisions;
  readonly merged: Model | undefined;
  /** The right side is the left one after an update: what that takes away can still be seen there. */
  readonly isUpdate: boolean;
  /** Marks what a model has otherwise than the polyglot one that it follows. */
  readonly showsDeviations: boolean;
}

/** The object as a column has it. Nothing where its line stays empty. */
export const getItemInColumn = ({ shown, column, isUpdate, ...merge }: Place): TreeItem | undefined => {
  const { row } = shown;
  if (row.category === 'heading') return row.item;
  if (column === 'merged') return getMergedItem(merge, shown);
  if (column === 'right' && isUpdate) return row.movedTo === undefined ? row.item : undefined;
  // On the left, a moved object stands where it stood.
  return column === 'left' && row.types.includes('moved') && row.movedTo === undefined ? undefined : row[column];
};

export const getColumnMarks = (place: Place, isThere: boolean): readonly Mark[] => {
  if (!isThere) return ['ghost'];
  const marks = getDifferenceMarks(place);
  const { shown, column, showsDeviations } = place;
  const deviation = showsDeviations ? getDeviationMark(shown, column === 'left' ? 'left' : 'right') : undefined;
  // One sign says enough.
  return deviation && !marks.includes(deviation === 'referenceDiffAdded' ? 'added' : 'modified')
    ? [...marks, deviation]
    : marks;
};

const getDifferenceMarks = ({ shown: { row }, column, decisions }: Place): readonly Mark[] => {
  const { types, isConflict, movedTo } = row;
  if (types.length === 0) return [];

  const conflict = isConflict ? (['conflicted'] as const) : [];
  if (column !== 'merged' || movedTo !== undefined) return [...types, ...conflict];
  if (types.includes('deleted')) return ['kept', ...conflict];
  // What the merged model has as the left one is no change to it.
  return [...types.filter((type) => type !== 'modified' || getTakenSide(decisions, row) !== 'left'), ...conflict];
};
