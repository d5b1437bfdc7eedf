/*
 * Converts the open model into a polyglot file and, if the person wants it, makes the open model
 * derive from that file. Control runs from questions through a computation that changes nothing to
 * the writing of the file, and only then is the open model replaced. So each way out before the
 * saving leaves both file and model as they were. When merging, the target file is read twice,
 * once to offer the merge and once more after the questions. What was lost or kept in the
 * conversion is told at the end.
 */
import { escapeHtml } from '../../common/escape.ts';
import { getFileName } from '../../common/fileName.ts';
import { createBreather, inSlices } from '../../common/breathe.ts';
import type {} from '../../common/channels/files.ts';
import { polyglotTarget } from '../../config/builtInTargets.ts';
import { getText, type TextKey } from '../../config/texts/getText.ts';
import { isReadFailure } from '../../formats/reading/readFailure.ts';
import type { Document } from '../../model/document.ts';
import { indexById } from '../../model/indexById.ts';
import { toLink } from '../../modelling/external/links.ts';
import { createLink, findDerivedObjects, listObjectIds } from '../../modelling/polyglot/links.ts';
import type { Loss } from '../../modelling/polyglot/converting/losses.ts';
import { replaceLayoutIds } from '../../modelling/polyglot/replaceLayoutIds.ts';
import {
  convertToPolyglot,
  dependOnPolyglot,
  hasOnlyDefinitions,
  listTiedToOtherFiles,
  type MadePolyglot,
} from '../../modelling/polyglot/toPolyglot.ts';
import { arrangeNewObjects } from '../editing/diagramViews/arrangeNewObjects.ts';
import { showMessageBox, showProblem } from '../frame/dialogs/messageBox.ts';
import { askToReplace } from '../frame/dialogs/files/folderRequests.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { showToast } from '../frame/toast/toast.ts';
import { getModelFolders } from '../lifecycle/linked/linkedFiles.ts';
import { choosePathToSave, toFileName } from '../lifecycle/saving/choosePathToSave.ts';
import { getModelExtension } from '../lifecycle/saving/modelExtension.ts';
import { saveProjectFromModel, wouldModelReplace } from '../lifecycle/saving/saveGivenModel.ts';
import { explainSavingFailure } from '../frame/dialogs/files/explainSavingFailure.ts';
import type { Thunk } from '../store/store.ts';
import { getPolyglotTarget, getTarget } from '../store/targets.ts';
import { askAboutDependency, askToProceed, askYesOrNo, orShowProblem } from './questions.ts';
import { readPolyglotModel, showChanged } from './sources.ts';

/**
 * The menu text ends in dots that announce a dialog; as a title it goes without them.
 */
const title = getText('MAIN_MENU___CONVERT_TO_VODARAVO').replace('...', '');

/** Writes the open model as a polyglot one. From then on the open model can derive from that. */
export const convertToPolyglotModel: Thunk<Promise<void>> = async function convertToPolyglotModelAction(
  dispatch,
  getState,
) {
  // Remembered for the comparison at the end, which must notice when another session of the file
  // has begun during the waits.
  const { mainModel: model, openFile } = getState();
  const target = getTarget(getState());
  const file = await dispatch(chooseDestination);
  if (!file) return;

  const question = getText('MODAL_WINDOW___CONVERT_TARGET_VIEWS_INTO_VODARAVO_VIEWS', {
    target: target.target.name,
  });
  // Three results: false where there are no views or the person says no, true for yes, and
  // undefined when the question was closed, which ends the conversion.
  const withViews = Boolean(model.views?.length) && (await dispatch(askYesOrNo(title, question)));
  if (withViews === undefined) return;
  // The definitions of the open model become entities of the polyglot one, and couldn't be updated from those.
  const kind = hasOnlyDefinitions(model) ? 'independent' : await dispatch(askAboutDependency(title));
  // No kind means that the question was closed. An independent conversion leaves the open model
  // alone, so only the other kinds need the warning.
  if (!kind || (kind !== 'independent' && !(await dispatch(warnOfReplacedReferences)))) return;
  // The model may have got its file only now.
  if (await dispatch(isOwnFile(file.path))) return;
  // While the person was asked, a colleague's changes may have come into the file.
  const existing = file.existing && (await dispatch(orShowProblem(title, readPolyglotModel(file.path))));
  // The file could be read when it was chosen but can't be now. Going on without it would
  // overwrite what the person wanted to merge with.
  if (file.existing && !existing) return;

  // Without a link, compute makes no dependent model, and the open one stays as it is.
  const path = kind === 'independent' ? undefined : toLink(file.path, kind, dispatch(getModelFolders)).link;
  const done = await dispatch(
    runLong({ title }, ({ signal }) => dispatch(compute({ existing, withViews, link: path, signal }))),
  );
  if (!done) return;
  const { polyglot: document } = done;
  // A merge keeps the name of the model in the file. Otherwise this is undefined.
  const name = existing?.model.modelName;
  try {
    // What was edited while the file is written would be taken back by the model that refers to it.
    const saved = await dispatch(
      runLong({ title }, () => dispatch(saveProjectFromModel({ document, path: file.path, chosen: 'file', name }))),
    );
    // Nothing was saved, so the open model must not start to refer to the file.
    if (saved === undefined) return;
  } catch (error) {
    await dispatch(showProblem(title, `${explainSavingFailure(error, file.path)}\n${file.path}`));
    return;
  }
  // The file may have changed outside, and was loaded anew.
  if (done.dependent && getState().openFile.session === openFile.session) dispatch(showChanged(done.dependent));
  await dispatch(showConverted(file.path, done));
};

