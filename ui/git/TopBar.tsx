/*
 * Draws a bar from the git context in the window's state: the branch selector, the numbers of
 * commits to pull and to push, a warning while the login isn't valid, and the button for the
 * connection. The components keep no state of their own; each press dispatches an action, and the
 * bar is drawn again once the state it reads has changed. A press on a number dispatches
 * showGitScreen and doesn't pull or push by itself.
 */
import branchIcon from 'lucide-static/icons/git-branch.svg?raw';
import arrowDown from 'lucide-static/icons/arrow-down.svg?raw';
import arrowUp from 'lucide-static/icons/arrow-up.svg?raw';
import { getText } from '../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { Icon, type IconName } from '../look/Icon.tsx';
import { getBranchOptions } from './branchOptions.ts';
import { goToBranch, removeBranch } from './branches.ts';
import { repairLogin } from './connectRepository.ts';
import { isRepositoryLoading } from './gitContext.ts';
import { showGitScreen } from './gitMenu.ts';
import { RepositoryConnectionButton } from './pullRequests/RepositoryConnectionButton.tsx';
import { SearchMenu } from './SearchMenu.tsx';

/** The branch in which the person works, and how many commits there are to pull and to push. */
export const TopBar = () => {
  const dispatch = useWindowDispatch();
  // With 3 commits to push but no remote, the number stays hidden, as there is nowhere to push to.
  // A push that succeeds sets isRepoCredentialsValid to true again, which takes the warning away.
  const { commitsToPull, commitsToPush, remotes, isRepoCredentialsValid } = useWindowState(
    ({ gitContext }) => gitContext,
  );
  return (
    <div className="band git-top-bar">
      <BranchSelector />
      {commitsToPull > 0 && (
        <Count
          icon={{ drawing: arrowDown }}
          text={getText('GIT_CONTEXT_ACTIONS_PULL_COMMITS_NUMBER', { commitsToPull })}
          count={commitsToPull}
          onPress={() => dispatch(showGitScreen('pull'))}
        />
      )}
      {commitsToPush > 0 && remotes.length > 0 && (
        <Count
          icon={{ drawing: arrowUp }}
          text={getText('GIT_CONTEXT_ACTIONS_PUSH__COMMITS_NUMBER', { commitsToPush })}
          count={commitsToPush}
          onPress={() => dispatch(showGitScreen('push'))}
        />
      )}
      {!isRepoCredentialsValid && (
        <button
          type="button"
          className="toolbar-item with-text push git-login-refused"
          onClick={() => void dispatch(repairLogin)}
        >
          <Icon name="triangleAlert" className="icon warning" />
          <span className="name">{getText('GIT_ERROR_AUTH_MESSAGE')}</span>
        </button>
      )}
      <RepositoryConnectionButton />
    </div>
  );
};

interface CountProps {
  readonly icon: IconName;
  readonly text: string;
  readonly count: number;
  readonly onPress: () => void;
}

/**
 * The text serves as tooltip and as accessible name, since the button itself shows no more than an
 * icon and a bare number.
 */
const Count = ({ icon, text, count, onPress }: CountProps) => (
  <button type="button" className="toolbar-item with-text" title={text} aria-label={text} onClick={onPress}>
    <Icon name={icon} />
    {count}
  </button>
);

const BranchSelector = () => {
  const dispatch = useWindowDispatch();
  const repository = useWindowState(({ gitContext }) => gitContext);
  const isLoading = useWindowState(isRepositoryLoading);
  // The name can be empty; the selector then shows the placeholder text in its place.
  const { name } = repository.currentBranch;
  return (
    <SearchMenu
      label={getText('GIT_CONTEXT_TOP_BAR___BRANCH')}
      placeholder={getText('GIT_CONTEXT_TOP_BAR_BRANCH_SELECTOR___SECONDARY_PLACEHOLDER_TEXT')}
      isDisabled={isLoading}
      value={name}
      getOptions={(search) => getBranchOptions(repository, search)}
      onChoose={(branch) => void dispatch(goToBranch(branch))}
      removal={{
        text: getText('TOOLTIPS___REMOVE_REPOSITORY_LOCAL_BRANCH'),
        // Git refuses to delete the branch that is checked out. With main as the current branch, a
        // local feature can be removed, but neither main nor an option of another kind than local.
        isOffered: ({ kind, value }) => kind === 'local' && value !== name,
        onRemove: ({ value }) => void dispatch(removeBranch(value)),
      }}
    >
      <Icon name={{ drawing: branchIcon }} />
      <span className="name">{name || getText('GIT_CONTEXT_TOP_BAR_BRANCH_SELECTOR___PLACEHOLDER_TEXT')}</span>
    </SearchMenu>
  );
};
