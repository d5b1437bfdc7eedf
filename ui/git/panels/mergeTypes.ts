import type { MergeType, RepositoryFile } from '../../../common/git/records.ts';
import type { TextKey } from '../../../config/texts/getText.ts';

interface MergeTypeTexts {
  readonly label: TextKey;
  readonly description?: TextKey;
  /** Says what is lost. */
  readonly warning?: TextKey;
  /** Says what people may not expect. */
  readonly advice?: TextKey;
}

/** What can be done about conflicts, in the order in which it is offered. */
export const mergeTypes: Readonly<Record<MergeType, MergeTypeTexts>> = {
  solveConflicts: {
    label: 'GIT_CONTEXT_ACTIONS_PULL__INPUT_PLACEHOLDER',
    description: 'GIT_CONTEXT_ACTIONS_PULL__INPUT_OPTION_SOLVE_CONFLICTS',
  },
  markAsResolved: {
    label: 'GIT_CONTEXT_ACTIONS_PULL__INPUT_OPTION_MARK_AS_RESOLVED_TITLE',
    description: 'GIT_CONTEXT_ACTIONS_PULL__INPUT_OPTION_MARK_AS_RESOLVED_DESCRIPTION',
  },
  keepIncomingChanges: {
    label: 'GIT_CONTEXT_ACTIONS_PULL__INPUT_OPTION_DISCARD_LOCAL_STATE_TITLE',
    warning: 'GIT_CONTEXT_ACTIONS_PULL__INPUT_OPTION_DISCARD_LOCAL_STATE_WARNING',
    advice: 'MODEL_COMPARISON_VIEW__KEPT_WHOLE',
  },
  undoOperation: {
    label: 'GIT_CONTEXT_ACTIONS_PULL__INPUT_OPTION_UNDO_STATE_TITLE',
    description: 'GIT_CONTEXT_ACTIONS_PULL__INPUT_OPTION_UNDO_STATE_DESCRIPTION',
    warning: 'GIT_CONTEXT_ACTIONS_PULL__INPUT_OPTION_UNDO_STATE_WARNING',
  },
  keepLocalChanges: {
    label: 'GIT_CONTEXT_ACTIONS_PULL__INPUT_OPTION_KEEP_LOCAL_CHANGES_STATE_TITLE',
    warning: 'GIT_CONTEXT_ACTIONS_PULL__INPUT_OPTION_KEEP_LOCAL_CHANGES_STATE_WARNING',
    advice: 'MODEL_COMPARISON_VIEW__KEPT_WHOLE',
  },
};

/** Once nothing is in conflict any more, a merge can only be ended or undone. */
export const getMergeTypes = ({ length }: readonly RepositoryFile[]): readonly MergeType[] =>
  length > 0 ? (Object.keys(mergeTypes) as MergeType[]) : ['markAsResolved', 'undoOperation'];
