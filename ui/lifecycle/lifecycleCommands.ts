/*
 * Maps command ids to what the menu shows for them and to the thunk that runs, for creating,
 * opening, saving and closing models. Opening and the recent list both look at the first entry
 * registered under modelSources; without one, only the way through plain files remains. Both save
 * commands go through one wrapper, which runs the save it is given and looks for work left outside
 * the file only after that save succeeded. Visibility, ticks and recent items are functions of the
 * window state, so nothing is stored here.
 */
import { getFileName } from '../../common/fileName.ts';
import { describeModelSource } from '../../common/git/modelSource.ts';
import { getText } from '../../config/texts/getText.ts';
import { isModelOpen } from '../frame/activity.ts';
import type { CommandId } from '../frame/commands/commandId.ts';
import type { Command, ShownItem } from '../frame/commands/commands.ts';
import { listEntries } from '../frame/hook.ts';
import { readOnlyModes } from '../frame/readOnlyMode.ts';
import { showToast } from '../frame/toast/toast.ts';
import { isAutoSaveOn } from '../store/options.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { closeProject, closeWindow } from './closeModel.ts';
import { modelSources, unsavedWork } from './hooks.ts';
import { createNewProject } from './newModel/newModel.ts';
import { openProject } from './opening/openModel.ts';
import type { RecentFileEntry } from './recent/recentFiles.ts';
import { toggleAutoSave } from './saving/autoSave.ts';
import { saveProject, saveProjectAs } from './saving/saveModel.ts';

const recentInMenu = 10;

/**
 * Entries without an item drop out before the cut, so they take up no places: of 15 recent files
 * with 3 that yield nothing, 10 are shown; of 12 with 3 such, 9.
 */
const getRecentItems = ({ recent }: WindowState): readonly ShownItem[] =>
  recent.recentFiles.flatMap(toRecentItem).slice(0, recentInMenu);

/**
 * Gives a list of one item or none, which lets flatMap leave out an entry that can't be opened.
 */
const toRecentItem = ({ filePath: path, modelSourceMeta: source }: RecentFileEntry): readonly ShownItem[] => {
  // A path wins over a source, and doubles as the item's id. An empty path counts as none.
  if (path) return [{ id: path, text: getFileName(path), isEnabled: true, path, run: openProject({ path }) }];
  const [sources] = listEntries(modelSources);
  if (!source || !sources) return [];
  const { id, name, place } = describeModelSource(source);
  // This runs while the items are built, not when one is picked, and also for entries that the
  // limit then cuts off. Work done directly in fetchModel would therefore happen for each of them.
  const run = openProject({ choose: sources.fetchModel(source) });
  return [{ id, text: name, isEnabled: true, place, run }];
};

/** Begins where the person wants it to, by their options. */
const openModel: Thunk<Promise<boolean>> = function openModelAction(dispatch, getState) {
  const { openingSource } = getState().options.general;
  const [sources] = listEntries(modelSources);
  // Without a registered source the file dialog is used even if the option names another place, as
  // there would be nothing to call chooseModel on.
  const isUsual = openingSource === 'fileExplorer' || !sources;
  return dispatch(openProject(isUsual ? {} : { choose: sources.chooseModel(openingSource) }));
};

const startNewInstance: Thunk = function startNewInstanceAction(_dispatch, _getState, { host }) {
  void host.main.request('instances:start', {});
};

/** Saves, and then names the work that isn't in the file, so that nobody takes it for saved. */
const saveAndShowUnsaved = (save: Thunk<Promise<boolean>>): Thunk<Promise<void>> =>
  async function saveAndShowUnsavedAction(dispatch, getState) {
    // A save that answers false ends here, without a message about other work.
    if (!(await dispatch(save))) return;
    // Uses the state after the save. Only the first matching entry is named, so there is at most
    // one toast; the empty object covers the case of no match.
    const { notSaved } = listEntries(unsavedWork).find((work) => work.notSaved && work.mayBeThere(getState())) ?? {};
    if (notSaved) dispatch(showToast(getText(notSaved), { isError: true }));
  };

/** What can be done with a model as a whole. */
export const lifecycleCommands: Partial<Record<CommandId, Command>> = {
  newModel: { text: 'MAIN_MENU___NEW_MODEL', shortcut: 'Ctrl+N', run: createNewProject() },
  openModel: { text: 'MAIN_MENU___OPEN', shortcut: 'Ctrl+O', run: openModel },
  openRecentModel: {
    text: 'MAIN_MENU___OPEN_RECENT',
    readOnly: ['compMode'],
    getItems: getRecentItems,
    run: openProject(),
  },
  startNewInstance: { text: 'MAIN_MENU___START_NEW_INSTANCE', run: startNewInstance },
  saveModel: {
    text: 'MAIN_MENU___SAVE',
    readOnly: readOnlyModes,
    shortcut: 'Ctrl+S',
    isVisible: isModelOpen,
    run: saveAndShowUnsaved(saveProject()),
  },
  saveModelAs: {
    text: 'MAIN_MENU___SAVE_AS',
    shortcut: 'Ctrl+Shift+S',
    isVisible: isModelOpen,
    run: saveAndShowUnsaved(saveProjectAs()),
  },
  toggleAutoSave: {
    text: 'TOOLBAR___AUTO_SAVE',
    readOnly: readOnlyModes,
    // Each save of a model that lives elsewhere is a commit, with a message.
    isVisible: (state) => isModelOpen(state) && !state.openFile.source,
    isTicked: isAutoSaveOn,
    run: toggleAutoSave,
  },
  closeModel: { text: 'MAIN_MENU___CLOSE', isVisible: isModelOpen, run: closeProject() },
  exit: { text: 'MAIN_MENU___EXIT', run: closeWindow() },
};
