import type { SelectedItem } from '../../../model/selectedItem.ts';
import { changeItemProperty } from '../../editing/items/changeItemProperty.ts';
import type { Thunk } from '../../store/store.ts';
import { getObjectName } from '../../../modelling/labels/objectName.ts';
import { replacementUsed } from '../navigationPane.ts';
import type { TreeRow } from '../rows/treeRow.ts';
import { renameRow } from '../rowActions.ts';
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

    const [first] = getReplacements(getState, row, replacement);
    if (first) dispatch(first);
    const left = getFindings(getState())?.exactMatchedItems ?? [];
    // What it became may be found as well.
    dispatch(showMatch(Math.min(left[index]?.key === row.key ? index + 1 : index, left.length - 1)));
    dispatch(replacementUsed(replacement));
  };

/** The same everywhere, names and properties alike. */
export const multipleReplaceItemValues = (replacement: string): Thunk =>
  function multipleReplaceItemValuesAction(dispatch, getState) {
    // Read before the first change: afterwards fewer rows match.
    const replacements = (getFindings(getState())?.exactMatchedItems ?? []).flatMap((row) =>
      getReplacements(getState, row, replacement),
    );
    for (const replace of replacements) dispatch(replace);
    dispatch(replacementUsed(replacement));
  };

const getReplacements = (getState: Parameters<Thunk>[1], row: TreeRow, replacement: string): readonly Thunk[] => {
  const { navigationPane, options } = getState();
  const { category } = navigationPane.search;
  const expression = createSearchExpression(navigationPane.search);
  const { selection, item, key } = row;
  // Types aren't written by a person, so there is no text to change.
  if (!expression || !selection || category === 'dataTypes') return [];

  const name = getObjectName(item, options.namingConvention.displayName);
  const newName = category === 'all' ? replaceMatches(name, expression, replacement) : name;
  const properties = getFindings(getState())?.exactMatchedPropertiesMap.get(key) ?? [];

  return [
    ...(newName !== name && newName !== '' ? [renameRow(selection, newName)] : []),
    ...properties.flatMap(({ fieldKeyword = '' }) => {
      const value = item[fieldKeyword];
      return replaceInProperty(selection, fieldKeyword, value, replaceMatches(String(value), expression, replacement));
    }),
  ];
};

const replaceInProperty = (
  selected: SelectedItem,
  fieldKeyword: string,
  value: unknown,
  text: string,
): readonly Thunk[] => {
  if (typeof value !== 'number') return [changeItemProperty({ selected, fieldKeyword, value: text })];

  const number = Number(text);
  return text.trim() === '' || Number.isNaN(number)
    ? []
    : [changeItemProperty({ selected, fieldKeyword, value: number })];
};
