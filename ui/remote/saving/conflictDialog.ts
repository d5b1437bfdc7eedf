import { defineDialog } from '../../frame/dialogs/dialogs.ts';

/** What becomes of the open model and of a newer version that somebody else has committed. */
export type Reconciliation = 'merge' | 'review' | 'solve' | 'newBranch' | 'keepLocal' | 'keepIncoming';

export interface ConflictRequest {
  /** Changes of one side meet those of the other. */
  readonly hasConflicts: boolean;
}

export const conflictDialog = defineDialog<ConflictRequest, Reconciliation>('remoteConflict');
