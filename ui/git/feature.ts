/*
 * Plugs git into the window: its activity, its commands with the states in which they are enabled,
 * its menu entries, and its hooks into the title, the connecting of accounts, unsaved work and the
 * solving of conflicts. The commands mostly lead to a screen or to an action on the repository,
 * and read the state of the window to decide whether they apply. At the start it registers the
 * answers to git's questions and the watchers, and only then sets up the repository context.
 */
import { getFileName } from '../../common/fileName.ts';
import { getText } from '../../config/texts/getText.ts';
import { showActivity } from '../frame/activity.ts';
import type { Command, ShownItem } from '../frame/commands/commands.ts';
import type { Feature } from '../frame/feature.ts';
import { addToHook } from '../frame/hook.ts';
import { openAddress } from '../frame/openAddress.ts';
import { openOptions } from '../frame/optionsDialog.ts';
import { conflictSolving, titleAdditions, unsavedWork } from '../lifecycle/hooks.ts';
import { accountConnected } from '../providers/connectionsDialog.ts';
import type { WindowState } from '../store/state.ts';
import { startBackgroundFetch } from './backgroundFetch.ts';
import { answerCredentialQuestions } from './credentials/credentials.ts';
import { answerTrustQuestions } from './credentials/trust.ts';
import { watchModelFile } from './watchModelFile.ts';
import { storeLoginForGit } from './credentials/sharedLogins.ts';
import { watchRepository } from './watchRepository.ts';
import { unsentTexts } from './unsentTexts.ts';
import { watchGitOptions, initializeRepositoryContext } from './gitClient.ts';
import { isRepositoryOpen, type GitScreen } from './gitContext.ts';
import { hasAssignees, isRepositoryOnServer, showGitScreen } from './gitMenu.ts';
import { findPathInRepository } from './openModel.ts';
import { closeRepository, openLocalRepository, refreshLocalRepositoryStatus } from './repository.ts';

/** Two repositories of the same name are told apart by their folders. */
const getRecentItems = ({ recent: { recentRepositories: all } }: WindowState): readonly ShownItem[] =>
  all.map(({ path, folderName, pathToFolder }) => {
    // The entry itself is skipped by its path, so only a different folder with the same name makes
    // it false.
    const isOnlyOne = all.every((other) => other.path === path || other.folderName !== folderName);
    // Two entries named 'shop' in '/a' and '/b' show as 'shop - /a' and 'shop - /b', while a
    // single one is just 'shop'. A path of 50 characters keeps its last 40 behind an ellipsis.
    const text = isOnlyOne ? folderName : `${folderName} - ${shortenPath(pathToFolder)}`;
    return { id: path, text, isEnabled: true, run: openLocalRepository(path) };
  });

/** Long paths are cut at the beginning, where most are alike. */
const shortenPath = (path: string): string => (path.length > 40 ? `…${path.slice(-40)}` : path);

/** For a model in the open repository, the title of the window names the branch too. */
const describeBranchOfModel = (state: WindowState): string => {
  const { repositoryFolderPath, currentBranch } = state.gitContext;
  // Compared with undefined, so that an empty path would still count as found. The text starts
  // with its own separator because it is an addition to the title: for a folder shown as 'shop' on
  // the branch 'main' it is ' - shop : main'.
  return findPathInRepository(state) === undefined
    ? ''
    : ` - ${getFileName(repositoryFolderPath)} : ${currentBranch.name}`;
};

/**
 * The command is enabled by the state at hand, so it follows the opening and closing of a
 * repository.
 */
const toScreen = (text: Command['text'], screen: GitScreen): Command => ({
  text,
  isEnabled: isRepositoryOpen,
  run: showGitScreen(screen),
});

const toServerScreen = (text: Command['text'], screen: GitScreen): Command => ({
  ...toScreen(text, screen),
  // Stands after the spread to replace the isEnabled of toScreen, and therefore has to repeat the
  // check for an open repository. In the other order the check for the server would be lost.
  isEnabled: (state) => isRepositoryOpen(state) && isRepositoryOnServer(state),
});

/**
 * Looked up once, when the module loads; the command below both opens it and depends on it to be
 * visible.
 */
const documentation = getText('HELP__GIT_REPOSITORY');

export const gitFeature: Feature = {
  activities: [{ id: 'gitContext', order: 20 }],
  commands: {
    showRepository: { text: 'MAIN_MENU___OPEN_REPOSITORY_CONTEXT', run: showActivity('gitContext') },
    openLocalRepository: { text: 'MAIN_MENU___OPEN_LOCAL_REPOSITORY', run: openLocalRepository() },
    openRecentRepository: {
      text: 'MAIN_MENU___RECENT_REPOSITORIES',
      getItems: getRecentItems,
      run: showActivity('gitContext'),
    },
    commitChanges: toScreen('MAIN_MENU___COMMIT_CHANGES', 'commit'),
    pullCommits: toScreen('MAIN_MENU___PULL_COMMITS', 'pull'),
    pushCommits: toScreen('MAIN_MENU___PUSH_COMMITS', 'push'),
    submitForReview: toServerScreen('MAIN_MENU___SUBMIT_FOR_REVIEW', 'submitForReview'),
    checkMyPullRequests: toServerScreen('MAIN_MENU___CHECK_MY_PULL_REQUESTS', 'openByMe'),
    checkMyAssignments: {
      ...toServerScreen('MAIN_MENU___CHECK_MY_ASSIGNMENTS', 'assignedToMe'),
      isVisible: hasAssignees,
    },
    checkMyReviews: toServerScreen('MAIN_MENU___CHECK_MY_REVIEWS', 'myReviews'),
    checkPullRequests: toServerScreen('MAIN_MENU___REVIEW_PULL_REQUESTS', 'allReviews'),
    refreshRepository: {
      text: 'MAIN_MENU___REFRESH_STATUS',
      isEnabled: isRepositoryOpen,
      run: refreshLocalRepositoryStatus,
    },
    openRepositoryOptions: { text: 'MAIN_MENU___REPOSITORY_OPTIONS', run: openOptions('git') },
    openRepositoryDocumentation: {
      text: 'MAIN_MENU___REPOSITORY_ONLINE_DOCUMENTATION',
      isVisible: () => documentation !== '',
      run: openAddress(documentation),
    },
    closeRepository: { text: 'MAIN_MENU___CLOSE_REPOSITORY', isEnabled: isRepositoryOpen, run: closeRepository },
  },
  menus: {
    '+reviews': ['submitForReview', 'checkMyPullRequests', 'checkMyAssignments', 'checkMyReviews', 'checkPullRequests'],
  },
  hooks: [
    addToHook(titleAdditions, describeBranchOfModel),
    addToHook(accountConnected, storeLoginForGit),
    addToHook(unsavedWork, unsentTexts),
    addToHook(conflictSolving, (state) =>
      findPathInRepository(state) === undefined ? undefined : showGitScreen('solveConflicts'),
    ),
  ],
  // The order matters: initializeRepositoryContext comes last, so that a question or a change it
  // brings about finds its handlers and watchers in place.
  start: ({ host, store }) => {
    store.dispatch(answerCredentialQuestions);
    store.dispatch(answerTrustQuestions);
    store.dispatch(watchRepository);
    watchModelFile({ host, store });
    startBackgroundFetch({ host, store });
    watchGitOptions(store);
    // Not awaited, so start returns while the repository context is still being set up.
    void store.dispatch(initializeRepositoryContext);
  },
};
