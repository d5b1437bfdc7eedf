/*
 * Runs the application's start file in child processes and compares exit status, printed text and
 * written files with what a person at a terminal should get. The runs that get `env` share one
 * temporary home folder, so logs, models and plugins of earlier tests are still there for later
 * ones. Some tests need Linux or an older Node.js and are skipped elsewhere.
 */
import { execFileSync, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { examplePluginFolder } from '../../testing/examplePlugin.ts';
import { commandWords } from './commandList.ts';

const home = mkdtempSync(join(tmpdir(), 'command-'));
afterAll(() => rmSync(home, { recursive: true }));

const startFile = join(import.meta.dirname, '../start.js');
/**
 * Node.js finds the home folder through HOME, or USERPROFILE on Windows. Both lead to the
 * temporary folder, so that the tests leave the settings and logs of whoever runs them alone.
 */
const env = { ...process.env, HOME: home, XDG_CONFIG_HOME: home, USERPROFILE: home };
/**
 * `spawnSync` returns a failing status instead of throwing, so failures can be compared like
 * successes. Only three fields are kept, which lets `toEqual` check the whole result.
 */
const run = (words: readonly string[], node = process.execPath) => {
  const { status, stdout, stderr } = spawnSync(node, [startFile, ...words], { encoding: 'utf8', env });
  return { status, stdout, stderr };
};

const { version } = JSON.parse(readFileSync(join(import.meta.dirname, '../../package.json'), 'utf8')) as {
  version: string;
};
const answer = { status: 0, stdout: `Version ${version}\n`, stderr: '' };

test.each([['version'], ['VERSION', '--LogLevel', '2'], ['--version', '--performance']])(
  '%s %s %s answers',
  (...words) => {
    expect(run(words)).toEqual(answer);
  },
);

// The earlier test with --performance may have written to the same log, so the pattern asks for
// the entry of `help`.
test('a command notes how long it took where it is asked to', () => {
  expect(run(['help', 'version', '--performance']).status).toBe(0);
  const log = readdirSync(home, { recursive: true, encoding: 'utf8' }).find((path) => path.endsWith('Performance.log'));
  expect(readFileSync(join(home, log ?? ''), 'utf8')).toMatch(/"help": \{"start":.*"duration":"00:00:/);
});

/**
 * The first Node.js on the PATH with a major version below 24, or undefined, which skips the test
 * that needs it.
 */
const olderNode = (process.env['PATH'] ?? '')
  .split(delimiter)
  .map((folder) => join(folder, 'node'))
  .find((node) => {
    try {
      // "v20.11.0" loses its "v", and `parseInt` stops at the first dot: 20 is less than 24, so
      // this one is taken.
      return Number.parseInt(execFileSync(node, ['--version'], { encoding: 'utf8' }).slice(1)) < 24;
    } catch {
      // A folder without a `node` that runs makes `execFileSync` throw. That only means going on
      // to the next folder.
      return false;
    }
  });

test.runIf(olderNode)('a Node.js that is too old for the application starts it all the same', () => {
  expect(run(['version'], olderNode)).toEqual(answer);
  expect(run(['version', '--wrong'], olderNode).status).toBe(1);
});

test('help shows every command with its options, or one', () => {
  const { stdout } = run(['help']);
  // With the flag m, ^ matches at each line start, so a word that is merely mentioned in a
  // description doesn't count.
  for (const word of commandWords) expect(stdout).toMatch(new RegExp(`^${word} `, 'm'));
  expect(stdout).toMatch(/^ {2}--build /m);
  expect(run(['version', '--help']).stdout).not.toMatch(/^help /m);
});

test('without a command, a build server gets the help in place of a window', () => {
  const { status, stdout } = spawnSync(process.execPath, [startFile], {
    encoding: 'utf8',
    env: { ...env, npm_lifecycle_event: 'cli' },
  });
  expect([status, stdout.split('\n')[0]]).toEqual([0, expect.stringContaining('Usage')]);
});

test.runIf(process.platform === 'linux')('a document that the system can’t show is written all the same', () => {
  const [shop, model] = [join(home, 'shop.json'), join(home, 'model.json')];
  writeFileSync(shop, '{"id": 1}');
  // Stands in for the system's opener, as `home` comes first in the PATH below. It fails only
  // after 0.3 seconds, so the command must wait for its end to notice the failure.
  writeFileSync(join(home, 'xdg-open'), '#!/bin/sh\nsleep 0.3\nexit 3\n', { mode: 0o755 });
  run(['revengjson', '--target=JSON', `--file=${shop}`, `--model=${model}`]);
  const words = ['gendoc', `--model=${model}`, `--doc=${join(home, 'shop.md')}`, '--openDoc', '--attribTree=nope'];
  const { status, stderr } = spawnSync(process.execPath, [startFile, ...words], {
    encoding: 'utf8',
    env: { ...env, TEST_ENV: '', PATH: `${home}:/usr/bin:/bin` },
  });
  // Status 0 next to two complaints: neither the unknown --attribTree value nor the failed opener
  // makes the command fail. [^]* also matches line breaks between them.
  expect([status, stderr]).toEqual([0, expect.stringMatching(/not "nope", which counts as all[^]* can’t show this/)]);
});

test('polyglottypemaps writes a table for each target, and says so once', () => {
  const folder = join(home, 'maps');
  const saying = { status: 0, stdout: 'Type maps are written.\n', stderr: '' };
  expect(run(['polyglottypemaps', '--path', folder, '--saveAsSingleMap'])).toEqual(saying);
  expect(readFileSync(join(folder, 'MONGODB.csv'), 'utf8')).toContain('varchar(varchar),string');
});

// Elsewhere a window would open on the screen of whoever runs the tests.
test.runIf(process.platform === 'linux')('open serves its window until a signal ends it', async () => {
  const words = [startFile, 'open', '--action', 'createNewProject'];
  const child = spawn(process.execPath, words, { env: { ...env, DISPLAY: '', WAYLAND_DISPLAY: '' } });
  // Ends the process even when an expectation below fails, so that no server outlives the test.
  onTestFinished(() => void child.kill('SIGKILL'));
  // Listens before the signal is sent, since an exit that comes earlier would be missed.
  const ended = once(child, 'exit');
  let printed = '';
  child.stdout.on('data', (text) => (printed += text));
  await expect.poll(() => printed).toContain('Ctrl+C');
  // The cookie comes with the first answer. Following a redirect would show the headers of the
  // last one instead.
  const page = await fetch(/http:\S+/.exec(printed)?.[0] ?? '', { redirect: 'manual' });
  expect(page.headers.get('set-cookie')).toContain('HttpOnly');

  child.kill('SIGINT');
  // Code 0 and no signal: the process handled SIGINT and ended by itself, rather than being killed
  // by it.
  expect(await ended).toEqual([0, null]);
});

test('a mistake gives a sentence and a failure; a silent run still leaves it in the log', () => {
  expect(run(['version', '--verbose'])).toEqual({
    status: 1,
    stdout: '',
    stderr: 'There is no option --verbose. "help" shows those that there are.\n',
  });
  expect(run(['revengdl', '--target=JSON']).stderr).toMatch(/^There is no command "revengdl"/);
  // Control characters in a typed word are printed as visible escapes, so they can't clear or
  // overwrite the line in the terminal.
  expect(run(['reveng\u001b[2K\r']).stderr).toMatch(/^There is no command "reveng\\x1b\[2K\\x0d"/);
  expect(run(['package.json']).stderr).toMatch('open --model="package.json"');
  expect(run(['open', '--model=nowhere'])).toMatchObject({
    status: 1,
    stderr: expect.stringContaining(`nowhere" doesn't exist`),
  });
  expect(run(['help', 'nothing', '--loglevel=1'])).toEqual({ status: 1, stdout: '', stderr: '' });
  expect(run(['open', '--loglevel', '1', '--model', 'a', '--model', 'b'])).toEqual({
    status: 1,
    stdout: '',
    stderr: '',
  });
  // Only the silent run above was given the word "nothing", so finding its message here proves
  // that --loglevel=1 silences the printing but not the log.
  const log = readFileSync(join(home, 'Documents/QuorvelanLogs/Quorvelan.log'), 'utf8');
  expect(log).toMatch(/CLI Error:\n\{\n {2}"message": "There is no command \\"nothing\\"/);
});

test('a broken plugin is a warning, a damaged model a sentence and a failure: neither waits for an answer', () => {
  const plugin = join(home, '.quorvelan/plugins/plainsql');
  const model = join(home, 'shop.json');
  cpSync(examplePluginFolder, plugin, { recursive: true });
  writeFileSync(join(plugin, 'types/varchar.json'), '{');
  writeFileSync(model, '{');
  const importInto = (target: string) =>
    run(['revengjson', `--target=${target}`, `--file=${model}`, `--model=${model}`]);
  const failure = (words: RegExp) => ({ status: 1, stdout: '', stderr: expect.stringMatching(words) });

  // The lookahead allows a single warning. With its plugin left out, the target is unknown, and
  // that ends the command.
  expect(importInto('PLAINSQL')).toEqual(
    failure(/^Warning: (?!.*Warning: ).*PLAINSQL.*the plugin is left out\.\nThere is no such target/s),
  );
  // The message is at the very start, so a command for another target doesn't mention the broken
  // plugin.
  expect(importInto('JSON')).toEqual(failure(/^An error has occurred: The file is not valid JSON/));
});

test.runIf(process.platform === 'linux')(
  'a reader that stops reading disturbs no command, a full disk makes it fail',
  () => {
    const runIn = (shell: string) =>
      spawnSync('bash', ['-c', shell, process.execPath, startFile], { encoding: 'utf8' });
    // `true` ends without reading, which closes the pipe. PIPESTATUS[0] is the status of the
    // application, where $? would be that of `true`.
    expect(runIn('"$0" "$1" help | true; exit ${PIPESTATUS[0]}')).toMatchObject({ status: 0, stderr: '' });
    expect(runIn('"$0" "$1" help > /dev/full')).toMatchObject({ status: 1, stderr: 'The disk is full.\n' });
  },
);
