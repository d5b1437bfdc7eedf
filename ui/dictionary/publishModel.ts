import { createBreather } from '../../common/breathe.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { dictionaryType } from '../../config/connections/dataDictionary.ts';
import { getText } from '../../config/texts/getText.ts';
import { writeModel } from '../../formats/dataDictionary/writeModel.ts';
import type { Id } from '../../model/ids.ts';
import { watchSession } from '../connections/session.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { forwardEngineeringOptions } from '../store/forwardEngineeringOptions.ts';
import { modelReplaced } from '../store/mainModel.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { findModelLink } from '../scripts/findModelLink.ts';
import { askHowToGoOn, type Concessions } from './askHowToGoOn.ts';
import { withAssetIds } from './assetIds.ts';
import { findPolyglotSources, noSources } from './polyglotSources.ts';
import { writeViewScripts } from './viewScripts.ts';

export interface PublishRequest extends Concessions {
  /** The name of the domain in the dictionary's list. */
  readonly domain: string;
  /** Containers, entities and views; of an API's model, definitions. Without it, all. */
  readonly chosen?: ReadonlySet<Id> | undefined;
}

export const getPublishSession = (state: WindowState, connection: ConnectionInfo) =>
  ({
    connection,
    log: 'forwardEngineering',
    timeout: forwardEngineeringOptions.get(state).applyToInstanceQueryRequestTimeout,
  }) as const;

/**
 * Writes the open model into a domain of the open session, and notes in the model what has become of its objects.
 * Answers with what the dictionary doesn't know, a sentence each. Nothing after a cancel: what was sent by then stays.
 */
export const publishModel = (request: PublishRequest): Thunk<Promise<readonly string[] | undefined>> =>
  async function publishModelAction(dispatch) {
    try {
      return await dispatch(publishOnce(request));
    } catch (error) {
      const concessions = await dispatch(askHowToGoOn(error));
      return concessions && dispatch(publishModel({ ...request, ...concessions }));
    }
  };

const publishOnce = (request: PublishRequest): Thunk<Promise<readonly string[] | undefined>> =>
  async function publishOnceAction(dispatch, getState) {
    const { session } = getState().openFile;
    const title = getText('DATA_DICTIONARY_RESOURCES_HEADER');
    const message = getText('DATA_DICTIONARY___WRITING');
    const result = await dispatch(
      runLong({ title, message }, async (run) => {
        const { script, warnings } = await dispatch(writeScript(request, run.signal));
        const { domain: database, mayCreateTypes, mayReplaceAssets } = request;
        const given = { script, database, mayCreateTypes, mayReplaceAssets };
        const applied = await dispatch(watchSession(run, (main) => main.request('databases:apply', given)));
        return { ...applied, warnings: [...warnings, ...(applied?.warnings ?? [])] };
      }),
    );
    if (!result) return undefined;

    const { published, warnings } = result;
    if (published && getState().openFile.session === session)
      dispatch(modelReplaced({ model: withAssetIds(getState().mainModel, published) }));
    return warnings;
  };

const writeScript = (
  { domain, chosen, withLineage = true }: PublishRequest,
  signal: AbortSignal,
): Thunk<Promise<{ readonly script: string; readonly warnings: readonly string[] }>> =>
  async function writeScriptAction(dispatch, getState, { host: { main } }) {
    const logTitle = getText('COLLIBRA_SELECTED_RESOURCES_FE_LOG_TITLE');
    main.push('log:write', { log: 'forwardEngineering', kind: 'info', title: logTitle, data: domain });
    const { sources, warnings } = withLineage ? await dispatch(findPolyglotSources) : noSources;
    const breathe = createBreather(signal);
    const { assets, ...others } = await writeModel({
      target: getTarget(getState()),
      chosen,
      withLineage,
      sources,
      hasAllSources: withLineage && warnings.length === 0,
      viewScripts: await dispatch(writeViewScripts(chosen, signal)),
      modelLink: await dispatch(findModelLink(logTitle)),
      model: getState().mainModel,
      breathe,
    });
    // Line by line: a whole model would stop the window for seconds.
    const lines = [JSON.stringify(others)];
    for (const asset of assets) {
      lines.push(JSON.stringify(asset));
      await breathe();
    }
    return { script: lines.join('\n'), warnings };
  };

/** The failure with the name of what has failed, for the box that shows it. */
export const asPublishFailure = (error: unknown): Error => {
  const title = getText('MODAL_WINDOW___FAILED_APPLYING_SCHEMA_TO_DATA_DICTIONARY', {
    dataDictionary: dictionaryType,
  });
  return Object.assign(error as Error, { title });
};
