/*
 * Compares two sides line by line as texts, reading the left side first and then the right. A side
 * may bring its text along; otherwise its model is written out in the form used for saving, with
 * the configuration of its own target.
 */
import { getConfigsByTarget } from '../../config/registry/targetRegistry.ts';
import { compareLines, type ComparedLines } from '../../compare/lines/compareLines.ts';
import { prepareModelContentForSave, printModelAhead } from '../../formats/modelFile/writeModelFile.ts';
import type { Thunk } from '../store/store.ts';
import type { ComparedSide, ComparedSides } from './comparedFile.ts';

/** Both sides as texts. Models are written out alike, so only what they say makes a difference. */
export const compareTexts = ({ left, right }: ComparedSides): Thunk<Promise<ComparedLines>> =>
  async function compareTextsAction(dispatch) {
    return compareLines(await dispatch(readText(left)), await dispatch(readText(right)));
  };

const readText = ({ text, document }: ComparedSide): Thunk<Promise<string>> =>
  async function readTextAction(_dispatch, getState, { host }) {
    const target = document && getConfigsByTarget(getState().targets, document.model.appTarget);
    // A given text wins even when it is empty. A side with neither a text nor a document of a
    // known target counts as an empty text.
    if (text !== undefined || !target) return text ?? '';

    await printModelAhead(document.model, target);
    return prepareModelContentForSave({ document, target, applicationVersion: host.start.version });
  };
