import type { TextKey } from '../../config/texts/getText.ts';
import type { ComparedRow, Decisions } from '../../compare/visual/comparison.ts';
import { getDifferenceResolution, getMoveResolution } from '../../compare/visual/decisions.ts';
import type { TreeItem } from '../../model/field.ts';
import { getMergedItem } from './mergedItem.ts';

export type Column = 'left' | 'merged' | 'right';

/** What is said of an object in one column, by a sign and a word. */
export type Mark = 'added' | 'deleted' | 'kept' | 'modified' | 'moved' | 'conflicted' | 'ghost';

export const markTexts: Readonly<Record<Exclude<Mark, 'ghost'>, TextKey>> = {
  added: 'TOOLTIPS___ADDED_ITEM',
  deleted: 'TOOLTIPS___DELETED_ITEM',
  kept: 'TOOLTIPS___KEPT_ITEM',
  modified: 'TOOLTIPS___MODIFIED_ITEM',
  moved: 'TOOLTIPS___MOVED_ITEM',
  conflicted: 'TOOLTIPS___CONFLICTED_ITEM',
};

/** The object as a column has it. Nothing where its line stays empty. */
export const getItemInColumn = (row: ComparedRow, column: Column, decisions: Decisions): TreeItem | undefined => {
  if (row.category === 'heading') return row.item;
  if (column === 'merged') return getMergedItem(decisions, row);
  // On the left, a moved object stands where it stood.
  return column === 'left' && row.types.includes('moved') && row.movedTo === undefined ? undefined : row[column];
};

export const getColumnMarks = (row: ComparedRow, column: Column, decisions: Decisions): readonly Mark[] => {
  const { types, isConflict, movedTo } = row;
  if (types.length === 0) return [];
  if (!getItemInColumn(row, column, decisions)) return ['ghost'];

  const conflict = isConflict ? (['conflicted'] as const) : [];
  if (column !== 'merged' || movedTo !== undefined) return [...types, ...conflict];
  if (types.includes('deleted')) return ['kept', ...conflict];
  // What the merged model has as the left one is no change to it.
  const isTaken = { modified: getDifferenceResolution(decisions, row), moved: getMoveResolution(decisions, row) };
  return [...types.filter((type) => type === 'added' || isTaken[type as keyof typeof isTaken]), ...conflict];
};
