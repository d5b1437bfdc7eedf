import { isEqual } from '../../../common/records.ts';
import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import { findNameProperty } from '../../../config/levels/textProperties.ts';
import { getProperty, isRecord, textOf } from '../../../model/objects.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import { findMarks } from '../../../modelling/checks/markItem.ts';
import { getDependencyContext } from '../../../modelling/dependencyContext.ts';
import { prepareProperties } from '../../../modelling/pane/settings.ts';
import { changeDescribedProperties } from '../../editing/changeActions.ts';
import { showRenamed } from '../../editing/names/showRenamed.ts';
import { isOnlyShown } from '../../frame/readOnlyMode.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { getObjectName } from '../../../modelling/labels/objectName.ts';
import { matchShown, replacementUsed } from '../navigationPane.ts';
import type { TreeRow } from '../rows/treeRow.ts';
import { renameRows, type RowName } from '../rowActions.ts';
import { getCurrentMatch, getFindings, getMatch, getSearched, isSearchBehind } from '../shownRows.ts';
import { showMatch } from './findActions.ts';
import { changeTexts } from './propertyTexts.ts';
import { findMatchedProperties, getSearchedItem, searchData } from './search.ts';
import { createSearchExpression, replaceMatches } from './searchExpression.ts';

/**
 * Replaces what was found in the present match: in its name or, when that has nothing of it, in the first property.
 * Then the next one is shown.
 */
export const replaceItemValue = (replacement: string): Thunk =>
  function replaceItemValueAction(dispatch, getState) {
    const index = getCurrentMatch(getState());
    const row = getMatch(getState(), index);
    if (!row) return;

    const count = findProperties(getState(), row).length;
    const { names, properties } = getReplacements(getState(), row, { replacement, most: 1 });
    const showNext: Thunk = function showNextAction() {
      dispatch(replacementUsed(replacement));
      const left = getMatch(getState(), index);
      // The new text may match, too. Then the row is done when it has as many matching properties as before.
      const isDone = left?.key === row.key && findProperties(getState(), left).length >= count;
      dispatch(matchShown(isDone ? index + 1 : index));
      dispatch(showMatch(getCurrentMatch(getState())));
    };
    if (names.length > 0) dispatch(renameRows(names));
    dispatch(changeDescribedProperties(properties, () => showNext));
  };

/** The properties of a match that were looked for. */
const findProperties = (state: WindowState, row: TreeRow): readonly PropertyDescriptor[] => {
  const { search } = state.navigationPane;
  const expression = createSearchExpression(search);
  const { mainModel: model, options } = state;
  const reader = { target: getTarget(state), model, displayName: options.namingConvention.displayName };
  return expression && search.category !== 'dataTypes' ? findMatchedProperties(reader, row, expression, search) : [];
};

/** Replaces the matches everywhere, in names and properties alike. */
export const multipleReplaceItemValues = (replacement: string): Thunk =>
  function multipleReplaceItemValuesAction(dispatch, getState) {
    const state = getState();
    // None may be missing, so this doesn't go without the search.
    const findings = isSearchBehind(state) ? searchData(...getSearched(state)) : getFindings(state);
    const replacements = (findings?.exactMatchedItems ?? []).map((row) => ({
      item: row.item,
      ...getReplacements(state, row, { replacement }),
    }));
    // What a definition has is found below every reference to it, but has one name. Only what is shown of other models
    // and files can be named anew below each reference.
    const { externalDefinitions, vodaravoDefinitions } = state.mainModel;
    const showsOthers = [externalDefinitions, vodaravoDefinitions].some((block) => block?.properties?.length);
    const rowsOf = Map.groupBy(replacements, (each) => (showsOthers ? each : each.item));
    const names = [...rowsOf.values()].flatMap((rows) =>
      (rows[0]?.names ?? []).map((name) => ({ ...name, count: rows.length })),
    );
    const renamed = dispatch(renameRows(names)).reduce((sum, { count }) => sum + count, 0);
    const properties = replacements.flatMap((each) => each.properties);
    const tellCount = (changed: number): Thunk =>
      function tellCountAction() {
        dispatch(replacementUsed(replacement));
        // The list of matches is empty now, as if there had never been any.
        const count = String(renamed + changed);
        dispatch(
          showRenamed(getTargetText(getTarget(state), 'FIND_AND_REPLACE___REPLACED', { count }), state.mainModel),
        );
      };
    dispatch(changeDescribedProperties(properties, tellCount));
  };

