import { changeName, coupleNames } from '../../../modelling/names/coupledNames.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';

/** Names the model itself. Its tab and its row would be empty without a name, so it keeps the one that it has. */
export const renameModel = ({
  fieldKeyword,
  value,
}: {
  readonly fieldKeyword: string;
  readonly value: string;
}): Thunk =>
  function renameModelAction(dispatch, getState) {
    const { mainModel, options } = getState();
    const change = { fieldKeyword, value, convention: options.namingConvention };
    const model = changeName(mainModel, 'modelName', change);
    if (model.modelName.trim() !== '' || mainModel.modelName === '') dispatch(modelReplaced({ model }));
  };

export const coupleModelNames = (follower: string): Thunk =>
  function coupleModelNamesAction(dispatch, getState) {
    const convention = getState().options.namingConvention;
    dispatch(modelReplaced({ model: coupleNames(getState().mainModel, 'modelName', { follower, convention }) }));
  };