/**
 * A conversion without losses gets by with a toast. As soon as one list has an item, a message box
 * shows the lists, with names escaped because they come from the model.
 */
const showConverted = (path: string, { losses, kept }: Pick<MadePolyglot, 'losses' | 'kept'>): Thunk<Promise<void>> =>
  async function showConvertedAction(dispatch) {
    const saved = getText('POLYGLOT___CONVERTED', { fileName: getFileName(path) });
    const list = (key: TextKey, listed: readonly Loss[]): string => {
      const items = listed.map(({ what, where }) => `<li><b>${escapeHtml(what)}</b>: ${escapeHtml(where)}</li>`);
      return items.length > 0 ? `<p>${escapeHtml(getText(key))}</p><ul>${items.join('')}</ul>` : '';
    };
    const lists = list('POLYGLOT___LOST_IN_CONVERTING', losses) + list('POLYGLOT___KEPT_IN_MERGING', kept);
    if (!lists) return void dispatch(showToast(saved));

    const html = `<p>${escapeHtml(saved)}</p>${lists}`;
    await dispatch(showMessageBox({ type: 'warning', title, html }));
  };

/** Whether to go on. */
const warnOfReplacedReferences: Thunk<Promise<boolean>> = async function warnOfReplacedReferencesAction(
  dispatch,
  getState,
) {
  // Two things can be lost to the person: derived objects, whose references are replaced, and ties
  // to other files, which end. A model with neither goes on without a question.
  const { mainModel: model } = getState();
  const names = listTiedToOtherFiles(model).join(', ');
  const warnings = [
    ...(findDerivedObjects(model).size > 0
      ? [getText('MODAL_WINDOW___VODARAVO_REFERENCES_WILL_BE_REPLACED_WARNING')]
      : []),
    ...(names ? [getText('POLYGLOT___EXTERNAL_TIES_END', { names })] : []),
  ];
  return warnings.length === 0 || dispatch(askToProceed(title, warnings.join('\n\n')));
};

interface Destination {
  /**
   * Without an existing document the file is written afresh, whether it is new or to be
   * overwritten.
   */
  readonly path: string;
  /** The polyglot model that is there, where it is to be merged with. */
  readonly existing?: Document;
}

