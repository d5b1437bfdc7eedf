/*
 * Builds the menu of a history row as groups of entries. Uncommitted changes get a single group; a
 * commit gets the entries for comparison marks first, then groups for its changes, its tag and
 * copying. Apart from the mark entries, all go through `toItem`, where passing a thunk is what
 * enables an entry.
 */
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import type { ShownItem, ShownMenu } from '../../frame/commands/commands.ts';
import type { Thunk } from '../../store/store.ts';
import { showGitScreen } from '../gitMenu.ts';
import { listMarkEntries, type ComparisonMarks } from '../table/useComparisonMarks.tsx';
import { showCommitDetails, type HistoryRow } from './historyPage.ts';

/** What can be done with a commit, or with the changes that are none yet. */
export const getHistoryMenu = (row: HistoryRow, marks: ComparisonMarks): ShownMenu => {
  // Comparison marks go by hash, so they are left out here. Below this branch the type of
  // `commitHash` is narrowed to a string, which the other entries rely on.
  if (row.commitHash === null) {
    return [
      [
        toItem('GIT_HISTORY_VIEW_CONTEXT_MENU___REVIEW_CHANGES', showCommitDetails(null, 'review')),
        toItem('GIT_HISTORY_VIEW_CONTEXT_MENU___COMMIT_CHANGES', showGitScreen('commit')),
        toItem('GIT_HISTORY_VIEW_CONTEXT_MENU___STASH_CHANGES'),
        toItem('GIT_HISTORY_VIEW_CONTEXT_MENU___DISCARD_CHANGES', showCommitDetails(null, 'discard')),
      ],
    ];
  }
  const { commitHash: hash, message } = row;
  return [
    listMarkEntries({ marks, hash }),
    [
      toItem('GIT_HISTORY_VIEW_CONTEXT_MENU___REVIEW_CHANGES', showCommitDetails(hash, 'review')),
      toItem('GIT_HISTORY_VIEW_CONTEXT_MENU___REVERT_CHANGES'),
    ],
    [toItem('GIT_HISTORY_VIEW_CONTEXT_MENU___TAG', showCommitDetails(hash, 'tag'))],
    [
      toItem('GIT_HISTORY_VIEW_CONTEXT_MENU___COPY_COMMIT_MESSAGE', copy(message)),
      toItem('GIT_HISTORY_VIEW_CONTEXT_MENU___COPY_COMMIT_HASH', copy(hash)),
    ],
  ];
};

/** An entry without an action is shown as coming soon. */
const toItem = (key: TextKey, run?: Thunk<unknown>): ShownItem => ({
  id: key,
  text: getText(key),
  isEnabled: run !== undefined,
  isComingSoon: run === undefined,
  ...(run && { run }),
});

/**
 * Returns a thunk, so the clipboard is untouched until the entry is run.
 */
const copy = (text: string): Thunk =>
  function copyAction() {
    // Nothing waits for the write to end.
    void navigator.clipboard.writeText(text);
  };
