/*
 * Turns two places into a request with one file and hands it to openComparison, either as models
 * that can be merged or as texts that are only shown. toFile holds the common part, and the reader
 * passed to it decides how a place becomes a side. A reader gives undefined when it has nothing to
 * show, and the file's read then does the same, so there is never a comparison with one side
 * missing. The open model is described from the state instead of being read from disk.
 */
import type {} from '../../common/channels/files.ts';
import { getFileName } from '../../common/fileName.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import { isOneDelta } from '../../formats/delta/delta.ts';
import { showProblem } from '../frame/dialogs/messageBox.ts';
import { openInNewInstanceByPath } from '../lifecycle/opening/openInNewInstance.ts';
import { readModel } from '../lifecycle/opening/readModel.ts';
import { getDocument } from '../store/document.ts';
import { isModelChanged } from '../store/openFile.ts';
import type { Thunk } from '../store/store.ts';
import type { ComparedFile, ComparedSide } from './comparedFile.ts';
import { openComparison } from './runComparison.ts';
import { saveMergedModel } from './saveMergedModel.ts';

/** The path of a file, or the model that is open in this window. */
export type ModelPlace = string | typeof openModel;

/**
 * A symbol can't be equal to any path. Comparing with it also tells TypeScript that what remains
 * is a string.
 */
export const openModel = Symbol('the open model');

interface Places {
  readonly left: ModelPlace;
  readonly right: ModelPlace;
  /** The ids of the two models say nothing: they were made apart. */
  readonly ignoreGUIDs?: boolean | undefined;
}

/**
 * Shows two models side by side, and saves what is merged of them to a file. Ends when the window is closed; tells
 * whether there was anything to show.
 */
export const compareFiles = (places: Places): Thunk<Promise<boolean>> =>
  openComparison({
    files: [toFile(places, readModelSide)],
    matching: places.ignoreGUIDs ? 'businessName' : undefined,
    merge: saveMergedModel,
  });

/** The same line by line, for files of any kind. */
export const compareFileTexts = (places: Places): Thunk<Promise<boolean>> =>
  openComparison({
    title: getText('MAIN_MENU___COMPARE_MODELS').replace(/\.+$/, ''),
    files: [toFile(places, readTextSide)],
  });

const toFile = (
  { left, right }: Places,
  readSide: (place: ModelPlace) => Thunk<Promise<ComparedSide | undefined>>,
): ComparedFile => ({
  name: typeof left === 'string' ? getFileName(left) : '',
  // Nothing is read when the request is made, only when this thunk is dispatched, so each dispatch
  // reads both places afresh.
  read: async function readPlacesAction(dispatch) {
    const first = await dispatch(readSide(left));
    // The right side is read only after the left one has succeeded, so two unreadable files give
    // one message and not two.
    const second = first && (await dispatch(readSide(right)));
    if (!second) return undefined;
    // This needs a document on both sides. A file read as text has none, so the test doesn't apply
    // to it.
    if (first.document && second.document && isOneDelta(first.document.model, second.document.model)) {
      await dispatch(refuse(getText('COMPARING___IS_DELTA')));
      return undefined;
    }
    // Both calls get the sides as they were read, so neither sees the folder added to the other.
    return { left: withFolder(first, second), right: withFolder(second, first) };
  },
});

/** Copies of a file often have its name. Then the folders tell which is which, from where they part. */
const withFolder = (side: ComparedSide, other: ComparedSide): ComparedSide => {
  if (side.title !== other.title) return side;

  // The pattern splits after each slash or backslash and leaves it on its step: "a/b/m.x" becomes
  // "a/", "b/" and "m.x". A side without a path counts as an empty one.
  const [steps = [], others = []] = [side, other].map(({ path = '' }) => path.split(/(?<=[/\\])/));
  // For "a/b/m.x" and "a/c/m.x" the steps part at 1, and the slice drops the file name, so the
  // details are "b/" and "c/". Equal paths give -1, and slice(-1, -1) is empty, so the detail is
  // too.
  const start = steps.findIndex((step, index) => step !== others[index]);
  return { ...side, detail: steps.slice(start, -1).join('') };
};

const readModelSide = (place: ModelPlace): Thunk<Promise<ComparedSide | undefined>> =>
  async function readSideAction(dispatch, getState) {
    if (place === openModel) return describeOpenModel(getState());
    // The empty object lets the destructuring work when readModel gives nothing. The document is
    // then undefined, and so is the side returned.
    const { document, lost, changedAt } = (await dispatch(readModel(place))) ?? {};
    return (
      document && {
        title: getFileName(place),
        note: place,
        path: place,
        changedAt,
        document,
        lost,
        open: openInNewInstanceByPath(place),
      }
    );
  };

const readTextSide = (place: ModelPlace): Thunk<Promise<ComparedSide | undefined>> =>
  async function readTextSideAction(dispatch, getState, { host }) {
    // Even in a comparison by lines, the open model comes as a document without a text, so
    // whatever compares the sides has to cope with both forms.
    if (place === openModel) return describeOpenModel(getState());
    try {
      const text = await host.main.request('files:readText', { path: place });
      return { title: getFileName(place), note: place, text };
    } catch (error) {
      // ENOENT is Node's code for a path that doesn't exist. It gets a text of its own, while
      // other errors keep their message; the path follows on a new line in either case.
      const isMissing = toPlainError(error).code === 'ENOENT';
      const reason = isMissing ? getText('MODAL_WINDOW___THERE_IS_NO_FILE') : toPlainError(error).message;
      await dispatch(refuse(`${reason}\n${place}`));
      return undefined;
    }
  };

const refuse = (message: string): Thunk<Promise<unknown>> =>
  showProblem(getText('MODAL_WINDOW___ERROR_OPENING_FILE'), message);

const describeOpenModel = (state: Parameters<typeof getDocument>[0]): ComparedSide => {
  const { path, changedAt } = state.openFile;
  const name = state.mainModel.modelName;
  // Without a path, spreading adds nothing, so note, path and changedAt are absent instead of
  // undefined. The title marks unsaved changes, and so differs from that of the same model read
  // from its file.
  return {
    title: isModelChanged(state) ? getText('COMPARING___UNSAVED', { name }) : name,
    ...(path && { note: path, path, changedAt }),
    document: getDocument(state),
    isOpenModel: true,
  };
};
