import { setConfigsByTarget, type TargetRegistry } from '../../config/registry/targetRegistry.ts';
import { readModelFile } from '../../formats/modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import type { Document } from '../../model/document.ts';
import { getDocument } from '../store/document.ts';
import { historyDropped } from '../store/history.ts';
import { keepingSaved } from '../store/keepingSaved.ts';
import { layoutChanged } from '../store/layout.ts';
import { modelReplaced } from '../store/mainModel.ts';
import type { Thunk } from '../store/store.ts';
import { findTarget, targetsChanged } from '../store/targets.ts';

/**
 * What became of the open model. A model that can't be read with the new targets keeps its own until the next start.
 */
export type ModelOutcome = 'untouched' | 'updated' | 'keepsItsTarget';

/**
 * Puts other targets in the place of the window's. Under another version of its plugin, the open model is read anew, as
 * after a restart: a save names that version, so the plugin's rules for older models would never run afterwards.
 */
export const replaceTargets = (targets: TargetRegistry): Thunk<ModelOutcome> =>
  function replaceTargetsAction(dispatch, getState, { host }) {
    const document = getDocument(getState());
    const { id, appTarget } = document.model;
    const former = id === '' ? undefined : findTarget(getState());
    const next = targets.get(appTarget);
    if (!former || (next && next.plugin?.version === former.plugin?.version)) {
      dispatch(targetsChanged(targets));
      return 'untouched';
    }

    const text = prepareModelContentForSave({ document, target: former, applicationVersion: host.start.version });
    const reading = readModelFile(text, targets, { log: (record) => host.main.push('log:write', record) });
    if (reading.kind !== 'document') {
      dispatch(targetsChanged(setConfigsByTarget(targets, former)));
      return 'keepsItsTarget';
    }
    dispatch(targetsChanged(targets));
    dispatch(replaceDocument(reading.document));
    return 'updated';
  };

/** Replaces the open document. This is no edit, and no undo may lead back to the old form. */
const replaceDocument = ({ model, layout }: Document): Thunk =>
  keepingSaved(function replaceDocumentAction(dispatch) {
    dispatch(modelReplaced({ model }));
    dispatch(layoutChanged({ layout }));
    dispatch(historyDropped());
  });
