import { changeName, coupleNames } from '../../../modelling/names/coupledNames.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';

/** Names the model itself. */
export const renameModel = ({
  fieldKeyword,
  value,
}: {
  readonly fieldKeyword: string;
  readonly value: string;
}): Thunk =>
  function renameModelAction(dispatch, getState) {
    const convention = getState().options.namingConvention;
    dispatch(
      modelReplaced({ model: changeName(getState().mainModel, 'modelName', { fieldKeyword, value, convention }) }),
    );
  };

export const coupleModelNames = (follower: string): Thunk =>
  function coupleModelNamesAction(dispatch, getState) {
    const convention = getState().options.namingConvention;
    dispatch(modelReplaced({ model: coupleNames(getState().mainModel, 'modelName', { follower, convention }) }));
  };
