import { rememberLast, rememberLastTwo } from '../../common/memoize.ts';
import type { WindowState } from '../store/state.ts';
import { getTarget } from '../store/targets.ts';
import { getShownDiagram } from '../store/openTabs.ts';
import { collapseData } from './rows/collapsing.ts';
import { getModelRows } from './rows/modelTree.ts';
import type { RowList } from './rows/rowList.ts';
import { getCollapsingList } from './navigationPane.ts';
import type { RowReader } from './rows/rowTexts.ts';
import type { TreeRequest } from './rows/treeScope.ts';
import { searchData, type Findings } from './find/search.ts';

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

/** What the search found; nothing while there is none. */
export const getFindings = (state: WindowState): Findings | undefined =>
  state.navigationPane.findMode === 'files'
    ? undefined
    : search(getAllRows(state), getRowReader(state), state.navigationPane.search);

const search = rememberLastTwo(searchData);

/** Where a person is among the matches. An edit may have left fewer of them. */
export const getCurrentMatch = (state: WindowState): number =>
  Math.max(0, Math.min(state.navigationPane.currentMatch, (getFindings(state)?.exactMatchedItems.length ?? 0) - 1));

/** The rows that a person can scroll to: those that were found, or those that aren't below a collapsed one. */
export const getShownRows = (state: WindowState): RowList => collapse(getUnfoldedRows(state), getCollapsedNodes(state));

export const getUnfoldedRows = (state: WindowState): RowList => getFindings(state)?.rows ?? getAllRows(state);

export const getCollapsedNodes = ({ navigationPane }: Pick<WindowState, 'navigationPane'>): readonly string[] =>
  navigationPane[getCollapsingList(navigationPane)];

const collapse = rememberLast(collapseData);
