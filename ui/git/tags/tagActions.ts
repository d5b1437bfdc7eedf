/*
 * Creates, pushes and deletes tags, and starts branches from them. Each thunk sends its request to
 * the main process inside runGitAction, with the repository taken from the state, and resolves to
 * whether it succeeded. Names that a person makes up are validated first; creating and deleting
 * end with a refresh of the lists.
 */
import { getText } from '../../../config/texts/getText.ts';
import type { Thunk } from '../../store/store.ts';
import { runGitAction } from '../actions/runGitAction.ts';
import { updateLists } from '../watchRepository.ts';
import { changeWorkTree } from '../openModel.ts';
import { validateGitReferenceName } from '../referenceNames.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';

/**
 * Spread as a whole into the request, so a field added here is sent along too.
 */
interface NewTag {
  readonly tagName: string;
  readonly tagDescription: string;
  /** The last commit of the current branch when left out. */
  readonly commitHash?: string | undefined;
  readonly pushToRemoteRepository: boolean;
}

/** A name that git wouldn't take is refused here. */
export const createTag = (tag: NewTag): Thunk<Promise<boolean>> =>
  async function createTagAction(dispatch) {
    const kind = getText('GIT_VALIDATE_NAME_ERROR_MODAL___MESSAGE_TAG');
    // A refused name ends here with false: no request is sent and no list refreshed.
    if (!(await dispatch(validateGitReferenceName(tag.tagName, kind)))) return false;
    const isCreated = await dispatch(
      runGitAction('createTag', (_dispatch, getState, { host }) =>
        host.main.request('git:createTag', { ...getRepositoryRequest(getState()), ...tag }),
      ),
    );
    // Runs whether or not the tag was created, and is awaited so that the caller gets its answer
    // only after the refresh.
    await dispatch(updateLists);
    return isCreated;
  };

/**
 * Needs no refresh of the lists, as a push leaves the local tags as they are.
 */
export const pushTag = (tagName: string): Thunk<Promise<boolean>> =>
  runGitAction('pushTag', (_dispatch, getState, { host }) =>
    host.main.request('git:pushTag', { ...getRepositoryRequest(getState()), tagName }),
  );

export const deleteTag = (tagName: string, deleteFromRemoteRepository: boolean): Thunk<Promise<boolean>> =>
  async function deleteTagAction(dispatch) {
    const isDeleted = await dispatch(
      runGitAction('deleteTag', (_dispatch, getState, { host }) => {
        const request = getRepositoryRequest(getState());
        return host.main.request('git:deleteTag', { ...request, tagName, deleteFromRemoteRepository });
      }),
    );
    await dispatch(updateLists);
    return isDeleted;
  };

/** A branch begins at the tag, and its files come into the folder. */
export const checkoutBranchFromTag = (tagName: string, branchName: string): Thunk<Promise<boolean>> =>
  async function checkoutBranchFromTagAction(dispatch) {
    const kind = getText('GIT_VALIDATE_NAME_ERROR_MODAL___MESSAGE_BRANCH');
    if (!(await dispatch(validateGitReferenceName(branchName, kind)))) return false;
    return dispatch(
      runGitAction('checkoutTag', (run, getState, { host }) => {
        // Put together before the work tree is touched, so the request keeps to the repository
        // that was open at this point.
        const request = { ...getRepositoryRequest(getState()), tagName, branchName };
        // Handed over as a function, not as a running request, so that changeWorkTree decides when
        // it starts. It is needed here because a checkout replaces files in the folder.
        return run(changeWorkTree(() => host.main.request('git:checkoutBranchFromTag', request)));
      }),
    );
  };
