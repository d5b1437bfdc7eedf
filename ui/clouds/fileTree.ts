/*
 * Keeps what a storage or registry has listed so far, shows it as check nodes and turns the
 * checked nodes into the files to download. A node's id holds its kind and path, so loading and
 * choosing both work from ids without a second index. Loading returns a new listing and leaves the
 * old one as it was. Choosing takes the checked entries that are listed and asks the server for
 * the rest of folders that are wanted whole.
 */
import type { Peer } from '../../common/messages/peer.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { isOfTarget, isReadable } from '../../formats/clouds/cloudFiles.ts';
import type { CloudEntry, EntityVersion, FilePortion, WantedFile } from '../../formats/databases/service.ts';
import { type CheckNode, countChosen } from '../frame/checkTree/checkTree.ts';

/** What a storage or a registry has listed so far. */
export interface Listed {
  /** The folders by their paths. The path of the top is empty. */
  readonly folders: ReadonlyMap<string, FilePortion>;
  /** The versions by the paths of their subjects. */
  readonly versions: ReadonlyMap<string, readonly EntityVersion[]>;
}

export const startListing = (first: FilePortion): Listed => ({ folders: new Map([['', first]]), versions: new Map() });

/**
 * JSON keeps the parts apart whatever characters a path contains, and lets the loader parse the
 * kind and path back out of the id.
 */
const getNodeId = (kind: CloudEntry['kind'] | 'more', ...names: readonly string[]): string =>
  JSON.stringify([kind, ...names]);

export const listNodes = (target: TargetConfigs, listed: Listed, folder = ''): readonly CheckNode[] => {
  const toNode = (entry: CloudEntry): CheckNode => {
    const { kind, path, name } = entry;
    const node = { id: getNodeId(kind, path), name };
    if (kind === 'file') return { ...node, kind, disabled: !isReadable(target, entry) };
    // A listed folder carries its children, built by the same function. One that isn't listed is
    // pending, and opening it leads to the loader.
    if (kind === 'folder')
      return listed.folders.has(path)
        ? { ...node, kind, children: listNodes(target, listed, path), note: '' }
        : { ...node, kind, isPending: true };

    const children = listed.versions.get(path)?.map(({ id, name }) => ({ id: getNodeId(kind, path, id), name }));
    if (children)
      return { ...node, kind: 'collection', children, isOwnChoice: true, childrenType: 'collectionVersion' };
    const versions = getTargetText(target, 'MODAL_WINDOW___CONTAIN_COLLECTION_VERSIONS');
    const loadText = getTargetText(target, 'MODAL_WINDOW___GET_CONTAIN_COLLECTION_VERSION', { versions });
    return { ...node, kind: 'collection', isPending: true, loadText };
  };

  const { entries = [], cursor } = listed.folders.get(folder) ?? {};
  const loadText = getTargetText(target, 'MODAL_WINDOW___LOAD_MORE_ITEMS');
  // Stands for the portion that is still to come. It is disabled because it is no file that could
  // be chosen, and its id has the folder's path in second place, where the loader looks for it.
  const more = { id: getNodeId('more', folder), name: '', disabled: true, isPending: true, loadText };
  return [...entries.map(toNode), ...(cursor ? [more] : [])];
};

/** Reads what a node waits for: the versions of a subject, or the next portion of a folder. */
export const loadNode = async (main: Peer, listed: Listed, { id }: CheckNode): Promise<Listed> => {
  const [kind, path = ''] = JSON.parse(id) as readonly string[];
  if (kind === 'subject') {
    const versions = await main.request('databases:listVersions', { container: '', entity: path });
    return { ...listed, versions: new Map(listed.versions).set(path, versions) };
  }
  // A folder and the node for more items both arrive here. A folder not listed before has no
  // cursor and starts at the beginning; a known one goes on from its cursor, and the new entries
  // are put after the old.
  const known = listed.folders.get(path);
  const { entries, cursor } = await main.request('databases:listFiles', { folder: path, cursor: known?.cursor });
  // The new cursor replaces the old one. When the server gives none, the folder is complete and
  // its node for more items disappears.
  const portion = { entries: [...(known?.entries ?? []), ...entries], cursor };
  return { ...listed, folders: new Map(listed.folders).set(path, portion) };
};

interface Choosing {
  readonly target: TargetConfigs;
  readonly listed: Listed;
  readonly checked: ReadonlySet<string>;
}

/** A folder that is checked brings all that the target reads of it, at any depth, however much of it was listed. */
export const getChosenFiles = async (main: Peer, { target, listed, checked }: Choosing): Promise<WantedFile[]> => {
  const files: (readonly WantedFile[])[] = [];
  // Entries found here were not shown as nodes, so nothing has yet sorted out what the target
  // can't read, and the filter does it now.
  const listRest = async (folder: string, cursor?: string) =>
    void files.push((await listDeeply(main, folder, cursor)).filter((each) => isOfTarget(target, each)));

  for (const entry of [...listed.folders.values()].flatMap(({ entries }) => entries)) {
    const { kind, path } = entry;
    // Checked versions take the place of their subject: with two of them checked, two files are
    // pushed and the subject itself is not. If versions 3, 2 and 1 are listed in this order and 3
    // and 1 are checked, 1 is pushed before 3.
    const versions = listed.versions.get(path)?.filter(({ id }) => checked.has(getNodeId(kind, path, id)));
    // The oldest first: where they are combined, the later one holds.
    if (versions?.length) files.push(versions.toReversed().map(({ id }) => ({ ...entry, version: id })));
    else if (!checked.has(getNodeId(kind, path))) continue;
    else if (kind !== 'folder') files.push([entry]);
    else await listRest(path);
  }
  // This second pass is for folders that were listed in part. If all that can be chosen in one is
  // checked, the person wants it whole, so the rest is listed from its cursor.
  for (const [folder, { cursor }] of listed.folders) {
    const { chosen, all } = countChosen({ checked }, listNodes(target, listed, folder));
    // The test for more than zero matters for a folder whose shown files are all unreadable: there
    // zero of zero are chosen, which would otherwise count as a full choice.
    if (cursor && chosen > 0 && chosen === all) await listRest(folder, cursor);
  }
  return files.flat();
};

/** Lists a folder from a cursor on, or from the beginning. */
export async function* listFolder(main: Peer, folder: string, cursor?: string): AsyncGenerator<CloudEntry> {
  // The first request is made even without a cursor, which means the beginning. Each later portion
  // is requested after the entries before it were taken.
  do {
    const portion: FilePortion = await main.request('databases:listFiles', { folder, cursor });
    yield* portion.entries;
    cursor = portion.cursor;
  } while (cursor);
}

/**
 * Goes depth first and one request at a time, so the files of a subfolder stand where the
 * subfolder stood. The cursor applies to the outer folder alone, and subfolders are listed from
 * their beginning.
 */
export const listDeeply = async (main: Peer, folder: string, cursor?: string): Promise<readonly CloudEntry[]> => {
  const found: (readonly CloudEntry[])[] = [];
  for await (const entry of listFolder(main, folder, cursor))
    found.push(entry.kind === 'folder' ? await listDeeply(main, entry.path) : [entry]);
  return found.flat();
};
