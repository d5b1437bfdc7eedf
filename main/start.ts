import { findCommand, runCommand } from './cli/runCommand.ts';
import { setUpFolders, setUpWarnings } from './environment.ts';

setUpWarnings();
setUpFolders();
const typed = process.argv.slice(2);
const { env, stdout } = process;
// A build server would wait for the window for ever, and the window's secret address would be printed into the log.
const isUnattended = env['npm_lifecycle_event'] === 'cli' && typed.length === 0 && (env['CI'] || !stdout.isTTY);
const found = isUnattended ? { word: 'help', typed } : findCommand(typed);
if (found) {
  // The process ends even if a command leaves workers, connections or timers open.
  process.exit(await runCommand(found));
} else {
  // Loaded only here, so that commands without a window start at once.
  const { startWindow } = await import('./startWindow.ts');
  await startWindow(typed);
}
