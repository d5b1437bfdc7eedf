/*
 * Assigns to each screen of the repository's page a component whose code is loaded when it is
 * first rendered. Views that serve several screens go through a helper, which imports the shared
 * module and fills in the prop that tells the screens apart. The others hand their import straight
 * to lazy, so their modules need a default export.
 */
import { lazy, type ComponentType } from 'react';
import type { PullRequestList } from '../../common/git/providers.ts';
import type { GitScreen } from './gitContext.ts';
import type { ActionScreenId } from './panels/actionScreens.ts';

/**
 * Call it while the module loads, not during rendering: each call makes a new component type, and
 * React would mount the view anew every time.
 */
const filesScreen = (isModels: boolean) =>
  lazy(async () => {
    const { FilesScreen } = await import('./files/FilesScreen.tsx');
    return { default: () => <FilesScreen isModels={isModels} /> };
  });

const actionScreen = (screen: ActionScreenId) =>
  lazy(async () => {
    const { ActionScreen } = await import('./panels/ActionScreen.tsx');
    return { default: () => <ActionScreen screen={screen} /> };
  });

const pullRequestsScreen = (list: PullRequestList) =>
  lazy(async () => {
    const { PullRequestsScreen } = await import('./pullRequests/PullRequestsScreen.tsx');
    // lazy takes the component from default, so the named export is wrapped in such an object.
    return { default: () => <PullRequestsScreen list={list} /> };
  });

/** What the page of the repository shows. An entry of its menu appears with its view. */
export const gitViews: Readonly<Partial<Record<GitScreen, ComponentType>>> = {
  models: filesScreen(true),
  files: filesScreen(false),
  history: lazy(() => import('./history/HistoryScreen.tsx')),
  tags: lazy(() => import('./tags/TagsScreen.tsx')),
  stashes: lazy(() => import('./stashes/StashesScreen.tsx')),
  commit: actionScreen('commit'),
  pull: actionScreen('pull'),
  push: actionScreen('push'),
  solveConflicts: lazy(() => import('./panels/ConflictsScreen.tsx')),
  openByMe: pullRequestsScreen('openByMe'),
  assignedToMe: pullRequestsScreen('assignedToMe'),
  myReviews: pullRequestsScreen('myReviews'),
  allReviews: pullRequestsScreen('allReviews'),
  submitForReview: lazy(() => import('./panels/SubmitScreen.tsx')),
  otherActions: actionScreen('otherActions'),
};
