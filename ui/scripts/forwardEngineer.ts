/*
 * Takes an order for scripts all the way to files on disk, then tells the user what came of it. An
 * order comes from the dialog or straight from a command; after that come the choice of a place,
 * the writing, the result and last the warnings. An undefined answer from a dialog or from the
 * saving ends the run quietly. The paths that come back from the saving are relative to the chosen
 * folder and use forward slashes, so they are turned into the system's form before they are shown.
 */
import { getFileName } from '../../common/fileName.ts';
import { findText, getTargetText, type TextKey } from '../../config/texts/getText.ts';
import { getFileInfo } from '../../formats/scripts/kinds.ts';
import { addExtension, getDefaultName } from '../../formats/scripts/scriptFiles.ts';
import { chooseFileToSave, chooseFolder } from '../frame/dialogs/files/chooseFiles.ts';
import { getParentFolder, joinPath, shortenHome } from '../frame/dialogs/files/paths.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { reportFailure } from '../frame/errors/reportError.ts';
import { showWritten } from '../frame/toast/toast.ts';
import { forwardEngineeringOptions } from '../store/forwardEngineeringOptions.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { findFakerProblems } from './fakerProblems.ts';
import { nameBesideModel, saveScripts, type Saving } from './saveScripts.ts';
import { scriptLogDialog } from './scriptLog.ts';
import { scriptDialog, type ScriptDialogRequest, type ScriptOrder } from './scriptOrder.ts';
import { getScriptRequest } from './scriptRun.ts';

/** Asks what is to be written and how, then where. */
export const startForwardEngineering = (request: ScriptDialogRequest): Thunk<Promise<void>> =>
  async function startForwardEngineeringAction(dispatch) {
    const order = await dispatch(openDialog(scriptDialog, request));
    if (order) await dispatch(forwardEngineer(order));
  };

/** Asks where the scripts are to go, writes them, and says how it went. */
export const forwardEngineer = (order: ScriptOrder): Thunk<Promise<void>> =>
  async function forwardEngineerAction(dispatch, getState, { host: { start } }) {
    const target = getTarget(getState());
    // The origin is set last, so it replaces any that the order brings along. Panels pass 'ui' in
    // the same place.
    const choice = { ...order.choice, options: { ...order.choice.options, origin: 'menu' } } as const;
    const place = await dispatch(choosePlace(order));
    if (!place) return;

    const saved = await dispatch(saveScripts({ choice, layout: order.layout, ...place })).catch((error: unknown) =>
      dispatch(
        reportFailure({
          error,
          title: getTargetText(target, 'CENTRAL_PANE___FE_ERROR_SAVE'),
          log: 'forwardEngineering',
        }),
      ),
    );
    // A cancel during the writing arrives as undefined: no result is shown, and the faker check is
    // not run.
    if (!saved) return;

    const { paths, rows, warnings } = saved;
    const steps = paths[0]?.split('/') ?? [];
    // A single file is shown with its whole path: 'shop/orders.sql' becomes 'shop\orders.sql'
    // where the separator is a backslash. For several files only the first step of the first path
    // is taken, here 'shop'.
    const below = paths.length === 1 ? steps.join(start.pathSeparator) : (steps[0] ?? '');
    const top = joinPath(place.folder, below, start.pathSeparator);
    const values = { count: paths.length.toLocaleString('en'), path: shortenHome(top, start.homeFolder) };
    const result = getTargetText(target, paths.length === 1 ? 'SCRIPTS___SAVED_ONE' : 'SCRIPTS___SAVED_MANY', values);
    // The rows are shown only below the level of the model, in line with saveScripts, which gives
    // the log columns to the run for those levels alone. The dialog is awaited, so that the
    // message boxes below don't open while it is still up.
    if (order.layout.level === 'model') dispatch(showWritten(result, top));
    else await dispatch(openDialog(scriptLogDialog, { result, rows, folder: place.folder }));
    await dispatch(showProblems(warnings, { title: 'MAIN_MENU___FORWARD_ENGINEER', message: 'SCRIPTS___WARNINGS' }));
    // This runs after the files are written, so the problems it finds are told to the user but
    // hold nothing back.
    const fakerProblems = await dispatch(findFakerProblems(choice));
    await dispatch(
      showProblems(fakerProblems, { title: 'CENTRAL_PANE___FAKER_ERRORS', message: 'SCRIPTS___FAKER_PROBLEMS' }),
    );
  };

const showProblems = (
  problems: readonly string[],
  { title, message }: Record<'title' | 'message', TextKey>,
): Thunk<Promise<void>> =>
  async function showProblemsAction(dispatch, getState) {
    const target = getTarget(getState());
    // Callers pass their list as it is; an empty one opens no box.
    if (problems.length === 0) return;
    await dispatch(
      showMessageBox({
        type: 'warning',
        title: findText(target, title) ?? '',
        message: findText(target, message) ?? '',
        details: problems.join('\n'),
        buttons: { close: getTargetText(target, 'MODAL_WINDOW___CLOSE') },
      }),
    );
  };

/**
 * Answers undefined when the user picks nothing. Below the level of the model only a folder is
 * asked for, as the layout names the files. A whole model goes under one name, so the path is
 * asked for and split into folder and file name.
 */
const choosePlace = ({
  choice,
  layout,
}: ScriptOrder): Thunk<Promise<Pick<Saving, 'folder' | 'fileName'> | undefined>> =>
  async function choosePlaceAction(dispatch, getState, { host }) {
    const request = getScriptRequest(getState(), choice);
    const asked = {
      category: 'forwardEngineering',
      title: getTargetText(request.target, 'MAIN_MENU___FORWARD_ENGINEER'),
    } as const;
    if (layout.level !== 'model') {
      const folder = await dispatch(chooseFolder(asked));
      return folder === undefined ? undefined : { folder };
    }

    const { extension, filterName } = getFileInfo(request);
    // The layout is spread last and wins over the stored options. A slash in the default name
    // would read as a folder, so 'shop/orders' is suggested as 'shop - orders'.
    const name = getDefaultName(request, { ...forwardEngineeringOptions.get(getState()), ...layout });
    const path = await dispatch(
      chooseFileToSave({
        ...asked,
        fileName: dispatch(nameBesideModel(addExtension(name.replaceAll('/', ' - '), extension))),
        filters: extension ? [{ name: filterName, extensions: [extension] }] : [],
      }),
    );
    const folder = path && getParentFolder(path, host.start.pathSeparator);
    return path && folder ? { folder, fileName: getFileName(path) } : undefined;
  };
