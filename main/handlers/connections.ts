/*
 * Writes and reads connection settings as JSON files, encrypted if the path ends in .bin and plain
 * otherwise. A passphrase comes from the request, or else from the environment or the stored
 * settings. Encrypting puts salt, vector and tag in front of the text, and decrypting cuts the
 * file at the same offsets, so both sides must change together.
 */
import { createCipheriv, createDecipheriv, randomBytes, scryptSync } from 'node:crypto';
import { access, constants, readFile } from 'node:fs/promises';
import type { ConnectionChannels } from '../../common/channels/connections.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import { getText } from '../../config/texts/getText.ts';
import { textOf } from '../../model/objects.ts';
import { writeWholeFile } from '../files/writeWholeFile.ts';
import type { HandlerContext } from '../mainProcess.ts';

/**
 * Earlier versions used this passphrase for files when none was given. Every installation knows it, so it is only used
 * to read them.
 */
const commonPassphrase = 'Quorvelan connection settings';

const algorithm = 'aes-256-gcm';
/**
 * Offsets in an encrypted file: the salt is in bytes 0 to 15, the vector in 16 to 27, the tag in
 * 28 to 43, then comes the text. GCM keeps the length, so 100 bytes of JSON become a file of 144.
 * With other values, existing files could no longer be read.
 */
const saltEnd = 16;
const vectorEnd = 28;
const tagEnd = 44;

export const createHandlers = ({ settings }: Pick<HandlerContext, 'settings'>): Handlers<keyof ConnectionChannels> => {
  // An empty value counts as none, so an empty variable falls through to the stored secret.
  const getPassphrase = (): string | undefined =>
    process.env['QUORVELAN_CONNECTION_FILE_KEY'] || textOf(settings.getSecret('connectionFileKey')) || undefined;

  return {
    'connections:writeFile': async ({ path, connection, passphrase = getPassphrase() }) => {
      const text = `${JSON.stringify(connection, undefined, 2)}\n`;
      if (isEncrypted(path) && !passphrase) throw new Error(getText('CONNECTIONS___PASSPHRASE_REASON'));
      await writeWholeFile(path, isEncrypted(path) && passphrase ? encrypt(text, passphrase) : text, {
        isPrivate: true,
        chosen: 'file',
      });
    },
    'connections:hasPassphrase': () => getPassphrase() !== undefined,
    'connections:isForbidden': ({ path }) =>
      access(path, constants.R_OK).then(
        () => false,
        ({ code }: NodeJS.ErrnoException) => code === 'EACCES' || code === 'EPERM',
      ),
    'connections:readFile': async ({ path, passphrase = getPassphrase() }) => {
      const bytes = await readFile(path);
      // A missing or wrong passphrase leads to a second try with the common one. Only if that
      // fails too is the text undefined.
      const text = isEncrypted(path)
        ? (passphrase && decrypt(bytes, passphrase)) || decrypt(bytes, commonPassphrase)
        : bytes;
      if (!text) {
        const message = getText('CONNECTIONS___WRONG_KEY');
        throw Object.assign(new Error(message), { code: 'WRONG_PASSPHRASE' });
      }
      try {
        return JSON.parse(new TextDecoder().decode(text));
      } catch {
        // The message of the parser quotes the file, and could contain a password.
        throw new Error(getText('MODAL_WINDOW___NOT_SETTINGS_CONNECTION_FILE'));
      }
    },
  };
};

const isEncrypted = (path: string): boolean => /\.bin$/i.test(path);

const getKey = (passphrase: string, salt: Buffer): Buffer => scryptSync(passphrase, salt, 32);

const encrypt = (text: string, passphrase: string): Buffer => {
  // Salt and vector are drawn anew for each file, since GCM must not use a vector twice with the
  // same key.
  const head = randomBytes(vectorEnd);
  const cipher = createCipheriv(algorithm, getKey(passphrase, head.subarray(0, saltEnd)), head.subarray(saltEnd));
  const body = [cipher.update(text, 'utf8'), cipher.final()];
  return Buffer.concat([head, cipher.getAuthTag(), ...body]);
};

/** Returns undefined if the passphrase is wrong, or the file is damaged. */
const decrypt = (bytes: Buffer, passphrase: string): Buffer | undefined => {
  try {
    const key = getKey(passphrase, bytes.subarray(0, saltEnd));
    const cipher = createDecipheriv(algorithm, key, bytes.subarray(saltEnd, vectorEnd), {
      authTagLength: tagEnd - vectorEnd,
    });
    cipher.setAuthTag(bytes.subarray(vectorEnd, tagEnd));
    // final() throws if the tag doesn't match, so no text is returned before it has been checked.
    return Buffer.concat([cipher.update(bytes.subarray(tagEnd)), cipher.final()]);
  } catch {
    return undefined;
  }
};
