import { execSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { loadCommand } from '../main/cli/commandList.ts';
import { commonOptions } from '../main/cli/defineCommand.ts';
import { parseArguments } from '../main/cli/parseArguments.ts';
import { findCommand, runCommand } from '../main/cli/runCommand.ts';

// Runs commands one after the other in the same process, since most of their time is the start. Commands that need a
// window, or a connection that doesn't exist, are only parsed.

const needsMore = (typed: readonly string[]) =>
  typed[0] === 'open' || typed.some((word) => word.startsWith('--connect') && !existsSync(word.split('=')[1] ?? ''));

for (const line of process.argv.slice(2)) {
  const words = [...line.matchAll(/(?:"[^"]*"|[^\s"])+/g)].map(([word]) => word.replaceAll('"', ''));
  const command = findCommand(words.slice(4));
  if (words[0] === 'git') execSync(line);
  else if (!command) throw new Error(`No command: ${line}`);
  else if (needsMore(words.slice(4))) {
    parseArguments(command.typed, { ...commonOptions, ...(await loadCommand(command.word)).options });
  } else if ((await runCommand(command)) !== 0) throw new Error(`This fails: ${line}`);
}
process.exit(0);
