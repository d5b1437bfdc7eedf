import { getText } from '../../../config/texts/getText.ts';
import type { Thunk } from '../../store/store.ts';
import { keepTargetOptions, type TargetOptions } from '../../store/targetOptions.ts';
import { reportError } from './reportError.ts';

/** They hold at once. Where their files can't be written the person is told: the next run won't know them. */
export const keepOptionsOfTarget = (target: string, changes: TargetOptions): Thunk<Promise<void>> =>
  function keepOptionsOfTargetAction(dispatch) {
    const tell = (error: unknown) =>
      dispatch(reportError(error, getText(undefined, 'MODAL_WINDOW___ERROR_SETTINGS_SAVE')));
    return dispatch(keepTargetOptions(target, changes)).catch(tell);
  };
