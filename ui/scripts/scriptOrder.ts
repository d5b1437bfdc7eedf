import type { FileLayout } from '../../formats/scripts/scriptFiles.ts';
import { defineDialog } from '../frame/dialogs/dialogs.ts';
import type { ScriptChoice } from './scriptRun.ts';

export interface ScriptDialogRequest extends Pick<ScriptChoice, 'kindKey' | 'format'> {
  /** One script of all that the model has: only its options are left to choose. */
  readonly isWholeModel?: boolean;
}

export interface ScriptOrder {
  readonly choice: ScriptChoice;
  readonly layout: FileLayout;
}

export const scriptDialog = defineDialog<ScriptDialogRequest, ScriptOrder>('forwardEngineering');
