/*
 * Turns an account into settings for AWS clients, and lets their requests travel through the
 * application's own `send`. The handler puts the client's separate parts of an address back
 * together: the origin goes first, the path with its query into the request.
 */
import type { SendRequest } from './serverRequests.ts';

export interface AwsAccount {
  readonly region?: string | undefined;
  readonly accessKeyId?: string | undefined;
  readonly secretAccessKey?: string | undefined;
  readonly sessionToken?: string | undefined;
  readonly profile?: string | undefined;
}

interface SignedRequest {
  readonly protocol: string;
  readonly hostname: string;
  readonly port?: number;
  readonly path: string;
  readonly query?: Readonly<Record<string, unknown>>;
  readonly method: string;
  readonly headers: Record<string, string>;
  readonly body?: string | Uint8Array;
}

/**
 * The settings for any client of AWS. Without keys, it uses those of the AWS tools: from the profile or the
 * environment.
 */
export const getAwsClientSettings = (account: AwsAccount, send: SendRequest) => {
  const { region, accessKeyId, secretAccessKey = '', sessionToken, profile } = account;
  const handle = async ({ protocol, hostname, port, path, query = {}, method, headers, body }: SignedRequest) => {
    // Names and values are escaped, and a missing value stays as an empty one: `{ prefix: 'a b/',
    // acl: undefined }` becomes `prefix=a%20b%2F&acl=`.
    const search = Object.entries(query).map((pair) =>
      pair.map((part) => encodeURIComponent(String(part ?? ''))).join('='),
    );
    const origin = `${protocol}//${hostname}${port ? `:${port}` : ''}`;
    const whole = search.length > 0 ? `${path}?${search.join('&')}` : path;
    return { response: await send(origin, { method, path: whole, headers, body }) };
  };

  // Settings without a value are left out instead of being undefined. Otherwise, spreading them
  // over a default, as `openS3` does with its region, would erase it.
  return {
    ...(region && { region }),
    ...(profile && { profile }),
    ...(accessKeyId && { credentials: { accessKeyId, secretAccessKey, ...(sessionToken && { sessionToken }) } }),
    requestHandler: { handle },
  };
};
