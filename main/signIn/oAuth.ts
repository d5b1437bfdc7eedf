import { createHash, randomUUID } from 'node:crypto';
import type { CodeGrant } from '../../formats/databases/service.ts';
import type { RedirectListener } from './redirectListener.ts';
import { getErrorHtml, getSuccessHtml } from './resultPages.ts';

interface Authorization {
  /** The provider's page, with `client_id` and `scope` in its query. */
  readonly url: string;
  /** The host that is registered with the provider. Some providers only allow any port for one of them. */
  readonly host?: 'localhost' | '127.0.0.1';
  /** Whether the page that reports the success closes itself. */
  readonly autoClose?: boolean;
}

/** Runs an authorization with a code and PKCE. The result is passed on to the provider's token endpoint. */
export const authorize = async (
  listener: RedirectListener,
  { url, host = 'localhost', autoClose = false }: Authorization,
): Promise<CodeGrant> => {
  const verifier = randomUUID() + randomUUID();
  const id = randomUUID();
  const redirectUri = `http://${host}:${listener.redirectPort}`;
  const added = new URLSearchParams({
    response_type: 'code',
    redirect_uri: redirectUri,
    state: JSON.stringify({ id, autoClose }),
    code_challenge: createHash('sha256').update(verifier).digest('base64url'),
    code_challenge_method: 'S256',
  });

  const { externalBrowserQuery } = await listener.getResponse(`${url}${url.includes('?') ? '&' : '?'}${added}`, {
    type: 'text/html',
    success: getSuccessHtml(autoClose),
    error: getErrorHtml(),
    isExpected: ({ state = '', code, error }) => readId(state) === id && Boolean(code || error),
  });
  const { code = '' } = externalBrowserQuery;
  return { grant_type: 'authorization_code', code, redirect_uri: redirectUri, code_verifier: verifier };
};

const readId = (state: string): unknown => {
  try {
    return (JSON.parse(state) as { readonly id?: unknown }).id;
  } catch {
    return undefined;
  }
};
