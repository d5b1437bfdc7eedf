// Runs before `npm start`, `npm run cli` and all tests, on whatever Node.js the machine has, before anything is installed.
// Installs the packages, then hands over to prepare.ts on the Node.js that came with them.
import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  accessSync,
  closeSync,
  constants,
  copyFileSync,
  existsSync,
  lstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findOwnNode, isNewEnough } from '../main/ownNode.js';

const root = fileURLToPath(new URL('..', import.meta.url));
const isForTests = process.argv.includes('--measuring');
const isForCommands = process.argv.includes('--commands');
/** Progress, which doesn't belong into what a command prints: that goes into files and other programs. */
const besideOutput = ['inherit', 2, 2];

const wanted = createHash('sha256')
  .update(readFileSync(join(root, 'package-lock.json')))
  .digest('hex');
// The tests bring whole servers along. Whoever only starts the application doesn't wait for those.
const stamp = isForTests ? wanted : `${wanted} without what tests need`;
const stampFile = join(root, 'node_modules/.installed');
// Packages that are linked here belong to other work trees, too: an installation would take them away from those.
const isLinked = lstatSync(join(root, 'node_modules'), { throwIfNoEntry: false })?.isSymbolicLink();
const isInstalled = () => isLinked || [wanted, stamp].includes(readIfThere(stampFile));

if (!isInstalled()) {
  // Two installations at once would take each other's files away; the second start finds the work done.
  takeTurn();
  if (!isInstalled()) await installPackages();
}
prepare();

async function installPackages() {
  const ownNode = findOwnNode();
  const isOnOwnNode = ownNode !== undefined && isOwnProgram(ownNode);
  if (process.platform === 'win32' && arePackagesInUse()) {
    console.error('The application has changed, and is still open. Close all of its windows, then start again.');
    process.exit(1);
  }
  console.error('Installing packages. This takes some minutes, once…');
  const obstacle = askRegistry();
  if (obstacle === 'E407') {
    console.error(
      'The proxy of this network wants a login, so no packages can come. Tell npm your name and password there, and ' +
        'start again:\n  npm config set proxy http://NAME:PASSWORD@HOST:PORT\n' +
        '  npm config set https-proxy http://NAME:PASSWORD@HOST:PORT',
    );
    process.exit(1);
  }
  const isOffline = obstacle !== undefined;
  if (isOffline) console.error("npm's registry can't be reached. Trying with the packages that npm has kept here…");
  if (process.platform === 'win32' && isOnOwnNode) moveRunningNode(ownNode);
  // npm begins by removing all that is there: without a network, an older version could no longer be started either.
  // Where that was interrupted, they still lie aside.
  const packages = join(root, 'node_modules');
  const earlier = join(root, 'build/earlierPackages');
  if (isOffline && existsSync(packages) && !existsSync(earlier)) renameSync(packages, earlier);
  // Their own scripts would compile for a minute what isn't needed, and on a Mac open the dialog that offers compilers.
  const scope = `--ignore-scripts ${isForTests ? '--include=dev' : '--omit=dev'}`;
  const status = await runNpm(`npm ci ${scope} ${isOffline ? '--offline --loglevel=silent' : '--loglevel=error'}`);
  if (status !== 0 && existsSync(earlier)) {
    rmSync(packages, { recursive: true, force: true });
    renameSync(earlier, packages);
  }
  rmSync(earlier, { recursive: true, force: true });
  if (status !== 0) {
    console.error(
      isOffline
        ? 'Some packages are missing. Connect this machine to the network, or tell npm of your proxy; then start again.'
        : "The packages couldn't be installed. npm says why above; once that is solved, start again.",
    );
    process.exit(status ?? 1);
  }
  // While node.cmd runs, Windows still reads it.
  if (process.platform === 'win32' && !isOnOwnNode) leaveMachineItsNode();
  writeFileSync(stampFile, stamp);
}

/**
 * Windows deletes no program that runs, and no library that is loaded: npm would notice after it has deleted nearly all
 * others. An open window may run on the machine's own Node.js, and has only loaded libraries then.
 */
function arePackagesInUse() {
  const packages = join(root, 'node_modules');
  if (!existsSync(packages)) return false;
  const files = readdirSync(packages, { recursive: true }).filter((name) => /\.(?:exe|dll|node)$/i.test(name));
  return files.map((name) => join(packages, name)).some((file) => !isOwnProgram(file) && isInUse(file));
}

function isOwnProgram(file) {
  return file.toLowerCase() === process.execPath.toLowerCase();
}

function isInUse(file) {
  try {
    closeSync(openSync(file, 'r+'));
    return false;
  } catch (error) {
    return error.code === 'EBUSY';
  }
}

/**
 * npm finds `node` in this folder first. On Windows the next installation would so run on the very program that it has
 * to delete, fail there, and leave half of the packages. onOwnNode.js is for what needs the newer one.
 */
function leaveMachineItsNode() {
  for (const name of ['node', 'node.cmd', 'node.ps1']) rmSync(join(root, 'node_modules/.bin', name), { force: true });
}

/** After an "npm ci" by hand, this does run on that program. Windows doesn't delete what runs, but moves it. */
function moveRunningNode(node) {
  const moved = join(root, 'build/earlierNode.exe');
  renameSync(node, moved);
  copyFileSync(moved, node);
}

/**
 * What keeps packages from coming, as npm calls it. Left to itself, it would try for minutes before it says a word, and
 * never end behind a proxy that wants a login. Of all else, it tells best itself.
 */
