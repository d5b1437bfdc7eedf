/*
 * Keeps, asks for, exports and imports the choice of columns for workbooks. The choice is held as
 * WorkbookOptions for each target in the store, with the target's defaults where nothing is saved.
 * For the dialog, it is turned into a tree of checked nodes, and the answer, a set of ids, is
 * turned back into options. An import goes a similar way: the content of the file is matched
 * against the columns of the target, and new options are made from the matches.
 */
import { toPlainError } from '../../common/messages/plainError.ts';
import { parseJsonText } from '../../common/parseJson.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import type { Column } from '../../formats/workbooks/columns.ts';
import { getSheetNames, type ModelSheet } from '../../formats/workbooks/sheetNames.ts';
import {
  chooseColumns,
  createOptions,
  getDefaultOptions,
  levelOfSheet,
  listColumnGroups,
  type ColumnGroup,
  type WorkbookOptions,
} from '../../formats/workbooks/workbookOptions.ts';
import { isRecord } from '../../model/objects.ts';
import { getTypeName } from '../../modelling/fieldTypes/typeMenu.ts';
import type { CheckNode } from '../frame/checkTree/checkTree.ts';
import { selectionDialog } from '../frame/checkTree/selectionDialog.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { chooseFileToOpen, chooseFileToSave } from '../frame/dialogs/files/chooseFiles.ts';
import { showProblem } from '../frame/dialogs/messageBox.ts';
import { writeChosenFile } from '../frame/dialogs/files/writeChosenFile.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { getOptionsFilePath, saveTargetOptions } from '../store/targetOptions.ts';
import { getTarget } from '../store/targets.ts';

/** Which columns the workbooks of the open model's target get. */
export const getWorkbookOptions = (state: WindowState): WorkbookOptions =>
  state.targetOptions[state.mainModel.appTarget]?.excelOptions ?? getDefaultOptions(getTarget(state));

/**
 * At first use, a target gets a file with its columns, which a team can edit and share. It isn't needed for this
 * workbook, so a failure is for the log only.
 */
export const writeDefaultColumns: Thunk<Promise<void>> = async function writeDefaultColumnsAction(
  dispatch,
  getState,
  { host: { main } },
) {
  const { link } = getTarget(getState()).target;
  // Options in the store mean that the target has its columns already, so the disk isn't asked.
  if (getState().targetOptions[link]?.excelOptions) return;
  try {
    // A file that is there, but damaged, is for its author to repair.
    const path = await dispatch(getOptionsFilePath(link, 'excelOptions.json'));
    // The store has no options at this point, yet a file exists, so writing the defaults would
    // overwrite somebody's work.
    if (await main.request('files:describe', { path })) return;
    await dispatch(saveTargetOptions(link, { excelOptions: getDefaultOptions(getTarget(getState())) }));
  } catch (error) {
    main.push('log:write', { kind: 'warn', title: 'Keeping the columns of workbooks', data: toPlainError(error) });
  }
};

/** Lets the person choose the columns of a target's workbooks. Nothing after a cancel. */
export const askForColumns = (
  target: TargetConfigs,
  options: WorkbookOptions = getDefaultOptions(target),
): Thunk<Promise<WorkbookOptions | undefined>> =>
  async function askForColumnsAction(dispatch) {
    const chosen = await dispatch(
      openDialog(selectionDialog, {
        title: getTargetText(target, 'WORKBOOKS___COLUMNS'),
        action: getTargetText(target, 'MODAL_WINDOW___APPLY'),
        nodes: listNodes(target, options),
        collapsedAll: true,
        mayBeEmpty: true,
      }),
    );
    // Undefined means a cancel. An empty set is a valid answer, which mayBeEmpty allows, and gives
    // options without any chosen column.
    return chosen && createOptions(target, ({ sheet, column }) => chosen.has(getId(sheet, column)));
  };

/**
 * Used both to build the nodes and to read the answer, so the two always agree. The parent keeps
 * columns with the same keyword apart: keyword k on sheet s is "s//k" without a parent and "s/p/k"
 * under p.
 */
const getId = (sheet: ModelSheet, { keyword, parentObject = '' }: Column): string =>
  `${sheet}/${parentObject}/${keyword}`;

/** The columns by sheet, and in there by tab or by type. */
const listNodes = (target: TargetConfigs, options: WorkbookOptions): readonly CheckNode[] => {
  // The sets find a column by identity, so this works only as long as chooseColumns and
  // listColumnGroups hand out the same column objects.
  const chosen = new Map([...chooseColumns(target, options)].map(([sheet, columns]) => [sheet, new Set(columns)]));
  const toNodes = ({ sheet, columns }: ColumnGroup): readonly CheckNode[] =>
    columns.map((column) => ({
      id: getId(sheet, column),
      name: column.title,
      checked: chosen.get(sheet)?.has(column) ?? false,
    }));

  // Map.groupBy keeps the order in which the sheets first appear, and that is their order in the
  // tree.
  return [...Map.groupBy(listColumnGroups(target), ({ sheet }) => sheet)].map(([sheet, groups]): CheckNode => {
    const children = groups.map((group): CheckNode => {
      // A group without a name holds the common columns. The fallback goes into the id as well, so
      // the node has a proper one.
      const name = group.name ?? getTargetText(target, 'WORKBOOKS___COMMON_COLUMNS');
      return { id: `${sheet}/${name}`, name: getTypeName(target, name), children: toNodes(group) };
    });
    // A sheet with a single group shows its columns directly, without a level that would have just
    // one entry. With two groups or more, each keeps its own node.
    return {
      id: sheet,
      name: getSheetNames(target)[sheet],
      children: children.length > 1 ? children : (children[0]?.children ?? []),
    };
  });
};

const filters = [{ name: 'JSON', extensions: ['json'] }];

/**
 * Writes the given options to a file the person picks, and does nothing if none is picked.
 */
export const exportColumns = (options: WorkbookOptions): Thunk<Promise<void>> =>
  async function exportColumnsAction(dispatch) {
    const title = getText('MODAL_WINDOW___BUTTON_EXPORT');
    const path = await dispatch(chooseFileToSave({ title, filters, fileName: 'ExcelOptions' }));
    if (path) await dispatch(writeChosenFile({ title, path, text: JSON.stringify(options, null, 4) }));
  };

/** The choice that a file holds. Properties that the target doesn't have count for nothing. */
export const importColumns = (target: TargetConfigs): Thunk<Promise<WorkbookOptions | undefined>> =>
  async function importColumnsAction(dispatch, _getState, { host }) {
    const title = getText('MODAL_WINDOW___BUTTON_IMPORT');
    const path = await dispatch(chooseFileToOpen({ title, filters }));
    if (!path) return undefined;
    // A file that can't be read counts as empty text, so the failure of the request itself doesn't
    // end the import.
    const read = parseJsonText(await host.main.request('files:readText', { path }).catch(() => ''));
    // One known level is enough to take the file for a choice of columns, as a file may cover only
    // some sheets. Just the presence of the key is tested here, not its value.
    if (isRecord(read) && Object.values(levelOfSheet).some((level) => level in read)) {
      // Gives the target's own columns by sheet. They are compared by identity below, and a sheet
      // that is missing from the result has none of its columns chosen.
      const chosen = chooseColumns(target, read);
      return createOptions(target, ({ sheet, column }) => chosen.get(sheet)?.includes(column) ?? false);
    }
    // Reached for a failed read as well as for JSON of another kind, so the person gets the same
    // message for both.
    await dispatch(showProblem(title, getText('WORKBOOKS___NO_OPTIONS')));
    return undefined;
  };
