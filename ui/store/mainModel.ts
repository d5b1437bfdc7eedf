import type { Model } from '../../model/model.ts';
import { createSlice } from './slice.ts';

/** Stands for "no model is open": it belongs to no target. */
export const noModel: Model = { id: '', appTarget: '', modelName: '' };

/** The open model. Each kind of object has its changes in a file of its own. */
export const mainModel = createSlice(noModel, {
  modelReplaced: (_, { model }: { readonly model: Model }) => model,
});

export const { modelReplaced } = mainModel.actions;
