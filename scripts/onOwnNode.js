// Runs a command line in which "node" is the one that the application brings along, however old the machine's own is.
import { spawnSync } from 'node:child_process';
import { delimiter, dirname } from 'node:path';
import { findOwnNode } from '../main/ownNode.js';

const node = findOwnNode();
// On Windows it may be called Path.
const pathName = Object.keys(process.env).find((name) => name.toUpperCase() === 'PATH') ?? 'PATH';
const env = { ...process.env, ...(node && { [pathName]: `${dirname(node)}${delimiter}${process.env[pathName]}` }) };
// The first is a command line. What a person adds are single words, such as the name of a test, which may have blanks.
const quote = (word) => (process.platform === 'win32' ? `"${word}"` : `'${word.replaceAll("'", String.raw`'\''`)}'`);
const [command, ...words] = process.argv.slice(2);
const { status } = spawnSync([command, ...words.map(quote)].join(' '), { shell: true, stdio: 'inherit', env });
process.exitCode = status ?? 1;
