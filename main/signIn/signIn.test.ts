/*
 * Tests the sign-in over real HTTP: the listener runs on a port that the system picks, and fetch
 * plays the returning browser. Instead of opening an address, the listener records it, so a test
 * can read the state that it must send back.
 */
import { createHash } from 'node:crypto';
import { expect, onTestFinished, test } from 'vitest';
import { authorize } from './oAuth.ts';
import { listenForRedirect } from './redirectListener.ts';
import { errorText, successText } from './resultPages.ts';

const start = async () => {
  const opened: URL[] = [];
  const listener = await listenForRedirect(0, (url) => opened.push(new URL(url)));
  // Can be passed on without its object, since it uses no "this".
  onTestFinished(listener.close);
  const comeBack = async (query: Record<string, string>) =>
    (await fetch(`http://127.0.0.1:${listener.redirectPort}/?${new URLSearchParams(query)}`)).text();
  return { listener, opened, comeBack };
};

// The space after "denied" belongs to the message: it stands before the subcode even when there is
// none.
test.each([
  [{ token: 'abc' }, successText, { token: 'abc', externalBrowserQuery: { token: 'abc' } }],
  [{ code: '1' }, successText, { token: '', externalBrowserQuery: { code: '1' } }],
  [{ error: 'denied' }, errorText, 'Authentication provider error: denied '],
  [{ error: 'denied', error_subcode: 'cancel' }, errorText, 'Authentication provider error: denied (cancel)'],
])('the browser comes back with %j', async (query, page, outcome) => {
  const { listener, comeBack } = await start();
  // Caught at once, since the rejection may come before the test awaits it.
  const login = listener.getResponse('https://login.example').catch((error: Error) => error.message);

  expect(await comeBack(query)).toBe(page);
  expect(await login).toEqual(outcome);
});

test('OAuth takes only the code that comes with its own state', async () => {
  const { listener, opened, comeBack } = await start();
  const authorized = authorize(listener, { url: 'https://login.example/?client_id=app', autoClose: true });
  // Already filled without an await: authorize runs synchronously until the address is opened.
  const { state = '', code_challenge, redirect_uri } = Object.fromEntries(opened[0]?.searchParams ?? []);

  // Neither this request nor the next, which has no state, settles the sign-in.
  expect(await comeBack({ code: 'forged', state: '{"id":"other"}' })).toContain(errorText);
  expect(await comeBack({ error: 'forged' })).toContain(errorText);
  expect(await comeBack({ code: 'real', state })).toContain('class="countdown"');
  const grant = await authorized;
  expect(grant).toMatchObject({ code: 'real', redirect_uri });
  expect(createHash('sha256').update(grant.code_verifier).digest('base64url')).toBe(code_challenge);
});
