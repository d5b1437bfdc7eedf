import type { Thunk } from '../../store/store.ts';
import { saveTargetOptions, type TargetOptions } from '../../store/targetOptions.ts';
import { reportLostSettings } from './reportLostSettings.ts';

/**
 * The options hold at once. If their files can't be written, the person is told so, since the next run won't know them.
 */
export const saveTargetOptionsOrReport = (target: string, changes: TargetOptions): Thunk<Promise<void>> =>
  function saveTargetOptionsOrReportAction(dispatch) {
    return dispatch(saveTargetOptions(target, changes)).catch((error: unknown) => dispatch(reportLostSettings(error)));
  };
