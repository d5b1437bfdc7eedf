import { useEffect, useEffectEvent, useState } from 'react';
import { isFoundBy } from '../../../common/git/isFoundBy.ts';
import type { ListPage, PagedList } from '../../../common/git/providers.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import type { Thunk } from '../../store/store.ts';

export interface RemoteList<Entry> {
  readonly entries: readonly Entry[];
  readonly isLoading: boolean;
  readonly failure?: unknown;
  /** The provider shows no more than these, although there are more. */
  readonly elementsLimitation?: number | undefined;
  /** Undefined if there is no more. */
  readonly loadMore?: (() => void) | undefined;
}

interface ListRequest {
  readonly searchName: string;
  readonly page?: ListPage;
}

interface Loaded<Entry> extends Omit<RemoteList<Entry>, 'isLoading' | 'loadMore'> {
  /** The request that this is the answer to. */
  readonly request?: ListRequest;
  readonly nextPage?: ListPage | undefined;
}

/** In milliseconds. */
const typingPause = 275;

/**
 * A list of a provider, which comes in parts. Once it is whole it is searched here, where nobody waits; before that,
 * the provider is asked for what fits. For another list, or to read this one anew, give the component another key.
 */
export const useRemoteList = <Entry extends { readonly name: string }>(
  load: (request: ListRequest) => Thunk<Promise<PagedList<Entry>>>,
  search = '',
): RemoteList<Entry> => {
  const dispatch = useWindowDispatch();
  const [request, setRequest] = useState<ListRequest>({ searchName: '' });
  const [{ request: answered, nextPage, ...loaded }, setLoaded] = useState<Loaded<Entry>>({ entries: [] });
  const isLoading = answered !== request;

  const read = useEffectEvent(() => dispatch(load(request)));
  useEffect(() => {
    let isAwaited = true;
    const show = (follow: (before: Loaded<Entry>) => Loaded<Entry>) =>
      isAwaited && setLoaded((before) => ({ ...follow(request.page ? before : { entries: [] }), request }));
    read().then(
      ({ list, paginationData }) => show(({ entries }) => ({ entries: [...entries, ...list], ...paginationData })),
      // What follows can be asked for again.
      (failure: unknown) => show((before) => ({ ...before, failure })),
    );
    return () => {
      isAwaited = false;
    };
  }, [request]);

  const wanted = search.trim();
  const isWhole = request.searchName === '' && nextPage === undefined && !loaded.elementsLimitation;
  const isAsking = !isLoading && !isWhole && wanted !== request.searchName;
  useEffect(() => {
    if (!isAsking) return;
    const timer = setTimeout(() => setRequest({ searchName: wanted }), typingPause);
    return () => clearTimeout(timer);
  }, [isAsking, wanted]);

  const { searchName } = request;
  return {
    ...loaded,
    isLoading: isLoading || isAsking,
    entries: wanted === '' ? loaded.entries : loaded.entries.filter(({ name }) => isFoundBy(wanted, name)),
    ...(nextPage !== undefined && { loadMore: () => setRequest({ searchName, page: nextPage }) }),
  };
};
