import { changeItemProperties, type PropertyChange } from '../../editing/items/changeItemProperty.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getObjectName } from '../../../modelling/labels/objectName.ts';
import { replacementUsed } from '../navigationPane.ts';
import type { TreeRow } from '../rows/treeRow.ts';
import { renameRows, type RowName } from '../rowActions.ts';
import { getCurrentMatch, getFindings } from '../shownRows.ts';
import { showMatch } from './findActions.ts';
import { createSearchExpression, replaceMatches } from './searchExpression.ts';

/**
 * Replaces what was found in the present match: in its name or, when that has nothing of it, in the first property.
 * Then the next one is shown.
 */
export const replaceItemValue = (replacement: string): Thunk =>
  function replaceItemValueAction(dispatch, getState) {
    const index = getCurrentMatch(getState());
    const row = getFindings(getState())?.exactMatchedItems[index];
    if (!row) return;

    const { names, properties } = getReplacements(getState(), row, replacement);
    dispatch(names.length > 0 ? renameRows(names) : changeItemProperties(properties.slice(0, 1)));
    const left = getFindings(getState())?.exactMatchedItems ?? [];
    // What it became may be found as well.
    dispatch(showMatch(Math.min(left[index]?.key === row.key ? index + 1 : index, left.length - 1)));
    dispatch(replacementUsed(replacement));
  };

/** The same everywhere, names and properties alike. */
export const multipleReplaceItemValues = (replacement: string): Thunk =>
  function multipleReplaceItemValuesAction(dispatch, getState) {
    const state = getState();
    const replacements = (getFindings(state)?.exactMatchedItems ?? []).map((row) =>
      getReplacements(state, row, replacement),
    );
    dispatch(renameRows(replacements.flatMap(({ names }) => names)));
    dispatch(changeItemProperties(replacements.flatMap(({ properties }) => properties)));
    dispatch(replacementUsed(replacement));
  };

interface Replacements {
  readonly names: readonly RowName[];
  readonly properties: readonly PropertyChange[];
}

const getReplacements = (state: WindowState, row: TreeRow, replacement: string): Replacements => {
  const { navigationPane, options } = state;
  const { category } = navigationPane.search;
  const expression = createSearchExpression(navigationPane.search);
  const { selection: selected, item, key } = row;
  // Types aren't written by a person, so there is no text to change.
  if (!expression || !selected || category === 'dataTypes') return { names: [], properties: [] };

  const name = getObjectName(item, options.namingConvention.displayName);
  const value = category === 'all' ? replaceMatches(name, expression, replacement) : name;
  const properties = getFindings(state)?.exactMatchedPropertiesMap.get(key) ?? [];

  return {
    names: value !== name && value !== '' ? [{ selected, value }] : [],
    properties: properties.flatMap(({ fieldKeyword = '' }): readonly PropertyChange[] => {
      const before = item[fieldKeyword];
      const text = replaceMatches(String(before), expression, replacement);
      if (typeof before !== 'number') return [{ selected, fieldKeyword, value: text }];

      const number = Number(text);
      return text.trim() === '' || Number.isNaN(number) ? [] : [{ selected, fieldKeyword, value: number }];
    }),
  };
};
