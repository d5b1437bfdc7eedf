import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { PagedList } from '../../../common/git/providers.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import type { Thunk } from '../../store/store.ts';

export interface RemoteList<Entry> {
  readonly entries: readonly Entry[];
  readonly isLoading: boolean;
  readonly failure?: unknown;
  /** The provider shows no more than these, although there are more. */
  readonly elementsLimitation?: number | undefined;
  /** Only where there is more. */
  readonly loadMore?: (() => void) | undefined;
}

interface Loaded<Entry> extends Omit<RemoteList<Entry>, 'loadMore'> {
  readonly searchName: string;
  readonly nextPage?: number | undefined;
}

/** In milliseconds. */
const typingPause = 275;

/**
 * A list of a provider, which comes in parts. Once it is whole it is searched here, where nobody waits; before that, the
 * provider is asked for what fits. Whoever wants another list, or this one anew, gives the component another key.
 */
export const useRemoteList = <Entry extends { readonly name: string }>(
  load: (request: { readonly searchName: string; readonly page?: number }) => Thunk<Promise<PagedList<Entry>>>,
  search = '',
): RemoteList<Entry> => {
  const dispatch = useWindowDispatch();
  const [loaded, setLoaded] = useState<Loaded<Entry>>({ entries: [], isLoading: true, searchName: '' });
  const turn = useRef(0);

  const read = useEffectEvent(async (searchName: string, page?: number) => {
    const own = ++turn.current;
    setLoaded((before) => ({ ...before, isLoading: true }));
    const next = await dispatch(load({ searchName, ...(page !== undefined && { page }) })).then(
      ({ list, paginationData }) => ({ list, ...paginationData }),
      (failure: unknown) => ({ list: [], failure }),
    );
    // Another answer is awaited by now.
    if (own !== turn.current) return;
    const { list, ...rest } = next;
    setLoaded((before) => ({
      entries: page === undefined ? list : [...before.entries, ...list],
      isLoading: false,
      searchName,
      ...rest,
    }));
  });
  useEffect(() => {
    void read('');
    return () => void (turn.current += 1);
  }, []);

  const wanted = search.trim();
  const isWhole = loaded.searchName === '' && loaded.nextPage === undefined && !loaded.elementsLimitation;
  const isAsking = !loaded.isLoading && !loaded.failure && !isWhole && wanted !== loaded.searchName;
  useEffect(() => {
    if (!isAsking) return;
    const timer = setTimeout(() => void read(wanted), typingPause);
    return () => clearTimeout(timer);
  }, [isAsking, wanted]);

  const { nextPage, searchName, ...list } = loaded;
  return {
    ...list,
    entries:
      wanted === '' ? list.entries : list.entries.filter(({ name }) => simplify(name).includes(simplify(wanted))),
    ...(nextPage !== undefined && { loadMore: () => void read(searchName, nextPage) }),
  };
};

/** "Data models" finds "data-models", as it does at most providers. */
const simplify = (name: string): string => name.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '');
