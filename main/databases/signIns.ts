/*
 * Lets a worker have the person sign in through a browser, with one listener for the redirect kept
 * at a time. A worker that needs the port beforehand sends `databases:listenForSignIn` first, and
 * the next sign-in uses that listener; otherwise the sign-in opens its own. Tokens and codes that
 * come back join the session's secrets before the worker gets them, so that later logs and answers
 * mask them.
 */
import type { Peer } from '../../common/messages/peer.ts';
import { authorize } from '../signIn/oAuth.ts';
import { listenForRedirect, type RedirectListener } from '../signIn/redirectListener.ts';

interface SignInSession {
  readonly worker: Peer;
  readonly window: Pick<Peer, 'push'>;
  readonly waitForPerson: <Answer>(answer: Promise<Answer>) => Promise<Answer>;
  readonly addSecrets: (secrets: readonly string[]) => void;
}

/**
 * Signs the person in with their own browser when a session's worker requests it. The port is closed when the worker
 * ends.
 */
export const answerSignIns = ({ worker, window, waitForPerson, addSecrets }: SignInSession): void => {
  let listening: Promise<RedirectListener> | undefined;
  // The listener may still be starting, so it is closed once it is there. A start that failed
  // leaves nothing to close.
  const close = () => {
    listening?.then(
      (listener) => listener.close(),
      () => {},
    );
    listening = undefined;
  };
  worker.onClose(close);

  const signIn = async <Answer>(wait: (listener: RedirectListener) => Promise<Answer>): Promise<Answer> => {
    window.push('databases:signingIn', true);
    try {
      return await waitForPerson((listening ??= listenForRedirect()).then(wait));
    } finally {
      window.push('databases:signingIn', false);
      close();
    }
  };

  worker.answer('databases:listenForSignIn', async ({ port }) => {
    close();
    // Stored before it is awaited, so that a worker that ends meanwhile still gets its port
    // closed.
    return (await (listening = listenForRedirect(port))).redirectPort;
  });
  worker.answer('databases:signIn', async ({ url }) => {
    const login = await signIn((listener) => listener.getResponse(url));
    addSecrets([login.token, login.externalBrowserQuery['code'] ?? '']);
    return login;
  });
  worker.answer('databases:authorize', async ({ url }) => {
    const grant = await signIn((listener) => authorize(listener, { url, autoClose: true }));
    addSecrets([grant.code, grant.code_verifier]);
    return grant;
  });
};
