/*
 * Lists the reviewers and assignees of a pull request beside its content, along with the squash
 * choice and a link to the provider's page. Traits of the provider decide which sections appear.
 * Participants ties a role to the shared People component and turns its add and remove events into
 * thunks for that role.
 */
import type { AssignableUser, PullRequest } from '../../../common/git/providers.ts';
import { getText } from '../../../config/texts/getText.ts';
import { titleOfProvider } from '../../../config/texts/providerWording.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { findRepositoryAccount } from '../repositoryAccount.ts';
import { addPeople, canReview, removePerson, type PeopleRole } from './people.ts';
import { People } from './People.tsx';
import { findReviewTraits } from './review.ts';
import { toWebAddress } from './webAddress.ts';

/** Who takes part in a pull request, and where else it can be seen. */
export const ReviewSide = ({ pullRequest }: { readonly pullRequest: PullRequest }) => {
  // While the traits are unknown there is one section for reviewers, and neither assignees nor the
  // squash choice are shown.
  const traits = useWindowState(findReviewTraits);
  // Needed only to name the provider in the link, so a fallback is enough when no account is
  // found.
  const provider = useWindowState((state) => findRepositoryAccount(state)?.provider) ?? 'github';
  // With optional reviewers the one list is split by isRequired. Somebody for whom it is not set
  // lands among the optional ones, so nobody is lost or shown twice.
  const { reviewers, assignees, url, squashCommits } = pullRequest;
  // Without a usable address the link is left out.
  const address = toWebAddress(url);
  // Called with squashCommits === true, so an unset value reads as no.
  const yesOrNo = (is: boolean) =>
    is
      ? getText('GIT_CONTEXT_ASSIGNEES_BAR___DELETE_SOURCE_BRANCH_YES')
      : getText('GIT_CONTEXT_ASSIGNEES_BAR___DELETE_SOURCE_BRANCH_NO');
  return (
    <aside className="git-review-side">
      {traits?.hasOptionalReviewers ? (
        <>
          <Participants
            title={getText('GIT_CONTEXT_ASSIGNEES_BAR___TITLE_REQUIRED_REVIEWERS')}
            role="reviewers"
            pullRequest={pullRequest}
            people={reviewers.filter(({ isRequired }) => isRequired)}
          />
          <Participants
            title={getText('GIT_CONTEXT_ASSIGNEES_BAR___TITLE_OPTIONAL_REVIEWERS')}
            role="optionalReviewers"
            pullRequest={pullRequest}
            people={reviewers.filter(({ isRequired }) => !isRequired)}
          />
        </>
      ) : (
        <Participants
          title={getText('GIT_CONTEXT_ASSIGNEES_BAR___TITLE_REVIEWERS')}
          role="reviewers"
          pullRequest={pullRequest}
          people={reviewers}
        />
      )}
      {traits?.hasAssignees && (
        <Participants
          title={getText('GIT_CONTEXT_ASSIGNEES_BAR___TITLE_ASSIGNEES')}
          role="assignees"
          pullRequest={pullRequest}
          people={assignees}
        />
      )}
      {traits?.openingChoices?.includes('squashCommits') && (
        <section>
          <h3>{getText('GIT_CONTEXT_ASSIGNEES_BAR___TITLE_SQUASH_COMMITS')}</h3>
          <p>{yesOrNo(squashCommits === true)}</p>
        </section>
      )}
      {address && (
        <a href={address} target="_blank" rel="noreferrer">
          {getText('GIT_CONTEXT_ASSIGNEES_BAR___LINK', { provider: titleOfProvider(provider) })}
        </a>
      )}
    </aside>
  );
};

interface ParticipantsProps {
  readonly title: string;
  /**
   * Tells the thunks which group to change. Required reviewers use the plain "reviewers" role, the
   * same as with providers that make no distinction.
   */
  readonly role: PeopleRole;
  readonly pullRequest: PullRequest;
  readonly people: readonly AssignableUser[];
}

/**
 * The people are passed in separately from the pull request, because a section may show only a
 * part of its reviewers.
 */
const Participants = ({ title, role, pullRequest, people }: ParticipantsProps) => {
  const dispatch = useWindowDispatch();
  // Used to decide who can be offered as a reviewer, together with the author of the pull request.
  // Assignees skip that check: anybody found is offered, and an empty section also lets the person
  // assign themselves.
  const account = useWindowState(findRepositoryAccount);
  return (
    <People
      title={title}
      people={people}
      isOpen={pullRequest.state === 'open'}
      isOwnOffered={role === 'assignees'}
      isOffered={(person) => role === 'assignees' || canReview(account, person, pullRequest.user)}
      onAdd={(person) => void dispatch(addPeople(role, [person]))}
      onRemove={(person) => void dispatch(removePerson(role, person))}
    />
  );
};
