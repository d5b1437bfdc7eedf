// Runs before `npm start` and `npm test`, on whatever Node.js the machine has, before anything is installed.
// Installs the packages, then hands over to prepare.ts on the Node.js that came with them.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const root = join(import.meta.dirname ?? new URL('.', import.meta.url).pathname, '..');
const stampFile = join(root, 'node_modules/.installed');
const wanted = createHash('sha256')
  .update(readFileSync(join(root, 'package-lock.json')))
  .digest('hex');

const run = (command, words) => {
  const { status } = spawnSync(command, words, { cwd: root, stdio: 'inherit', shell: process.platform === 'win32' });
  if (status !== 0) process.exit(status ?? 1);
};

// The tests bring whole servers along. Whoever only starts the application doesn't wait for those.
const isForTests = process.argv.includes('--measuring');
const stamp = isForTests ? wanted : `${wanted} without what tests need`;
const installed = existsSync(stampFile) ? readFileSync(stampFile, 'utf8') : '';

if (installed !== wanted && installed !== stamp) {
  console.log('Installing packages…');
  run('npm', ['ci', isForTests ? '--include=dev' : '--omit=dev', '--loglevel=error']);
  writeFileSync(stampFile, stamp);
}
run(join(root, 'node_modules/.bin/node'), [join(root, 'scripts/prepare.ts'), ...process.argv.slice(2)]);
