import { createBreather } from '../../common/breathe.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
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
import { withAssetIds } from './assetIds.ts';
import { writeViewScripts } from './viewScripts.ts';

export interface PublishRequest {
  /** As the dictionary lists it. */
  readonly domain: string;
  /** Containers, entities and views. Without it, all. */
  readonly chosen?: ReadonlySet<Id> | undefined;
  /** Whether the dictionary may get the types that it lacks. Without it, the failure has the code "missingTypes". */
  readonly mayCreateTypes?: boolean;
}

export const getPublishSession = (state: WindowState, connection: ConnectionInfo) =>
  ({
    connection,
    log: 'forwardEngineering',
    timeout: forwardEngineeringOptions.get(state).applyToInstanceQueryRequestTimeout,
  }) as const;

/**
 * Writes the open model into a domain of the open session, and notes in the model what has become of its objects.
 * False after a cancel: what was sent by then stays there.
 */
export const publishModel = ({ domain, chosen, mayCreateTypes }: PublishRequest): Thunk<Promise<boolean>> =>
  async function publishModelAction(dispatch, getState) {
    const { session } = getState().openFile;
    const target = getTarget(getState());
    const title = getText(undefined, 'DATA_DICTIONARY_RESOURCES_HEADER');
    const message = getText(undefined, 'DATA_DICTIONARY___WRITING');
    const result = await dispatch(
      runLong({ title, message }, async (run) => {
        const breathe = createBreather(run.signal);
        const viewScripts = await dispatch(writeViewScripts(chosen, run.signal));
        const model = getState().mainModel;
        const { assets, ...others } = await writeModel({ target, model, chosen, viewScripts, breathe });
        // Line by line: a whole model would stop the window for seconds.
        const lines = [JSON.stringify(others)];
        for (const asset of assets) {
          lines.push(JSON.stringify(asset));
          await breathe();
        }
        const script = lines.join('\n');
        const request = { script, database: domain, mayCreateTypes };
        return (await dispatch(watchSession(run, (main) => main.request('databases:apply', request)))) ?? {};
      }),
    );
    if (!result) return false;

    const { published } = result;
    if (published && getState().openFile.session === session)
      dispatch(modelReplaced({ model: withAssetIds(getState().mainModel, published) }));
    return true;
  };

export const lacksTypes = (error: unknown): boolean => toPlainError(error).code === 'missingTypes';

/** With the name of what has failed, for the box that tells of it. */
export const asPublishFailure = (error: unknown): Error => {
  const title = getText(undefined, 'MODAL_WINDOW___FAILED_APPLYING_SCHEMA_TO_DATA_DICTIONARY', {
    dataDictionary: dictionaryType,
  });
  return Object.assign(error as Error, { title });
};
