/*
 * Takes the user from the list of connections to a published model. In each round chooseDomain
 * logs in and asks for the domain, chooseObjects asks for the objects, and publishModel writes
 * them in the session that is still open. A failure is shown and the list comes back with the same
 * connection selected; closing a question or cancelling the writing ends the command. However a
 * round ends, its session is closed.
 */
import { isCancellation, orCancel } from '../../common/cancellation.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Id } from '../../model/ids.ts';
import { chooseConnection, getDictionaryRole } from '../connections/chooseConnection.ts';
import { showSessionFailure } from '../connections/describeFailure.ts';
import { closeSession } from '../connections/session.ts';
import { convertDefinitionsToTree, convertModelToTree } from '../frame/checkTree/modelNodes.ts';
import { selectionDialog } from '../frame/checkTree/selectionDialog.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { showToast } from '../frame/toast/toast.ts';
import { isApiTarget } from '../polyglot/apiTargets.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { asPublishFailure, getPublishSession, publishModel } from './publishModel.ts';
import { chooseDomain, showUnsupported, usesDictionary } from './readDictionary.ts';

/** Asks where and what, and publishes. A connection that fails or is cancelled leads back to the list. */
export const publishFromMenu: Thunk<Promise<void>> = async function publishFromMenuAction(dispatch, getState) {
  const target = getTarget(getState());
  if (!usesDictionary(target)) return dispatch(showUnsupported);

  const role = getDictionaryRole(target);
  let connection: ConnectionInfo | undefined;
  // In the first round nothing is preselected; later it is the connection that has just failed.
  // The loop ends when the list is closed without a choice.
  while ((connection = await dispatch(chooseConnection({ ...role, selectedId: connection?.id })))) {
    // Tells the two phases apart for the catch below. It turns false once a domain is chosen, so a
    // failed login and a failed publication are described differently.
    let isConnecting = true;
    try {
      const domain = await dispatch(chooseDomain(getPublishSession(getState(), connection)));
      if (!domain) return;
      isConnecting = false;
      // orCancel turns a closed selection into a cancellation, which the catch then takes as the
      // end of the command.
      const chosen = orCancel(await dispatch(chooseObjects(domain)));
      const warnings = await dispatch(publishModel({ domain, chosen }));
      // Closed before the result is shown, so the session doesn't stay open while a box waits for
      // its reader. The finally closes again, so closeSession has to bear a second call.
      await dispatch(closeSession);
      // Undefined means that the publication was cancelled or declined, and nothing is shown. An
      // empty list is truthy and stands for success without warnings.
      if (warnings) await dispatch(showPublished(warnings));
      return;
    } catch (error) {
      // A cancel during the login doesn't end here. It goes on to showSessionFailure and back to
      // the list.
      if (isCancellation(error) && !isConnecting) return;
      const failure = isConnecting ? error : asPublishFailure(error);
      await dispatch(showSessionFailure(failure, connection, { isConnecting, log: 'forwardEngineering' }));
    } finally {
      await dispatch(closeSession);
    }
  }
};

const showPublished = (warnings: readonly string[]): Thunk<Promise<unknown>> =>
  async function showPublishedAction(dispatch) {
    const message = getText('DATA_DICTIONARY_MODEL_SUCCESSFULLY_FORWARDED');
    if (warnings.length === 0) return dispatch(showToast(message));
    const title = getText('DATA_DICTIONARY_RESOURCES_HEADER');
    return dispatch(showMessageBox({ type: 'warning', title, message: [message, ...warnings].join('\n') }));
  };

const chooseObjects = (domain: string): Thunk<Promise<ReadonlySet<Id> | undefined>> =>
  function chooseObjectsAction(dispatch, getState) {
    const target = getTarget(getState());
    const { mainModel: model } = getState();
    return dispatch(
      openDialog(selectionDialog, {
        title: getText('DATA_DICTIONARY___PUBLISH_TO', { domain }),
        message: getText('MODAL_WINDOW___EXIST_PROPERTY_VALUE_WARNING'),
        action: getText('DATA_DICTIONARY___PUBLISH'),
        nodes: isApiTarget(target)
          ? convertDefinitionsToTree(model.definitions?.properties ?? [])
          : convertModelToTree({ target, model, withViews: true }),
        checkedAll: true,
        width: 680,
      }),
    );
  };
