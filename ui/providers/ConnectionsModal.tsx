/*
 * Shows the accounts in a list beside the form of the open one, with a footer that follows the
 * state of that form. `useConnections` holds the list and the open connection, and both the form
 * and the footer act through it. `findConnectObstacle` compares the open connection with the list,
 * and its result decides whether connecting can start and what the tooltip says. Closing the modal
 * goes through `useLeaving`, which swaps the footer for `UnsavedButtons` while it asks about
 * unsaved work. The providers with browser login come from the main process after the first
 * render.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { gitProviderIds, type GitProviderConnection, type GitProviderId } from '../../common/git/providers.ts';
import { helpPage } from '../../config/texts/addresses.ts';
import { getText } from '../../config/texts/getText.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { UnsavedButtons } from '../frame/dialogs/UnsavedButtons.tsx';
import { useLeaving } from '../frame/dialogs/useLeaving.tsx';
import { HelpButton } from '../frame/help/HelpButton.tsx';
import { runHook } from '../frame/hook.ts';
import { useWindowDispatch } from '../frame/hooks.tsx';
import { Icon } from '../look/Icon.tsx';
import type { ProviderAccount } from './accounts.ts';
import { describeConnection, describeServer, findConnectObstacle, isTokenCloseToExpire } from './connectionForm.ts';
import { ConnectionForm } from './ConnectionForm.tsx';
import { repositoriesWanted, type ConnectionsRequest } from './connectionsDialog.ts';
import { ProviderLogo } from './ProviderLogo.tsx';
import { useConnections } from './useConnections.tsx';
import './providers.css';

/** The person's accounts at hosting providers: one is shown, and can be connected, mended and removed. */
export const ConnectionsModal = ({ request, onAnswer }: DialogProps<ConnectionsRequest, ProviderAccount>) => {
  // With `isForOne`, the connection passed to this callback becomes the dialog's answer. Otherwise
  // the callback answers nothing.
  const list = useConnections(request, (connection) => request.isForOne && onAnswer(connection));
  const { connections, open, select, add } = list;
  const signInProviders = useSignInProviders();
  const dispatch = useWindowDispatch();
  // Answers with nothing first, so the chosen account reaches the `repositoriesWanted` hook and
  // not the one who opened the dialog. The form gets this only without `isForOne`, where no
  // account is expected as the answer.
  const browse = (account: ProviderAccount) => {
    onAnswer();
    dispatch(runHook(repositoriesWanted, account));
  };
  // `undefined` has two meanings here: no connection is open, or the open one lacks nothing. That
  // is why `isReady` tests `isEditing` as well.
  const obstacle = open && findConnectObstacle(open.connection, connections);
  // `onSubmit` checks this too, so a submit that doesn't come from the footer's button can't start
  // a second attempt while one is running.
  const isReady = open?.isEditing === true && !open.isConnecting && obstacle === undefined;
  const { isAsking, leave } = useLeaving(open?.isChanged === true || list.hasDrafts, onAnswer);
  // An effect event sees the `showChanged` of the latest render without being a dependency. The
  // effect below therefore runs when `isAsking` changes, not whenever `list` does, and doesn't
  // repeat itself while the question stays open.
  const showChanged = useEffectEvent(list.showChanged);
  useEffect(() => {
    if (isAsking) showChanged();
  }, [isAsking]);
  // The form's key joins the id and `isEditing`. React thus mounts a new form when another
  // connection opens or editing starts or ends, and no state kept inside the form is carried over.
  return (
    <Modal
      title={getText('GIT_PROVIDER_CONNECTIONS_MODAL_TITLE')}
      width={780}
      onCancel={leave}
      onSubmit={() => isReady && void list.connect()}
      footer={
        isAsking ? (
          <UnsavedButtons
            action={getText('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT')}
            isReady={isReady}
            onDiscard={onAnswer}
          />
        ) : (
          open && <Footer list={list} obstacle={obstacle} onClose={onAnswer} />
        )
      }
    >
      <div className="modal-body provider-connections">
        <nav className="scroll" aria-label={getText('GIT_PROVIDER_CONNECTIONS_MODAL_TITLE')}>
          {connections.map((connection) => (
            <ConnectionRow
              key={connection.id}
              connection={connection}
              isSelected={connection.id === open?.connection.id}
              onPress={() => select(connection)}
            />
          ))}
          <button
            type="button"
            className="provider-connection"
            aria-current={open !== undefined && !open.stored}
            onClick={add}
          >
            <Icon name="plus" />
            {getText('GIT_PROVIDER_CONNECTIONS_MODAL_NEW')}
          </button>
        </nav>
        {open && (
          <ConnectionForm
            key={`${open.connection.id} ${open.isEditing}`}
            {...open}
            providers={request.availableProviders ?? gitProviderIds}
            canSignIn={signInProviders.includes(open.connection.provider)}
            status={describeConnection(open)}
            onChange={list.change}
            onProvider={list.changeProvider}
            onBrowse={request.isForOne ? undefined : () => browse(open.connection)}
          />
        )}
      </div>
    </Modal>
  );
};

