/*
 * Keeps the source, the place within it and the chosen entry together for a dialog that browses.
 * Moving within a source and changing to another both go through the inner `go`, which also clears
 * the chosen entry, so a file picked in one folder isn't carried into the next.
 */
import { useState } from 'react';
import { gitProviderIds, type GitProviderId } from '../../../common/git/providers.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import type { ProviderAccount } from '../../providers/accounts.ts';
import { getLastSource, type DataSource, type LastSource } from './dataSources.ts';
import type { PlaceEntry, RemotePlace } from './remotePlace.ts';

const root: RemotePlace = { folders: [] };

/** Which source is looked at, and where in it. It begins where the person was last, if that is in the wanted one. */
export const useSource = (wanted?: DataSource) => {
  const dispatch = useWindowDispatch();
  const accounts = useWindowState(({ providerAccounts }) => providerAccounts);
  // Runs on the first render only, so a later change of `wanted` has no effect.
  const [{ source, place = root }, setSource] = useState<LastSource>(() => {
    const last = dispatch(getLastSource);
    return wanted === undefined || wanted === last.source ? last : { source: wanted };
  });
  const [chosen, setChosen] = useState<PlaceEntry>();

  const go = (next: RemotePlace, of: DataSource = source) => {
    setSource({ source: of, place: next });
    setChosen(undefined);
  };
  const account: ProviderAccount | undefined = accounts.find(({ id }) => id === source);
  // An account's id gives that account's provider, a provider's id gives itself, and
  // "thisComputer" or "clipboard" gives undefined.
  const provider: GitProviderId | undefined = account?.provider ?? gitProviderIds.find((id) => id === source);
  return {
    source,
    account,
    provider,
    place,
    chosen,
    choose: setChosen,
    go: (next: RemotePlace) => go(next),
    change: (next: DataSource) => go(root, next),
  };
};
