import { getText } from '../../config/texts/getText.ts';
import { openModelFile, saveModelFile } from '../lifecycle/withoutQuestions.ts';
import { isModelChanged } from '../store/openFile.ts';
import type { Thunk } from '../store/store.ts';
import { describeMissed, readAndUpdate, showGaps } from './updateDefinitions.ts';

/** For a command. What could be read is saved; what couldn't is a failure all the same, so that no script misses it. */
export const updateModelFile = (path: string): Thunk<Promise<void>> =>
  async function updateModelFileAction(dispatch, getState) {
    await dispatch(openModelFile(path));
    const report = await dispatch(readAndUpdate());
    if (!report) return;
    if (isModelChanged(getState())) await dispatch(saveModelFile);

    await dispatch(showGaps({ ...report, missed: [] }));
    if (report.missed.length === 0) return;
    const title = getText('MODAL_WINDOW___MISSED_EXTERNAL_SCHEMAS_WARNING_TITLE');
    throw new Error(`${title}\n${describeMissed(report)}`);
  };
