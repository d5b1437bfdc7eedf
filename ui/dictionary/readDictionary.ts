/*
 * Reads entities from a domain of the dictionary into the model. importInto calls askForDomain,
 * which lets the user pick a connection and a domain and answers with a source; the import's
 * runner later calls that source's read, in the session that chooseDomain has left open. The
 * session thus outlives the function that opened it, and the callers have to close it. Publishing
 * shares chooseDomain, showUnsupported and usesDictionary, so a change to these affects both
 * directions.
 */
import { isCancellation, orCancel } from '../../common/cancellation.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks } from '../../model/modelParts.ts';
import { pick } from '../../model/objects.ts';
import { chooseConnection, getDictionaryRole } from '../connections/chooseConnection.ts';
import { showSessionFailure } from '../connections/describeFailure.ts';
import { closeSession, openSession, watchSession, type WantedSession } from '../connections/session.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { importInto } from '../importing/importFromMenu.ts';
import type { ImportRequest, ImportSource } from '../importing/runImport.ts';
import { databaseDialog } from '../instances/questions.ts';
import type { Thunk } from '../store/store.ts';
import { findTarget, getTarget } from '../store/targets.ts';
import { findDomainId } from './polyglotSources.ts';

export const usesDictionary = (target: TargetConfigs): boolean =>
  !checkFeature(target, 'disableCollibraDataDictionary');

export const showUnsupported: Thunk<Promise<void>> = async function showUnsupportedAction(dispatch, getState) {
  const target = getTarget(getState());
  const title = getTargetText(target, 'MODAL_WINDOW___COLLIBRA_WARNING_TITLE');
  const message = getTargetText(target, 'MODAL_WINDOW___COLLIBRA_WARNING_NOT_SUPPORTED_TARGET');
  await dispatch(showMessageBox({ type: 'warning', title, message }));
};

/** Leads from the list of dictionaries to entities in the model. However it ends, the session is closed. */
export const readDictionary: Thunk<Promise<void>> = async function readDictionaryAction(dispatch, getState) {
  const target = findTarget(getState());
  // Without a target there is nothing to refuse yet. importInto gets usesDictionary as well, for
  // the target that the import will have.
  if (target && !usesDictionary(target)) return dispatch(showUnsupported);

  try {
    await dispatch(importInto(usesDictionary, askForDomain));
  } finally {
    // Covers the ways out that leave the session open, such as a closed domain question or a
    // cancelled reading. After a completed reading it is a second call.
    await dispatch(closeSession);
  }
};

/** A connection that fails leads back to the list, where it can be corrected. So does one that is cancelled. */
const askForDomain: Thunk<Promise<ImportRequest | undefined>> = async function askForDomainAction(dispatch, getState) {
  const role = getDictionaryRole(getTarget(getState()));
  // Has no end condition: the loop is left by one of the returns, when the list or the domain
  // question is closed or a domain is chosen.
  for (let selectedId: string | undefined; ;) {
    const connection = await dispatch(chooseConnection({ ...role, selectedId }));
    if (!connection) return undefined;
    try {
      const database = await dispatch(chooseDomain({ connection }));
      // The source carries the connection just for its name and for messages about failures. The
      // reading itself relies on the open session.
      return database ? { files: [], source: createDictionarySource(connection, database) } : undefined;
    } catch (error) {
      // Closed before the failure is shown, so the next round starts without the old session,
      // however long the box stays open.
      await dispatch(closeSession);
      await dispatch(showSessionFailure(error, connection, { isConnecting: true }));
      selectedId = connection.id;
    }
  }
};

/** Logs in, and leaves the session open. A cancel meanwhile is thrown; closing the question chooses nothing. */
export const chooseDomain = (wanted: WantedSession): Thunk<Promise<string | undefined>> =>
  async function chooseDomainAction(dispatch, getState) {
    const title = getText('DATA_DICTIONARY_RESOURCES_HEADER');
    const message = getText('MODAL_WINDOW___CONNECTING');
    // A cancelled run yields no list, and orCancel makes that a thrown cancellation. The callers
    // can so tell it from a closed question, which gives undefined.
    const databases = orCancel(
      await dispatch(
        runLong({ title, message }, (run) =>
          dispatch(
            watchSession(run, async (main) => {
              // The login happens inside the watched run, so one progress box and one cancel cover
              // it together with the listing.
              await dispatch(openSession(wanted));
              // Sends the domain id found in the open model, or undefined if none of its entities
              // and containers has one.
              return main.request('databases:listDatabases', findDomainId(getState().mainModel));
            }),
          ),
        ),
      ),
    );
    // Thrown like a failed login, so both callers show it and lead back to the list of
    // connections, instead of asking a question without answers.
    if (databases.length === 0) throw new Error(getText('DATA_DICTIONARY___NO_DOMAINS'));
    const question = getText('DATA_DICTIONARY___SELECT_DOMAIN');
    return dispatch(openDialog(databaseDialog, { databases, title: question }));
  };

/** One domain of the open session, for the import's runner. The session ends as soon as that is read. */
export const createDictionarySource = (connection: ConnectionInfo, database: string): ImportSource => ({
  progress: { title: getText('DATA_DICTIONARY_RESOURCES_HEADER') },
  showFailure: (error) => showSessionFailure(error, connection),
  read: (given, run) =>
    async function readDomainAction(dispatch, getState) {
      // The dictionary may lack those, and have references to them.
      const definitions = pick(getState().mainModel, definitionBlocks);
      // The definitions of the open model win over those in the given one, as they are spread
      // last.
      const model: Model = { ...given.model, ...definitions };
      const selection = { database, containers: [], includeEmptyCollection: true, includeSystemCollection: false };
      try {
        const result = await dispatch(
          watchSession(run, (main) => main.request('databases:read', { ...given, model, selection })),
        );
        // One domain gives one result. Its path is the connection's name, since there is no file
        // to name.
        return [{ path: connection.name ?? '', format: 'dictionary', result }];
      } catch (error) {
        const title = getText('MODAL_WINDOW___FAILED_RE_SCHEMA_FROM_DATA_DICTIONARY');
        // A cancellation passes unchanged, so it is still recognised as one. Any other error gets
        // the title added to the same object, which keeps its message and stack.
        throw isCancellation(error) ? error : Object.assign(error as Error, { title });
      } finally {
        // After a cancel the closing is left to readDictionary, whose finally runs once the import
        // has ended. Otherwise the session ends here, before the import goes on with the result.
        if (!run.signal.aborted) await dispatch(closeSession);
      }
    },
});
