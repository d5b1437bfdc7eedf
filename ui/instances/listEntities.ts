import type { Peer } from '../../common/messages/peer.ts';
import type { ListingRequest } from '../../formats/databases/service.ts';
import type { Steps } from '../connections/session.ts';
import { joinListings, type ListedContainer } from './entityTree.ts';

/** What the choice of entities begins with. Of several containers that are listed one by one, only the names. */
export const listAtFirst = async (
  main: Peer,
  steps: Steps,
  request: ListingRequest,
): Promise<readonly ListedContainer[]> => {
  if (!steps.includes('listContainers')) return joinListings([], await main.request('databases:listEntities', request));

  const [first, ...others] = await main.request('databases:listContainers', request);
  if (first === undefined) return [];
  return others.length === 0
    ? [await listContainer(main, request, first)]
    : [first, ...others].map((dbName) => ({ dbName, isPending: true }));
};

/** Whatever groups the server names in its answer: they are all this container's. */
export const listContainer = async (
  main: Peer,
  request: ListingRequest,
  container: string,
): Promise<ListedContainer> => {
  const groups = await main.request('databases:listEntities', { ...request, container });
  return (
    joinListings(
      [],
      groups.map((group) => ({ ...group, dbName: container })),
    )[0] ?? { dbName: container }
  );
};

export const listNextPage = async (
  main: Peer,
  request: ListingRequest,
  known: readonly ListedContainer[],
): Promise<readonly ListedContainer[]> =>
  joinListings(known, await main.request('databases:listEntities', { ...request, isNextPage: true }));

export const hasNextPage = (containers: readonly ListedContainer[]): boolean =>
  containers.some(({ loadMore }) => loadMore);
