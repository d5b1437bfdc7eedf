// Runs a command line in which "node" is the one that the application brings along, however old the machine's own is.
import { spawnSync } from 'node:child_process';
import { delimiter, dirname } from 'node:path';
import { findOwnNode } from '../main/ownNode.js';

const node = findOwnNode();
// On Windows it may be called Path.
const pathName = Object.keys(process.env).find((name) => name.toUpperCase() === 'PATH') ?? 'PATH';
const env = { ...process.env, ...(node && { [pathName]: `${dirname(node)}${delimiter}${process.env[pathName]}` }) };
const { status } = spawnSync(process.argv.slice(2).join(' '), { shell: true, stdio: 'inherit', env });
process.exitCode = status ?? 1;
