/*
 * Checks that operations which destroy something ask first, and send their request only after a
 * yes. Each runs in a window whose requests are recorded and never answered, so the recorded
 * channels tell how far it got.
 */
import { expect, test } from 'vitest';
import { openReview } from '../../testing/shownReview.ts';
import type { MessageBoxRequest } from '../frame/dialogs/messageBox.ts';
import type { Thunk } from '../store/store.ts';
import { gitContextChanged } from './gitContext.ts';
import { removeRemote } from './history/removeRemote.ts';
import { discardPanel } from './panels/changesPanels.ts';
import type { Panel } from './panels/panel.ts';
import { endMerge, runPanel } from './panels/runPanel.ts';
import { dropStashPanel } from './panels/stashPanels.ts';
import { deleteTagPanel } from './panels/tagPanels.ts';
import { askToDeleteComment } from './pullRequests/comments.ts';

/** What git and the provider are asked to do after the question was answered with the button at this place. */
const answer = async (operation: Thunk<Promise<unknown>>, place: number) => {
  const asked: string[] = [];
  const { dispatch, getState } = openReview({}, (channel) => {
    asked.push(channel);
    // Nothing goes on after the first request.
    return new Promise(() => {});
  });
  dispatch(gitContextChanged({ files: [{ filePath: 'a.json', fileStatus: 'modified' }] }));
  void dispatch(operation);
  // Read right after the dispatch, so the operation has to open its question before it waits for
  // anything.
  const [question] = getState().dialogs;
  // The place counts in the order of the buttons: 0 is the first, -1 the last, and 2 lies beyond
  // two buttons, which gives undefined, as if the dialog was closed.
  question!.answer(Object.keys((question!.request as MessageBoxRequest).buttons).at(place));
  // Lets the promises that follow the answer run; without this pause the list would be read too
  // early.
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
