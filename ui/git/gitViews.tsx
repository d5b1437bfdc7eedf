import { lazy, type ComponentType } from 'react';
import type { GitScreen } from './gitContext.ts';

const filesScreen = (isModels: boolean) =>
  lazy(async () => {
    const { FilesScreen } = await import('./files/FilesScreen.tsx');
    return { default: () => <FilesScreen isModels={isModels} /> };
  });

/** What the page of the repository shows. An entry of its menu appears with its view. */
export const gitViews: Readonly<Partial<Record<GitScreen, ComponentType>>> = {
  models: filesScreen(true),
  files: filesScreen(false),
  commit: lazy(() => import('./actions/CommitScreen.tsx')),
};
