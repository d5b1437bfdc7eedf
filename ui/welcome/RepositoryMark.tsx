/*
 * Provides the mark for what lies in a git repository, and the hook that tells for which recent
 * files it is due. The hook starts the lookup and returns what the store holds at that moment, so
 * marks can appear after the first drawing.
 */
import { useEffect } from 'react';
import branch from 'lucide-static/icons/git-branch.svg?raw';
import { getText } from '../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { getRecentFilesVersionedGit } from '../git/gitClient.ts';
import { Icon } from '../look/Icon.tsx';

/** Whether git keeps the models that were used last, by path. */
export const useVersionedFiles = (): Readonly<Record<string, boolean>> => {
  const dispatch = useWindowDispatch();
  const recentFiles = useWindowState(({ recent }) => recent.recentFiles);
  const hasGit = useWindowState(({ gitContext }) => gitContext.gitClient.gitVersion !== undefined);
  // Asks again when the recent files change or git is found. The void keeps the result of dispatch
  // from React, which would take it for a cleanup.
  useEffect(() => void (hasGit && dispatch(getRecentFilesVersionedGit)), [dispatch, hasGit, recentFiles]);
  return useWindowState(({ gitContext }) => gitContext.recentFilesVersionedGit);
};

export const RepositoryMark = () => (
  <span
    className="welcome-mark"
    role="img"
    title={getText('WELCOME_PAGE___IN_REPOSITORY')}
    aria-label={getText('WELCOME_PAGE___IN_REPOSITORY')}
  >
    <Icon name={{ drawing: branch }} />
  </span>
);
