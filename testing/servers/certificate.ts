/*
 * Builds an X.509 certificate by hand from nested DER values, then signs it with its own new key.
 * `tagged` puts a tag and a length before its contents, and `sequence` groups such values.
 */
import { generateKeyPairSync, sign } from 'node:crypto';

/**
 * Creates a self-signed certificate for this host and its key, both as PEM. Node.js can read certificates, but not
 * create them.
 */
export const createCertificate = (host: string): { readonly cert: string; readonly key: string } => {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519');
  const algorithm = sequence(Buffer.from('06032b6570', 'hex'));
  // The same name is used below as issuer and as subject, which makes the certificate self-signed.
  const name = sequence(tagged(0x31, sequence(Buffer.from('0603550403', 'hex'), tagged(0x0c, Buffer.from(host)))));
  const validity = sequence(...['20000101000000Z', '29990101000000Z'].map((time) => tagged(0x18, Buffer.from(time))));
  const serial = tagged(0x02, Buffer.of(1));
  const signed = sequence(serial, algorithm, name, validity, name, publicKey.export({ type: 'spki', format: 'der' }));
  // The signature covers exactly the bytes in `signed`. The zero before it is the number of unused
  // bits that a bit string starts with.
  const whole = sequence(signed, algorithm, tagged(0x03, Buffer.of(0), sign(null, signed, privateKey)));

  return {
    cert: `-----BEGIN CERTIFICATE-----\n${whole.toString('base64').replace(/.{64}(?!$)/g, '$&\n')}\n-----END CERTIFICATE-----\n`,
    key: String(privateKey.export({ type: 'pkcs8', format: 'pem' })),
  };
};

const sequence = (...members: readonly Buffer[]): Buffer => tagged(0x30, ...members);

/** Encodes a value in DER. */
const tagged = (tag: number, ...contents: readonly Buffer[]): Buffer => {
  const { length } = Buffer.concat(contents);
  // Lengths below 128 take one byte, and longer ones are preceded by the number of length bytes:
  // 100 gives [100], 200 gives [0x81, 200], and 300 gives [0x82, 1, 44]. This holds up to 65535.
  const size = length < 128 ? [length] : length < 256 ? [0x81, length] : [0x82, length >> 8, length & 255];

  return Buffer.concat([Buffer.of(tag, ...size), ...contents]);
};
