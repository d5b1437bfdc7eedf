import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { copyFile, mkdir, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { lockFolder } from '../files/lockFolder.ts';
import { writeWholeFile } from '../files/writeWholeFile.ts';

export interface SettingsContent {
  readonly settings: Readonly<Record<string, unknown>>;
  readonly secrets: Readonly<Record<string, unknown>>;
}

/** The encrypted file that all running instances share. Its key is in the same folder, readable for this user only. */
export const settingsFileIn = (folder: string): string => join(folder, 'settings');
const previousFileIn = (folder: string) => join(folder, 'settings.previous');
const keyFileIn = (folder: string) => join(folder, 'settings.key');

/** What is on disk now. In place of a damaged file, the one before it is read: better a setting too old than none. */
export const readSettingsFile = (folder: string): SettingsContent =>
  decryptFile(folder, settingsFileIn(folder)) ??
  decryptFile(folder, previousFileIn(folder)) ?? { settings: {}, secrets: {} };

/**
 * Changes the current content of the file, so that instances which write at the same time don't lose each other's
 * changes.
 */
export const changeSettingsFile = async (
  folder: string,
  change: (content: SettingsContent) => SettingsContent,
): Promise<void> => {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const unlock = await lockFolder({ folder, name: 'settings.lock', stale: 5000 });
  try {
    // Without permission to read the key, this fails here, before the settings are renamed as damaged.
    const key = readKey(folder) ?? (await createKey(folder));
    await backUpFile(folder, key);
    await writeWholeFile(settingsFileIn(folder), encrypt(change(readSettingsFile(folder)), key), {
      isPrivate: true,
      chosen: 'file',
    });
  } finally {
    await unlock();
  }
};

/**
 * Keeps the previous file as a backup. A file that can't be decrypted is renamed instead of replaced, since perhaps
 * only its key is missing. If it can't be read, for example because it belongs to root, it stays and this fails.
 */
const backUpFile = async (folder: string, key: Buffer): Promise<void> => {
  const file = settingsFileIn(folder);
  if (!existsSync(file)) return;
  if (decrypt(readFileSync(file), key)) await copyFile(file, previousFileIn(folder));
  else await rename(file, `${file}.damaged`);
};

/** A key of another length is damaged: it opens nothing, and no setting could ever be written with it. */
const readKey = (folder: string): Buffer | undefined => {
  const key = existsSync(keyFileIn(folder)) ? readFileSync(keyFileIn(folder)) : undefined;
  return key?.length === keyLength ? key : undefined;
};

const createKey = async (folder: string): Promise<Buffer> => {
  const key = randomBytes(keyLength);
  await writeWholeFile(keyFileIn(folder), key, { isPrivate: true, chosen: 'file' });
  return key;
};

const algorithm = 'aes-256-gcm';
const keyLength = 32;
const vectorLength = 12;
const tagLength = 16;

export const encrypt = (content: SettingsContent, key: Buffer): Buffer => {
  const vector = randomBytes(vectorLength);
  const cipher = createCipheriv(algorithm, key, vector);
  const body = [cipher.update(JSON.stringify(content), 'utf8'), cipher.final()];
  return Buffer.concat([vector, cipher.getAuthTag(), ...body]);
};

/** Returns undefined if the key is another one, or the bytes are damaged. */
export const decrypt = (bytes: Buffer, key: Buffer): SettingsContent | undefined => {
  try {
    const cipher = createDecipheriv(algorithm, key, bytes.subarray(0, vectorLength), { authTagLength: tagLength });
    cipher.setAuthTag(bytes.subarray(vectorLength, vectorLength + tagLength));
    const body = [cipher.update(bytes.subarray(vectorLength + tagLength)), cipher.final()];
    return JSON.parse(Buffer.concat(body).toString('utf8')) as SettingsContent;
  } catch {
    return undefined;
  }
};

const decryptFile = (folder: string, file: string): SettingsContent | undefined => {
  try {
    return decrypt(readFileSync(file), readFileSync(keyFileIn(folder)));
  } catch {
    return undefined;
  }
};
