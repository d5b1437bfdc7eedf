/*
 * Runs the `obfusc` command in a temporary folder that holds a saved shop model, a delta made from
 * it, and a link on the name that the first copy takes. The exit statuses, the words left in the
 * copy and the unchanged neighbouring files are then checked together.
 */
import { mkdtempSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { shopLayout as layout, shopModel as model } from '../../testing/exampleShop.ts';
import { runHere } from '../../testing/runHere.ts';

test('obfusc writes a copy that opens, never over the model or through a link, and none of a delta', async () => {
  const home = mkdtempSync(join(tmpdir(), 'obfusc-'));
  const original = prepareModelContentForSave({ document: { model, layout }, target, applicationVersion: '0.1.0' });
  writeFileSync(join(home, 'shop.json'), original);
  // `replace` with a string changes only the first brace, so `compMode` becomes a property of the
  // whole document.
  writeFileSync(join(home, 'delta.json'), original.replace('{', '{"compMode": true,'));
  // In a stranger's folder, a link may lead anywhere.
  writeFileSync(join(home, 'mine'), 'Mine');
  symlinkSync(join(home, 'mine'), join(home, 'shop-obfuscated.json'));
  const obfusc = async (...words: readonly string[]) => (await runHere(home, ['obfusc', ...words])).status;

  // The calls are awaited one after another, which matters: the second opens the copy that the
  // first has written.
  expect([
    await obfusc('--model=shop.json'),
    await obfusc('--model=shop-obfuscated.json', '--outputfile=again.json'),
    await obfusc('--model=shop.json', '--outputfile=shop'),
    await obfusc('--model=delta.json'),
  ]).toEqual([0, 0, 1, 1]);
  expect(readFileSync(join(home, 'shop-obfuscated.json'), 'utf8')).not.toMatch(/shop|customer|orders/i);
  expect(['shop.json', 'mine'].map((name) => readFileSync(join(home, name), 'utf8'))).toEqual([original, 'Mine']);
});
