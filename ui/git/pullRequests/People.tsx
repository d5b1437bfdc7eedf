/*
 * Shows one titled group of people with a picker to add somebody and a button beside each name to
 * remove them. It stores no choice itself: the names come in through the props, and presses go out
 * through onAdd and onRemove. Whether those controls can be used depends on isOpen and on the
 * isCollaborator value in the window state, where undefined is handled differently from false.
 */
import userIcon from 'lucide-static/icons/user.svg?raw';
import type { AssignableUser } from '../../../common/git/providers.ts';
import { getText } from '../../../config/texts/getText.ts';
import { useWindowState } from '../../frame/hooks.tsx';
import { Icon } from '../../look/Icon.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import type { ProviderSubject } from '../../providers/accounts.ts';
import { findRepositoryAccount } from '../repositoryAccount.ts';
import { PeoplePicker } from './PeoplePicker.tsx';

interface PeopleProps extends Pick<ProviderSubject, 'targetRepoData'> {
  readonly title: string;
  readonly people: readonly AssignableUser[];
  /** Somebody can still join or leave. */
  readonly isOpen?: boolean;
  /** Where nobody is named, the person can take the place with one press. */
  readonly isOwnOffered?: boolean;
  /**
   * Passed straight to the picker. When it is left out, the picker's own default offers everybody
   * who was found.
   */
  readonly isOffered?: (person: AssignableUser) => boolean;
  readonly onAdd: (person: AssignableUser) => void;
  readonly onRemove: (person: AssignableUser) => void;
}

/** The people who have one role in a pull request. Only those who may write to the repository can name them. */
export const People = (props: PeopleProps) => {
  const { title, people, isOpen = true, isOwnOffered = false, isOffered, targetRepoData, onAdd, onRemove } = props;
  const account = useWindowState(findRepositoryAccount);
  // Has three cases. False disables the picker with a tooltip and hides the remove buttons.
  // Undefined leaves both usable, but the offer to assign yourself needs a definite true.
  const isCollaborator = useWindowState(({ pullRequests }) => pullRequests.isCollaborator);
  const assignYourself = () => {
    // Without a username there is nothing to build a person from, so the press does nothing.
    if (!account?.username) return;
    // Fills the gaps of an account to make an AssignableUser. An account with only the username
    // "ada" gives userId, login and displayName all as "ada". The order matters, because the
    // default of displayName reads login, which has to be bound before it.
    const { userId = account.username, username: login, displayName = login } = account;
    onAdd({ userId, login, displayName });
  };
  return (
    <section className="git-people">
      <header>
        <h3>{title}</h3>
        {isOpen && (
          <span
            className="push"
            title={
              isCollaborator === false ? getText('GIT_CONTEXT_ASSIGNEES_BAR___MISSED_ACCESS_RIGHT_TOOLTIP') : undefined
            }
          >
            <PeoplePicker
              label={title}
              isOffered={isOffered}
              chosen={people}
              targetRepoData={targetRepoData}
              isDisabled={isCollaborator === false}
              onChoose={onAdd}
            />
          </span>
        )}
      </header>
      <div>
        {people.length === 0 && (
          <p className="secondary">
            {getText('GIT_CONTEXT_ASSIGNEES_BAR___REVIEWERS_PLACEHOLDER')}
            {isOwnOffered && isOpen && isCollaborator && (
              <>
                {' – '}
                <button type="button" className="git-quiet" onClick={assignYourself}>
                  {getText('GIT_CONTEXT_ASSIGNEES_BAR___ASSIGN_YOURSELF')}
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
                title={
                  person.disableRemoval
                    ? getText('GIT_CONTEXT_ASSIGNEES_BAR___REMOVE_REVIEWER_DISABLED_TOOLTIP')
                    : undefined
                }
              >
                <ToolButton
                  icon="x"
                  text={`${getText('MODAL_WINDOW___REMOVE')} ${person.displayName}`}
                  isDisabled={person.disableRemoval ?? false}
                  onPress={() => onRemove(person)}
                />
              </span>
            )}
          </p>
        ))}
      </div>
    </section>
  );
};
