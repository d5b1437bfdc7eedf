import { spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import type { Model } from '../../model/model.ts';
import { shopLayout as layout, shopModel as model } from '../../testing/exampleShop.ts';

const home = mkdtempSync(join(tmpdir(), 'compmod-'));

const compmod = (...words: readonly string[]) => {
  const { status, stdout, stderr } = spawnSync(
    process.execPath,
    [join(import.meta.dirname, '../start.js'), 'compmod', '--model1=old.json', '--model2=new.json', ...words],
    { cwd: home, env: { ...process.env, HOME: home, USERPROFILE: home, XDG_CONFIG_HOME: home }, encoding: 'utf8' },
  );
  return { status, printed: stdout + stderr };
};

test('compmod writes what has changed, and never over a model that it compares', () => {
  const write = (name: string, written: Model): string => {
    const text = prepareModelContentForSave({ document: { model: written, layout }, target, applicationVersion: '1' });
    writeFileSync(join(home, name), text);
    return text;
  };
  const [first, ...others] = model.collections!;
  const old = write('old.json', model);
  write('new.json', { ...model, collections: [{ ...first!, collectionName: 'renamed' }, ...others] });

  expect(compmod('--deltamodel=delta', '--targetmodel=merged')).toMatchObject({ status: 0 });
  expect(readFileSync(join(home, 'delta.json'), 'utf8')).toContain('"compMode": true');
  expect(readFileSync(join(home, 'merged.json'), 'utf8')).toContain('"collectionName": "renamed"');

  expect(compmod('--deltamodel=old').status).toBe(1);
  expect(readFileSync(join(home, 'old.json'), 'utf8')).toBe(old);
  expect(compmod('--deltamodel=same', '--targetmodel=same.json').status).toBe(1);
  expect(existsSync(join(home, 'same.json'))).toBe(false);
});
