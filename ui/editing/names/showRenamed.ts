import { getText } from '../../../config/texts/getText.ts';
import type { Model } from '../../../model/model.ts';
import { listNamesRepeatedSince } from '../../../modelling/checks/repeatedNames.ts';
import { showToast } from '../../frame/toast/toast.ts';
import type { Thunk } from '../../store/store.ts';

/** Says that many names were changed at once, and which of them siblings share since then. */
export const showRenamed = (notice: string, before: Model): Thunk =>
  function showRenamedAction(dispatch, getState) {
    const names = listNamesRepeatedSince(before, getState().mainModel);
    const repeated = getText('NAMING___REPEATED', { notice, count: String(names.length), names: names.join('\n') });
    dispatch(names.length > 0 ? showToast(repeated, { isError: true }) : showToast(notice));
  };
