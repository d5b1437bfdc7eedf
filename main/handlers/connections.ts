import { createCipheriv, createDecipheriv, randomBytes, scryptSync } from 'node:crypto';
import { access, constants, readFile } from 'node:fs/promises';
import type { ConnectionChannels } from '../../common/channels/connections.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import { getText } from '../../config/texts/getText.ts';
import { textOf } from '../../model/objects.ts';
import { writeWholeFile } from '../files/writeWholeFile.ts';
import type { HandlerContext } from '../mainProcess.ts';

/**
 * The receiving machine needs the same passphrase, so there is a common one. That keeps a file from a passing glance,
 * not from whoever has this application: a team sets its own.
 */
const commonPassphrase = 'Quorvelan connection settings';

const algorithm = 'aes-256-gcm';
const [saltEnd, vectorEnd, tagEnd] = [16, 28, 44];

export const createHandlers = ({ settings }: Pick<HandlerContext, 'settings'>): Handlers<keyof ConnectionChannels> => {
  const getKey = (salt: Buffer): Buffer =>
    scryptSync(
      process.env['QUORVELAN_CONNECTION_FILE_KEY'] ||
        textOf(settings.getSecret('connectionFileKey')) ||
        commonPassphrase,
      salt,
      32,
    );

  const encipher = (text: string): Buffer => {
    const head = randomBytes(vectorEnd);
    const cipher = createCipheriv(algorithm, getKey(head.subarray(0, saltEnd)), head.subarray(saltEnd));
    const body = [cipher.update(text, 'utf8'), cipher.final()];
    return Buffer.concat([head, cipher.getAuthTag(), ...body]);
  };
  const decipher = (bytes: Buffer): Buffer => {
    const key = getKey(bytes.subarray(0, saltEnd));
    const cipher = createDecipheriv(algorithm, key, bytes.subarray(saltEnd, vectorEnd), {
      authTagLength: tagEnd - vectorEnd,
    });
    cipher.setAuthTag(bytes.subarray(vectorEnd, tagEnd));
    return Buffer.concat([cipher.update(bytes.subarray(tagEnd)), cipher.final()]);
  };

  return {
    'connections:writeFile': async ({ path, connection }) => {
      const text = `${JSON.stringify(connection, undefined, 2)}\n`;
      await writeWholeFile(path, isEnciphered(path) ? encipher(text) : text, { isPrivate: true });
    },
    'connections:isForbidden': ({ path }) =>
      access(path, constants.R_OK).then(
        () => false,
        ({ code }: NodeJS.ErrnoException) => code === 'EACCES' || code === 'EPERM',
      ),
    'connections:readFile': async ({ path }) => {
      const bytes = await readFile(path);
      try {
        return JSON.parse(new TextDecoder().decode(isEnciphered(path) ? decipher(bytes) : bytes));
      } catch {
        // What the parser says quotes the file, and so perhaps a password.
        throw new Error(
          getText(
            undefined,
            isEnciphered(path) ? 'CONNECTIONS___WRONG_KEY' : 'MODAL_WINDOW___NOT_SETTINGS_CONNECTION_FILE',
          ),
        );
      }
    },
  };
};

const isEnciphered = (path: string): boolean => /\.bin$/i.test(path);
