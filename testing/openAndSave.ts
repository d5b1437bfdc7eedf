// A program that opens a model with a command's window and saves it, and nothing else: `node testing/openAndSave.ts
// shop.json`.
import { openCommandWindow } from '../main/cli/commandWindow.ts';

const window = await openCommandWindow({ output: { report: () => {}, warn: console.error, showProgress: () => {} } });
await window.openModel(process.argv[2] ?? '');
await window.saveModel();
await window.close();
