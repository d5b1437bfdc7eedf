import { rememberLast, rememberLastTwo } from '../../common/memoize.ts';
import type { WindowState } from '../store/state.ts';
import { getTarget } from '../store/targets.ts';
import { getShownDiagram } from '../store/openTabs.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getChildren } from '../../modelling/edits/fieldTree.ts';
import { getItem } from '../../modelling/edits/itemAccess.ts';
import { getItemByPath } from '../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../modelling/owners.ts';
import { collapseData, getCollapsibleKeys } from './rows/collapsing.ts';
import { getModelRows } from './rows/modelTree.ts';
import { getRowAt, type RowList } from './rows/rowList.ts';
import { getCollapsingList } from './navigationPane.ts';
import type { RowReader } from './rows/rowTexts.ts';
import type { TreeRow } from './rows/treeRow.ts';
import type { TreeRequest } from './rows/treeScope.ts';
import { searchForWindow, type Searched } from './find/lastSearches.ts';
import { createFilter, type Findings, type Search } from './find/search.ts';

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

/**
 * A row with what its object is by now: while a search is behind, its rows are from before the last edits. A row whose
 * object is gone has nothing to select, like a heading.
 */
export const bringUpToDate = (model: Model, row: TreeRow): TreeRow => {
  const { selection, place } = row;
  if (!selection || selection.category === 'definitions') return row;
  if (selection.category === 'model') return { ...row, item: { ...row.item, name: model.modelName, code: model.code } };

  const [ownerId = ''] = selection.path;
  // What an object shows of a definition is still found when the object is gone.
  const isOwnerThere = selection.path.length === 1 || ownerId === model.id || getItemByPath(model, [ownerId]);
  const item = isOwnerThere ? (getItem(model, selection) as TreeItem | undefined) : undefined;
  if (!item) return { ...row, selection: undefined };

  const path = getReferenceRootPath(model, selection.path);
  const presentPlace =
    place === undefined ? undefined : getChildren(model, path.slice(0, -1)).findIndex(({ id }) => id === path.at(-1));
  return item === row.item && presentPlace === place ? row : { ...row, item, place: presentPlace };
};

/** What a person sees at a place of the tree. */
export const getShownRow = (state: WindowState, index: number): TreeRow | undefined =>
  getPresentRow(state, getRowAt(getShownRows(state), index));

/** One of the matches, counted from the first. */
export const getMatch = (state: WindowState, index: number): TreeRow | undefined =>
  getPresentRow(state, getFindings(state)?.exactMatchedItems[index]);

const getPresentRow = (state: WindowState, row: TreeRow | undefined): TreeRow | undefined =>
  row && isSearchBehind(state) ? bringUpToDate(state.mainModel, row) : row;

/**
 * The next match from a place on, or back from there. While a search is behind, an edit may have changed some that it
 * found. The place is outside of the list when there is none.
 */
export const findMatch = (state: WindowState, from: number, step: 1 | -1): number =>
  isSearchBehind(state)
    ? findPresentMatch(getFindings(state), getRowReader(state), state.navigationPane.search, from, step)
    : from;

const findPresentMatch = rememberLastTwo(
  (findings: Findings | undefined, reader: RowReader, search: Search, from: number, step: 1 | -1): number => {
    const matches = findings?.exactMatchedItems ?? [];
    const { isMatch } = createFilter(reader, search);
    let place = from;
    for (let row = matches[place]; row && !isMatch(bringUpToDate(reader.model, row)); row = matches[place])
      place += step;
    return place;
  },
);

/** Where a person is among the matches. An edit may have left fewer of them. */
export const getCurrentMatch = (state: WindowState): number => {
  const matches = getFindings(state)?.exactMatchedItems ?? [];
  const nearest = Math.max(0, Math.min(state.navigationPane.currentMatch, matches.length - 1));
  const next = findMatch(state, nearest, 1);
  return next < matches.length ? next : Math.max(0, findMatch(state, nearest, -1));
};

/** The rows that a person can scroll to: those that were found, or those that aren't below a collapsed one. */
export const getShownRows = (state: WindowState): RowList => collapse(getUnfoldedRows(state), getCollapsedNodes(state));

export const getUnfoldedRows = (state: WindowState): RowList => getFindings(state)?.rows ?? getAllRows(state);

export const getCollapsedNodes = (state: WindowState): readonly string[] =>
  state.navigationPane[getCollapsingList(state.navigationPane)] ?? getFirstCollapsed(getAllRows(state));

/** A tree with more rows opens down to its tables: what a person looks for would be far below otherwise. */
const mostRowsAtFirst = 150;

const getFirstCollapsed = rememberLast((rows: RowList) =>
  rows.length > mostRowsAtFirst ? getCollapsibleKeys(rows) : noKeys,
);
const noKeys: readonly string[] = [];

/** Whether a tree that was open would fold because of a few new rows. After an import, it may. */
export const isOutgrown = (before: RowList, now: RowList): boolean =>
  before.length <= mostRowsAtFirst && now.length > mostRowsAtFirst && now.length - before.length < mostRowsAtFirst / 3;

const collapse = rememberLast(collapseData);
