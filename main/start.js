// Starts the application on any Node.js from 20 on: the window, or a command of the command line.
// Plain JavaScript, since an older Node.js can't load the rest. That one hands over to the Node.js of the project.
import { spawn } from 'node:child_process';
import * as nodeModule from 'node:module';
import { fileURLToPath } from 'node:url';

if (process.features.typescript && Number.parseInt(process.versions.node) >= 24) {
  // Without it, everything would be compiled again at each start.
  nodeModule.enableCompileCache();
  await import('./start.ts');
} else {
  handOver();
}

function handOver() {
  const program = process.platform === 'win32' ? 'node.exe' : 'node';
  const node = fileURLToPath(new URL(`../node_modules/node/bin/${program}`, import.meta.url));
  const child = spawn(node, process.argv.slice(1), { stdio: 'inherit' });
  child.on('error', () => {
    console.error('The packages of the application are missing. "npm start" installs them.');
    process.exitCode = 1;
  });
  // The terminal tells both processes that the person wants to end; this one waits for how the other ends. Windows has no
  // signals to pass on: it would end the other at once, before that has written a backup.
  const signals = ['SIGINT', 'SIGTERM', 'SIGHUP'];
  for (const signal of signals)
    process.on(signal, () => signal === 'SIGINT' || process.platform === 'win32' || child.kill(signal));
  child.on('exit', (status, signal) => {
    for (const name of signals) process.removeAllListeners(name);
    if (signal) process.kill(process.pid, signal);
    else process.exitCode = status ?? 1;
  });
}
