import { getText } from '../../config/texts/getText.ts';
import { defineDialog } from '../frame/dialogs/dialogs.ts';
import type { ApplyOutcome } from './applyScript.ts';

export type LogRow = { readonly message: string };

export const logColumns: LogRow = { message: getText('SCRIPTS___STEPS') };

export interface ScriptLogRequest {
  /** How it ended, in a sentence. */
  readonly result: string;
  readonly rows: readonly LogRow[];
  /** Where the files are. */
  readonly folder: string;
}

/** What a run has done. It stays until the person has read it. */
export const scriptLogDialog = defineDialog<ScriptLogRequest, void>('forwardEngineeringLog');

export interface ApplyResultRequest extends ApplyOutcome {
  readonly title: string;
}

export const applyResultDialog = defineDialog<ApplyResultRequest, void>('applyToInstanceResult');
