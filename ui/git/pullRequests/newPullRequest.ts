import type {
  CursorPaging,
  NewPullRequest,
  PullRequest,
  RepoForks,
  RepoMetadata,
} from '../../../common/git/providers.ts';
import { splitRemoteBranch } from '../../../common/git/remoteAddress.ts';
import type { ProviderSubject } from '../../providers/accounts.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { findRepositoryAccount, findRepositorySubject } from '../repositoryAccount.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';
import { pullRequestsChanged } from './pullRequests.ts';
import { askRepositoryProvider, changeAtProvider, readForScreen, readFromProvider } from './questions.ts';

/** Both as remotes have them: "origin/orders". */
export interface PullRequestBranches {
  readonly sourceBranch: string;
  readonly targetBranch: string;
  /** Of a fork, where the pull request goes to the repository that it comes from. */
  readonly targetRepoData?: ProviderSubject['targetRepoData'];
}

export const creationTopic = 'new pull request';

/** Whether the branches differ, and whether there is an open pull request between them already. */
export const checkIfPRCanBeCreated = ({
  sourceBranch,
  targetBranch,
  targetRepoData,
}: PullRequestBranches): Thunk<Promise<void>> =>
  async function checkIfPRCanBeCreatedAction(dispatch, getState, { host: { main } }) {
    const { remoteBranches } = getState().gitContext;
    const key = `${sourceBranch} ${targetBranch}`;
    if (![sourceBranch, targetBranch].every((branch) => remoteBranches.includes(branch))) {
      dispatch(pullRequestsChanged({ creation: { key, isDiffForMerge: false } }));
      return;
    }
    const { headBranch, baseBranch, headBranchOwner } = nameBranches(getState(), {
      sourceBranch,
      targetBranch,
      targetRepoData,
    });
    await dispatch(
      readForScreen({
        topic: creationTopic,
        ask: async function readCreationAction() {
          const [isDiffForMerge, [existingPRData]] = await Promise.all([
            main.request('git:isDiffForMerge', {
              ...getRepositoryRequest(getState()),
              headBranch: sourceBranch,
              baseBranch: targetBranch,
            }),
            dispatch(
              askRepositoryProvider(
                'getSimplePullRequests',
                { headBranch, baseBranch, ...(headBranchOwner !== undefined && { headBranchOwner }) },
                { targetRepoData },
              ),
            ),
          ]);
          return { isDiffForMerge, existingPRData };
        },
        use: (answer) => pullRequestsChanged({ creation: { key, ...answer } }),
      }),
    );
  };

/** Without the names of their remotes. */
const nameBranches = (
  state: WindowState,
  { sourceBranch, targetBranch, targetRepoData }: PullRequestBranches,
): { readonly headBranch: string; readonly baseBranch: string; readonly headBranchOwner?: string | undefined } => {
  const names = state.gitContext.remotes.map(({ name }) => name);
  const withoutRemote = (branch: string) => splitRemoteBranch(branch, names)?.name ?? branch;
  return {
    headBranch: withoutRemote(sourceBranch),
    baseBranch: withoutRemote(targetBranch),
    headBranchOwner: targetRepoData && findRepositorySubject(state)?.currentRepo?.owner,
  };
};

interface WantedPullRequest
  extends PullRequestBranches, Omit<NewPullRequest, 'currentBranch' | 'targetBranch' | 'currentBranchOwner'> {}

/** Nothing comes back when the provider has refused it; then it has been said why. */
export const openPullRequest = ({
  sourceBranch,
  targetBranch,
  targetRepoData,
  ...wanted
}: WantedPullRequest): Thunk<Promise<PullRequest | undefined>> =>
  async function openPullRequestAction(dispatch, getState) {
    let opened: PullRequest | undefined;
    await dispatch(
      changeAtProvider(async function askForPullRequestAction() {
        const branches = nameBranches(getState(), { sourceBranch, targetBranch, targetRepoData });
        opened = await dispatch(
          askRepositoryProvider(
            'openPullRequest',
            {
              pullRequest: {
                ...wanted,
                currentBranch: branches.headBranch,
                targetBranch: branches.baseBranch,
                ...(branches.headBranchOwner !== undefined && { currentBranchOwner: branches.headBranchOwner }),
              },
            },
            { targetRepoData },
          ),
        );
      }),
    );
    return opened;
  };

/** What the repository was forked from, if it was. */
export const getRepoMetadataFromProvider: Thunk<Promise<void>> = async function getRepoMetadataAction(
  dispatch,
  getState,
) {
  if (!findRepositoryAccount(getState())) return;
  await dispatch(
    readFromProvider({
      topic: 'metadata',
      operation: 'getRepoMetadata',
      request: {},
      use: (metadata: RepoMetadata) => pullRequestsChanged({ metadata }),
    }),
  );
};

export const forksTopic = 'forks';

export const getRepoForksFromProvider = (paging: CursorPaging = {}): Thunk<Promise<void>> =>
  async function getRepoForksAction(dispatch) {
    await dispatch(
      readFromProvider({
        topic: forksTopic,
        operation: 'getRepoForks',
        request: paging,
        use: (forks: RepoForks) => pullRequestsChanged({ forks }),
      }),
    );
  };
