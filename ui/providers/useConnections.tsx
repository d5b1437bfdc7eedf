import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { hasGitErrorCode } from '../../common/git/errorCodes.ts';
import { cloudDomains } from '../../common/git/providerAddress.ts';
import { gitProviderIds, type GitProviderConnection, type GitProviderId } from '../../common/git/providers.ts';
import { useWindowDispatch } from '../frame/hooks.tsx';
import { readAccounts, removeAccount } from './accounts.ts';
import {
  changeConnection,
  createConnection,
  describeConnectionFailure,
  type ConnectionFailure,
} from './connectionForm.ts';
import { cancelSignIn, saveConnection, tryConnection, type ConnectionsRequest } from './connectionsDialog.ts';

/** The connection that the dialog shows. */
export interface OpenConnection {
  /** The connection as the form has it. */
  readonly connection: GitProviderConnection;
  /** The saved connection. Undefined for a new one. */
  readonly stored?: GitProviderConnection | undefined;
  readonly isEditing: boolean;
  /** Something was typed that isn't saved yet. */
  readonly isChanged?: boolean;
  readonly isConnecting?: boolean;
  readonly failure?: ConnectionFailure | undefined;
}

/** What the dialog of connections does. Only it holds what it takes to log in, and only while it is open. */
export const useConnections = (
  {
    selectedConnectionId,
    providerToSelect,
    domain,
    organizationName,
    availableProviders = gitProviderIds,
  }: ConnectionsRequest,
  onConnected: (connection: GitProviderConnection) => void,
) => {
  const dispatch = useWindowDispatch();
  const [connections, setConnections] = useState<readonly GitProviderConnection[]>([]);
  const [open, setOpen] = useState<OpenConnection>();
  /** What was typed for others than the open one, the latest last. It waits until the person comes back to it. */
  const [drafts, setDrafts] = useState<readonly OpenConnection[]>([]);
  /** Counts the attempts, so that the answer for a connection that the person has left is dropped. */
  const attempt = useRef(0);

  const show = (shown: OpenConnection) => {
    attempt.current += 1;
    if (open?.isConnecting) dispatch(cancelSignIn);
    setOpen(shown);
  };
  const turnTo = (shown: OpenConnection) => {
    const left = open?.isChanged ? [{ ...open, isConnecting: false }] : [];
    setDrafts([...drafts, ...left].filter(({ connection }) => connection.id !== shown.connection.id));
    show(shown);
  };
  const select = (stored: GitProviderConnection) =>
    turnTo(drafts.find(({ connection }) => connection.id === stored.id) ?? toOpen(stored));
  const add = () => {
    if (!open || !isNew(open)) turnTo(drafts.findLast(isNew) ?? toNew(availableProviders[0]));
  };
  /** A server that was named already stays, whosever it is. */
  const changeProvider = (provider: GitProviderId) => {
    const { domain: typed = '' } = open?.connection ?? {};
    const isServer = cloudDomains[provider] === undefined && !Object.values(cloudDomains).includes(typed);
    const draft = drafts.findLast((each) => isNew(each) && each.connection.provider === provider);
    turnTo(draft ?? toNew(provider, isServer ? typed : undefined));
  };

  const read = async (toSelected: (all: readonly GitProviderConnection[]) => GitProviderConnection | undefined) => {
    const all = (await dispatch(readAccounts)).filter(({ provider }) => availableProviders.includes(provider));
    setConnections(all);
    const selected = toSelected(all);
    const provider = providerToSelect ?? (domain ? availableProviders.find((id) => !cloudDomains[id]) : undefined);
    if (selected) return show(toOpen(selected));
    const begun = toNew(provider ?? availableProviders[0], domain);
    show({ ...begun, connection: { ...begun.connection, ...(organizationName && { organizationName }) } });
  };
  const begin = useEffectEvent(() =>
    read(
      (all) =>
        all.find(({ id }) => id === selectedConnectionId) ??
        ((providerToSelect ?? domain) === undefined ? all[0] : undefined),
    ),
  );
  const leave = useEffectEvent(() => {
    attempt.current += 1;
    if (open?.isConnecting) dispatch(cancelSignIn);
  });
  useEffect(() => {
    void begin();
    return () => leave();
  }, []);

  return {
    connections,
    open,
    hasDrafts: drafts.length > 0,
    select,
    add,
    changeProvider,
    /** Turns to something that was typed, unless it is in front. */
    showChanged: () => {
      const draft = drafts.at(-1);
      if (draft && !open?.isChanged) turnTo(draft);
    },
    edit: () => open && setOpen({ ...open, isEditing: true }),
    /** A new connection is removed, and a saved one is as it was. */
    giveUp: () => open?.stored && show({ connection: open.stored, stored: open.stored, isEditing: false }),
    change: (changes: Partial<GitProviderConnection>) =>
      open &&
      setOpen({
        ...open,
        connection: changeConnection(open.connection, changes),
        isChanged: true,
        failure: undefined,
      }),
    connect: async () => {
      if (!open || open.isConnecting) return;
      const { connection, stored } = open;
      const own = (attempt.current += 1);
      setOpen({ ...open, isConnecting: true, failure: undefined });
      try {
        const accepted = await dispatch(tryConnection(connection));
        if (own !== attempt.current) return;
        const connected = await dispatch(saveConnection({ connection: accepted, stored }));
        // The other new ones were attempts at this one.
        if (!stored) setDrafts((all) => all.filter((draft) => !isNew(draft)));
        onConnected(connected);
        if (own === attempt.current) await read((all) => all.find(({ id }) => id === connected.id));
      } catch (error) {
        if (own !== attempt.current) return;
        const failure = hasGitErrorCode(error, 'oAuthRequestCanceled')
          ? undefined
          : describeConnectionFailure(error, connection);
        setOpen({ ...open, isConnecting: false, failure });
      }
    },
    disconnect: async (connection: GitProviderConnection) => {
      await dispatch(removeAccount(connection));
      await read((all) => all[0]);
    },
  };
};

const isNew = ({ stored }: OpenConnection): boolean => stored === undefined;

const toNew = (provider: GitProviderId = 'github', host?: string): OpenConnection => ({
  connection: createConnection(provider, host),
  isEditing: true,
});

/** A connection that the provider has refused is opened for editing. */
const toOpen = (stored: GitProviderConnection): OpenConnection => ({
  connection: stored,
  stored,
  isEditing: stored.error === true,
});
