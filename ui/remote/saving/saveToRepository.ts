import { assertNever } from '../../../common/assertNever.ts';
import { createGitError, hasGitErrorCode, type GitErrorCode } from '../../../common/git/errorCodes.ts';
import { isSameModelSourceMeta, type RepositorySource } from '../../../common/git/modelSource.ts';
import { getText } from '../../../config/texts/getText.ts';
import { openDialog } from '../../frame/dialogs/dialogs.ts';
import { showToast } from '../../frame/toast/toast.ts';
import { validateGitReferenceName } from '../../git/referenceNames.ts';
import { isConnectionFailure, showProviderError } from '../../providers/providerFailures.ts';
import { isModelChanged } from '../../store/openFile.ts';
import type { Thunk } from '../../store/store.ts';
import { ensureAccount } from '../ensureAccount.ts';
import { rememberPlaceOfCommit } from '../manager/dataSources.ts';
import { describeMissingAccount, isMissing } from '../remoteFiles.ts';
import { getRepositorySource } from './checkForRemoteChanges.ts';
import { commitModel, createBranch } from './commitModel.ts';
import { conflictDialog } from './conflictDialog.ts';
import { readRemoteVersion, reviewRemoteChanges, showMerged, markSavedIfEqual } from './remoteVersion.ts';
import { saveToRepositoryDialog, type SaveForm } from './saveDialog.ts';

/**
 * Commits the open model to a repository, with a message, and to a new branch where the person wants that. Tells whether
 * the model is there; `elsewhere` when they would rather choose another place. What fails is said in the dialog, which
 * comes back as it was left.
 */
export const saveToRepository = (target: RepositorySource): Thunk<Promise<boolean | 'elsewhere'>> =>
  async function saveToRepositoryAction(dispatch) {
    if (!(await dispatch(ensureAccount(target, title, describeMissingAccount(target))))) return false;
    // A version that is fixed can't go on. A new branch can begin with it.
    const { branchName, ...fixed } = target;
    let form: SaveForm = target.commitHash
      ? { target: fixed, commitMessage: '', newBranchName: '' }
      : { target, commitMessage: '', ...(branchName === undefined && { newBranchName: '' }) };
    for (;;) {
      const answer = await dispatch(openDialog(saveToRepositoryDialog, form));
      if (!answer || answer === 'elsewhere') return answer ?? false;
      const next = await dispatch(carryOut(answer));
      if (next === 'done') return true;
      form = next;
    }
  };

const title = getText('SAVE_TO_REMOTE_REPOSITORY__SAVE_TO_REMOTE_REPOSITORY_HEADER');

/** To a person who may only read a repository, providers say that it isn't there when they write to it. */
const explain = (error: unknown): Error => {
  const { code, status = 0, message } = error as Error & { readonly code?: GitErrorCode; readonly status?: number };
  if (isMissing(error) || code === 'providerPermissionsError') {
    return createGitError('providerPermissionsError', getText('SAVE_TO_REMOTE_REPOSITORY__ERROR_ACCESS_DENIED'));
  }
  if (code !== undefined || status < 500) return error as Error;
  const values = { statusCode: status };
  return new Error(`${getText('SAVE_TO_REMOTE_REPOSITORY__ERROR_UNKNOWN_WITH_CODE', values)}\n${message}`);
};

type Outcome = 'done' | SaveForm;

const carryOut = (form: SaveForm): Thunk<Promise<Outcome>> =>
  async function carryOutAction(dispatch) {
    const newBranchName = form.newBranchName?.trim();
    const branch = getText('GIT_VALIDATE_NAME_ERROR_MODAL___MESSAGE_BRANCH');
    if (newBranchName !== undefined && !(await dispatch(validateGitReferenceName(newBranchName, branch)))) return form;

    const known = dispatch(findLatest(form.target));
    let target = known;
    try {
      if (newBranchName !== undefined) {
        const branched = await dispatch(createBranch(known, newBranchName));
        if (!branched) return form;
        target = branched;
      }
      return await dispatch(commit({ target, commitMessage: form.commitMessage }));
    } catch (error) {
      const explained = explain(error);
      const isMendable = isConnectionFailure(explained);
      if (isMendable) await dispatch(showProviderError(explained));
      // The branch may be there by now, though the commit isn't.
      const isMade = target !== known;
      const problem = isMendable ? undefined : explained.message;
      const isBranchGone = hasGitErrorCode(error, 'remoteBrachNotExist');
      return {
        ...form,
        problem,
        ...(isMade && { target, newBranchName: undefined }),
        ...(isBranchGone && { newBranchName: '' }),
      };
    }
  };

/** A merge, or a commit that the person didn't wait for, may have moved the open model on since the form was opened. */
const findLatest = (target: RepositorySource): Thunk<RepositorySource> =>
  function findLatestAction(_dispatch, getState) {
    const source = getRepositorySource(getState());
    return source && isSameModelSourceMeta(source, target) ? source : target;
  };

const commit = (form: SaveForm): Thunk<Promise<Outcome>> =>
  async function commitAction(dispatch) {
    try {
      if (!(await dispatch(commitModel(form)))) return form;
      dispatch(rememberPlaceOfCommit(form.target));
      dispatch(showToast(getText('SAVE_TO_REMOTE_REPOSITORY__IS_SAVED', { branch: form.target.branchName ?? '' })));
      return 'done';
    } catch (error) {
      const isOvertaken = hasGitErrorCode(error, 'requestConflictError') && form.target.latestCommitSHA !== undefined;
      if (!isOvertaken) throw error;
      return dispatch(reconcile(form));
    }
  };

/** Somebody else has committed another version since. Nobody's work is lost unless the person says so. */
const reconcile = (form: SaveForm): Thunk<Promise<Outcome>> =>
  async function reconcileAction(dispatch, getState) {
    const remote = await dispatch(readRemoteVersion(form.target));
    if (remote && dispatch(markSavedIfEqual(remote))) return 'done';
    const way = remote && (await dispatch(openDialog(conflictDialog, { hasConflicts: !remote.merged })));
    if (!way) return form;
    const newest = { ...form, target: remote.source };
    const commitMerged = () => (isModelChanged(getState()) ? dispatch(commit(newest)) : ('done' as const));
    switch (way) {
      case 'merge':
        if (remote.merged) dispatch(showMerged(remote.merged, remote));
        return commitMerged();
      case 'review':
      case 'solve': {
        const action = getText('SAVE_TO_REMOTE_REPOSITORY__COMMIT');
        return (await dispatch(reviewRemoteChanges(remote, action))) ? commitMerged() : form;
      }
      case 'newBranch':
        return { ...form, newBranchName: '' };
      case 'keepLocal':
        return dispatch(commit(newest));
      case 'keepIncoming':
        dispatch(showMerged(remote.document, remote));
        return 'done';
      default:
        return assertNever(way);
    }
  };
