import { createBreather, inSlices } from '../../common/breathe.ts';
import { findChangesInSlices } from '../../compare/delta/findChanges.ts';
import { getText } from '../../config/texts/getText.ts';
import { writeDelta } from '../../formats/delta/writeDelta.ts';
import { emptyLayout } from '../../model/layout.ts';
import { arrangeNewObjects } from '../editing/diagramViews/arrangeNewObjects.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import type { Thunk } from '../store/store.ts';
import { compareSides } from './compareSides.ts';
import { comparedFileChanged, getShownFile, type ShownFile } from './comparing.ts';
import { otherSide, type Side } from './decide.ts';
import { saveModelToFile } from './saveMergedModel.ts';

/** Whoever compares the open model with a file wants to bring the file's database up to date with it. */
export const getOldSide = ({ oldSide, sides }: ShownFile): Side =>
  oldSide ?? (sides.left.isOpenModel ? 'right' : 'left');

export const turnDelta: Thunk = function turnDeltaAction(dispatch, getState) {
  const file = getShownFile(getState());
  if (file) dispatch(comparedFileChanged({ oldSide: otherSide[getOldSide(file)] }));
};

/** What has changed from the old version to the new one, as a model that gives the alter script. */
export const saveDeltaModel: Thunk<Promise<boolean>> = async function saveDeltaModelAction(dispatch, getState) {
  const file = getShownFile(getState());
  if (!file?.comparison) return false;

  const { left, right } = file.sides;
  const isTurned = getOldSide(file) === 'right';
  const turned = isTurned ? await dispatch(compareSides({ left: right, right: left }, file.controls)) : file;
  if (!turned?.comparison) return false;
  const { comparison } = turned;
  const title = getText('MODEL_COMPARISON_VIEW__GENERATE_DELTA');
  const changes = await dispatch(
    runLong({ title, message: getText('COMPARING___IS_WRITING_DELTA') }, ({ signal }) =>
      inSlices(findChangesInSlices(comparison, { ignoreOrder: true }), createBreather(signal)),
    ),
  );
  if (!changes) return false;
  const { model } = writeDelta(changes);
  // In the size of what it shows.
  const document = await dispatch(arrangeNewObjects({ model, layout: emptyLayout }));
  return dispatch(saveModelToFile(document, 'delta'));
};
