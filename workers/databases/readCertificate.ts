import { X509Certificate } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { createConnectionFailure } from './serviceFailures.ts';

/** Of a connection, or the key to one. The file may have moved since the connection was made. */
export const readCertificate = (path: string): Promise<Buffer> =>
  readFile(path).catch((error: Error) => {
    throw createConnectionFailure(`The certificate "${path}" can’t be read: ${error.message}`);
  });

/** Windows exports one as DER. A connection takes PEM only, and would pass over all else without a word. */
export const readAuthority = async (path: string): Promise<Buffer | string> => {
  const bytes = await readCertificate(path);
  if (/-----BEGIN [\w ]*CERTIFICATE-----/.test(String(bytes))) return bytes;
  try {
    return new X509Certificate(bytes).toString();
  } catch {
    throw createConnectionFailure(`The certificate authority "${path}" is no certificate.`);
  }
};
