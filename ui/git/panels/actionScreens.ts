/*
 * Describes the action screens as plain data: a title, the main panel and, for some, further
 * panels under a heading. ActionScreen looks an entry up by its id and draws it, so a new screen
 * needs only an entry here.
 */
import type { TextKey } from '../../../config/texts/getText.ts';
import type { WindowState } from '../../store/state.ts';
import { commitPanel, discardPanel, stashPanel } from './changesPanels.ts';
import type { Panel } from './panel.ts';
import { mergePanel, pullPanel, pullSubtreePanel, pushPanel } from './remotePanels.ts';

export interface ShownActionScreen {
  readonly title: TextKey;
  readonly main: Panel;
  readonly others?: OtherPanels;
}

interface OtherPanels {
  readonly heading: TextKey;
  readonly panels: readonly Panel[];
  /**
   * Asked with the window state at drawing time. Left out, the panels are offered.
   */
  readonly isOffered?: (state: WindowState) => boolean;
}

/** The screens that do something to the repository. */
export const actionScreens = {
  commit: {
    title: 'GIT_CONTEXT_COMMIT_CHANGES_SCREEN___TITLE',
    main: commitPanel,
    others: { heading: 'GIT_CONTEXT_ACTIONS_SEPARATOR_TITLE_LOCAL_CHANGES', panels: [stashPanel, discardPanel] },
  },
  pull: {
    title: 'GIT_CONTEXT_PULL_REMOTE_COMMITS_SCREEN___TITLE',
    main: pullPanel,
    others: {
      heading: 'GIT_CONTEXT_ACTIONS_SEPARATOR_TITLE_REMOTE_COMMITS',
      panels: [pullSubtreePanel],
      // With a single remote there is no second one to pull a subtree from, so the heading and the
      // panel are hidden.
      isOffered: ({ gitContext }) => gitContext.remotes.length > 1,
    },
  },
  push: { title: 'GIT_CONTEXT_PUSH_LOCAL_COMMITS_SCREEN___TITLE', main: pushPanel },
  otherActions: { title: 'GIT_CONTEXT_OTHER_ACTIONS_SCREEN___TITLE', main: mergePanel },
} as const satisfies Readonly<Record<string, ShownActionScreen>>;

/**
 * Taken from the keys above, which `satisfies` keeps exact while it checks the entries. A plain
 * type annotation would widen this to any string.
 */
export type ActionScreenId = keyof typeof actionScreens;
