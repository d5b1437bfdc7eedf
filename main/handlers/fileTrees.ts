/*
 * Keeps the file trees that windows are writing, each under a random id that start returns and the
 * later requests pass back. Finishing or discarding removes the entry, even on failure.
 */
import type { FileTreeChannels } from '../../common/channels/fileTrees.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import { startFileTree, type FileTree } from '../files/fileTree.ts';

export const createHandlers = (): Handlers<keyof FileTreeChannels> => {
  const trees = new Map<string, FileTree>();
  const find = (id: string): FileTree => {
    const tree = trees.get(id);
    if (!tree) throw new Error('These files are no longer being written.');
    return tree;
  };
  // An unknown id is ignored here, unlike in find(), because the window's close also discards
  // trees that are already finished.
  const discard = (id: string) =>
    trees
      .get(id)
      ?.discard()
      .finally(() => trees.delete(id));

  return {
    'fileTrees:start': ({ folder, chosenFile }, window) => {
      const id = crypto.randomUUID();
      trees.set(id, startFileTree(folder, { chosenFile }));
      window.onClose(() => void discard(id));
      return id;
    },
    'fileTrees:add': ({ id, portions }) => find(id).add(portions),
    'fileTrees:finish': ({ id }) =>
      find(id)
        .finish()
        .finally(() => trees.delete(id)),
    'fileTrees:discard': ({ id }) => discard(id),
  };
};
