/*
 * Searches the people who can be asked for a review, a page of 20 at a time, and puts the answer
 * into the pull request state. Query, people and next page are stored together, so that a call
 * with isMore can continue from them.
 */
import type { AssignableUser } from '../../../common/git/providers.ts';
import type { Thunk } from '../../store/store.ts';
import { pullRequestsChanged } from './pullRequests.ts';
import { readForScreen, askRepositoryProvider } from './questions.ts';
import type { ProviderSubject } from '../../providers/accounts.ts';

export const usersTopic = 'users';

const perPage = 20;

interface UserSearch extends Pick<ProviderSubject, 'targetRepoData'> {
  readonly searchQuery: string;
  /** More of the same, after those that are known. */
  readonly isMore?: boolean;
}

/** Who can be asked for a review. Only those who may write to the repository can ask anybody. */
export const getAssignableUsers = ({ searchQuery, isMore = false, targetRepoData }: UserSearch): Thunk<Promise<void>> =>
  async function getAssignableUsersAction(dispatch, getState) {
    const { isCollaborator, users } = getState().pullRequests;
    // Only false ends here, with an empty result; another value, such as undefined, lets the
    // provider be asked.
    if (isCollaborator === false) {
      dispatch(pullRequestsChanged({ users: { searchQuery, found: [] } }));
      return;
    }
    // With isMore, the caller must pass the same searchQuery as before, since it is not compared
    // with the stored one.
    const after = isMore ? users?.nextPage : undefined;
    const known: readonly AssignableUser[] = isMore ? (users?.found ?? []) : [];
    const request = { searchQuery, elementsPerPage: perPage, ...(after !== undefined && { after }) };
    await dispatch(
      readForScreen({
        topic: usersTopic,
        ask: async function readUsersAction() {
          const { assignableUsers, nextPage } = await dispatch(
            askRepositoryProvider('getAssignableUsers', request, { targetRepoData }),
          );
          // The stored result is replaced as a whole, so the known people go in front: 20 known
          // and 5 new give 25.
          return { searchQuery, found: [...known, ...assignableUsers], nextPage };
        },
        use: (answer) => pullRequestsChanged({ users: answer }),
      }),
    );
  };
