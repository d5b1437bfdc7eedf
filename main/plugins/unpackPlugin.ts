import { promisify } from 'node:util';
import { crc32 } from 'node:zlib';
import { unzip, type AsyncUnzipOptions, type Unzipped } from 'fflate';

/** The files by their path inside the plugin's folder. */
export type UnpackedFiles = ReadonlyMap<string, Uint8Array>;

/** Far more than any plugin needs. A larger archive may be an attack that fills memory and disk. */
export const limits = { bytes: 512 * 1024 * 1024, files: 50_000 };

/**
 * Unpacks an archive into memory. Code hosts put the files into a folder with the version in its name, so the plugin's
 * folder is the one with its package file.
 */
export const unpackPlugin = async (archive: Uint8Array, { bytes, files } = limits): Promise<UnpackedFiles> => {
  let refusal: Error | undefined;
  let size = 0;
  let count = 0;
  const checksums = new Map<string, number | undefined>();
  const listed = listChecksums(archive);
  const options: AsyncUnzipOptions = {
    filter: ({ name, originalSize }) => {
      checksums.set(name, listed[count]);
      size += originalSize;
      count += 1;
      if (size > bytes || count > files) refusal ??= new Error('The archive is too large for a plugin.');
      if (!isInside(name))
        refusal ??= new Error(`The archive holds “${name}”, which leads out of the plugin’s folder.`);
      // After an error, no further files are unpacked.
      return refusal === undefined && !/[/\\]$/.test(name);
    },
  };
  const unpacked = await unzipFiles(archive, options).catch((cause: unknown) => {
    throw createDamageError('The archive is damaged.', cause);
  });
  if (refusal) throw refusal;
  for (const [name, content] of Object.entries(unpacked)) {
    if (crc32(content) !== checksums.get(name))
      throw createDamageError(`The archive is damaged: “${name}” can’t be read.`);
  }
  // Some programs on Windows write paths with backslashes into archives.
  return pickPluginFolder(
    Object.fromEntries(Object.entries(unpacked).map(([name, content]) => [name.replaceAll('\\', '/'), content])),
  );
};

const unzipFiles = promisify<Uint8Array, AsyncUnzipOptions, Unzipped>(unzip);

const pickPluginFolder = (unpacked: Unzipped): UnpackedFiles => {
  const packageFile = 'package.json';
  const [root] = Object.keys(unpacked)
    .filter((name) => name === packageFile || /^[^/]+\/package\.json$/.test(name))
    .toSorted((left, right) => left.length - right.length)
    .map((name) => name.slice(0, -packageFile.length));
  if (root === undefined) throw new Error('The archive holds no plugin: its package.json is missing.');
  return new Map(
    Object.entries(unpacked).flatMap(([name, content]) =>
      name.startsWith(root) ? [[name.slice(root.length), content]] : [],
    ),
  );
};

const isInside = (name: string): boolean => !/^[/\\]|^[a-z]:|\0/i.test(name) && !name.split(/[/\\]/).includes('..');

/**
 * Reads the checksums from the table at the end of the archive, in its order, since the library doesn't verify them.
 */
const listChecksums = (archive: Uint8Array): readonly number[] => {
  const view = new DataView(archive.buffer, archive.byteOffset, archive.byteLength);
  let end = archive.length - 22;
  while (end >= 0 && view.getUint32(end, true) !== 0x06054b50) end -= 1;
  const checksums: number[] = [];
  let entry = end < 0 ? archive.length : view.getUint32(end + 16, true);
  while (entry + 46 <= archive.length && view.getUint32(entry, true) === 0x02014b50) {
    checksums.push(view.getUint32(entry + 16, true));
    entry += 46 + [28, 30, 32].reduce((length, place) => length + view.getUint16(entry + place, true), 0);
  }
  return checksums;
};

/** The code lets the window distinguish this error from others: another download may help. */
const createDamageError = (message: string, cause?: unknown): Error =>
  Object.assign(new Error(message, { cause }), { code: 'PLUGIN_DAMAGED' });
