import { findCommand, runCommand } from './cli/runCommand.ts';
import { setUpFolders, setUpWarnings } from './environment.ts';

setUpWarnings();
setUpFolders();
const typed = process.argv.slice(2);
const found = findCommand(typed);
if (found) {
  // What a command leaves open (workers, connections, timers) must not keep it alive.
  process.exit(await runCommand(found));
} else {
  // Loaded only here: commands that need no window answer at once.
  const { startWindow } = await import('./startWindow.ts');
  await startWindow(typed);
}
