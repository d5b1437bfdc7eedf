import { createBreather } from '../../common/breathe.ts';
import { memoize } from '../../common/memoize.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Document } from '../../model/document.ts';
import type { Model } from '../../model/model.ts';
import { validateModel } from '../../modelling/checks/validateModel.ts';
import type { Host } from '../host/host.ts';
import { historyRewritten } from '../store/history.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { backupChanged, savedDocumentRewritten } from '../store/openFile.ts';
import type { Thunk, WindowStore } from '../store/store.ts';
import { findTarget } from '../store/targets.ts';

/** In milliseconds. The picture of a change comes first. */
const pause = 200;

/**
 * Checks in the background whatever enters the model: by opening, importing, pasting or editing. Each item is checked
 * once, in slices between the frames, so that an edit costs what it changed and nothing is copied to another thread.
 */
export const watchModel = ({ host, store }: { readonly host: Host; readonly store: WindowStore }): void => {
  const getChecked = memoize((_target: TargetConfigs) => new WeakSet<object>());
  let last: { readonly model?: Model; readonly target?: TargetConfigs | undefined } = {};
  let isBusy = false;

  const check = async () => {
    const { mainModel: model, openFile } = store.getState();
    const target = findTarget(store.getState());
    last = { model, target };
    const mark =
      target && (await validateModel({ target, model, breathe: createBreather(), checked: getChecked(target) }));
    if (mark && store.getState().openFile.session === openFile.session) store.dispatch(noteMarks(mark));
  };
  const checkSoon = () => {
    const state = store.getState();
    if (isBusy || (state.mainModel === last.model && findTarget(state) === last.target)) return;
    isBusy = true;
    setTimeout(() => {
      void check()
        .catch((error: unknown) =>
          host.main.push('log:write', {
            kind: 'error',
            title: 'revalidateModel adapter error',
            data: toPlainError(error),
          }),
        )
        .finally(() => {
          isBusy = false;
          checkSoon();
        });
    }, pause);
  };
  store.subscribe(checkSoon);
  checkSoon();
};

/** Marks are no edit: they are nothing to undo and nothing to save, so every state that is remembered gets them. */
const noteMarks = (mark: (model: Model) => Model): Thunk =>
  function noteMarksAction(dispatch, getState) {
    const { mainModel, openFile } = getState();
    const { saved, backup } = openFile;
    const inDocument = <Kept extends Document>(document: Kept): Kept => ({ ...document, model: mark(document.model) });

    dispatch(modelReplaced({ model: mark(mainModel) }));
    dispatch(historyRewritten(inDocument));
    if (saved) dispatch(savedDocumentRewritten(inDocument(saved)));
    if (backup) dispatch(backupChanged({ ...backup, document: inDocument(backup.document) }));
  };
