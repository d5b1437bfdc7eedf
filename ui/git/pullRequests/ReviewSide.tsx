import userIcon from 'lucide-static/icons/user.svg?raw';
import type { AssignableUser, PullRequest } from '../../../common/git/providers.ts';
import { getText } from '../../../config/texts/getText.ts';
import { titleOfProvider } from '../../../config/texts/providerWording.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { Icon } from '../../look/Icon.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { findRepositoryAccount } from '../repositoryAccount.ts';
import { addPeople, removePerson, type PeopleRole } from './people.ts';
import { PeoplePicker } from './PeoplePicker.tsx';
import { isSamePerson } from './pullRequests.ts';
import { toWebAddress } from './RepositoryLink.tsx';
import { findReviewTraits } from './review.ts';

/** Who takes part in a pull request, and where else it can be seen. */
export const ReviewSide = ({ pullRequest }: { readonly pullRequest: PullRequest }) => {
  const traits = useWindowState(findReviewTraits);
  const provider = useWindowState((state) => findRepositoryAccount(state)?.provider) ?? 'github';
  const { reviewers, assignees, url, squashCommits } = pullRequest;
  const address = toWebAddress(url);
  const yesOrNo = (is: boolean) =>
    is
      ? getText(undefined, 'GIT_CONTEXT_ASSIGNEES_BAR___DELETE_SOURCE_BRANCH_YES')
      : getText(undefined, 'GIT_CONTEXT_ASSIGNEES_BAR___DELETE_SOURCE_BRANCH_NO');
  return (
    <aside className="git-review-side">
      {traits?.hasOptionalReviewers ? (
        <>
          <People
            title={getText(undefined, 'GIT_CONTEXT_ASSIGNEES_BAR___TITLE_REQUIRED_REVIEWERS')}
            role="reviewers"
            pullRequest={pullRequest}
            people={reviewers.filter(({ isRequired }) => isRequired)}
          />
          <People
            title={getText(undefined, 'GIT_CONTEXT_ASSIGNEES_BAR___TITLE_OPTIONAL_REVIEWERS')}
            role="optionalReviewers"
            pullRequest={pullRequest}
            people={reviewers.filter(({ isRequired }) => !isRequired)}
          />
        </>
      ) : (
        <People
          title={getText(undefined, 'GIT_CONTEXT_ASSIGNEES_BAR___TITLE_REVIEWERS')}
          role="reviewers"
          pullRequest={pullRequest}
          people={reviewers}
        />
      )}
      {traits?.hasAssignees && (
        <People
          title={getText(undefined, 'GIT_CONTEXT_ASSIGNEES_BAR___TITLE_ASSIGNEES')}
          role="assignees"
          pullRequest={pullRequest}
          people={assignees}
        />
      )}
      {traits?.hasMergeChoices && (
        <section>
          <h3>{getText(undefined, 'GIT_CONTEXT_ASSIGNEES_BAR___TITLE_SQUASH_COMMITS')}</h3>
          <p>{yesOrNo(squashCommits === true)}</p>
        </section>
      )}
      {address && (
        <a href={address} target="_blank" rel="noreferrer">
          {getText(undefined, 'GIT_CONTEXT_ASSIGNEES_BAR___LINK', { provider: titleOfProvider(provider) })}
        </a>
      )}
    </aside>
  );
};

interface PeopleProps {
  readonly title: string;
  readonly role: PeopleRole;
  readonly pullRequest: PullRequest;
  readonly people: readonly AssignableUser[];
}

const People = ({ title, role, pullRequest, people }: PeopleProps) => {
  const dispatch = useWindowDispatch();
  const account = useWindowState(findRepositoryAccount);
  const isCollaborator = useWindowState(({ pullRequests }) => pullRequests.isCollaborator);
  const isOpen = pullRequest.state === 'open';
  const isAssigned = account !== undefined && people.some((person) => isSamePerson(account, person));
  const assignYourself = () => {
    if (!account?.username) return;
    const { userId = account.username, username: login, displayName = login } = account;
    void dispatch(addPeople(role, [{ userId, login, displayName }]));
  };
  return (
    <section>
      <header>
        <h3>{title}</h3>
        {isOpen && (
          <span
            className="push"
            title={
              isCollaborator === false
                ? getText(undefined, 'GIT_CONTEXT_ASSIGNEES_BAR___MISSED_ACCESS_RIGHT_TOOLTIP')
                : undefined
            }
          >
            <PeoplePicker
              label={title}
              chosen={people}
              isDisabled={isCollaborator === false}
              onChoose={(person) => void dispatch(addPeople(role, [person]))}
            />
          </span>
        )}
      </header>
      {people.length === 0 && (
        <p className="secondary">
          {getText(undefined, 'GIT_CONTEXT_ASSIGNEES_BAR___REVIEWERS_PLACEHOLDER')}
          {role === 'assignees' && isOpen && isCollaborator && !isAssigned && (
            <>
              {' – '}
              <button type="button" className="git-quiet" onClick={assignYourself}>
                {getText(undefined, 'GIT_CONTEXT_ASSIGNEES_BAR___ASSIGN_YOURSELF')}
              </button>
            </>
          )}
        </p>
      )}
      {people.map((person) => (
        <p key={person.userId} className="git-person">
          <Icon name={{ drawing: userIcon }} />
          <span className="name" title={person.login}>
            {person.displayName}
          </span>
          {isOpen && isCollaborator !== false && (
            <span
              className="push"
              title={
                person.disableRemoval
                  ? getText(undefined, 'GIT_CONTEXT_ASSIGNEES_BAR___REMOVE_REVIEWER_DISABLED_TOOLTIP')
                  : undefined
              }
            >
              <ToolButton
                icon="x"
                text={`${getText(undefined, 'MODAL_WINDOW___REMOVE')} ${person.displayName}`}
                isDisabled={person.disableRemoval ?? false}
                onPress={() => void dispatch(removePerson(role, person))}
              />
            </span>
          )}
        </p>
      ))}
    </section>
  );
};
