import type { Thunk } from '../../store/store.ts';
import { fitAllDiagrams, fitsShownNames } from '../diagramViews/fitShownBoxes.ts';
import { toggleNameAppearance } from './namingConvention.ts';

export const toggleShownNames: Thunk = function toggleShownNamesAction(dispatch) {
  void dispatch(toggleNameAppearance);
  dispatch(fitAllDiagrams);
};

/** Fits the boxes of a model that was saved while the other kind of names was shown. */
export const fitToShownNames: Thunk = function fitToShownNamesAction(dispatch, getState) {
  if (!fitsShownNames(getState())) dispatch(fitAllDiagrams);
};

/** An undo or redo that brings back the sizes of the other kind of names brings back those names too. */
export const withShownNames = (travel: Thunk): Thunk =>
  function withShownNamesAction(dispatch, getState) {
    const didFit = fitsShownNames(getState());
    dispatch(travel);
    if (didFit && !fitsShownNames(getState())) void dispatch(toggleNameAppearance);
  };
