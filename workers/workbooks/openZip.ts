import { createReadStream } from 'node:fs';
import { open, type FileHandle } from 'node:fs/promises';
import { pipeline, type Readable } from 'node:stream';
import { createInflateRaw } from 'node:zlib';
import { createReadFailure } from '../../formats/reading/readFailure.ts';
import { createSizeLimit } from '../limitSize.ts';

/** A ZIP archive whose files can be read in any order, directly from the disk. */
export interface ZipArchive {
  readonly names: readonly string[];
  readonly read: (name: string) => Readable;
}

interface Entry {
  readonly name: string;
  readonly isCompressed: boolean;
  readonly size: number;
  readonly unpackedSize: number;
  readonly start: number;
}

/** Other spreadsheets are ZIP archives, too. */
export const noWorkbook = 'This is no workbook. Only those that end in .xlsx can be read';

/** Fails if the file isn't such an archive, or if its unpacked size exceeds the limit. */
export const openZip = async (path: string, longest: number): Promise<ZipArchive> => {
  const file = await open(path);
  try {
    const entries = new Map((await listEntries(file)).map((entry) => [entry.name, entry]));
    const unpackedSize = [...entries.values()].reduce((sum, entry) => sum + entry.unpackedSize, 0);
    if (unpackedSize > longest) throw createTooLarge();
    const starts = new Map<string, number>();
    for (const entry of entries.values()) starts.set(entry.name, await findContent(file, entry));

    return {
      names: [...entries.keys()],
      read: (name) => {
        const entry = entries.get(name);
        const start = starts.get(name);
        if (!entry || start === undefined) throw createDamaged();
        const bytes = createReadStream(path, { start, end: start + entry.size - 1 });
        if (!entry.isCompressed) return bytes;
        // The sizes in the archive may be wrong.
        return pipeline(bytes, createInflateRaw(), createSizeLimit(longest, createTooLarge), () => {});
      },
    };
  } finally {
    await file.close();
  }
};

export const createDamaged = (): Error =>
  createReadFailure('This workbook is damaged. Open it with a spreadsheet and save it again, or take an earlier copy');

export const createTooLarge = (): Error =>
  createReadFailure(
    'This workbook holds far more than a model needs, so it isn’t read. Take out what is no part of the model',
  );

const endMark = 0x06054b50;
const entryMark = 0x02014b50;
const contentMark = 0x04034b50;

/** Spreadsheet programs save a workbook with a password in their older format, whatever its extension. */
const lockedMark = 'd0cf11e0';

/** Reads the archive's list of files at its end, where only a comment may follow. */
const listEntries = async (file: FileHandle): Promise<readonly Entry[]> => {
  const stats = await file.stat();
  const size = stats.isFile() ? stats.size : 0;
  const tail = size > 0 ? await readBytes(file, Math.max(0, size - 0x10016), Math.min(size, 0x10016)) : Buffer.alloc(0);
  let end = tail.length - 22;
  while (end >= 0 && tail.readUInt32LE(end) !== endMark) end -= 1;
  if (end < 0) {
    const start = size > 0 ? await readBytes(file, 0, 4) : tail;
    // The list at the end is what a download that was broken off lacks.
    if (start.length === 4 && start.readUInt32LE(0) === contentMark) throw createDamaged();
    throw createReadFailure(
      start.toString('hex') === lockedMark
        ? 'This workbook has a password, or is an old one (.xls). Save it as .xlsx without a password first'
        : noWorkbook,
    );
  }

  const list = await readBytes(file, tail.readUInt32LE(end + 16), tail.readUInt32LE(end + 12));
  const entries: Entry[] = [];
  for (let place = 0; place + 46 <= list.length && list.readUInt32LE(place) === entryMark;) {
    const nameEnd = place + 46 + list.readUInt16LE(place + 28);
    entries.push({
      name: list
        .toString('utf8', place + 46, nameEnd)
        .replaceAll('\\', '/')
        .replace(/^\//, ''),
      isCompressed: list.readUInt16LE(place + 10) !== 0,
      size: list.readUInt32LE(place + 20),
      unpackedSize: list.readUInt32LE(place + 24),
      start: list.readUInt32LE(place + 42),
    });
    place = nameEnd + list.readUInt16LE(place + 30) + list.readUInt16LE(place + 32);
  }
  return entries;
};

const findContent = async (file: FileHandle, { start }: Entry): Promise<number> => {
  const head = await readBytes(file, start, 30);
  if (head.length < 30 || head.readUInt32LE(0) !== contentMark) throw createDamaged();
  return start + 30 + head.readUInt16LE(26) + head.readUInt16LE(28);
};

const readBytes = async (file: FileHandle, position: number, length: number): Promise<Buffer> => {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, position);
  return buffer.subarray(0, bytesRead);
};
