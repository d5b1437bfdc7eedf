import { escapeHtml } from '../../../common/escape.ts';
import { getFileName } from '../../../common/fileName.ts';
import { createGitError } from '../../../common/git/errorCodes.ts';
import type { RepositorySource } from '../../../common/git/modelSource.ts';
import { getText } from '../../../config/texts/getText.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { runLong } from '../../frame/longRun/longRun.ts';
import { printToSave } from '../../lifecycle/saving/printToSave.ts';
import { saveModelWith, nameAfterFile } from '../../lifecycle/saving/saveModel.ts';
import { getDocument } from '../../store/document.ts';
import { inLastStep, type Thunk } from '../../store/store.ts';
import { askRepository, getFilePlace, isMissing } from '../remoteFiles.ts';

export interface CommitOrder {
  /** Where the open model goes. It comes from there if this has a `latestCommitSHA`: the version that it was made of. */
  readonly target: RepositorySource;
  readonly commitMessage: string;
}

const title = getText('SAVE_TO_REMOTE_REPOSITORY__SAVE_TO_REMOTE_REPOSITORY_HEADER');

/**
 * Commits the open model to a branch that is there. Tells whether it is in the repository: the person may want to leave a
 * file alone. Fails with `requestConflictError` where somebody else has changed the model meanwhile.
 */
export const commitModel = ({ target, commitMessage }: CommitOrder): Thunk<Promise<boolean>> =>
  async function commitModelAction(dispatch, getState) {
    const changeType = await dispatch(askAboutFile(target));
    if (!changeType) return false;

    const { source, path, fileId: ownId } = getState().openFile;
    const isFirst = path === undefined && source === undefined;
    if (isFirst) dispatch(inLastStep(nameAfterFile(target.filePath)));
    // Two files with the same id would count as one model.
    const fileId = isFirst || isOwn(target) ? ownId : getNewGuid();
    const saved = getDocument(getState());
    const request = {
      ...getFilePlace(target),
      branchName: target.branchName ?? '',
      fileTextContent: dispatch(printToSave({ document: saved, fileId })).join(''),
      commitMessage,
      changeType,
      ...(changeType === 'edit' && { parentCommitSHA: target.latestCommitSHA, parentFileSHA: target.latestFileSHA }),
    };
    const write = async () => {
      const file = await dispatch(askRepository('createCommitInRemoteRepository', target, request));
      return { source: { ...target, latestCommitSHA: file.commitSHA, latestFileSHA: file.fileSHA }, fileId, saved };
    };
    return (await dispatch(savingTo(target, () => dispatch(saveModelWith(write)).then(() => true)))) ?? false;
  };

/**
 * Disables the window while the provider is asked: another model, opened meanwhile, would go where this one belongs.
 */
const savingTo = <Result>(target: RepositorySource, work: () => Promise<Result>): Thunk<Promise<Result | undefined>> =>
  runLong(
    {
      title,
      message: getText('SAVE_TO_REMOTE_REPOSITORY__IS_SAVING', { name: getFileName(target.filePath) }),
    },
    work,
  );

const isOwn = ({ latestCommitSHA }: RepositorySource): boolean => latestCommitSHA !== undefined;

/** Nothing where the person would rather not. */
const askAboutFile = (target: RepositorySource): Thunk<Promise<'add' | 'edit' | undefined>> =>
  async function askAboutFileAction(dispatch) {
    const findFile = async () => {
      const file = await dispatch(askRepository('checkRepositoryFileExists', target, getFilePlace(target)));
      if (file.exists || !isOwn(target) || (await dispatch(findHead(target)))) return file;
      throw createGitError('remoteBrachNotExist', getText('GIT_ERROR_REMOTE_BRANCH_DOES_NOT_EXIST'));
    };
    const found = await dispatch(savingTo(target, findFile));
    if (!found) return undefined;
    const { exists } = found;
    const cancel = getText('MODAL_WINDOW___CANCEL');
    if (exists === isOwn(target)) return exists ? 'edit' : 'add';

    if (exists) {
      const fileName = escapeHtml(getFileName(target.filePath));
      const answer = await dispatch(
        showMessageBox({
          type: 'warning',
          title: getText('SAVE_TO_REMOTE_REPOSITORY__FILE_ALREADY_EXISTS'),
          html: getText('SAVE_TO_REMOTE_REPOSITORY__FILE_EXISTS_WARNING', { fileName }),
          consent: getText('SAVE_TO_REMOTE_REPOSITORY__FILE_EXISTS_WARNING_CONFIRMATION'),
          buttons: { replace: getText('SAVE_TO_REMOTE_REPOSITORY__REPLACE'), cancel },
          isDestructive: true,
        }),
      );
      return answer === 'replace' ? 'edit' : undefined;
    }
    const answer = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('SAVE_TO_REMOTE_REPOSITORY_FILE_WAS_DELETED_TITLE_WARN'),
        message: getText('SAVE_TO_REMOTE_REPOSITORY_FILE_WAS_DELETED_WARN'),
        buttons: { restore: getText('MODAL_WINDOW___SAVE'), cancel },
      }),
    );
    return answer === 'restore' ? 'add' : undefined;
  };

/** The latest commit of the branch, or of a file there. Nothing where that is gone. */
const findHead = (target: RepositorySource, pathToLocation?: string): Thunk<Promise<string | undefined>> =>
  async function findHeadAction(dispatch) {
    const { filePath: _, ...place } = getFilePlace(target);
    const request = { ...place, ...(pathToLocation && { pathToLocation }) };
    try {
      return (await dispatch(askRepository('getRepositoryLocationHeadReference', target, request))).commitSHA;
    } catch (error) {
      if (isMissing(error)) return undefined;
      throw error;
    }
  };

/**
 * A branch of that name, for the model to be committed to. It begins with the version that the model was made of, where
 * others have changed the file since. Nothing comes back when the person cancels.
 */
export const createBranch = (
  target: RepositorySource,
  branchName: string,
): Thunk<Promise<RepositorySource | undefined>> =>
  async function createBranchAction(dispatch) {
    const { commitHash, ...moved } = target;
    const { filePath, ...place } = getFilePlace(moved);
    const findStart = async () => {
      const { latestCommitSHA: seen, branchName: before } = target;
      if (commitHash) return commitHash;
      // The first commit of a repository makes its branch, too.
      if (!before && !seen) return undefined;
      return seen && (await dispatch(findHead(moved, filePath))) !== seen ? seen : dispatch(findHead(moved));
    };
    const create = async () => {
      const parentCommitSHA = await findStart();
      if (parentCommitSHA) {
        const request = { ...place, branchName, parentCommitSHA };
        await dispatch(askRepository('createBranchInRemoteRepository', target, request));
      }
      return { ...moved, branchName };
    };
    return dispatch(savingTo(target, create));
  };
