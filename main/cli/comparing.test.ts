/*
 * Runs `compmod` in a temporary Git repository and checks the files it leaves there. The variants
 * of one shop model differ from `old` only in ids or in one collection name, so the outcome of
 * each comparison is known beforehand. The runs share one folder and build on its state:
 * models/shop.json is the renamed model on disk but the old one in the commit, and the last steps
 * delete its folder, so their order matters.
 */
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import type { Model } from '../../model/model.ts';
import { shopLayout as layout, shopModel } from '../../testing/exampleShop.ts';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { runHere } from '../../testing/runHere.ts';

const print = (model: Model): string =>
  prepareModelContentForSave({ document: { model, layout }, target, applicationVersion: '0.1.0' });

const [orders, ...others] = shopModel.collections!;
const old = print(shopModel);
/**
 * The collections keep their names but get other ids, so they can't be matched with those of `old`
 * by id.
 */
const apart = print({
  ...shopModel,
  collections: shopModel.collections!.map((each) => ({ ...each, id: `my ${each.id}` })),
});
/**
 * Only the first collection keeps its id. The others look as if they had been deleted and created
 * again under the same names.
 */
const created = print({
  ...shopModel,
  collections: [orders!, ...others.map((each) => ({ ...each, id: `my ${each.id}` }))],
});
const renamed = print({ ...shopModel, collections: [{ ...orders!, collectionName: 'renamed' }, ...others] });

test('compmod compares files and commits, and writes over none of them', async () => {
  using repository = createTestRepository({ files: { 'models/shop.json': old } });
  const home = repository.folder;
  repository.write({ 'models/shop.json': renamed, 'old.json': old, 'apart.json': apart, 'created.json': created });
  // The renamed model on disk is the second model unless a word names another. Success and failure
  // come back as one text, so a single expectation covers both.
  const compmod = async (...words: readonly string[]) => {
    const second = words.some((word) => word.startsWith('--model2')) ? [] : ['--model2=models/shop.json'];
    const { status, stderr } = await runHere(home, ['compmod', ...second, ...words]);
    return status === 0 ? 'done' : stderr.trim();
  };
  const read = (path: string): string => readFileSync(join(home, path), 'utf8');

  expect(await compmod('--model1=old.json', '--deltamodel=delta', '--targetmodel=merged')).toBe('done');
  expect(read('delta.json')).toContain('"new": "renamed"');
  // Their scripts are named after them.
  expect(JSON.parse(read('delta.json')).modelName).toBe('delta');
  expect(read('merged.json')).toContain('"collectionName": "renamed"');

  // The sentence is printed to stdout, which the helper above drops.
  const alike = await runHere(home, ['compmod', '--model1=old.json', '--model2=old.json', '--deltamodel=none']);
  expect(alike.stdout).toContain('The models have the same content.');

  expect(await compmod('--model1=delta.json', '--deltamodel=never')).toContain('delta model');

  // The rename is the only difference, so ignoring it leaves the old name.
  expect(await compmod('--model1=old.json', '--targetmodel=kept', '--forceresolution=ignore')).toBe('done');
  expect(read('kept.json')).not.toContain('"renamed"');

  // Read twice from one database, models share no id.
  expect(await compmod('--model1=apart.json', '--targetmodel=joined', '--forceresolution=merge')).toBe('done');
  // The first collection differs in id and in name and stays twice, while the others are joined by
  // name: with n collections, 2 + (n - 1) = n + 1.
  expect(JSON.parse(read('joined.json')).collections).toHaveLength(1 + shopModel.collections!.length);

  // What was deleted and created anew is there once.
  expect(await compmod('--model1=created.json', '--targetmodel=once', '--forceresolution=merge')).toBe('done');
  // Here the first collection is matched by its id despite the new name, and the others by name,
  // so n remain.
  expect(JSON.parse(read('once.json')).collections).toHaveLength(shopModel.collections!.length);

  // With a branch before the colon, the model is read from the commit and not from the disk.
  expect(await compmod('--model1=main:models/shop.json', '--deltamodel=since')).toBe('done');
  expect(read('since.json')).toContain('"new": "renamed"');
  expect(await compmod('--model1=v1:models/shop.json', '--deltamodel=never')).toMatch(
    /^An error has occurred: .*no such commit.*v1:/,
  );
  // `old.json` is a file, so nothing can be written below it as if it were a folder.
  expect(await compmod('--model1=old.json', '--deltamodel=old.json/none')).toMatch(
    /^Error writing diff model to file: /,
  );

  // The ending is added before the paths are compared: `old` is old.json, the first model itself,
  // and below, `same` and `same.json` are one file.
  expect(await compmod('--model1=old', '--deltamodel=old')).toContain('Choose another file');
  expect(await compmod('--model1=old.json', '--deltamodel=same', '--targetmodel=same.json')).toContain(
    'Choose another file',
  );
  // Checked after the refused runs: the input has kept its content, and they have left no file.
  expect([read('old.json'), existsSync(join(home, 'never.json')), existsSync(join(home, 'same.json'))]).toEqual([
    old,
    false,
    false,
  ]);

  // Git has what was deleted or moved since.
  rmSync(join(home, 'models'), { recursive: true });
  repository.write({ 'moved.json': renamed });
  // The default second model has just been deleted, so it has to be named.
  expect(await compmod('--model1=main:models/shop.json', '--model2=moved.json', '--deltamodel=moves')).toBe('done');
  expect(read('moves.json')).toContain('"new": "renamed"');
  expect(await compmod('--model1=main:gone/shop.json', '--deltamodel=never')).toMatch(/no such commit.*gone/);
});