const chooseDestination: Thunk<Promise<Destination | undefined>> = async function chooseDestinationAction(
  dispatch,
  getState,
  { host },
) {
  // A model called shop is offered as "shop", a space, the name of the polyglot target, and the
  // extension that the options ask for.
  const fileName = `${toFileName(getState().mainModel.modelName)} ${polyglotTarget.target.name}.${getModelExtension(getState().options)}`;
  const path = await dispatch(choosePathToSave({ title, fileName, takesExisting: true }));
  if (!path || (await dispatch(isOwnFile(path)))) return undefined;

  // A read failure only means that there is no polyglot model to merge with. Other errors are
  // passed on.
  const existing = await dispatch(readPolyglotModel(path)).catch((error: unknown) => {
    if (!isReadFailure(error)) throw error;
  });
  if (!existing) {
    // Tells a free path from a file of another kind. A free path is taken at once, while an
    // existing file is replaced only with consent.
    const file = await host.main.request('files:describe', { path });
    return !file || (await dispatch(askToReplace(file.name))) ? { path } : undefined;
  }

  const answer = await dispatch(
    showMessageBox({
      type: 'warning',
      title,
      message: getText('MODAL_WINDOW___MERGE_EXISTED_VODARAVO_MODEL'),
      buttons: {
        merge: getText('MODAL_WINDOW___MERGE'),
        overwrite: getText('MODAL_WINDOW___OVERWRITE'),
        cancel: getText('MODAL_WINDOW___CANCEL'),
      },
    }),
  );
  // Closing the dialog counts as cancelling, since only the two named answers give a destination.
  return answer === 'merge' ? { path, existing } : answer === 'overwrite' ? { path } : undefined;
};

/**
 * Asked when the path is chosen and again after the questions, since the open model can get a file
 * in between. It tells the person itself, so callers just return.
 */
const isOwnFile = (path: string): Thunk<Promise<boolean>> =>
  async function isOwnFileAction(dispatch, getState) {
    const isOwn = await dispatch(wouldModelReplace(path, [getState().openFile.path]));
    if (isOwn) await dispatch(showProblem(title, getText('POLYGLOT___FILE_IS_OPEN_MODEL')));
    return isOwn;
  };

interface Conversion {
  /** The polyglot model that it is merged with. */
  readonly existing: Document | undefined;
  readonly withViews: boolean;
  /** How the open model is to name the file. */
  readonly link: string | undefined;
  readonly signal: AbortSignal;
}

/**
 * Computes both documents without touching the store's model or a file, so that it can be aborted
 * by the signal. The model and layout are read once at the start, and both results rest on that
 * same state.
 */
const compute = ({
  existing,
  withViews,
  link,
  signal,
}: Conversion): Thunk<Promise<Pick<MadePolyglot, 'losses' | 'kept'> & { polyglot: Document; dependent?: Document }>> =>
  async function computeConversionAction(dispatch, getState) {
    const { mainModel: model, layout } = getState();
    const targets = { target: getTarget(getState()), polyglotTarget: getPolyglotTarget(getState()) };
    const breathe = createBreather(signal);
    const made = await inSlices(
      convertToPolyglot({ ...targets, model, withViews, existing: existing?.model }),
      breathe,
    );
    // The type admits undefined because objectIds may have no entry for an id, and has(undefined)
    // is then simply false.
    const present = new Set<string | undefined>(listObjectIds(made.polyglotModel));
    const own = replaceLayoutIds(layout, (id) => (present.has(made.objectIds[id]) ? made.objectIds[id] : undefined));
    // Views follow the order of the new model. For a view that both files have, the boxes of the
    // existing file win; a view with boxes in neither adds nothing.
    const diagramViews = (made.polyglotModel.diagramViews ?? []).flatMap(
      ({ id }) => indexById(existing?.layout.diagramViews).get(id) ?? indexById(own.diagramViews).get(id) ?? [],
    );
    // When merging, the boxes of the existing file are kept, and those of the open model serve
    // only where there is no such file.
    const boxes = { ...(existing?.layout ?? own), diagramViews };
    // Taken before the arranging, so these are the boxes that were there already, not those of new
    // objects.
    const changedIds = boxes.erd.map(({ id }) => id);
    const polyglot = await dispatch(
      arrangeNewObjects({ model: made.polyglotModel, layout: boxes }, { signal, changedIds }),
    );
    const { losses, kept } = made;
    if (link === undefined) return { polyglot, losses, kept };

    // The naming comes after the spread and so replaces any that createLink has set: this link
    // couples no names.
    const dependent = await inSlices(
      dependOnPolyglot({ ...targets, made, link: { ...createLink(made.own, link), naming: { nameCoupling: 'no' } } }),
      breathe,
    );
    // The dependent model goes with the unchanged layout of the open one, so its boxes stay where
    // they were.
    return { polyglot, losses, kept, dependent: { model: dependent, layout } };
  };
