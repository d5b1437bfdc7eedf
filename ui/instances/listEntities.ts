import type { Peer } from '../../common/messages/peer.ts';
import type { ContainerListing, ListingRequest } from '../../formats/databases/service.ts';
import type { Steps } from '../connections/session.ts';
import { joinListings } from './entityTree.ts';

/** What the choice of entities begins with. Of several containers that are listed one by one, only the names. */
export const listAtFirst = async (
  main: Peer,
  steps: Steps,
  request: ListingRequest,
): Promise<readonly ContainerListing[]> => {
  if (!steps.includes('listContainers')) return joinListings([], await main.request('databases:listEntities', request));

  const [first, ...others] = await main.request('databases:listContainers', request);
  if (first === undefined) return [];
  return others.length === 0
    ? [await listContainer(main, request, first)]
    : [first, ...others].map((dbName) => ({ dbName, loadChildren: true }));
};

/** Whatever groups the server names in its answer: they are all this container's. */
export const listContainer = async (
  main: Peer,
  request: ListingRequest,
  container: string,
): Promise<ContainerListing> => {
  const groups = await main.request('databases:listEntities', { ...request, container });
  return (
    joinListings(
      [],
      groups.map((group) => ({ ...group, dbName: container, loadChildren: false })),
    )[0] ?? { dbName: container }
  );
};

/** A page that only repeats what is known is the last: a command would otherwise ask for ever. */
export const listNextPage = async (
  main: Peer,
  request: ListingRequest,
  known: readonly ContainerListing[],
): Promise<readonly ContainerListing[]> => {
  const page = await main.request('databases:listEntities', { ...request, isNextPage: true });
  const joined = joinListings(known, page);
  const isRepeated =
    countEntities(page) > 0 && joined.length === known.length && countEntities(joined) === countEntities(known);
  return isRepeated ? joined.filter(({ loadMore }) => !loadMore) : joined;
};

const countEntities = (containers: readonly ContainerListing[]): number =>
  containers.reduce((sum, { dbCollections = [], views = [] }) => sum + dbCollections.length + views.length, 0);

export const hasNextPage = (containers: readonly ContainerListing[]): boolean =>
  containers.some(({ loadMore }) => loadMore);
