import { createBreather } from '../../common/breathe.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Document } from '../../model/document.ts';
import type { Model } from '../../model/model.ts';
import { validateModel } from '../../modelling/checks/validateModel.ts';
import { showToast } from '../frame/toast/toast.ts';
import type { Host } from '../host/host.ts';
import { getDocument } from '../store/document.ts';
import { historyRewritten } from '../store/history.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { backupChanged, savedDocumentRewritten } from '../store/openFile.ts';
import type { Thunk, WindowStore } from '../store/store.ts';
import { findTarget } from '../store/targets.ts';
import './holdValidation.ts';
import './validateNow.ts';

/** In milliseconds. The picture of a change comes first. */
const pause = 200;

/**
 * Checks in the background whatever enters the model: by opening, importing, pasting or editing. Each item is checked
 * once, in slices between the frames, so that an edit costs what it changed and nothing is copied to another thread.
 */
export const watchModel = ({ host, store }: { readonly host: Host; readonly store: WindowStore }): void => {
  const markedModels = new WeakMap<Model, Model>();
  let checked = new WeakSet<object>();
  let last: {
    readonly model?: Model;
    readonly target?: TargetConfigs | undefined;
    readonly session?: unknown;
    readonly round?: number;
  } = {};
  let isBusy = false;

  const check = async () => {
    const { mainModel: model, openFile, options, validationRound: round } = store.getState();
    const target = findTarget(store.getState());
    const isWanted = round !== (last.round ?? 0);
    const keepsMarks = !isWanted && openFile.session !== last.session && !options.general.revalidateWhenOpening;
    if (isWanted || target !== last.target || groundsOfMarks.some((key) => model[key] !== last.model?.[key]))
      checked = new WeakSet();
    last = { model, target, round, session: openFile.session };
    const mark = target && (await validateModel({ target, model, breathe: createBreather(), checked }));
    if (mark && !keepsMarks && store.getState().openFile.session === openFile.session)
      store.dispatch(addMarks(mark, markedModels));
    if (isWanted) store.dispatch(showToast(getText('OPTIONS___VALIDATED')));
  };
  const isDue = (): boolean => {
    const state = store.getState();
    if (state.validationRound !== last.round) return true;
    return !state.isValidationHeld && (state.mainModel !== last.model || findTarget(state) !== last.target);
  };
  const checkSoon = () => {
    if (isBusy || !isDue()) return;
    isBusy = true;
    setTimeout(async () => {
      try {
        // Asked again, since the person may have begun to fill in a row meanwhile, which isn't checked yet.
        if (isDue()) await check();
      } catch (error) {
        const title = 'revalidateModel adapter error';
        host.main.push('log:write', { kind: 'error', title, data: toPlainError(error) });
      }
      isBusy = false;
      checkSoon();
    }, pause);
  };
  // A save that began before the marks came reports the model without them as saved. Without this, the open one would
  // count as edited.
  const markSavedModel = () => {
    const { saved } = store.getState().openFile;
    const model = saved && markedModels.get(saved.model);
    if (model) store.dispatch(savedDocumentRewritten({ ...saved, model }));
  };
  store.subscribe(markSavedModel);
  store.subscribe(checkSoon);
  checkSoon();
};

/** What else decides whether the values of an item are right. */
const groundsOfMarks = ['dbVersion', 'vodaravoDefinitions'] as const;

/**
 * Adds marks to every state that is remembered, since they are no edit: there is nothing to undo and nothing to save.
 */
const addMarks = (mark: (model: Model) => Model, markedModels: WeakMap<Model, Model>): Thunk =>
  function addMarksAction(dispatch, getState) {
    const { saved, backup } = getState().openFile;
    const inDocument = <Kept extends Document>(document: Kept): Kept => {
      const model = mark(document.model);
      if (model !== document.model) markedModels.set(document.model, model);
      return { ...document, model };
    };

    dispatch(modelReplaced({ model: inDocument(getDocument(getState())).model }));
    dispatch(historyRewritten(inDocument));
    if (saved) dispatch(savedDocumentRewritten(inDocument(saved)));
    if (backup) dispatch(backupChanged({ ...backup, document: inDocument(backup.document) }));
  };