/** Providers at which people log in with their browser. At all others they need a token. */
const useSignInProviders = (): readonly GitProviderId[] => {
  const dispatch = useWindowDispatch();
  // Empty until the main process answers, so at first `canSignIn` is false for every provider.
  const [providers, setProviders] = useState<readonly GitProviderId[]>([]);
  // `void` keeps the promise from React, which would take a returned value for the effect's
  // cleanup function.
  useEffect(
    () =>
      void dispatch((_dispatch, _getState, { host }) => host.main.request('providers:getSignInProviders')).then(
        setProviders,
      ),
    [dispatch],
  );
  return providers;
};

interface ConnectionRowProps {
  readonly connection: GitProviderConnection;
  readonly isSelected: boolean;
  readonly onPress: () => void;
}

const ConnectionRow = ({ connection, isSelected, onPress }: ConnectionRowProps) => {
  const { provider, username, error } = connection;
  const server = describeServer(connection);
  // Also true for a token that has already ended, as minus one day is less than seven. When
  // `error` is set too, its icon wins.
  const isWarned = isTokenCloseToExpire(connection);
  return (
    <button
      type="button"
      className="provider-connection"
      title={[username, server].filter(Boolean).join('@')}
      aria-current={isSelected}
      autoFocus={isSelected}
      onClick={onPress}
    >
      <ProviderLogo provider={provider} />
      <span className="name">
        {server}
        <small>{username}</small>
      </span>
      {(error || isWarned) && (
        <Icon name={error ? 'circleX' : 'triangleAlert'} className={`icon push ${error ? 'error' : 'warning'}`} />
      )}
    </button>
  );
};

interface FooterProps {
  readonly list: ReturnType<typeof useConnections>;
  /**
   * Disables the connect button and explains why in its tooltip. `undefined` means that nothing is
   * missing.
   */
  readonly obstacle: string | undefined;
  readonly onClose: () => void;
}

/**
 * The button that cancels or closes depends on `stored`: editing a saved connection is given up
 * with the dialog still open, while a new connection has nothing to return to, so the dialog
 * closes.
 */
const Footer = ({ list, obstacle, onClose }: FooterProps) => {
  const { stored, isEditing = false, isConnecting = false } = list.open ?? {};
  return (
    <>
      {stored && (
        <button type="button" className="button" disabled={isConnecting} onClick={() => void list.disconnect(stored)}>
          {getText('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_DISCONNECT')}
        </button>
      )}
      <HelpButton url={helpPage('repository-connections')} />
      <button type="button" className="button push" onClick={() => (stored && isEditing ? list.giveUp() : onClose())}>
        {isEditing ? getText('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_CANCEL') : getText('MODAL_WINDOW___CLOSE')}
      </button>
      {isEditing ? (
        // A disabled button shows no tooltip, but the element around it does.
        <span title={obstacle}>
          <button type="submit" className="button primary" disabled={isConnecting || obstacle !== undefined}>
            {getText('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT')}
          </button>
        </span>
      ) : (
        <button type="button" className="button" onClick={list.edit}>
          {getText('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_EDIT')}
        </button>
      )}
    </>
  );
};
