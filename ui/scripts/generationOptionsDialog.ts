/*
 * Declares the dialog for generation options, and reads and saves the choices made in it.
 */
import type { GenerationChoices } from '../../formats/scripts/generationOptions.ts';
import { defineDialog } from '../frame/dialogs/dialogs.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { saveTargetOptionsOrReport } from '../frame/errors/saveTargetOptionsOrReport.ts';

export const generationOptionsDialog = defineDialog<{ readonly kindKey: string }>('scriptGenerationOptions');

/**
 * The choices are kept by target, not by model; undefined means that none are stored for this
 * target.
 */
export const getGenerationChoices = (state: WindowState): GenerationChoices | undefined =>
  state.targetOptions[state.mainModel.appTarget]?.scriptGenerationOptions;

/** The choices hold for all models of the open one's target. */
export const saveGenerationChoices = (choices: GenerationChoices): Thunk =>
  function saveGenerationChoicesAction(dispatch, getState) {
    // The promise is dropped on purpose with void: callers go on at once and cannot wait for the
    // saving.
    void dispatch(saveTargetOptionsOrReport(getState().mainModel.appTarget, { scriptGenerationOptions: choices }));
  };
