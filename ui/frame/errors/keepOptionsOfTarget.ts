import type { Thunk } from '../../store/store.ts';
import { saveTargetOptions, type TargetOptions } from '../../store/targetOptions.ts';
import { reportLostSettings } from './reportLostSettings.ts';

/** They hold at once. Where their files can't be written the person is told: the next run won't know them. */
export const keepOptionsOfTarget = (target: string, changes: TargetOptions): Thunk<Promise<void>> =>
  function keepOptionsOfTargetAction(dispatch) {
    return dispatch(saveTargetOptions(target, changes)).catch((error: unknown) => dispatch(reportLostSettings(error)));
  };
