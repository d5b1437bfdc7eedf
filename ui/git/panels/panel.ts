import type { GitStep } from '../../../common/git/actions.ts';
import type { AssignableUser } from '../../../common/git/providers.ts';
import type { Comparison } from '../../../common/git/records.ts';
import type { TextKey } from '../../../config/texts/getText.ts';
import type { ProviderSubject } from '../../providers/accounts.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getFilesOfAction } from '../actions/runGitAction.ts';
import { getAction, type ActionInputs, type GitAction } from '../gitContext.ts';
import type { SearchOption } from '../searchOption.ts';

/** One thing that a person does to the repository, in words: all panels are drawn alike, by `ActionPanel.tsx`. */
export interface Panel {
  readonly action: GitAction;
  /** "COMMIT", "your changes to your local Git repository" */
  readonly heading: readonly [verb: TextKey, object: TextKey];
  readonly tip: TextKey;
  readonly proTip?: TextKey;
  /** What stays chosen after all has gone well. */
  readonly keptInputs?: readonly (keyof ActionInputs)[];
  readonly fields?: readonly PanelField[];
  /** For actions that take all that has changed, or the files that the person chooses. */
  readonly files?: FileChoice;
  /** What there is to do. */
  readonly describe?: (view: PanelView) => string;
  /** What stands in the way, or is worth knowing, with what can be done about it. */
  readonly getNotice?: (view: PanelView) => PanelNotice | undefined;
  /** Asks what the panel has to know, whenever its choices change. */
  readonly load?: Thunk<unknown>;
  /** The commits that the action would bring along. */
  readonly getRange?: (view: PanelView) => CommitRange | undefined;
  /** The tooltip of the button that shows what would change. */
  readonly reviewTooltip?: TextKey;
  readonly buttons: readonly PanelButton[];
  /** The steps that "Show Git commands" lists. Left out where the action doesn't run git. */
  readonly getSteps?: (view: PanelView) => readonly GitStep[];
  /** The action may stop on conflicts, and then offers what can be done about them. */
  readonly isMerging?: boolean;
}

/** What the functions of a panel can read. */
export interface PanelView {
  readonly state: WindowState;
  readonly inputs: ActionInputs;
  /** What was chosen in a table: the hash of a stash or a commit, the name of a tag. */
  readonly subject: string;
}

export type PanelField =
  | {
      readonly kind: 'text';
      readonly name: 'message' | 'name';
      readonly label: TextKey;
      readonly placeholder: TextKey;
    }
  | {
      /** A text of several lines, with a view of how it will look. */
      readonly kind: 'markdown';
      readonly name: 'message';
      readonly label: TextKey;
      readonly placeholder: TextKey;
    }
  | {
      readonly kind: 'choice';
      readonly name: 'remote' | 'branch' | 'folder';
      readonly label: TextKey;
      readonly placeholder: TextKey;
      readonly getOptions: (view: PanelView, search: string) => readonly SearchOption[];
      /** The value that is shown, where that is more than what the person has chosen. */
      readonly getValue?: (view: PanelView) => string;
      /** Runs before a choice is taken. The choice stands when this answers with true. */
      readonly prepare?: (value: string) => Thunk<Promise<boolean>>;
      /** Ends the sentence that the choice stands in. */
      readonly getEnd?: (view: PanelView) => string;
    }
  | {
      readonly kind: 'tick';
      readonly name?: 'isMore' | 'deleteSourceBranch' | 'squashCommits';
      readonly label: TextKey;
      readonly isOffered?: (view: PanelView) => boolean;
      /** Whether it is shown as ticked, where that is more than what the person has chosen. */
      readonly getValue?: (view: PanelView) => boolean;
      /** Why it can't be changed, in words. */
      readonly findObstacle?: (view: PanelView) => string | undefined;
    }
  | {
      readonly kind: 'people';
      readonly name: 'reviewers' | 'optionalReviewers' | 'assignees';
      readonly label: TextKey;
      readonly isOffered: (view: PanelView) => boolean;
      readonly getValue: (view: PanelView) => readonly AssignableUser[];
      /** The repository whose people can be chosen. */
      readonly getRepository: (view: PanelView) => ProviderSubject['targetRepoData'];
    }
  | {
      readonly kind: 'fact';
      readonly label: TextKey;
      readonly getValue: (view: PanelView) => string;
      readonly tip?: TextKey;
    };

export interface FileChoice {
  readonly all: TextKey;
  /** The heading above the files that stay as they are. The one above those that are taken follows. */
  readonly later: TextKey;
  readonly now: TextKey;
}

interface CommitRange {
  /** Left out for all commits that no remote has. */
  readonly from?: string;
  readonly to: string;
}

export interface PanelNotice {
  readonly text: string;
  /** The notice is about a success, and no warning. */
  readonly isSuccess?: boolean;
  readonly button?: { readonly text: string; readonly run: Thunk<unknown> };
}

export interface PanelButton {
  readonly text: TextKey;
  /** Why the button is disabled, in words. */
  readonly findObstacle: (view: PanelView) => string | undefined;
  /** What the button does beside the panel's own action. */
  readonly tip?: (view: PanelView) => string;
  readonly run: (view: PanelView) => Thunk<Promise<boolean>>;
}

const noInputs: ActionInputs = {
  message: '',
  name: '',
  remote: '',
  branch: '',
  folder: '',
  isAll: true,
  isMore: false,
};

export const getPanelView = (state: WindowState, action: GitAction, subject = ''): PanelView => ({
  state,
  inputs: { ...noInputs, ...getAction(state, action).inputs },
  subject,
});

/** What a review of the panel's changes shows. */
export const getComparison = ({ action, getRange }: Panel, view: PanelView): Comparison | undefined => {
  if (!getRange) return getFilesOfAction(view.state, action).length > 0 ? { compareType: 'commit' } : undefined;
  const { from, to } = getRange(view) ?? {};
  return from && to ? { compareType: 'pr', comparisonData: { from, to } } : undefined;
};
