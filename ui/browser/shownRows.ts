import { rememberLast, rememberLastTwo } from '../../common/memoize.ts';
import type { WindowState } from '../store/state.ts';
import { getTarget } from '../store/targets.ts';
import { getShownDiagram } from '../store/openTabs.ts';
import { getItemByPath } from '../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../modelling/owners.ts';
import { collapseData } from './rows/collapsing.ts';
import { getModelRows } from './rows/modelTree.ts';
import type { RowList } from './rows/rowList.ts';
import { getCollapsingList } from './navigationPane.ts';
import type { RowReader } from './rows/rowTexts.ts';
import type { TreeRow } from './rows/treeRow.ts';
import type { TreeRequest } from './rows/treeScope.ts';
import { searchForWindow, type Searched } from './find/lastSearches.ts';
import type { Findings } from './find/search.ts';

/** Every row of the open model, hidden or not. While a diagram view is in front, only what it shows. */
export const getAllRows = (state: WindowState): RowList => {
  const { mainModel, navigationPane, options } = state;

  return growModel(
    getTarget(state),
    mainModel,
    getShownDiagram(state).diagramId,
    navigationPane.isSorted,
    options.namingConvention.displayName,
    options.general.sortPrimaryKeysToTop,
  );
};

const growModel = rememberLastTwo(
  (
    target: TreeRequest['target'],
    model: TreeRequest['model'],
    diagramId: TreeRequest['diagramId'],
    isSorted: boolean,
    displayName: NonNullable<TreeRequest['displayName']>,
    sortPrimaryKeysToTop: boolean | undefined,
  ) =>
    getModelRows({
      target,
      model,
      diagramId,
      isSorted,
      displayName,
      sortPrimaryKeysToTop,
    }),
);

export const getRowReader = (state: WindowState): RowReader =>
  createReader(
    getTarget(state),
    state.mainModel,
    state.options.namingConvention.displayName,
    state.options.general.enableAbbreviationMode,
  );

const createReader = rememberLastTwo(
  (
    target: RowReader['target'],
    model: RowReader['model'],
    displayName: RowReader['displayName'],
    enableAbbreviationMode: boolean,
  ): RowReader => ({ target, model, displayName, enableAbbreviationMode }),
);

export const getSearched = (state: WindowState): Searched => [
  getAllRows(state),
  getRowReader(state),
  state.navigationPane.search,
];

const isSearched = ({ navigationPane }: WindowState): boolean => navigationPane.findMode !== 'files';

/** What the search found; nothing while there is none. */
export const getFindings = (state: WindowState): Findings | undefined =>
  isSearched(state) ? searchForWindow(...getSearched(state)).findings : undefined;

/** Whether the findings are those from before the last edits. `finishSearch` goes on. */
export const isSearchBehind = (state: WindowState): boolean =>
  isSearched(state) && searchForWindow(...getSearched(state)).isBehind;

/** What the rows that a person sees were made of. */
export const getShownReader = (state: WindowState): RowReader =>
  isSearched(state) ? searchForWindow(...getSearched(state)).reader : getRowReader(state);

/** A row with what its object is by now, and how that reads. While a search is behind, its rows are from before. */
export const bringUpToDate = (
  row: TreeRow,
  shown: RowReader,
  present: RowReader,
): { readonly row: TreeRow; readonly reader: RowReader } => {
  const path = row.selection && getReferenceRootPath(present.model, row.selection.path);
  const item = shown === present ? undefined : path && getItemByPath(present.model, path);
  return item ? { row: { ...row, item }, reader: present } : { row, reader: shown };
};

/** Where a person is among the matches. An edit may have left fewer of them. */
export const getCurrentMatch = (state: WindowState): number =>
  Math.max(0, Math.min(state.navigationPane.currentMatch, (getFindings(state)?.exactMatchedItems.length ?? 0) - 1));

/** The rows that a person can scroll to: those that were found, or those that aren't below a collapsed one. */
export const getShownRows = (state: WindowState): RowList => collapse(getUnfoldedRows(state), getCollapsedNodes(state));

export const getUnfoldedRows = (state: WindowState): RowList => getFindings(state)?.rows ?? getAllRows(state);

export const getCollapsedNodes = ({ navigationPane }: Pick<WindowState, 'navigationPane'>): readonly string[] =>
  navigationPane[getCollapsingList(navigationPane)];

const collapse = rememberLast(collapseData);
