/*
 * Checks that operations which destroy something ask first, and send their request only after a
 * yes. Each is dispatched in a window whose requests are recorded by channel and never answered,
 * so that just the first one shows. The same operation runs three times, each time in a new
 * window: with the first button, with the last, and with none.
 */
import { expect, test } from 'vitest';
import type { InstalledPlugin } from '../common/channels/plugins.ts';
import type { MessageBoxRequest } from '../ui/frame/dialogs/messageBox.ts';
import { gitContextChanged } from '../ui/git/gitContext.ts';
import { removeRemote } from '../ui/git/history/removeRemote.ts';
import { discardPanel } from '../ui/git/panels/changesPanels.ts';
import type { Panel } from '../ui/git/panels/panel.ts';
import { endMerge, runPanel } from '../ui/git/panels/runPanel.ts';
import { dropStashPanel } from '../ui/git/panels/stashPanels.ts';
import { deleteTagPanel } from '../ui/git/panels/tagPanels.ts';
import { askToDeleteComment } from '../ui/git/pullRequests/comments.ts';
import { clearSettings } from '../ui/health/health.ts';
import { removePlugin } from '../ui/plugins/changePlugins.ts';
import type { Thunk } from '../ui/store/store.ts';
import { openReview } from './shownReview.ts';

/** What is asked of others after the question was answered with the button at this place. */
const answer = async (operation: Thunk<Promise<unknown>>, place: number) => {
  const asked: string[] = [];
  const { dispatch, getState } = openReview({}, (channel) => {
    asked.push(channel);
    // Nothing goes on after the first request.
    return new Promise(() => {});
  });
  dispatch(gitContextChanged({ files: [{ filePath: 'a.json', fileStatus: 'modified' }] }));
  // The operation waits for the answer to its question, so awaiting it here would block the test
  // for good.
  void dispatch(operation);
  const [question] = getState().dialogs;
  // With two buttons, place 0 is the first, -1 the last, and 2 gives undefined, which stands for
  // no answer. With a third button, 2 would become a real answer.
  question!.answer(Object.keys((question!.request as MessageBoxRequest).buttons).at(place));
  // A timer runs after all pending promise callbacks, so a request that follows the answer has
  // been recorded by then.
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
  ['plugins:remove', removePlugin({ name: 'lake', title: 'Lake', path: '/plugins/lake' } as InstalledPlugin)],
  ['support:clearSettings', clearSettings],
])('%s happens after a yes, and nothing after a no or without an answer', async (channel, operation) => {
  expect(await answer(operation, 0)).toEqual([channel]);
  expect(await answer(operation, -1)).toEqual([]);
  expect(await answer(operation, 2)).toEqual([]);
});
