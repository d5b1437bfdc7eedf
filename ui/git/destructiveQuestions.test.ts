import { expect, test } from 'vitest';
import type { PullRequest } from '../../common/git/providers.ts';
import type { MessageBoxRequest } from '../frame/dialogs/messageBox.ts';
import type { Host } from '../host/host.ts';
import type { ProviderAccount } from '../providers/accounts.ts';
import { createWindowStore, type Thunk } from '../store/store.ts';
import { gitContextChanged } from './gitContext.ts';
import { removeRemote } from './history/removeRemote.ts';
import { discardPanel } from './panels/changesPanels.ts';
import type { Panel } from './panels/panel.ts';
import { endMerge, runPanel } from './panels/runPanel.ts';
import { dropStashPanel } from './panels/stashPanels.ts';
import { deleteTagPanel } from './panels/tagPanels.ts';
import { askToDeleteComment } from './pullRequests/comments.ts';
import { openReviewScreen } from './pullRequests/review.ts';
import { reviewChanged } from './pullRequests/pullRequests.ts';

const account: ProviderAccount = { id: 'a1', provider: 'github', domain: 'github.com', connectWith: 'token' };
const refData = { protocol: 'https', host: 'github.com', owner: 'shop', name: 'models' } as const;

/** What git and the provider are asked to change after the question was answered with one of its buttons. */
const answer = async (operation: Thunk<Promise<unknown>>, place: number) => {
  const asked: string[] = [];
  // Nothing goes on after the first change.
  const request = (channel: string) => {
    if (channel === 'providers:getConnections') return Promise.resolve([account]);
    asked.push(channel);
    return new Promise(() => {});
  };
  const { dispatch, getState } = createWindowStore({
    services: { host: { main: { request } } as unknown as Host },
    preloadedState: { providerAccounts: [account] },
  });
  dispatch(
    gitContextChanged({
      remotes: [{ name: 'origin', ref: '', refData }],
      files: [{ filePath: 'a.json', fileStatus: 'modified' }],
    }),
  );
  void dispatch(openReviewScreen(1));
  dispatch(reviewChanged({ number: 1, pullRequest: { number: 1 } as PullRequest }));
  await new Promise((resolve) => setTimeout(resolve));
  asked.length = 0;

  void dispatch(operation);
  const [question] = getState().dialogs;
  question!.answer(Object.keys((question!.request as MessageBoxRequest).buttons).at(place));
  await new Promise((resolve) => setTimeout(resolve));
  return asked;
};

const press = (panel: Panel) => runPanel({ panel, button: panel.buttons[0]!, subject: 'v1' });

test.each([
  ['git:removeRemote', removeRemote('origin')],
  ['git:discardChanges', press(discardPanel)],
  ['git:dropStash', press(dropStashPanel)],
  ['git:deleteTag', press(deleteTagPanel)],
  ['git:resolveConflicts', endMerge('undoOperation', 'merge')],
  ['providers:deletePRComment', askToDeleteComment({ id: 'c1' })],
])('%s happens after a yes, and nothing after a no or without an answer', async (channel, operation) => {
  expect(await answer(operation, 0)).toEqual([channel]);
  expect(await answer(operation, -1)).toEqual([]);
  expect(await answer(operation, 2)).toEqual([]);
});
