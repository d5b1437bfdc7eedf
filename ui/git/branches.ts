import type { OwnCommits } from '../../common/git/channels.ts';
import { getText } from '../../config/texts/getText.ts';
import { defineDialog, openDialog } from '../frame/dialogs/dialogs.ts';
import type { Thunk } from '../store/store.ts';
import type { BranchKind } from './branchOptions.ts';
import { gitContextChanged, isRepositoryOpen } from './gitContext.ts';
import { showGitError } from './gitErrors.ts';
import { changeWorkTree } from './openModel.ts';
import { validateGitReferenceName } from './referenceNames.ts';
import { getRepositoryRequest, runOnRepository } from './runOnRepository.ts';
import type { SearchOption } from './searchOption.ts';

export interface BranchToCheckOut {
  readonly branchName: string;
  /** The branch is new, and begins here with all that isn't committed yet. */
  readonly createBranch?: boolean;
  /** "origin/feature": a local branch that follows it is created. */
  readonly remoteBranch?: boolean;
}

/** Goes to a branch, and takes care of the open model. A new branch changes no file, so nothing is asked for it. */
export const checkBeforeCheckoutBranch = (branch: BranchToCheckOut): Thunk<Promise<void>> =>
  async function checkBeforeCheckoutBranchAction(dispatch, getState, { host }) {
    if (!isRepositoryOpen(getState())) return;
    const request = { ...getRepositoryRequest(getState()), ...branch };
    const checkOut = async () => {
      const { currentBranch } = getState().gitContext;
      dispatch(gitContextChanged({ currentBranch: { name: branch.branchName } }));
      try {
        await host.main.request('git:checkoutBranch', request);
      } catch (error) {
        dispatch(gitContextChanged({ currentBranch }));
        throw error;
      }
    };
    await dispatch(runOnRepository(branch.createBranch ? checkOut : changeWorkTree(checkOut)));
  };

/** Begins a branch where the person is, unless its name is none that git takes. */
export const createBranch = (branchName: string): Thunk<Promise<void>> =>
  async function createBranchAction(dispatch) {
    const kind = getText('GIT_VALIDATE_NAME_ERROR_MODAL___MESSAGE_BRANCH');
    if (!(await dispatch(validateGitReferenceName(branchName, kind)))) return;
    await dispatch(checkBeforeCheckoutBranch({ branchName, createBranch: true }));
  };

/** Goes to the branch that a person has chosen, or begins it. */
export const goToBranch = ({
  kind,
  value: branchName,
}: Pick<SearchOption<BranchKind>, 'kind' | 'value'>): Thunk<Promise<void>> =>
  async function goToBranchAction(dispatch, getState) {
    if (kind === 'create') await dispatch(createBranch(branchName));
    else if (branchName !== getState().gitContext.currentBranch.name)
      await dispatch(checkBeforeCheckoutBranch({ branchName, remoteBranch: kind === 'remote' }));
  };

export interface BranchToRemove {
  readonly branchName: string;
  /** The remote's branch in its place: "origin/feature". */
  readonly published: string | undefined;
  readonly ownCommits: OwnCommits;
}

/** Answers whether the branch goes from the remote as well. */
export const removeBranchModal = defineDialog<BranchToRemove, { readonly deleteFromRemoteRepository: boolean }>(
  'removeBranch',
);

/** Commits that only this branch has are lost with it, so the person types its name first. */
export const removeBranch = (branchName: string): Thunk<Promise<void>> =>
  async function removeBranchAction(dispatch, getState, { host }) {
    const { published } = getState().gitContext.localBranches.find(({ name }) => name === branchName) ?? {};
    const repository = getRepositoryRequest(getState());
    const ownCommits = await dispatch(
      runOnRepository(() =>
        host.main.request('git:countOwnCommits', { ...repository, branchName, remoteBranch: published }),
      ),
    );
    const answer = ownCommits && (await dispatch(openDialog(removeBranchModal, { branchName, published, ownCommits })));
    if (!answer) return;
    const request = { ...getRepositoryRequest(getState()), branchName, ...answer };
    const result = await dispatch(runOnRepository(() => host.main.request('git:deleteBranch', request)));
    if (result?.error) await dispatch(showGitError(result.error));
  };

interface Removal {
  readonly typed: string;
  readonly deleteFromRemoteRepository: boolean;
}

/** Whether the person has typed the name of the branch, and how many commits would be lost with it. */
export const judgeRemoval = (
  { branchName, ownCommits }: BranchToRemove,
  { typed, deleteFromRemoteRepository }: Removal,
): { readonly isReady: boolean; readonly lostCount: number } => ({
  isReady: typed.trim() === branchName,
  lostCount: deleteFromRemoteRepository ? ownCommits.everywhere : ownCommits.here,
});
