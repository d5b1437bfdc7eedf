import type { RepositorySource } from '../../../common/git/modelSource.ts';
import { defineDialog } from '../../frame/dialogs/dialogs.ts';

export interface SaveForm {
  readonly target: RepositorySource;
  readonly commitMessage: string;
  /** Nothing where the commit goes to the branch of the target. */
  readonly newBranchName?: string | undefined;
  /** Why it didn't work. */
  readonly problem?: string | undefined;
}

/** Asks for a message, and for the branch. `elsewhere` begins with the repository again. */
export const saveToRepositoryDialog = defineDialog<SaveForm, SaveForm | 'elsewhere'>('saveToRepository');
