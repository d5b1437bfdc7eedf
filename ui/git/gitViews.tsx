import { lazy, type ComponentType } from 'react';
import type { GitScreen } from './gitContext.ts';

/** What the page of the repository shows. An entry of its menu appears with its view. */
export const gitViews: Readonly<Partial<Record<GitScreen, ComponentType>>> = {
  commit: lazy(() => import('./actions/CommitScreen.tsx')),
};
