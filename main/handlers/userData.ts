/*
 * Saves preferences, the proxy and secret lists in one file locked with a password, and brings
 * them back. The file starts with the random salt, followed by the encrypted content, and both
 * directions derive the same key from password and salt. Restoring writes the proxy and the
 * secrets itself, but returns options and appearance for the caller to apply.
 */
import { randomBytes, scrypt } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { Preferences, UserDataChannels } from '../../common/channels/userData.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import { isRecord } from '../../model/objects.ts';
import { writeWholeFile } from '../files/writeWholeFile.ts';
import type { HandlerContext } from '../mainProcess.ts';
import { decrypt, encrypt } from '../settings/settingsFile.ts';

const secretLists = ['connections', 'proxySettings'];
/**
 * Restoring cuts the file at this position, so another length makes existing backups unreadable.
 */
const saltLength = 16;

export const createHandlers = ({ settings }: Pick<HandlerContext, 'settings'>): Handlers<keyof UserDataChannels> => ({
  'userData:backUp': async ({ path, password, preferences }) => {
    const secrets = Object.fromEntries(secretLists.map((key) => [key, settings.getSecret(key)]));
    const salt = randomBytes(saltLength);
    // The stored proxy comes last and so wins over one among the preferences.
    const content = { settings: { ...preferences, proxy: settings.get('proxy') }, secrets };
    const locked = encrypt(content, await deriveKey(password, salt));
    await writeWholeFile(path, Buffer.concat([salt, locked]), { isPrivate: true, chosen: 'file' });
  },

  'userData:restore': async ({ path, password }) => {
    const bytes = await readFile(path);
    const content = decrypt(bytes.subarray(saltLength), await deriveKey(password, bytes.subarray(0, saltLength)));
    if (!isRecord(content?.settings) || !isRecord(content.secrets)) return undefined;
    const { options, appearance, proxy } = content.settings;
    // Everything that can reject the content is checked before the first write, so a rejected
    // backup leaves the settings as they were.
    if (!isRecord(options)) return undefined;

    await settings.set('proxy', proxy);
    for (const key of secretLists) {
      const list = content.secrets[key];
      // Connections are only replaced if the backup contains any.
      if (Array.isArray(list) && list.length > 0) await settings.setSecret(key, list);
    }
    return {
      options,
      appearance: appearance === 'light' || appearance === 'dark' ? appearance : 'system',
    } satisfies Preferences;
  },
});

const deriveKey = (password: string, salt: Buffer): Promise<Buffer> =>
  new Promise((resolve, reject) => {
    // With the default block size of 8, scrypt needs 128 * 2^17 * 8 bytes, which is 128 MiB. That
    // is above the default limit of Node, so the limit is raised to 256 MiB.
    const cost = { N: 2 ** 17, maxmem: 2 ** 28 };
    // Normalizing gives the same key whether "é" was typed as one character or as a letter with an
    // accent.
    scrypt(password.normalize(), salt, 32, cost, (error, key) => (error ? reject(error) : resolve(key)));
  });
