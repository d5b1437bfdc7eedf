/*
 * Guards the start time of commands by listing the modules that opening and saving a small model
 * loads. A child process runs openAndSave.ts with a hook that prints the URL of every module, and
 * the test reduces this output to names of libraries and of folders below ui. The lists must match
 * exactly, so one more static import can make it fail.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { createLargeModel } from '../../testing/largeModel.ts';

const printLoaded = `data:text/javascript,import { registerHooks } from 'node:module';
  registerHooks({ load: (url, context, next) => (console.log(url), next(url, context)) });`;

// Every command waits for all that is listed here. What only some need is loaded with `await import`.
test('opening and saving a model loads no feature, and only a few small libraries', () => {
  const home = mkdtempSync(join(tmpdir(), 'light-start-'));
  onTestFinished(() => rmSync(home, { recursive: true }));
  const path = join(home, 'model.json');
  const document = createLargeModel(2);
  writeFileSync(path, prepareModelContentForSave({ document, target, applicationVersion: '0.1.0' }));

  const program = join(import.meta.dirname, '../../testing/openAndSave.ts');
  const loaded = execFileSync(process.execPath, ['--import', printLoaded, program, path], {
    encoding: 'utf8',
    env: { ...process.env, HOME: home, XDG_CONFIG_HOME: home, USERPROFILE: home },
  });
  const find = (pattern: RegExp) => [...new Set(loaded.match(pattern))].toSorted();
  expect({ libraries: find(/(?<=node_modules\/)[^/]+/g), ui: find(/(?<=\/ui\/)[^/]+/g) }).toEqual({
    libraries: ['@eslint-community', 'fastest-levenshtein', 'jsonc-parser', 'semver', 'uuid'],
    ui: ['app', 'editing', 'frame', 'lifecycle', 'plugins', 'store'],
  });
});
