/*
 * Declares the dialog's name and types: it is given a button text and answers with two places,
 * each a path or the open model.
 */
import { defineDialog } from '../frame/dialogs/dialogs.ts';
import type { ModelPlace } from './compareFiles.ts';

export interface ModelsRequest {
  /** The text on the button. */
  readonly action: string;
}

export interface ChosenModels {
  readonly left: ModelPlace;
  readonly right: ModelPlace;
}

export const chooseModelsDialog = defineDialog<ModelsRequest, ChosenModels>('chooseModelsDialog');
