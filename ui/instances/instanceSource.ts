/*
 * Makes an import source out of an open database session and what was chosen in it. Its read
 * function sends the selection to the main process, answers the questions that come up meanwhile,
 * and returns one result or throws if nothing was found. Where possible, the result carries a
 * listing of what the server has, under a key built from the connection's settings. The session
 * must be open beforehand and is closed here once reading ends, unless the run was aborted.
 */
import { hidePassword } from '../../common/log/hidePassword.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { listSecretKeys } from '../../config/connections/connectionForm.ts';
import { getConnectionTemplate } from '../../config/connections/reverseEngineering.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { findText, getTargetText } from '../../config/texts/getText.ts';
import type { ListedSelection } from '../../formats/databases/service.ts';
import type { ServerListing } from '../../formats/importing/serverObjects.ts';
import type { Question } from '../../formats/reading/reader.ts';
import { omit } from '../../model/objects.ts';
import { showSessionFailure } from '../connections/describeFailure.ts';
import { closeSession, watchSession } from '../connections/session.ts';
import { selectionDialog } from '../frame/checkTree/selectionDialog.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import type { LongRunRequest } from '../frame/longRun/longRun.ts';
import { askForReader } from '../importing/questions.ts';
import type { ImportSource } from '../importing/runImport.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

/**
 * The title falls back to an empty text, and is reused for the progress of the import itself.
 */
export const describeProgress = (target: TargetConfigs): LongRunRequest => ({
  title: findText(target, 'MODAL_WINDOW___DB_CONNECTION_PROCESS') ?? '',
  message: getTargetText(target, 'MODAL_WINDOW___CONNECTING'),
});

/** What was chosen in the open session, for the import's runner. The session ends as soon as that is read. */
export const createInstanceSource = (
  target: TargetConfigs,
  connection: ConnectionInfo,
  { listed, ...selection }: ListedSelection,
): ImportSource => ({
  progress: {
    title: describeProgress(target).title,
    columns: {
      container: findText(target, 'PROGRESS_BAR___DATABASE') ?? getTargetText(target, 'DOCUMENTATION___BUCKET'),
      entity: findText(target, 'PROGRESS_BAR___COLLECTION') ?? getTargetText(target, 'DOCUMENTATION___COLLECTION'),
      message: getTargetText(target, 'MODAL_WINDOW___PROCESS'),
    },
  },
  showFailure: (error) => showSessionFailure(error, connection, { isReading: true }),
  read: (given, run) =>
    async function readInstanceAction(dispatch, _getState, { host: { main } }) {
      // Listening starts before the request, because a question can arrive while the read is still
      // waiting for its result. Each answer goes back as a request of its own.
      const stopListening = main.listen('databases:question', async (question) =>
        main.request('databases:answer', await dispatch(answer(question))),
      );
      try {
        const result = await dispatch(watchSession(run, () => main.request('databases:read', { ...given, selection })));
        const { buckets, collections, views } = result.parts;
        // One filled list is enough. Views alone, for instance, make a result.
        if ([buckets, collections, views].some((items) => items?.length)) {
          const listing = describeListing(target, connection, { listed, ...selection });
          return [{ path: connection.name ?? '', format: 'instance', result, ...(listing && { listing }) }];
        }

        const entityName = findText(target, 'MODAL_WINDOW___CONTAIN_COLLECTIONS') ?? '';
        // A warning about a skipped entity explains an empty result better than the general text,
        // so its message is preferred.
        const leftOut = result.warnings?.find(({ skipped }) => skipped === 'entity');
        const title = leftOut?.message ?? getTargetText(target, 'MODAL_WINDOW___NO_DOCUMENTS_FOR_RE', { entityName });
        main.push('log:write', { log: 'reverseEngineering', kind: 'info', title, data: '' });
        // Nothing found counts as a failure, so the caller gets no empty import. The cleanup below
        // runs for this error as well.
        throw Object.assign(new Error(title), { type: 'simpleError' });
      } finally {
        stopListening();
        // After an abort, the session isn't closed from here.
        if (!run.signal.aborted) await dispatch(closeSession);
      }
    },
});

/** Kinds of documents are no list of what a server has: a sample may lack some. */
const describeListing = (
  target: TargetConfigs,
  connection: ConnectionInfo,
  { listed, database = '', includeSystemCollection, documentKinds = {} }: ListedSelection,
): ServerListing | undefined => {
  // One chosen field is enough to leave the listing out. An empty documentKindName doesn't count,
  // since that means no field was chosen.
  if (!listed || Object.values(documentKinds).some(({ documentKindName }) => documentKindName)) return undefined;

  // Under the same name, a connection may lead to another server, or show less to another user.
  const hiddenKeys = listSecretKeys(getConnectionTemplate(target, connection));
  // The id and the token information are left out, so that they make no difference to the key, and
  // the secret fields of the connection's template are passed on to be hidden.
  const settings = hidePassword(omit(connection, ['id', 'tokenInfo']), hiddenKeys);
  // Equal settings, database and system option give the same key; a change to one of them gives
  // another, and so a different server. An undefined option is written as null in the array.
  return { server: JSON.stringify([settings, database, includeSystemCollection]), containers: listed };
};

/**
 * Asks in up to two steps: first whether at all, then which items.
 */
const answer = (question: Question): Thunk<Promise<boolean | readonly string[]>> =>
  async function answerAction(dispatch, getState) {
    const { items } = question;
    const isWanted = await dispatch(askForReader(question));
    // A question without items is answered by the plain yes or no, and a no is final even if there
    // are items.
    if (!items || !isWanted) return isWanted;
    // With a single item, the yes has already chosen it, so no second dialog opens.
    if (items.length === 1) return items.map(({ id }) => id);

    const chosen = await dispatch(
      openDialog(selectionDialog, {
        title: question.title,
        message: getTargetText(getTarget(getState()), 'MODAL_WINDOW__PATTERN_FOUND_COLLECTION_SELECT'),
        action: getTargetText(getTarget(getState()), 'CONTEXT_MENU___CONVERT_TO_PATTERN_FIELD'),
        nodes: items.map(({ id, name, detail }) => ({ id, name, kind: 'collection' as const, note: detail })),
        checkedAll: true,
        mayBeEmpty: true,
        width: 680,
      }),
    );
    // Dismissing the selection answers with an empty list, just as unchecking everything does.
    return [...(chosen ?? [])];
  };
