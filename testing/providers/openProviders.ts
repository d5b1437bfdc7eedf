/*
 * Wires the HTTP client, the sign-in and the providers together around one in-memory settings
 * object. The client is returned beside the providers' functions and is the same one they load, so
 * redirects set on it apply to their requests too.
 */
import { createHttpClient } from '../../main/http/httpClient.ts';
import { createProviders } from '../../main/git/providers/providers.ts';
import { createSignIn } from '../../main/git/providers/signIn.ts';
import { listenForRedirect } from '../../main/signIn/redirectListener.ts';

/** Opens all hosting providers with the real HTTP client, and with settings that are only kept during the test. */
export const openProviders = (
  given: Readonly<Record<string, unknown>> = {},
  /** Replaces the person's browser. */
  openBrowser: (address: string) => void = () => {},
) => {
  const secrets = new Map<string, unknown>();
  const settings = {
    // `given` is spread last, so a test that passes its own `proxy` replaces the default of none.
    get: (key: string) => ({ proxy: { type: 'none' }, ...given })[key],
    getSecret: (key: string) => secrets.get(key),
    setSecret: async (key: string, value: unknown) => void secrets.set(key, value),
    changeSecret: async (key: string, change: (value: unknown) => unknown) =>
      void secrets.set(key, change(secrets.get(key))),
  };
  const http = createHttpClient({ settings, windows: { find: () => undefined } });
  const loadHttp = async () => http;
  const signIn = createSignIn({ settings, loadHttp, listen: () => listenForRedirect(0, openBrowser) });
  return { http, ...createProviders({ settings, loadHttp, signIn }) };
};
