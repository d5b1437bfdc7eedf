/*
 * Checks that no process is left running when a command is killed while a plugin loops forever.
 * runEndlessly sets up a home folder with such a plugin, starts the command below a shell and
 * waits until the plugin has noted its process ids. The test then signals a single process and
 * expects both the command and its worker to end.
 */
import { spawn } from 'node:child_process';
import { cpSync, existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { examplePluginFolder } from '../../testing/examplePlugin.ts';
import { isRunning } from '../../testing/isRunning.ts';

/**
 * Runs inside the worker, so ppid is the command and pid the worker. The space at the end marks
 * the note as complete.
 */
const noteAndGoOnForEver = `
  require('node:fs').writeFileSync('processes', process.ppid + ' ' + process.pid + ' ');
  for (;;);`;

/** Runs a command whose plugin never ends, below a shell as npm does, or below a Node.js that is too old for it. */
const runEndlessly = async (killed: string) => {
  const home = mkdtempSync(join(tmpdir(), 'killed-'));
  const plugin = join(home, '.quorvelan/plugins/plainsql');
  cpSync(examplePluginFolder, plugin, { recursive: true });
  writeFileSync(
    join(plugin, 'forward_engineering/api.js'),
    `module.exports = { generateScript() { ${noteAndGoOnForEver} } };`,
  );
  writeFileSync(join(home, 'a.sql'), 'CREATE TABLE a (id int);');

  // As npm sets them for whoever starts the command in this folder.
  const isOld = killed === 'old Node.js';
  const ofNpm = isOld ? {} : { npm_lifecycle_event: 'cli', INIT_CWD: home };
  // Every variable that may lead to a home folder points to the temporary one, so the plugin
  // copied there is found and the settings of the user stay out of it.
  const env = { ...process.env, HOME: home, USERPROFILE: home, XDG_CONFIG_HOME: home, ...ofNpm };
  const node = `"${process.execPath}"${isOld ? ' --no-strip-types' : ''}`;
  const start = `${node} "${join(import.meta.dirname, '../start.js')}"`;
  const read = `${start} revengddl --target=PLAINSQL --file=a.sql --model=m.json`;
  const write = `${start} forweng --model=m.json --format=queries --level=entity`;
  // With exec, the outer Node.js takes over the process of the shell, so shell.pid is its id. In
  // the other case "; true" keeps the shell from doing the same with its last command, and it
  // stays as the parent.
  const lines = isOld ? `${read} && exec ${write}` : `${read} && ${write}; true`;
  const shell = spawn('sh', ['-c', lines], { cwd: home, env, stdio: 'ignore' });
  const note = join(home, 'processes');
  const readNote = () => (existsSync(note) ? readFileSync(note, 'utf8') : '');
  await expect.poll(readNote, { timeout: 50_000 }).toMatch(/ $/);
  const [command = 0, worker = 0] = readNote().split(' ').map(Number);
  return { shell: shell.pid ?? 0, 'old Node.js': shell.pid ?? 0, command, worker };
};

// Windows has neither these signals nor this shell.
test.skipIf(process.platform === 'win32').each([
  ['command', 'SIGKILL'],
  ['shell', 'SIGTERM'],
  ['old Node.js', 'SIGINT'],
  ['old Node.js', 'SIGKILL'],
] as const)('a plugin in an endless loop ends once its %s gets a %s', async (killed, signal) => {
  const processes = await runEndlessly(killed);
  process.kill(processes[killed], signal);
  await expect.poll(() => [processes.command, processes.worker].map(isRunning)).toEqual([false, false]);
});
