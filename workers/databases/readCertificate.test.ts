/*
 * Checks that an authority's certificate comes out as PEM, whichever format its file has.
 */
import { X509Certificate } from 'node:crypto';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createCertificate } from '../../testing/servers/certificate.ts';
import { readAuthority } from './readCertificate.ts';

test('an authority may be PEM or DER, and a file that holds none says so', async () => {
  const { cert, key } = createCertificate('localhost');
  const path = join(mkdtempSync(join(tmpdir(), 'authority-')), 'authority.cer');
  const read = async (content: string | Buffer) => {
    writeFileSync(path, content);
    return String(await readAuthority(path));
  };

  // A file with several certificates is returned whole, not cut to its first.
  expect(await read(cert + cert)).toBe(cert + cert);
  expect(await read(new X509Certificate(cert).raw)).toBe(cert);
  // A key is PEM too, but its label isn't that of a certificate, so parsing is tried and fails.
  await expect(read(key)).rejects.toThrow('is no certificate');
});
