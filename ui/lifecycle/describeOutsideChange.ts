import type {} from '../../common/channels/files.ts';
import type {} from '../../common/git/channels.ts';
import { inTime } from '../../common/breathe.ts';
import { shortenList } from '../../common/shortenList.ts';
import { withTimeLimit } from '../../common/withTimeLimit.ts';
import { compareModelObjects } from '../../compare/visual/compareModels.ts';
import { getText } from '../../config/texts/getText.ts';
import { readModelFile } from '../../formats/modelFile/readModelFile.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { getProperty } from '../../model/objects.ts';
import { describeLink } from './outsideChanges.ts';
import { formatMoment } from '../look/formatMoment.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

/** A sentence, and lines that follow the question. */
export type DescribedChange = Readonly<Record<'change' | 'details', string>>;

/**
 * What has become of the open model's file, when it was saved last, and in what it differs from what was read here:
 * somebody who has to decide about that may have done it themselves, in git, before a crash or in another window.
 */
export const describeOutsideChange = (changedAt: number): Thunk<Promise<DescribedChange>> =>
  async function describeOutsideChangeAction(dispatch, getState, { host }) {
    const { path = '' } = getState().openFile;
    const names = await dispatch(listChangedObjects);
    const finding = host.main.request('git:findCommitOfFile', { filePath: path });
    const commit = await withTimeLimit(finding, mostForCommit).catch(() => undefined);
    const details = [
      ...(await dispatch(describeLink(path))),
      commit
        ? getText('MODAL_WINDOW___FILE_OF_COMMIT', { ...commit, moment: formatMoment(commit.committedAt) })
        : getText('MODAL_WINDOW___FILE_SAVED_LAST', { moment: formatMoment(changedAt) }),
      ...(names.length > 0 ? [getText('MODAL_WINDOW___FILE_CHANGES', { names: shortenList(names).join(', ') })] : []),
    ];
    return {
      change: getText(commit ? 'MODAL_WINDOW___FILE_IS_COMMITTED' : 'MODAL_WINDOW___FILE_CHANGED'),
      details: details.join('\n'),
    };
  };

/** In milliseconds. Nobody waits for a question. */
const mostForNames = 1000;
const mostForCommit = 2000;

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
