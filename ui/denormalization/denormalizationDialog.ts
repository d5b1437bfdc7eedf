import type { DenormalizationChoices } from '../../modelling/denormalization/embeddings.ts';
import { defineDialog } from '../frame/dialogs/dialogs.ts';

export interface DenormalizationRequest {
  /** The dialog stays open behind the run, and closes when this answers with true. */
  readonly run: (choices: DenormalizationChoices) => Promise<boolean>;
}

export const denormalizationDialog = defineDialog<DenormalizationRequest>('denormalizationDialog');
