// The least that a command can do with a model, as a program of its own: `node testing/openAndSave.ts shop.json`.
import { openCommandWindow } from '../main/cli/commandWindow.ts';

const window = await openCommandWindow({ output: { report: () => {}, warn: console.error, showProgress: () => {} } });
await window.openModel(process.argv[2] ?? '');
await window.saveModel();
await window.close();
