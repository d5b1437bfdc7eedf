import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { isAddress } from '../../common/address.ts';
import { createCancellation } from '../../common/cancellation.ts';
import type { BrowserLogin } from '../../formats/databases/service.ts';
import { openExternally } from '../window/openExternally.ts';
import { errorText, successText } from './resultPages.ts';

/** Where the person's browser comes back to after a sign-in. The caller closes it. */
export interface RedirectListener {
  readonly redirectPort: number;
  /** Opens the address in the browser, and waits for the response. Rejects if the provider refuses. */
  getResponse(url: string, pages?: Pages): Promise<BrowserLogin>;
  /** Requests that still wait are cancelled. */
  close(): void;
}

type Query = BrowserLogin['externalBrowserQuery'];

interface Pages {
  readonly type: string;
  readonly success: string;
  readonly error: string;
  /**
   * Whether a request belongs to this sign-in. Any page in the browser can call this port: other requests get the error
   * page, while the listener continues to wait.
   */
  readonly isExpected?: (query: Query) => boolean;
}

const bareTexts: Pages = { type: 'text/plain', success: successText, error: errorText };

export const listenForRedirect = async (port = 0, open = openExternally): Promise<RedirectListener> => {
  let waiting: (PromiseWithResolvers<BrowserLogin> & { readonly pages: Pages }) | undefined;

  const server = createServer((request, response) => {
    const url = URL.parse(request.url ?? '', 'http://localhost');
    if (!waiting || request.method !== 'GET' || url?.pathname !== '/') return void response.writeHead(404).end();

    const { pages, resolve, reject } = waiting;
    const query: Query = Object.fromEntries(url.searchParams);
    const headers = { 'content-type': `${pages.type}; charset=utf-8`, connection: 'close' };
    if (pages.isExpected?.(query) === false) return void response.writeHead(400, headers).end(pages.error);

    const { error, error_subcode: subcode, token = '' } = query;
    // Resolves only when the page has been sent, since the listener is closed next.
    response.once('close', () =>
      error
        ? reject(new Error(`Authentication provider error: ${error} ${subcode ? `(${subcode})` : ''}`))
        : resolve({ token, externalBrowserQuery: query }),
    );
    response.writeHead(200, headers).end(error ? pages.error : pages.success);
  });
  await once(server.listen(port, '127.0.0.1'), 'listening').catch((cause: unknown) => {
    throw new Error(`The sign-in needs port ${port} of this computer, which another program holds.`, { cause });
  });

  return {
    redirectPort: (server.address() as AddressInfo).port,
    getResponse: async (url, pages = bareTexts) => {
      if (!isAddress(url)) throw new Error('The sign-in has no web address to open.');
      waiting = { ...Promise.withResolvers(), pages };
      open(url);
      return waiting.promise;
    },
    close: () => {
      waiting?.reject(createCancellation());
      server.close().closeAllConnections();
    },
  };
};
