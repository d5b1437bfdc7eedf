import { findCommand, runCommand } from './cli/runCommand.ts';
import { setUpFolders, setUpWarnings } from './environment.ts';

setUpWarnings();
setUpFolders();
const typed = process.argv.slice(2);
const { env, stdout } = process;
// On a build server a window would wait for ever, and its key would stand in the log.
const isUnattended = env['npm_lifecycle_event'] === 'cli' && typed.length === 0 && (env['CI'] || !stdout.isTTY);
const found = isUnattended ? { word: 'help', typed } : findCommand(typed);
if (found) {
  // What a command leaves open (workers, connections, timers) must not keep it alive.
  process.exit(await runCommand(found));
} else {
  // Loaded only here: commands that need no window answer at once.
  const { startWindow } = await import('./startWindow.ts');
  await startWindow(typed);
}
