import { atOnce, createBreather, inSlices, type Sliced } from '../../common/breathe.ts';
import type { Model } from '../../model/model.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import type { Thunk } from '../store/store.ts';

interface LongEdit<Result> {
  readonly title: string;
  readonly compute: (model: Model) => Sliced<Result>;
  readonly apply: (result: Result) => Thunk;
}

/**
 * Edits the open model where that takes long: the window shows the progress meanwhile, and the model changes in one step
 * at the end. If it has changed until then, as marks of wrong values may do, the edit is computed again.
 */
export const editInSlices = <Result>({ title, compute, apply }: LongEdit<Result>): Thunk<Promise<void>> =>
  async function editInSlicesAction(dispatch, getState) {
    const { mainModel: model, openFile } = getState();
    const result = await dispatch(runLong({ title }, ({ signal }) => inSlices(compute(model), createBreather(signal))));
    const { mainModel: present, openFile: presentFile } = getState();
    if (!result || presentFile.session !== openFile.session) return;
    dispatch(apply(present === model ? result : atOnce(compute(present))));
  };
