import type {} from '../../common/channels/files.ts';
import { fromBase64 } from '../../common/base64.ts';
import { getFileName } from '../../common/fileName.ts';
import { isSvgFile } from '../../diagrams/paint/writeSvg.ts';
import type { Documentation } from '../../formats/documentation/writeDocumentation.ts';
import { getNameWithoutExtension } from '../../formats/reading/sourceFile.ts';
import type { Thunk } from '../store/store.ts';

/** Beside the document, so that both can be moved, sent and published together. */
export const getPictureFolder = (path: string): string => `${getNameWithoutExtension(getFileName(path))} pictures`;

const findPictureFolder = (document: string) => {
  const beside = document.slice(0, -getFileName(document).length);
  return { beside, folder: beside + getPictureFolder(document) };
};

/** Returns the names of the files. */
export const savePictures = (
  document: string,
  pictures: NonNullable<Documentation['pictures']>,
  signal: AbortSignal,
): Thunk<Promise<ReadonlySet<string>>> =>
  async function savePicturesAction(_dispatch, _getState, { host: { main, start } }) {
    const { beside, folder } = findPictureFolder(document);
    const saved = new Set<string>();
    const saveNext = async () => {
      for await (const { name, bytes } of pictures) {
        signal.throwIfAborted();
        const path = `${folder}${start.pathSeparator}${name}`;
        await main.request('files:writeBytes', { path, bytes, chosen: { folder: beside } });
        saved.add(name);
      }
    };
    // A large model has thousands, and the disk takes its time for each.
    await Promise.all(Array.from({ length: 20 }, saveNext));
    return saved;
  };

/**
 * Finds the pictures of earlier documents that the next one doesn't show: people send the whole folder. What somebody
 * else has put there isn't among them, whatever its name is.
 */
export const findFormerPictures = (document: string, saved: ReadonlySet<string>): Thunk<Promise<readonly string[]>> =>
  async function findFormerPicturesAction(_dispatch, _getState, { host: { main } }) {
    const read = async (path: string): Promise<string> =>
      new TextDecoder().decode(fromBase64(await main.request('files:readBytes', { path, length: 2000 })));
    // A logo is a person's own file, but the document begins with its name.
    const [, logo] = /\/(image-1\.\w+)\)/.exec(await read(document).catch(() => '')) ?? [];
    const found: string[] = [];
    for (const { name, path } of await main.request('files:listFolder', { path: findPictureFolder(document).folder })) {
      if (saved.has(name) || !/^image-\d+\.\w+$/.test(name)) continue;
      if (name === logo || (name.endsWith('.svg') && isSvgFile(await read(path)))) found.push(path);
    }
    return found;
  };
