import type {} from '../../common/channels/files.ts';
import { inTime } from '../../common/breathe.ts';
import { shortenList } from '../../common/shortenList.ts';
import { compareModelObjects } from '../../compare/visual/compareModels.ts';
import { getText } from '../../config/texts/getText.ts';
import { readModelFile } from '../../formats/modelFile/readModelFile.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { getProperty } from '../../model/objects.ts';
import { describeLink } from './outsideChanges.ts';
import { formatMoment } from '../look/formatMoment.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

/**
 * When the open model's file was saved last, and what has changed in it since it was read here: somebody who has to
 * decide about that may have done it themselves, before a crash or in another window.
 */
export const describeOutsideChange = (changedAt: number): Thunk<Promise<string>> =>
  async function describeOutsideChangeAction(dispatch, getState) {
    const names = await dispatch(listChangedObjects);
    return [
      ...(await dispatch(describeLink(getState().openFile.path ?? ''))),
      getText('MODAL_WINDOW___FILE_SAVED_LAST', { moment: formatMoment(changedAt) }),
      ...(names.length > 0 ? [getText('MODAL_WINDOW___FILE_CHANGES', { names: shortenList(names).join(', ') })] : []),
    ].join('\n');
  };

/** In milliseconds. Nobody waits for a question. */
const mostForNames = 1000;

const listChangedObjects: Thunk<Promise<readonly string[]>> = async function listChangedObjectsAction(
  _dispatch,
  getState,
  { host },
) {
  const { path = '', saved: left } = getState().openFile;
  const text = await host.main.request('files:readText', { path }).catch(() => '');
  const reading = left && readModelFile(text, getState().targets);
  if (reading?.kind !== 'document' || reading.document.model.appTarget !== left?.model.appTarget) return [];

  const request = { target: getTarget(getState()), left, right: reading.document };
  const { differences = [] } = inTime(compareModelObjects(request), mostForNames)?.result ?? {};
  const names = differences.map(({ item, category }) =>
    category === 'model' ? String(getProperty(item, 'modelName') ?? '') : getObjectName(item),
  );
  return [...new Set(names)].filter(Boolean);
};
