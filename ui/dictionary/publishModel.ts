import { createBreather } from '../../common/breathe.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { dictionaryType } from '../../config/connections/dataDictionary.ts';
import { getText } from '../../config/texts/getText.ts';
import { writeModel } from '../../formats/dataDictionary/writeModel.ts';
import type { Id } from '../../model/ids.ts';
import { isPolyglotTarget } from '../../modelling/polyglot/links.ts';
import { watchSession } from '../connections/session.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { forwardEngineeringOptions } from '../store/forwardEngineeringOptions.ts';
import { modelReplaced } from '../store/mainModel.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { findModelLink } from '../scripts/findModelLink.ts';
import { withAssetIds } from './assetIds.ts';
import { findPolyglotSources, type FoundSources } from './polyglotSources.ts';
import { writeViewScripts } from './viewScripts.ts';

export interface PublishRequest {
  /** As the dictionary lists it. */
  readonly domain: string;
  /** Containers, entities and views. Without it, all. */
  readonly chosen?: ReadonlySet<Id> | undefined;
  /** Whether the dictionary may get the types that it lacks. Without it, the failure has the code "missingTypes". */
  readonly mayCreateTypes?: boolean;
}

interface Attempt extends PublishRequest {
  readonly withLineage: boolean;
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
  async function publishModelAction(dispatch, getState) {
    try {
      return await dispatch(publishOnce({ ...request, withLineage: true }));
    } catch (error) {
      if (toPlainError(error).code !== 'noStewardship') throw error;
      const mayProceed = await dispatch(
        isPolyglotTarget(getTarget(getState())) ? tellPolyglotRefused : askAboutLineage,
      );
      return mayProceed ? dispatch(publishOnce({ ...request, withLineage: false })) : undefined;
    }
  };

const tellPolyglotRefused: Thunk<Promise<boolean>> = async function tellPolyglotRefusedAction(dispatch) {
  await dispatch(
    showMessageBox({
      type: 'error',
      title: getText(undefined, 'MODAL_WINDOW___COLLIBRA_CANNOT_FE_VODARAVO_ERROR_TITLE'),
      html: getText(undefined, 'MODAL_WINDOW___COLLIBRA_CANNOT_FE_VODARAVO_ERROR_BODY'),
      buttons: { ok: getText(undefined, 'MODAL_WINDOW___OK') },
    }),
  );
  return false;
};

const askAboutLineage: Thunk<Promise<boolean>> = async function askAboutLineageAction(dispatch) {
  const answer = await dispatch(
    showMessageBox({
      type: 'warning',
      title: getText(undefined, 'MODAL_WINDOW___COLLIBRA_LIMITED_FE_WARNING_TITLE'),
      html: getText(undefined, 'MODAL_WINDOW___COLLIBRA_LIMITED_FE_WARNING_BODY'),
      buttons: {
        proceed: getText(undefined, 'MODAL_WINDOW___COLLIBRA_LIMITED_FE_PROCEED_BUTTON'),
        cancel: getText(undefined, 'MODAL_WINDOW___CANCEL'),
      },
      unattendedAnswer: 'proceed',
    }),
  );
  return answer === 'proceed';
};

const publishOnce = ({
  domain,
  chosen,
  mayCreateTypes,
  withLineage,
}: Attempt): Thunk<Promise<readonly string[] | undefined>> =>
  async function publishOnceAction(dispatch, getState, { host: { main } }) {
    const { session } = getState().openFile;
    const target = getTarget(getState());
    const title = getText(undefined, 'DATA_DICTIONARY_RESOURCES_HEADER');
    const message = getText(undefined, 'DATA_DICTIONARY___WRITING');
    const data = { domain };
    const logTitle = getText(undefined, 'COLLIBRA_SELECTED_RESOURCES_FE_LOG_TITLE');
    main.push('log:write', { log: 'forwardEngineering', kind: 'info', title: logTitle, data });
    const { sources, warnings }: FoundSources = withLineage
      ? await dispatch(findPolyglotSources)
      : { sources: [], warnings: [] };
    const result = await dispatch(
      runLong({ title, message }, async (run) => {
        const breathe = createBreather(run.signal);
        const viewScripts = await dispatch(writeViewScripts(chosen, run.signal));
        const modelLink = await dispatch(findModelLink(title));
        const model = getState().mainModel;
        const { assets, ...others } = await writeModel({
          target,
          model,
          chosen,
          viewScripts,
          modelLink,
          sources,
          breathe,
        });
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
    if (!result) return undefined;

    const { published } = result;
    if (published && getState().openFile.session === session)
      dispatch(modelReplaced({ model: withAssetIds(getState().mainModel, published) }));
    return [...warnings, ...(result.warnings ?? [])];
  };

export const lacksTypes = (error: unknown): boolean => toPlainError(error).code === 'missingTypes';

/** With the name of what has failed, for the box that tells of it. */
export const asPublishFailure = (error: unknown): Error => {
  const title = getText(undefined, 'MODAL_WINDOW___FAILED_APPLYING_SCHEMA_TO_DATA_DICTIONARY', {
    dataDictionary: dictionaryType,
  });
  return Object.assign(error as Error, { title });
};
