import { toastShown } from '../../store/toast.ts';
import type { Thunk } from '../../store/store.ts';
import { getParentFolder } from '../dialogs/files/paths.ts';

export const showToast = (text: string, { isError = false } = {}): Thunk =>
  function showToastAction(dispatch, _getState, services) {
    if (isError) services.host?.unattended?.warn(text);
    dispatch(toastShown({ text, isError }));
  };

/** Says that a file was written, with a button that opens its folder. */
export const showWritten = (text: string, path: string): Thunk =>
  function showWrittenAction(dispatch, _getState, { host }) {
    dispatch(toastShown({ text, folder: getParentFolder(path, host.start.pathSeparator) }));
  };
