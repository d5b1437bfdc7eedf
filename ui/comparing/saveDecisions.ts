/*
 * Guards the closing of the window, and brings the decided files to the save function of the
 * request. Saving is a chain in which each step has to agree before the next: confirm what is
 * undecided, merge file by file, confirm what would be lost, save. The isSaving flag spans the
 * whole chain, and meanwhile mayClose refuses and a second save returns false.
 */
import { createBreather, inSlices } from '../../common/breathe.ts';
import { getText } from '../../config/texts/getText.ts';
import { listLost } from '../../compare/merging/listLost.ts';
import { mergeModels } from '../../compare/merging/mergeModels.ts';
import type { ComparedRow } from '../../compare/visual/comparison.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { reportError } from '../frame/errors/reportError.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import type { Thunk } from '../store/store.ts';
import type { DecidedFile } from './comparedFile.ts';
import { savingChanged, type ComparisonRequest, type ShownFile } from './comparing.ts';
import { getWholeSide, otherSide } from './decide.ts';
import { getMerged } from './mergeShown.ts';
import { hasUnsavedDecisions, isDecided, removeLeftDecisions } from './unsavedDecisions.ts';
import { confirmLost, confirmUndecided, type FoundRow } from './undecided.ts';

const title = getText('MODAL_WINDOW___MERGED_MODEL');

/** Asks before decisions are dropped: they may be the work of an hour. */
export const mayClose: Thunk<Promise<boolean>> = async function mayCloseAction(dispatch, getState) {
  if (getState().comparing.isSaving) return false;
  if (!hasUnsavedDecisions(getState())) return true;
  const answer = await dispatch(
    showMessageBox({
      type: 'warning',
      title,
      message: getText('COMPARING___DROP_DECISIONS'),
      buttons: { drop: getText('COMPARING___DROP'), cancel: getText('MODAL_WINDOW___CANCEL') },
      isDestructive: true,
    }),
  );
  // Any answer but 'drop' keeps the window open, also when the box is closed without one.
  if (answer !== 'drop') return false;
  // The whole window may go now, without closing the comparison first.
  await dispatch(removeLeftDecisions);
  return true;
};

/** Passes the merged models on. Returns whether all is done: after a failure or a cancel, the window stays as it is. */
export const saveDecisions: Thunk<Promise<boolean>> = async function saveDecisionsAction(dispatch, getState) {
  const { request, isSaving = false } = getState().comparing;
  if (!request?.merge || isSaving) return false;
  // Set before the first await, so that a second press already finds it.
  dispatch(savingChanged(true));
  try {
    // The await has to stay inside the try: with the bare promise returned, a failure would pass
    // by the catch, and the flag would be cleared too early.
    return (await dispatch(confirmUndecided)) && (await dispatch(mergeAndSave(request.merge)));
  } catch (error) {
    await dispatch(reportError(error, title));
    return false;
  } finally {
    dispatch(savingChanged(false));
  }
};

const mergeAndSave = ({ save }: NonNullable<ComparisonRequest['merge']>): Thunk<Promise<boolean>> =>
  async function mergeAndSaveAction(dispatch, getState) {
    const { request, files, skipped } = getState().comparing;
    const message = getText('COMPARING___IS_MERGING');
    const lost: FoundRow[] = [];
    const decided = await dispatch(
      runLong({ title, message }, async ({ signal }) => {
        const list: DecidedFile[] = [];
        for (const [index, { name }] of (request?.files ?? []).entries()) {
          const isSkipped = skipped.has(index);
          const file = isSkipped ? undefined : files.get(index);
          // A file that was neither skipped nor looked at is left out of the list. With file 0
          // shown, 1 skipped and 2 never opened, the list has two entries, the second with just
          // its name and isSkipped. The index is that of the request, which files and skipped use
          // as well.
          if (isSkipped || file) {
            // A request with definitionIds is answered by what was left out, without a merge, so
            // listLostRows finds nothing for it.
            const decided: Partial<DecidedFile> | undefined =
              file && (request?.definitionIds ? { leftOut: file.leftOut ?? new Set() } : await decide(file, signal));
            list.push({ name, isSkipped, ...decided });
            lost.push(...listLostRows(file, decided).map((row) => ({ index, row })));
          }
        }
        return list;
      }),
    );
    // Undefined means that the long run gave no list, and then nothing is asked or saved.
    return decided !== undefined && (await dispatch(confirmLost(lost))) && (await dispatch(save(decided)));
  };

const listLostRows = (file: ShownFile | undefined, { merged }: Partial<DecidedFile> = {}): readonly ComparedRow[] =>
  file?.comparison && merged ? listLost(file.comparison, merged.model) : [];

const decide = async (file: ShownFile, signal: AbortSignal): Promise<Omit<DecidedFile, 'name'>> => {
  const { comparison, decisions } = file;
  // A side set on the file itself goes before one worked out from the decisions.
  const kept = file.kept ?? (comparison && getWholeSide(comparison, decisions));
  // The caller knows the sides as it gave them, so in a swapped file a kept 'left' is passed on as
  // 'right'. A merged model that is there already is used again; otherwise it is made in slices
  // that the signal can stop.
  return {
    isChanged: isDecided(file),
    ...(kept && { kept: file.isSwapped ? otherSide[kept] : kept }),
    ...(comparison && {
      merged: getMerged(file) ?? (await inSlices(mergeModels(comparison, decisions), createBreather(signal))),
    }),
  };
};
