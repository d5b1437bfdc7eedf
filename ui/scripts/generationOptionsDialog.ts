import type { GenerationChoices } from '../../formats/scripts/generationOptions.ts';
import { defineDialog } from '../frame/dialogs/dialogs.ts';
import { forwardEngineeringOptions } from '../store/forwardEngineeringOptions.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';

export const generationOptionsDialog = defineDialog<{ readonly kindKey: string }>('scriptGenerationOptions');

export const getGenerationChoices = (state: WindowState): GenerationChoices | undefined =>
  forwardEngineeringOptions.get(state).scriptGenerationOptions[state.mainModel.appTarget];

/** They hold for all models of the open one's target. */
export const keepGenerationChoices = (choices: GenerationChoices): Thunk =>
  function keepGenerationChoicesAction(dispatch, getState) {
    const { scriptGenerationOptions: all } = forwardEngineeringOptions.get(getState());
    const { appTarget } = getState().mainModel;
    dispatch(forwardEngineeringOptions.change({ scriptGenerationOptions: { ...all, [appTarget]: choices } }));
  };
