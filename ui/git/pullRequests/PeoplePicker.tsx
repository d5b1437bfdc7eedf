/*
 * Wraps the general search menu so that it finds people. Typing dispatches a search, whose result
 * lands in the shared pullRequests.users state, and the options are derived from there on each
 * render. A further page is asked for with the query stored beside the result, and a failure under
 * usersTopic takes the place of that button in the footer.
 */
import type { AssignableUser } from '../../../common/git/providers.ts';
import { getTargetText, getText } from '../../../config/texts/getText.ts';
import { wordingOfProvider } from '../../../config/texts/providerWording.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { Icon } from '../../look/Icon.tsx';
import type { ProviderSubject } from '../../providers/accounts.ts';
import { findRepositoryProvider } from '../repositoryAccount.ts';
import { SearchMenu } from '../SearchMenu.tsx';
import type { SearchOption } from '../searchOption.ts';
import { getAssignableUsers, usersTopic } from './assignableUsers.ts';
import { ErrorLine } from '../../look/ErrorLine.tsx';

/**
 * Carries the whole person along with the texts of the option, so that onChoose can hand it back
 * without another lookup by id.
 */
interface PersonOption extends SearchOption {
  readonly person: AssignableUser;
}

interface PeoplePickerProps extends Pick<ProviderSubject, 'targetRepoData'> {
  readonly label: string;
  /** The people who are chosen already. */
  readonly chosen: readonly AssignableUser[];
  /**
   * May be undefined explicitly, since People passes its own optional prop on. The default in the
   * destructuring covers that case too.
   */
  readonly isOffered?: ((person: AssignableUser) => boolean) | undefined;
  readonly isDisabled?: boolean;
  readonly onChoose: (person: AssignableUser) => void;
}

/** Finds people at the provider while one types. */
export const PeoplePicker = (props: PeoplePickerProps) => {
  const { label, chosen, isOffered = () => true, targetRepoData, isDisabled = false, onChoose } = props;
  const dispatch = useWindowDispatch();
  const provider = useWindowState(findRepositoryProvider);
  // Undefined until a search has left a result, which then counts as nobody found.
  const users = useWindowState(({ pullRequests }) => pullRequests.users);
  const failure = useWindowState(({ pullRequests }) => pullRequests.failures[usersTopic]);
  // Leaves out people who are chosen already. They are compared by userId, because the found and
  // the chosen entries can be different objects for the same person.
  const options = (users?.found ?? [])
    .filter((user) => isOffered(user) && !chosen.some(({ userId }) => userId === user.userId))
    .map((person): PersonOption => {
      // The userId becomes the option's value. A login equal to the display name is not repeated:
      // "ada" with the name "Ada L." shows both, while "ada" with the name "ada" gets an empty
      // second line.
      const { userId: value, displayName, login } = person;
      return { value, label: displayName, subLabel: login === displayName ? '' : login, person };
    });
  return (
    <SearchMenu
      label={label}
      className="tool"
      isDisabled={isDisabled}
      placeholder={getTargetText(provider && wordingOfProvider(provider), 'GIT_CONTEXT_USER_LIST___SEARCH_PLACEHOLDER')}
      whenEmpty={getText('GIT_CONTEXT_USER_LIST___EMPTY_PLACEHOLDER')}
      getOptions={() => options}
      onSearch={(searchQuery) => void dispatch(getAssignableUsers({ searchQuery, targetRepoData }))}
      onChoose={({ person }) => onChoose(person)}
      footer={
        failure ? (
          <ErrorLine>{failure.message}</ErrorLine>
        ) : (
          users?.nextPage !== undefined && (
            <button
              type="button"
              className="menu-item"
              onClick={() =>
                void dispatch(getAssignableUsers({ searchQuery: users.searchQuery, isMore: true, targetRepoData }))
              }
            >
              {getText('GIT_CONTEXT_REVIEW_TIMELINE___LOAD_MORE')}
            </button>
          )
        )
      }
    >
      <Icon name="plus" />
    </SearchMenu>
  );
};
