/*
 * Gives work that writes scripts all that it needs of the window, and cleans up when the work
 * ends. A choice is merged with the saved settings into a request, and the caller's work gets that
 * request along with callbacks for fakes, progress and plugin calls. One run id links the plugin
 * calls, the progress reports and the ending of the process. The same signal stops the work and
 * its process.
 */
import { createBreather } from '../../common/breathe.ts';
import { isCancellation } from '../../common/cancellation.ts';
import type {} from '../../common/channels/scripts.ts';
import { packTexts } from '../../common/messages/packedTexts.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { getApplicationInformation } from '../../config/plugins/applicationInformation.ts';
import { getText } from '../../config/texts/getText.ts';
import { getWriterKey } from '../../formats/scripts/kinds.ts';
import type { ScriptOptions } from '../../formats/writing/writer.ts';
import type { ScriptRequest } from '../../formats/scripts/writeScript.ts';
import { getNewGuid } from '../../model/ids.ts';
import { forwardEngineeringOptions } from '../store/forwardEngineeringOptions.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { expectPluginRun } from './expectPluginRuns.ts';
import { getGenerationChoices } from './generationOptionsDialog.ts';

/** What is wanted of the open model. Options that it doesn't name are as the person has set them. */
export type ScriptChoice = Pick<ScriptRequest, 'kindKey' | 'format' | 'options' | 'ids'>;

export interface ScriptRun {
  readonly signal: AbortSignal;
  /** Called when an entity, a view or a sample of this name is being written. */
  readonly onItem?: (name: string) => void;
  readonly onPluginProgress?: (report: { readonly message: string; readonly progress?: number }) => void;
}

/**
 * Runs work that writes scripts, with all that a writer needs of the window. A plugin's process ends with the work, or
 * with a cancel.
 */
export const runScripts = <Result>(
  choice: ScriptChoice,
  { signal, onItem, onPluginProgress }: ScriptRun,
  work: (request: ScriptRequest) => Promise<Result>,
): Thunk<Promise<Result>> =>
  async function runScriptsAction(_dispatch, getState, { host }) {
    const { main, start } = host;
    const request = getScriptRequest(getState(), choice);
    const pluginPath = request.target.target.pluginPath ?? '';
    // Reports are matched against this id, so a run passes on none that belong to another.
    const runId = getNewGuid();
    const breathe = createBreather(signal);
    // Set just before the first plugin call, so a run that never calls a plugin asks for no
    // process to be ended.
    let hasProcess = false;
    // A failure here is swallowed: it's awaited in the finally block, where a rejection would
    // replace the work's own result or error. After an abort it's called a second time from there.
    const endProcess = () => (hasProcess ? main.request('scripts:endRun', { runId }).catch(() => {}) : undefined);
    const stopListening = main.listen('scripts:progress', (report) => {
      if (report.runId === runId) onPluginProgress?.(report);
    });
    signal.addEventListener('abort', endProcess);
    const expectRun = () => getWriterKey(request) === 'TargetScript' && expectPluginRun(host);
    // The process starts while its data is collected.
    expectRun();

    try {
      return await work({
        ...request,
        appVersion: start.version,
        evaluateFakes: (fakes) => main.request('samples:evaluateFakes', fakes),
        progress: async (name) => {
          onItem?.(name);
          await breathe();
        },
        callPlugin: (method, data) => {
          // Checked before the flag is set, so a cancelled run sends no further call to the
          // plugin.
          signal.throwIfAborted();
          hasProcess = true;
          // The data is spread last, so its fields win over application information of the same
          // name.
          const whole = { ...getApplicationInformation(request.target, start.version), ...(data as object) };
          return main.request('scripts:callPlugin', { runId, pluginPath, method, data: packTexts(whole) });
        },
      });
    } catch (error) {
      const title = getText('MODAL_WINDOW___FE_ERROR');
      // A cancel isn't logged, yet it's thrown on like any failure, so the caller has to tell the
      // two apart.
      if (!isCancellation(error)) {
        main.push('log:write', { log: 'forwardEngineering', kind: 'error', title, data: toPlainError(error) });
      }
      throw error;
    } finally {
      signal.removeEventListener('abort', endProcess);
      stopListening();
      await endProcess();
      // A panel asks again after the next edit, or for the next entity.
      if (request.options?.origin === 'ui') expectRun();
    }
  };

export const getScriptRequest = (state: WindowState, choice: ScriptChoice): ScriptRequest => {
  // An option that is present but undefined would overwrite the saved one in the spread below.
  // With { quotingType: undefined } the saved quotingType stays, while false or null counts as
  // given.
  const given = Object.entries(choice.options ?? {}).filter(([, value]) => value !== undefined);
  const options = { ...getUsualOptions(state), ...Object.fromEntries(given) };

  return { ...choice, target: getTarget(state), model: state.mainModel, layout: state.layout, options };
};

export const getUsualOptions = (state: WindowState): ScriptOptions => {
  const savedOptions = forwardEngineeringOptions.get(state);

  // Some names change on the way: schemaType becomes jsonSchemaType, and definitionRender becomes
  // definitionsRender. The object is new at each call, so a selector needs a comparison by
  // content, as in usePanelScript.
  return {
    fakerLocalization: savedOptions.fakerLocalization,
    jsonDataType: savedOptions.jsonDataType,
    jsonSchemaType: savedOptions.schemaType,
    definitionsRender: savedOptions.definitionRender,
    schemaDraftVersion: savedOptions.schemaDraftVersion,
    quotingType: savedOptions.quotingType,
    scriptGenerationOptions: getGenerationChoices(state),
    sortPrimaryKeysToTop: state.options.general.sortPrimaryKeysToTop,
  };
};