function askRegistry() {
  const patience = '--fetch-retries=1 --fetch-retry-mintimeout=2000 --fetch-timeout=10000';
  const question = `npm ping --json --loglevel=silent ${patience}`;
  const { stdout } = run(question, { stdio: ['ignore', 'pipe', 'ignore'], encoding: 'utf8' });
  return /"code": "(EAI_AGAIN|ENOTFOUND|ECONNREFUSED|ENETUNREACH|EHOSTUNREACH|E407)"/.exec(stdout)?.[1];
}

/** Runs it to its end, and says now and then how far it is: npm itself would be silent for minutes. */
async function runNpm(command) {
  let hasBegun = false;
  const progress = setInterval(() => {
    const { count, missing } = countPackages();
    // At first, npm takes an older version's packages away.
    hasBegun ||= missing.length > 0;
    if (!hasBegun) return;
    const last = missing.length <= 5 ? `. Still coming: ${missing.join(', ')}` : '';
    const progressText = `${count - missing.length} of ${count} packages are here${last}`;
    console.error(`  ${missing.length > 0 ? progressText : 'All packages are here. Setting them up…'}`);
  }, 10_000);
  const npm = spawn(command, { cwd: root, shell: true, stdio: besideOutput });
  const status = await new Promise((resolve) => npm.once('close', resolve).once('error', () => resolve(1)));
  clearInterval(progress);
  return status;
}

/** npm makes the folders of all packages first, and fills them one by one. */
function countPackages() {
  try {
    const packages = join(root, 'node_modules');
    const names = readdirSync(packages)
      .filter((name) => !name.startsWith('.'))
      .flatMap((name) =>
        name.startsWith('@') ? readdirSync(join(packages, name)).map((each) => `${name}/${each}`) : name,
      );
    return { count: names.length, missing: names.filter((name) => !existsSync(join(packages, name, 'package.json'))) };
  } catch {
    return { count: 0, missing: [] };
  }
}

/** On Windows npm is a script, which only a shell can run. */
function run(command, options) {
  return spawnSync(command, { cwd: root, shell: true, ...options });
}

/** Builds what is made from the sources. Most starts find all of it as it was, and needn't even ask. */
function prepare() {
  const state = describeSources();
  const getStateFile = (purpose) => join(root, `build/.prepared${purpose}`);
  const purpose = isForTests ? 'ForTests' : isForCommands ? 'ForCommands' : '';
  // The others build all that commands need, too.
  const fitting = isForCommands ? ['ForCommands', '', 'ForTests'] : [purpose];
  if (fitting.some((each) => readIfThere(getStateFile(each)) === state)) return;

  const node = findOwnNode() ?? (isNewEnough && process.execPath);
  if (!node) {
    console.error('The application brings no Node.js for this system. Install version 24 or later, and start again.');
    process.exit(1);
  }
  const words = [join(root, 'scripts/prepare.ts'), ...process.argv.slice(2)];
  const { status } = spawnSync(node, words, { cwd: root, stdio: besideOutput });
  // All is built, but a program couldn't be installed for want of a network: the next start tries again.
  if (status === 3) return;
  if (status !== 0) process.exit(status ?? 1);
  try {
    writeFileSync(getStateFile(purpose), state);
  } catch {
    // Where somebody else has installed the application, each start asks anew.
  }
}

/** Names, sizes and times tell faster than texts whether anything has changed. */
function describeSources() {
  const hash = createHash('sha256');
  const topOrder = JSON.parse(readFileSync(join(root, 'scripts/topOrder.json'), 'utf8'));
  // What comes after ui/ runs from its sources.
  const folders = ['grammars', 'scripts', ...topOrder.slice(0, topOrder.indexOf('ui') + 1)];
  for (const name of ['package-lock.json', 'vite.config.ts', ...folders.flatMap(listFiles)]) {
    const { size, mtimeMs } = statSync(join(root, name));
    hash.update(`${name}\0${size}\0${mtimeMs}\0`);
  }
  return hash.digest('hex');
}

function listFiles(folder) {
  return readdirSync(join(root, folder), { recursive: true })
    .map((name) => join(folder, name))
    .sort();
}

function readIfThere(file) {
  return existsSync(file) ? readFileSync(file, 'utf8') : undefined;
}

/** Waits while another start installs. One that was killed meanwhile keeps nobody waiting. */
function takeTurn() {
  const file = join(root, 'build/.installing');
  try {
    mkdirSync(join(root, 'build'), { recursive: true });
    accessSync(join(root, 'build'), constants.W_OK);
  } catch {
    console.error(
      `The application isn't installed completely, and you can't write into its folder. Whoever owns that has to start ` +
        `it there once:\n  cd ${root}\n  npm start`,
    );
    process.exit(1);
  }
  for (let isTold = false; ; isTold = true) {
    try {
      writeFileSync(file, String(process.pid), { flag: 'wx' });
      process.once('exit', () => rmSync(file, { force: true }));
      return;
    } catch (error) {
      if (error.code !== 'EEXIST') throw error;
    }
    const owner = readIfThere(file);
    // A full disk takes the file, but no number. Nor has it one in the moment when another start makes it.
    const isLeft = owner === '' ? isTold : owner && !isRunning(Number(owner));
    if (isLeft) rmSync(file, { force: true });
    else if (!isTold) console.error('Another start is installing the packages. Waiting for it…');
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 300);
  }
}

function isRunning(processId) {
  try {
    return process.kill(processId, 0);
  } catch (error) {
    return error.code === 'EPERM';
  }
}
