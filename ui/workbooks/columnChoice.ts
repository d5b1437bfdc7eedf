import { getDefaultOptions, type WorkbookOptions } from '../../formats/workbooks/workbookOptions.ts';
import type { WindowState } from '../store/state.ts';
import { getTarget } from '../store/targets.ts';

/** Which columns the workbooks of the open model's target get. */
export const getWorkbookOptions = (state: WindowState): WorkbookOptions =>
  state.targetOptions[state.mainModel.appTarget]?.excelOptions ?? getDefaultOptions(getTarget(state));
