/*
 * Checks when readLinkedText may call another computer, using a window store whose host is a bare
 * object. One test covers a window where nobody can be asked, with a fixed text as the file. The
 * other sends redirects through the real HTTP client to local servers, and presses the buttons of
 * the question itself. Both call allowReading first, since that sets which computers need no
 * question.
 */
import { createServer } from 'node:http';
import { expect, onTestFinished, test, vi } from 'vitest';
import { readLinkedFile } from '../../../main/files/readLinkedFile.ts';
import { createHttpClient } from '../../../main/http/httpClient.ts';
import { listen } from '../../../testing/servers/listen.ts';
import type { MessageBoxRequest } from '../../frame/dialogs/messageBox.ts';
import type { Host } from '../../host/host.ts';
import { createWindowStore } from '../../store/store.ts';
import { allowReading, readLinkedText } from './linkedFiles.ts';

const createWindow = (read: (path: string) => unknown, unattended?: object) => {
  // The channel is ignored, so every request of the window ends in read.
  const main = { request: async (_channel: string, { path }: { readonly path: string }) => read(path) };
  return createWindowStore({ services: { host: { main, unattended } as unknown as Host } });
};

test('a command opens shared folders only of a computer that the person has named', async () => {
  const { dispatch } = createWindow(() => 'text', {});
  // Agreement is kept by computer, not by path, and regardless of case: team covers another folder
  // on TEAM. The web address on far doesn't cover the shared folder there.
  dispatch(allowReading(['\\\\team\\models\\shop.json', 'https://far/a.json']));

  expect(await dispatch(readLinkedText('\\\\TEAM\\schemas\\a.json'))).toBe('text');
  await expect(dispatch(readLinkedText('\\\\far\\schemas\\a.json'))).rejects.toThrow('To read from \\\\far,');
});

/** A server that sends on to whatever follows the question mark. Without one, it has a text. */
const startServer = async () => {
  const asked: string[] = [];
  const server = createServer(({ url = '' }, response) => {
    asked.push(url);
    // "/?/beside" leads to "/beside", which has no question mark and so gives the text; "/loop"
    // leads to itself.
    const location = url === '/loop' ? url : url.split('?')[1];
    response.writeHead(location ? 302 : 200, location ? { location } : {}).end('text');
  });
  const { host, port, stop } = await listen(server);
  onTestFinished(stop);
  return { asked, address: `http://${host}:${port}` };
};

test('a redirect to another computer is asked about, once in a run', async () => {
  const near = await startServer();
  const far = await startServer();
  const sources = { settings: { get: () => ({ type: 'none' }) } } as unknown as Parameters<typeof createHttpClient>[0];
  const { dispatch, getState } = createWindow((path) => readLinkedFile(path, async () => createHttpClient(sources)));
  const read = (path: string, declined?: Set<string>) =>
    dispatch(readLinkedText(near.address + path, declined)).catch(({ message }: Error) => message);
  // Has to run alongside the read, which doesn't settle until its question is answered.
  const answer = async (button: string) => {
    const dialog = await vi.waitUntil(() => getState().dialogs[0], { timeout: 20_000 });
    dialog.answer(button);
    return (dialog.request as MessageBoxRequest).message;
  };
  dispatch(allowReading([near.address]));

  // None of these opens a question, as they stay on the agreed server. The loop gives up after
  // eleven requests: the first and ten redirects.
  expect([await read('/?/beside'), await read('/loop'), await read('/?file:///etc/hosts')]).toEqual([
    'text',
    'The server redirects too often.',
    'Invalid response with code 302 returned.',
  ]);

  const away = `/?${far.address}/a`;
  const declined = new Set<string>();
  const refusal = expect.stringContaining('You chose not to');
  expect(await Promise.all([read(away, declined), answer('no')])).toEqual([refusal, `${far.address}/a`]);
  // The same set is passed again, so the refusal comes without a dialog, and the far server has
  // still not been asked for anything.
  expect([await read(away, declined), far.asked]).toEqual([refusal, []]);
  // Without that set the earlier no is forgotten, and the question comes again.
  expect((await Promise.all([read(away), answer('yes')]))[0]).toBe('text');
});
