/*
 * Takes a person from a chosen connection to an import request, asking only what the server leaves
 * open. For each connection, browse opens a session, lists what the server has and narrows it down
 * through dialogs; the waits for the server go through waitForServer, where they can be cancelled.
 * Errors thrown on the way, cancels included, end in askWhatToRead, which closes the session and
 * shows the list of connections again. Once a selection is made, the session stays open, because
 * the import still reads through it, and readInstance closes it afterwards.
 */
import { orCancel } from '../../common/cancellation.ts';
import type { Peer } from '../../common/messages/peer.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import {
  canReadInstance,
  getDatabaseConfig,
  getReScenario,
  readsFromCloud,
} from '../../config/connections/reverseEngineering.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Choices, ListedSelection } from '../../formats/databases/service.ts';
import { askForCloudFiles } from '../clouds/readCloud.ts';
import { chooseConnection } from '../connections/chooseConnection.ts';
import { showSessionFailure } from '../connections/describeFailure.ts';
import { closeSession, openSession, watchSession, type Steps } from '../connections/session.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { importInto } from '../importing/importFromMenu.ts';
import type { ImportRequest } from '../importing/runImport.ts';
import { reverseEngineeringOptions } from '../store/reverseEngineeringOptions.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { createInstanceSource, describeProgress } from './instanceSource.ts';
import { listAtFirst } from './listEntities.ts';
import { databaseDialog, documentKindsDialog, entitiesDialog, suggestKinds } from './questions.ts';

/** Leads from the list of connections to entities in the model. However it ends, the session is closed. */
export const readInstance: Thunk<Promise<void>> = async function readInstanceAction(dispatch) {
  try {
    await dispatch(importInto((target) => canReadInstance(target) || readsFromCloud(target), askWhatToRead));
  } finally {
    await dispatch(closeSession);
  }
};

/** A connection that fails leads back to the list, where it can be corrected. So does one that is cancelled. */
const askWhatToRead: Thunk<Promise<ImportRequest | undefined>> = async function askWhatToReadAction(
  dispatch,
  getState,
) {
  if (!canReadInstance(getTarget(getState()))) return dispatch(askForCloudFiles);

  // The first list is opened without a selected id, each later one with that of the connection
  // just tried. Closing the list gives no connection, which ends the loop and the import.
  for (
    let connection = await dispatch(chooseConnection());
    connection;
    connection = await dispatch(chooseConnection({ selectedId: connection.id }))
  ) {
    try {
      const selection = await dispatch(browse(connection));
      // A closed question gives undefined here and leaves the loop, unlike an error: the list of
      // connections isn't shown again.
      return selection && { files: [], source: createInstanceSource(getTarget(getState()), connection, selection) };
    } catch (error) {
      await dispatch(closeSession);
      await dispatch(showSessionFailure(error, connection, { isConnecting: true }));
    }
  }
  return undefined;
};

/** Nothing where the person closes one of the questions. */
const browse = (connection: ConnectionInfo): Thunk<Promise<ListedSelection | undefined>> =>
  async function browseAction(dispatch, getState) {
    const target = getTarget(getState());
    const { includeSystemCollection, includeEmptyCollection } = reverseEngineeringOptions.get(getState());
    // The properties are evaluated in order, so the session is open before it is validated. A
    // failed validation doesn't end the attempt: its message becomes the remark in the entities
    // dialog.
    const { steps, remark } = await dispatch(
      waitForServer(async (main) => ({
        steps: await dispatch(openSession({ connection })),
        remark: await main.request('databases:validate').catch((error: unknown) => toPlainError(error).message),
      })),
    );
    if (getReScenario(target, connection) === 'directSubmit')
      return { containers: [], includeSystemCollection, includeEmptyCollection };

    const choices = await dispatch(narrowDown(steps));
    if (!choices) return undefined;
    const listing = { ...choices, includeSystemCollection };
    const containers = await dispatch(waitForServer((main) => listAtFirst(main, steps, listing)));
    // Thrown and not returned, so a server with nothing to read leads back to the list of
    // connections, as a failure does.
    if (containers.length === 0) throw createNothingThere(target);

    // Behind a function, the connection and its pin stay out of what JSON.stringify makes of the
    // request.
    return dispatch(
      openDialog(entitiesDialog, { steps, listing, containers, remark, getConnection: () => connection }),
    );
  };

/** The database and the kinds of documents, where the service has such. What leaves no choice is not asked. */
const narrowDown = (steps: Steps): Thunk<Promise<Choices | undefined>> =>
  async function narrowDownAction(dispatch, getState) {
    let database: string | undefined;
    if (steps.includes('listDatabases')) {
      const databases = await dispatch(waitForServer((main) => main.request('databases:listDatabases')));
      if (databases.length === 0) throw createNothingThere(getTarget(getState()));
      // A single database is taken unasked. With two, such as shop and archive, the dialog
      // decides, and closing it gives undefined.
      database = databases.length === 1 ? databases[0] : await dispatch(openDialog(databaseDialog, { databases }));
      if (database === undefined) return undefined;
    }
    if (!steps.includes('listDocumentKinds')) return { database };

    const kinds = await dispatch(waitForServer((main) => main.request('databases:listDocumentKinds', { database })));
    // An entry counts as a choice if nothing is preselected in it and it offers at least one
    // document or other kind. Where each has a preselection or empty lists, suggestKinds decides
    // without a dialog.
    const hasChoice = kinds.some(
      (each) => !each.preSelectedDocumentKind && (each.documentList?.length || each.otherDocKinds?.length),
    );
    const documentKinds = hasChoice ? await dispatch(openDialog(documentKindsDialog, { kinds })) : suggestKinds(kinds);
    return documentKinds && { database, documentKinds };
  };

/** Steps of the open session that a person waits for. A cancel ends the session, and is thrown. */
export const waitForServer = <Result>(work: (main: Peer) => Promise<Result>): Thunk<Promise<Result>> =>
  async function waitForServerAction(dispatch, getState) {
    const progress = describeProgress(getTarget(getState()));
    return orCancel(await dispatch(runLong(progress, (run) => dispatch(watchSession(run, work)))));
  };

/**
 * The target's own wording comes before the general text. Object.assign adds type and code to a
 * real Error, which keeps its message and stack.
 */
const createNothingThere = (target: TargetConfigs): Error =>
  Object.assign(
    new Error(
      getDatabaseConfig(target).errors?.NO_DATABASES ?? getTargetText(target, 'DATABASE_SESSION___NO_DATABASES'),
    ),
    {
      type: 'simpleError',
      code: 'nothingToRead',
    },
  );
