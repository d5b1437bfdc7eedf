import { randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';

/**
 * Decides which requests the page server accepts. Any program and any web page on this machine can reach its port: the
 * secret excludes other programs, and the checks of Host and Origin exclude foreign pages that would use the browser's
 * cookie. Since browsers send a cookie to every port of a host, it only gives access to the page's files. The socket,
 * which gives access to the person's files, has a separate key that only the page itself knows.
 */
export const createAccess = () => {
  const secret = newSecret();
  const socketKey = newSecret();
  const oneTimeKeys = new Set<string>();
  // Cookies don't tell ports apart: two instances side by side must not overwrite each other's.
  const name = `quorvelan-${process.pid}`;
  let host = '';

  const isOwnRequest = ({ headers }: IncomingMessage) =>
    headers.host === host && (headers.origin === undefined || headers.origin === `http://${host}`);

  return {
    cookie: { name, value: secret },
    cookieHeader: `${name}=${secret}; HttpOnly; SameSite=Strict; Path=/`,
    socketKey,
    setHost: (own: string) => {
      host = own;
    },
    isAllowed: (request: IncomingMessage): boolean => {
      const given = request.headers.cookie?.split('; ').find((cookie) => cookie.startsWith(`${name}=`));
      return isOwnRequest(request) && isSameSecret(given?.slice(name.length + 1) ?? '', secret);
    },
    mayConnect: (request: IncomingMessage, key: string): boolean =>
      isOwnRequest(request) && isSameSecret(key, socketKey),
    createOneTimeKey: (): string => {
      const key = newSecret();
      oneTimeKeys.add(key);
      return key;
    },
    takeOneTimeKey: (request: IncomingMessage): boolean => {
      const key = new URLSearchParams(request.url?.split('?')[1]).get('key');
      return key !== null && request.method === 'GET' && isOwnRequest(request) && oneTimeKeys.delete(key);
    },
  };
};

const newSecret = () => randomBytes(32).toString('base64url');

const isSameSecret = (given: string, expected: string): boolean => {
  const left = Buffer.from(given);
  const right = Buffer.from(expected);
  return left.length === right.length && timingSafeEqual(left, right);
};
