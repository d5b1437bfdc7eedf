import { randomBytes } from 'node:crypto';
import { readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { deserialize, serialize } from 'node:v8';
import { fromExtendedJson, toExtendedJson } from '../common/bson/extendedJson.ts';

/**
 * Hands data over by a file instead of a message: sampled documents can be hundreds of megabytes, and hold values of
 * databases that JSON doesn't know. Only the key crosses; whoever gets it takes the data, once.
 */
export const writeDataFile = async (value: unknown): Promise<string> => {
  const key = randomBytes(16).toString('hex');
  // For this user's eyes only: the folder is everyone's.
  await writeFile(pathOf(key), serialize(toExtendedJson(value)), { flag: 'wx', mode: 0o600 });
  return key;
};

/** The data behind a key. Its file is gone afterwards; it stays where it couldn't be read. */
export const takeDataFile = async (key: string): Promise<unknown> => {
  const value = fromExtendedJson(deserialize(await readFile(pathOf(key))));
  await removeDataFile(key);
  return value;
};

/** For whoever wrote a file that nobody will take any more. */
export const removeDataFile = (key: string): Promise<void> => rm(pathOf(key), { force: true });

const pathOf = (key: string): string => {
  if (!/^[0-9a-f]{32}$/.test(key)) throw new Error(`Not the key of a data file: ${key}`);
  return join(tmpdir(), `${key}.qzv.bin`);
};
