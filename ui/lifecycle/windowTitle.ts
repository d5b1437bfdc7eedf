import { getFileName } from '../../common/fileName.ts';
import { getText } from '../../config/texts/getText.ts';
import type { WindowState } from '../store/state.ts';
import { isModelChanged } from '../store/openFile.ts';

/** The name of the model's file, or of the model while it has none. A star says that there is work to save. */
export const getWindowTitle = (state: Pick<WindowState, 'mainModel' | 'layout' | 'openFile'>): string => {
  const { mainModel, openFile } = state;
  if (mainModel.id === '') return getText(undefined, 'WELCOME_PAGE___WINDOW_TITLE');
  const name = openFile.path ? getFileName(openFile.path) : mainModel.modelName;

  return isModelChanged(state) ? `${name} *` : name;
};
