import { X509Certificate } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { createConnectionFailure } from './serviceFailures.ts';

/** Reads a certificate or a key. The file may have been moved since the connection was created. */
export const readCertificate = (path: string): Promise<Buffer> =>
  readFile(path).catch((error: Error) => {
    throw createConnectionFailure(`The certificate "${path}" can’t be read: ${error.message}`);
  });

/**
 * Reads the certificate of an authority. Windows exports it as DER, but connections only accept PEM, and ignore
 * everything else without notice.
 */
export const readAuthority = async (path: string): Promise<Buffer | string> => {
  const bytes = await readCertificate(path);
  if (/-----BEGIN [\w ]*CERTIFICATE-----/.test(String(bytes))) return bytes;
  try {
    return new X509Certificate(bytes).toString();
  } catch {
    throw createConnectionFailure(`The certificate authority "${path}" is no certificate.`);
  }
};
