import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { digestStatement, findEntry, type Statement } from '../../model/sourceDigest.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import type { ContainerListing } from '../databases/service.ts';
import type { ModelParts } from '../reading/reader.ts';
import { listNotes, note, placeOf } from '../reading/objectNotes.ts';

// Mostly, only some tables of a server are read. So what it has dropped is found by its list of all tables, and each
// object of the model notes where a server has listed it.

export interface ServerListing {
  /** Tells apart the servers and databases, and lists with and without system objects. */
  readonly server: string;
  readonly containers: readonly ContainerListing[];
}

/**
 * Where the server lists the objects that were read, by their ids. Without those that a plugin calls otherwise in its
 * list: nobody could say later that they are missing.
 */
export const listServerPlaces = (
  { server, containers }: ServerListing,
  { buckets, collections = [], views = [] }: ModelParts,
): ReadonlyMap<Id, readonly Statement[]> => {
  const listed = new Map(containers.map((container) => [container.dbName, new Set(listObjects(container))]));
  const places = [...collections, ...views].flatMap((item) => {
    const container = indexById(buckets).get(item.bucketId ?? '');
    // Some servers have no containers, and the model groups their tables.
    const name = container && listed.has(getName(container)) ? getName(container) : '';
    const isListed = listed.get(name)?.has(getName(item));
    return isListed
      ? [[item.id, [note('container', [server, name]), note('listed', [server, name, getName(item)])]] as const]
      : [];
  });
  return new Map(places);
};

/** Creates a check whether the server had an object before, and doesn't list it any more. */
export const createDroppedCheck = (
  model: Model,
  { server, containers }: ServerListing,
): ((item: TreeItem) => boolean) => {
  // The next page may go on with any container.
  if (containers.some(({ loadMore }) => loadMore)) return () => false;

  const names = new Set(containers.map(({ dbName }) => dbName));
  const whole = containers.filter(({ status, loadChildren }) => !status && !loadChildren);
  const dropped = (model.buckets ?? []).map(getName).filter((name) => !names.has(name));
  const searched = new Set(
    [...whole.map(({ dbName }) => dbName), ...dropped].map((name) =>
      digestStatement(note('container', [server, name])),
    ),
  );
  const present = new Set(
    whole.flatMap((each) =>
      listObjects(each).map((name) => digestStatement(note('listed', [server, each.dbName, name]))),
    ),
  );
  return ({ id }) => {
    const noted = listNotes(model, id, placeOf('listed'));
    const isIn = (places: ReadonlySet<string>, place: string) => (notes: string) => places.has(findEntry(notes, place));
    return noted.some(isIn(searched, placeOf('container'))) && !noted.some(isIn(present, placeOf('listed')));
  };
};

const listObjects = ({ dbCollections = [], views = [] }: ContainerListing): readonly string[] => [
  ...dbCollections,
  ...views,
];
