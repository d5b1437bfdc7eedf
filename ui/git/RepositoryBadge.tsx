/*
 * Adds up the work that waits in the repository and draws it as one number, with a line for each
 * kind in the tooltip. At a sum of 0 nothing is drawn.
 */
import { getText, inNumber, type TextKey } from '../../config/texts/getText.ts';
import { useWindowState } from '../frame/hooks.tsx';
import { countWaiting, type Waiting } from './gitMenu.ts';

/**
 * The type demands a text for each key of Waiting, so a new kind of work can't be counted without
 * one.
 */
const texts = {
  filesToCommitNumber: 'GIT_CONTEXT_ACTIONS_COMMIT__FILE_TO_COMMIT',
  commitsToPullNumber: 'GIT_CONTEXT_ACTIONS_COMMIT__REMOTE_COMMIT_TO_PULL',
  commitsToPushNumber: 'GIT_CONTEXT_ACTIONS_COMMIT__LOCAL_COMMIT_TO_PUSH',
  conflictToSolveNumber: 'GIT_CONTEXT_ACTIONS_COMMIT__CONFLICT_TO_SOLVE',
} as const satisfies Readonly<Record<keyof Waiting, TextKey>>;

/** Shows on the activity bar how much there is to do in the repository, and in its tooltip what. */
export const RepositoryBadge = () => {
  const waiting = useWindowState(({ gitContext }) => countWaiting(gitContext));
  // With 2 files and 1 conflict the tooltip has two lines and the badge says 3. Kinds at 0 give an
  // empty array, which flatMap drops.
  const lines = Object.entries(texts).flatMap(([key, text]) => {
    const count = waiting[key as keyof Waiting];
    return count > 0 ? inNumber(`${count} ${getText(text)}`) : [];
  });
  const sum = Object.values(waiting).reduce((total, count) => total + count, 0);
  return (
    sum > 0 && (
      <span className="activity-item-badge" title={lines.join('\n')}>
        {sum > 99 ? '99+' : sum}
      </span>
    )
  );
};
