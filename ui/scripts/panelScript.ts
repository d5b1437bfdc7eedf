/*
 * Writes the script for a panel, and has the writer validate a script text for it. Both turn the
 * panel into the same choice and go through runScripts with the caller's abort signal, so they
 * work from the same kind of request.
 */
import type { ScriptMessage, ScriptPart } from '../../formats/writing/writer.ts';
import {
  startWriting,
  writeSubject,
  type ScriptRequest,
  type ScriptSubject,
} from '../../formats/scripts/writeScript.ts';
import { getParentFolder } from '../frame/dialogs/files/paths.ts';
import type { Thunk } from '../store/store.ts';
import type { Panel } from './panels.ts';
import { runScripts, type ScriptChoice } from './scriptRun.ts';

export interface PanelScript {
  readonly parts: readonly ScriptPart[];
  /**
   * True where the writer has a validate method. For other writers validateScript answers with an
   * empty list.
   */
  readonly canValidate: boolean;
  readonly warnings: readonly string[];
}

export const writePanelScript = (panel: Panel, signal: AbortSignal): Thunk<Promise<PanelScript>> =>
  runScripts(getPanelChoice(panel), { signal }, async (request) => {
    const warnings = new Set<string>();
    const writing = await startWriting({ ...request, warn: (text) => void warnings.add(text) });

    // The order of these fields matters: the parts are awaited first, so the set already holds the
    // warnings from the writing when it is spread.
    return {
      parts: await writeSubject(writing, getPanelSubject(panel)),
      canValidate: writing.writer.validate !== undefined,
      warnings: [...warnings],
    };
  });

export const validateScript = (
  panel: Panel,
  script: string,
  signal: AbortSignal,
): Thunk<Promise<readonly ScriptMessage[]>> =>
  function validateScriptAction(dispatch, getState, { host }) {
    const { path } = getState().openFile;
    // A model without a file has no folder, and the writer then gets an undefined modelDirectory.
    const modelDirectory = path ? getParentFolder(path, host.start.pathSeparator) : undefined;
    const validate = async (request: ScriptRequest) => {
      const { writer, job } = await startWriting({ ...request, options: { ...request.options, modelDirectory } });
      return (await writer.validate?.(job, script)) ?? [];
    };

    return dispatch(runScripts(getPanelChoice(panel), { signal }, validate));
  };

/**
 * Only the entity level must have a string as its id; the other levels pass an undefined id on.
 */
export const getPanelSubject = ({ level, id }: Panel): ScriptSubject =>
  level === 'entity' ? { level, id: id ?? '' } : { level, id };

export const getPanelChoice = ({ kindKey, format, isUpdate, additionalOptions }: Panel): ScriptChoice => ({
  kindKey,
  format,
  options: { origin: 'ui', isUpdate, additionalOptions },
});
