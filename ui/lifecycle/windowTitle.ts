import { getFileName } from '../../common/fileName.ts';
import { getText } from '../../config/texts/getText.ts';
import { listEntries } from '../frame/hook.ts';
import type { WindowState } from '../store/state.ts';
import { isModelChanged } from '../store/openFile.ts';
import { titleAdditions } from './hooks.ts';

/** The name of the model's file, or of the model while it has none. A star says that there is work to save. */
export const getWindowTitle = (state: WindowState): string => {
  const { mainModel, openFile } = state;
  if (mainModel.id === '') return getText('WELCOME_PAGE___WINDOW_TITLE');
  const name = openFile.path ? getFileName(openFile.path) : mainModel.modelName;
  const additions = listEntries(titleAdditions).map((describe) => describe(state));
  if (state.readOnlyMode === 'historyMode') additions.push(` (${getText('DOCUMENT__TITLE_READ_ONLY')})`);

  return [isModelChanged(state) ? `${name} *` : name, ...additions].join('');
};
