/*
 * Builds the commands and menu entries for scripts from the table of kinds. They are made once,
 * when the module loads, and each command then decides from the state whether it is visible for
 * the open model's target. Running one loads the writing code on demand and opens the dialog, or
 * goes straight to the choice of a place.
 */
import { getText } from '../../config/texts/getText.ts';
import { getAdditionalOptions, getKind, getLevels, listFormats, listKinds } from '../../formats/scripts/kinds.ts';
import { scriptKinds } from '../../formats/scripts/kindTable.ts';
import { isModelOpen } from '../frame/activity.ts';
import type { Command, Commands, MenuEntries } from '../frame/commands/commands.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

const loadWriting = () => import('./forwardEngineer.ts');

const documentKinds = Object.keys(scriptKinds).filter((key) => !scriptKinds[key]?.isForDatabase);
const databaseKinds = ['TargetScript', ...Object.keys(scriptKinds).filter((key) => scriptKinds[key]?.isForDatabase)];

/**
 * The open model is checked first, so the target is not looked up without one. Conditions that
 * read the kind belong behind this check.
 */
const hasKind = (state: WindowState, kindKey: string): boolean =>
  isModelOpen(state) && listKinds(getTarget(state)).includes(kindKey);

const getOpenKind = (state: WindowState, kindKey: string) => getKind({ target: getTarget(state), kindKey });

const commandOfKind = (kindKey: string): Command => ({
  text:
    scriptKinds[kindKey]?.menuText ??
    ((state) => getText('SCRIPTS___MENU_ENTRY', { name: getOpenKind(state, kindKey).name })),
  isVisible: (state) => hasKind(state, kindKey),
  run: async function forwardKindAction(dispatch) {
    await dispatch((await loadWriting()).startForwardEngineering({ kindKey }));
  },
});

/** With nothing to choose, it only asks where. */
const generateDocumentByModel = (format?: string): Thunk<Promise<void>> =>
  async function generateDocumentByModelAction(dispatch, getState) {
    const { forwardEngineer, startForwardEngineering } = await loadWriting();
    const choice = { kindKey: 'TargetScript', format };
    // Additional options at the level of the model need the dialog. Without any, the order is
    // complete as it stands and the dialog is skipped.
    return getAdditionalOptions(getOpenKind(getState(), choice.kindKey), 'model', getState().mainModel).length > 0
      ? dispatch(startForwardEngineering({ ...choice, isWholeModel: true }))
      : dispatch(forwardEngineer({ choice, layout: { level: 'model' } }));
  };

const forwardModelScript: Command = {
  text: 'MAIN_MENU___FORWARD_MODEL_COLLECTIONS',
  isVisible: (state) =>
    hasKind(state, 'TargetScript') &&
    !state.mainModel.compMode &&
    getLevels(getOpenKind(state, 'TargetScript')).includes('model'),
  getGroups: (state) => {
    const items = listFormats(getOpenKind(state, 'TargetScript')).map(({ keyword, name = keyword }) => ({
      id: keyword,
      text: name,
      isEnabled: true,
      run: generateDocumentByModel(keyword),
    }));
    // A single format makes no group; the command's own run then passes no format at all.
    return items.length > 1 ? [items] : undefined;
  },
  run: generateDocumentByModel(),
};

/**
 * Commands and menus must both take their ids from here, or an entry would point to no command:
 * 'TargetScript' gives 'forward TargetScript' in both.
 */
const idOf = (kindKey: string): string => `forward ${kindKey}`;

export const scriptCommands: Commands = {
  forwardModelScript,
  ...Object.fromEntries([...databaseKinds, ...documentKinds].map((key) => [idOf(key), commandOfKind(key)])),
};

export const scriptMenus: MenuEntries = {
  '+writeScripts': ['forwardModelScript', ...databaseKinds.map(idOf)],
  '+writeDocuments': documentKinds.map(idOf),
};