interface Replacements {
  readonly names: readonly RowName[];
  readonly properties: Parameters<typeof changeDescribedProperties>[0];
}

interface Replacing {
  readonly replacement: string;
  /** How many properties of a row change: all when left out. */
  readonly most?: number;
}

const getReplacements = (state: WindowState, row: TreeRow, { replacement, most }: Replacing): Replacements => {
  const { navigationPane, options } = state;
  const { category, isRegExp } = navigationPane.search;
  const expression = createSearchExpression(navigationPane.search);
  const { selection: selected, item } = row;
  // Types aren't written by a person, so there is no text to change.
  if (!expression || !selected || category === 'dataTypes') return { names: [], properties: [] };

  const replace = (text: string): string => replaceMatches(text, expression, { replacement, isRegExp });
  if (category === 'properties') return { names: [], properties: getChanges(state, row, { replace, most }) };

  const name = getObjectName(item, options.namingConvention.displayName);
  const value = replace(name);
  const names = value !== name && value !== '' ? [{ selected, value }] : [];
  return { names, properties: most === names.length ? [] : getChanges(state, row, { replace, most }) };
};

/** What the properties pane would let a person type, with the errors that it would mark. */
const getChanges = (
  state: WindowState,
  row: TreeRow,
  { replace, most }: Pick<Replacing, 'most'> & { readonly replace: (text: string) => string },
): Replacements['properties'] => {
  const { selection: selected } = row;
  const item = getSearchedItem(state.mainModel, row);
  const { category, hasCode } = state.navigationPane.search;
  if (!selected || isOnlyShown(state)) return [];

  const target = getTarget(state);
  const selection = { ...selected, target, model: state.mainModel };
  const context = getDependencyContext(selection);
  const possible = prepareProperties(selection, findProperties(state, row), item, context).flatMap((descriptor) => {
    const { fieldKeyword = '', structure, disabled, readonly } = descriptor;
    const nameProperty = structure && findNameProperty(structure);
    const { changeAction = structure?.[0]?.changeAction } = nameProperty ?? descriptor;
    const before = getProperty(item, fieldKeyword);
    const value =
      nameProperty && category === 'all'
        ? renameEntries(before, nameProperty, replace)
        : changeTexts(descriptor, before, { change: replace, hasCode });
    return !isEqual(value, before) && changeAction && !disabled && !readonly
      ? [{ selected, descriptor: { ...descriptor, changeAction }, fieldKeyword, value }]
      : [];
  });
  const changes = possible.slice(0, most);
  if (changes.length === 0) return changes;

  const changed = { ...item, ...Object.fromEntries(changes.map(({ fieldKeyword, value }) => [fieldKeyword, value])) };
  const error = findMarks({ target, item: changed, category: selected.category, context });
  return changes.map((change) => ({ ...change, error }));
};

/** The same list or block with other names in it. */
const renameEntries = (
  before: unknown,
  { fieldKeyword = '' }: PropertyDescriptor,
  replace: (text: string) => string,
): unknown => {
  const rename = (entry: unknown): unknown => {
    const name = isRecord(entry) ? textOf(entry[fieldKeyword]) : undefined;
    return name ? { ...(entry as object), [fieldKeyword]: replace(name) } : entry;
  };
  return Array.isArray(before) ? before.map(rename) : rename(before);
};
