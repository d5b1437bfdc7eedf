import type { RepositorySource } from '../../../common/git/modelSource.ts';
import { getText } from '../../../config/texts/getText.ts';
import { readModelFile } from '../../../formats/modelFile/readModelFile.ts';
import type { LostItem } from '../../../formats/modelFile/repairs/repairDocument.ts';
import type { Document } from '../../../model/document.ts';
import { mergeUndisputed } from '../../comparing/mergeUndisputed.ts';
import { openComparison } from '../../comparing/runComparison.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { runLong } from '../../frame/longRun/longRun.ts';
import { showMerged as showMergedVersion } from '../../lifecycle/mergeOutsideChange.ts';
import { areSavedAlike } from '../../lifecycle/saving/printToSave.ts';
import { getDocument } from '../../store/document.ts';
import { documentSaved, isModelChanged } from '../../store/openFile.ts';
import type { Thunk } from '../../store/store.ts';
import { nameRepository } from '../describeSharedModel.ts';
import { readRemoteFile } from '../remoteFiles.ts';

/** The open model as its repository has it by now. */
export interface RemoteVersion {
  readonly source: RepositorySource;
  readonly document: Document;
  /** What the file has, and the document hasn't. */
  readonly lost?: readonly LostItem[] | undefined;
  /** The version from which this one and the open one come. */
  readonly base?: Document | undefined;
  /** Both versions as one; undefined where only a person can decide. */
  readonly merged?: Document | undefined;
}

/** Nothing when the person cancels. */
export const readRemoteVersion = (source: RepositorySource): Thunk<Promise<RemoteVersion | undefined>> =>
  async function readRemoteVersionAction(dispatch, getState) {
    const title = getText('MAIN_MENU___CHECK_FOR_REMOTE_CHANGES');
    const message = getText('MODEL_SHARE_MANAGER__LOADING_MESSAGE');
    const read = async (version: RepositorySource) => {
      const { text, source: found } = await dispatch(readRemoteFile(version));
      const { openFile, mainModel, targets } = getState();
      // A copy has an id of its own there.
      const { fileId = mainModel.id } = openFile;
      const reading = readModelFile(fileId === mainModel.id ? text : text.replaceAll(fileId, mainModel.id), targets);
      if (reading.kind !== 'document') throw new Error(reading.message);
      return { source: found as RepositorySource, document: reading.document, lost: reading.lost };
    };
    return dispatch(
      runLong({ title, message }, async () => {
        // A version that nobody has any more leaves a comparison of two.
        const known = source.latestCommitSHA && read({ ...source, commitHash: source.latestCommitSHA });
        const base = known ? (await known.catch(() => undefined))?.document : undefined;
        const { document, lost, source: found } = await read(source);
        const left = getDocument(getState());
        const isUntouched = !isModelChanged(getState()) && left.model.appTarget === document.model.appTarget;
        const merged = isUntouched ? document : await mergeUndisputed({ left, right: document, base }, getState());
        return { source: found, document, lost, base, merged };
      }),
    );
  };

/**
 * Marks the open model as saved if the repository has it as it is: the answer to a commit was lost, or somebody has
 * done the same. Returns whether that is so.
 */
export const markSavedIfEqual = ({ source, document }: RemoteVersion): Thunk<boolean> =>
  function markSavedIfEqualAction(dispatch, getState) {
    const saved = getDocument(getState());
    if (!dispatch(areSavedAlike({ document: saved }, { document }))) return false;
    dispatch(documentSaved({ source, saved }));
    return true;
  };

/** Puts what was made of both versions into the window. Nothing is committed yet. */
export const showMerged = (merged: Document, { source, document, lost }: RemoteVersion): Thunk =>
  showMergedVersion({ merged, document, lost, name: source.filePath, file: { source } });

const showNoDifference = showMessageBox({
  type: 'info',
  title: getText('MAIN_MENU___CHECK_FOR_REMOTE_CHANGES'),
  message: getText('MODEL_SOURCE_COMPARE__NO_REMOTE_CHANGES'),
});

/** Shows both versions side by side, and takes what the person makes of them. Tells whether that is done. */
export const reviewRemoteChanges = (remote: RemoteVersion, action: string): Thunk<Promise<boolean>> =>
  async function reviewRemoteChangesAction(dispatch, getState) {
    const left = getDocument(getState());
    // Without a base, only what doesn't differ is undisputed. The diagrams may differ all the same.
    const found = await dispatch(
      runLong({ title: getText('MAIN_MENU___CHECK_FOR_REMOTE_CHANGES') }, async () => ({
        undisputed: await mergeUndisputed({ left, right: remote.document }, getState()),
      })),
    );
    if (!found) return false;
    const { undisputed } = found;
    if (undisputed) {
      await dispatch(showNoDifference);
      dispatch(showMerged(remote.merged ?? undisputed, remote));
      return true;
    }
    let isMerged = false;
    const repoName = nameRepository(remote.source);
    const sides = {
      left: {
        title: getText('MODEL_SOURCE_COMPARE__COMPARISON_VIEW_UPDATED_MODEL'),
        document: left,
      },
      right: {
        title: getText('MODEL_SOURCE_COMPARE__COMPARISON_VIEW_TARGET_MODEL', { repoName }),
        document: remote.document,
      },
      base: remote.base,
    };
    await dispatch(
      openComparison({
        files: [{ name: remote.source.filePath, read: () => Promise.resolve(sides) }],
        merge: {
          action,
          save: ([file]) =>
            async function takeMergedAction(run) {
              if (file?.merged) run(showMerged(file.merged, remote));
              return (isMerged = file?.merged !== undefined);
            },
        },
      }),
    );
    return isMerged;
  };
