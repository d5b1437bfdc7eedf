import { readFile } from 'node:fs/promises';
import { createConnectionFailure } from './serviceFailures.ts';

/** Of a connection, or the key to one. The file may have moved since the connection was made. */
export const readCertificate = (path: string): Promise<Buffer> =>
  readFile(path).catch((error: Error) => {
    throw createConnectionFailure(`The certificate "${path}" can’t be read: ${error.message}`);
  });
