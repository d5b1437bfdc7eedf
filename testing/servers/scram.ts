/*
 * Keeps the text of one login between two calls: `start` stores what both sides said, and `finish`
 * needs it to check the client's proof.
 */
import { createHash, createHmac, pbkdf2Sync } from 'node:crypto';

const salt = Buffer.from('salt for a test');
const rounds = 4096;

/** The server's part of a login by SCRAM (RFC 5802), for one connection. */
export const createScram = (hash: 'sha256' | 'sha512', password: string) => {
  const sign = (key: Buffer, text: string) => createHmac(hash, key).update(text).digest();
  let said = '';

  const start = (message: string): string => {
    const first = message.slice('n,,'.length);
    // The client's nonce must come back extended: `n=ann,r=abc` gets `r=abcmore`.
    const challenge = `r=${first.split(',r=')[1]}more,s=${salt.toString('base64')},i=${rounds}`;
    said = `${first},${challenge}`;
    return challenge;
  };
  /** Returns the server's proof, or undefined after a wrong password. */
  const finish = (message: string): string | undefined => {
    const [last, proof = ''] = message.split(',p=');
    const salted = pbkdf2Sync(password, salt, rounds, hash === 'sha256' ? 32 : 64, hash);
    const clientKey = sign(salted, 'Client Key');
    const signature = sign(createHash(hash).update(clientKey).digest(), `${said},${last}`);
    // The client sends its key XORed with the signature, so the same XOR here must give equal
    // bytes. A missing proof decodes to no bytes and fails.
    const isRight = Buffer.from(proof, 'base64').equals(clientKey.map((byte, place) => byte ^ signature[place]!));
    return isRight ? `v=${sign(sign(salted, 'Server Key'), `${said},${last}`).toString('base64')}` : undefined;
  };
  return { start, finish };
};
