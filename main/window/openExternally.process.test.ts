/*
 * Checks which program would be started, and with which words, for links, paths and terminals,
 * without starting any. All tests share one mock of `spawn`, so those that read its calls clear it
 * first. Where the outcome matters, a test queues a program for a single call that reports its
 * exit or error at once.
 */
import { spawn } from 'node:child_process';
import { pathToFileURL } from 'node:url';
import { expect, test, vi } from 'vitest';
import { openExternally, openPath, openTerminal, showInFolder } from './openExternally.ts';

vi.mock('node:child_process', () => ({ spawn: vi.fn(() => ({ on: () => {}, unref: () => {} })) }));

const ownAddress = pathToFileURL(import.meta.filename).href;

test.runIf(process.platform === 'linux').each([
  [ownAddress, [import.meta.dirname]],
  // The "folder" of this one is a file, which the system would run.
  [`${ownAddress}/inside`, []],
  ['file://other/share/plan.pdf', []],
  ['file:////other/share/plan.pdf', []],
])('a link to %s opens %j', async (address, opened) => {
  vi.mocked(spawn).mockClear();
  await showInFolder(address);
  expect(vi.mocked(spawn).mock.calls.flatMap(([, words]) => words)).toEqual(opened);
});

test.runIf(process.platform === 'linux')('a letter that a link begins gets no attachment', () => {
  vi.mocked(spawn).mockClear();
  // Names are compared before decoding: `%61ttach` is `attach` in disguise, and goes because it
  // isn't among the listed names. `Body` stays because case is ignored, and `C++` keeps its plus
  // signs because nothing is rewritten.
  openExternally('mailto:ann@shop.example?subject=C++&attach=/etc/passwd&Body=See%20this&%61ttach=/etc/hosts');
  expect(vi.mocked(spawn).mock.calls[0]?.[1]).toEqual(['mailto:ann@shop.example?subject=C++&Body=See%20this']);
});

test('who can’t be shown a folder hears of it', async () => {
  vi.stubEnv('TEST_ENV', '');
  const on = (event: string, tell: (code: number) => void) => void (event === 'exit' && tell(3));
  vi.mocked(spawn).mockReturnValueOnce({ on, unref: () => {} } as never);
  expect(await openPath('/models')).toBe(false);
  vi.unstubAllEnvs();
});

test.runIf(process.platform === 'linux')('on Windows, the file manager gets a path with its commas in quotes', () => {
  vi.mocked(spawn).mockClear();
  vi.stubGlobal('process', Object.create(process, { platform: { value: 'win32' } }));
  vi.stubEnv('TEST_ENV', '');
  // Not awaited: `spawn` is reached before `openPath` first yields, so the stubs can go at once,
  // while the silent default program would be answered for only after 3000 ms.
  void openPath('/models/shop, old.pdf');
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
  expect(vi.mocked(spawn)).toHaveBeenCalledWith(
    'explorer',
    ['"/models/shop, old.pdf"'],
    expect.objectContaining({ windowsVerbatimArguments: true }),
  );
});

test.runIf(process.platform === 'linux')(
  'a terminal begins in the folder, and is the first that the system has',
  async () => {
    vi.mocked(spawn).mockClear();
    vi.stubEnv('TEST_ENV', '');
    const end = (wanted: string, given: unknown) => ({
      on: (event: string, tell: (value: unknown) => void) => void (event === wanted && tell(given)),
      unref: () => {},
    });
    // ENOENT makes the first start false, so the loop tries the second name. Its exit code 0 ends
    // the loop, and three names stay untried.
    vi.mocked(spawn)
      .mockReturnValueOnce(end('error', new Error('ENOENT')) as never)
      .mockReturnValueOnce(end('exit', 0) as never);
    expect(await openTerminal('/models')).toBe(true);
    vi.unstubAllEnvs();
    expect(vi.mocked(spawn).mock.calls.map(([name, , options]) => [name, options.cwd])).toEqual([
      ['x-terminal-emulator', '/models'],
      ['gnome-terminal', '/models'],
    ]);
  },
);
