/*
 * Follows a target through whole starts of a page: the plugins are read from disk, what was built
 * earlier is attached, the registry is built, and what is new is written back. Each test has a
 * temporary home with a copy of the example plugin. Calling start again on the same home plays the
 * next start, which finds the files that the last one left.
 */
import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { forgetBuiltTargets, keepBuiltTarget, withBuiltTargets } from '../../main/plugins/builtTargets.ts';
import { readPlugins } from '../../main/plugins/readPlugins.ts';
import { examplePluginFolder } from '../../testing/examplePlugin.ts';
import type { Host } from '../host/host.ts';
import { createWindowStore } from '../store/store.ts';
import { buildRegistry } from './buildRegistry.ts';
import { keepBuiltTargets } from './builtTargets.ts';

let home: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'targets-'));
  cpSync(examplePluginFolder, join(home, 'plugins/plainsql'), { recursive: true });
});
afterEach(() => rmSync(home, { recursive: true }));

const start = async (buildId = 'page-1.js') => {
  const folders = { folder: join(home, 'plugins'), customPropertiesPath: join(home, 'custom') };
  const content = withBuiltTargets(await readPlugins(folders), buildId, home);
  const built = buildRegistry(content);
  // The action doesn't wait for its requests, so their promises are collected here.
  const kept: Promise<void>[] = [];
  const request = (_: string, target: Parameters<typeof keepBuiltTarget>[0]) => {
    kept.push(keepBuiltTarget(target, home));
    return kept.at(-1);
  };
  const host = { main: { request } } as unknown as Host;
  createWindowStore({ services: { host }, isChecked: true }).dispatch(keepBuiltTargets(content, built));
  // Without this wait the next start could look for the file before it is written. A write that
  // fails is left to the expectations.
  await Promise.allSettled(kept);
  // Nothing is handed over for a plugin whose kept target could be read, so an empty list means
  // that it was reused.
  return { target: built.registry.get('PLAINSQL'), isBuilt: kept.length > 0 };
};

test('a target is built once, and again after any change of what it is made of', async () => {
  const first = await start();
  const second = await start();
  expect([first.isBuilt, second.isBuilt]).toEqual([true, false]);
  // The second target went through JSON and back, so equality shows that nothing got lost on the
  // way.
  expect(second.target).toEqual(first.target);

  expect((await start('page-2.js')).isBuilt).toBe(true);
  const packageFile = join(home, 'plugins/plainsql/package.json');
  writeFileSync(packageFile, readFileSync(packageFile, 'utf8').replace(/"version": ".*?"/, '"version": "99.0.0"'));
  expect((await start('page-2.js')).isBuilt).toBe(true);
  await forgetBuiltTargets(home);
  expect((await start('page-2.js')).isBuilt).toBe(true);
});

test('a plugin with a damaged name takes no other one away', async () => {
  const damaged = join(home, 'plugins/damaged');
  cpSync(examplePluginFolder, damaged, { recursive: true });
  const packageFile = join(damaged, 'package.json');
  // String.raw keeps the backslash, so the file holds the escape, and parsing it gives half of a
  // surrogate pair.
  writeFileSync(packageFile, readFileSync(packageFile, 'utf8').replace(/"name": ".*?"/, String.raw`"name": "\ud800"`));
  await start();
  expect((await start()).target?.target.link).toBe('PLAINSQL');
});

// The first case is no longer valid JSON. The second still is, with the same link, so parsing
// alone can't reveal it.
test.each([
  ['cut off', (text: string) => text.slice(0, 1000)],
  ['changed in one letter', (text: string) => text.replace('varchar', 'varchaf')],
])('a damaged one is built anew, in silence: %s', async (_, damage) => {
  const { target } = await start();
  const [file = ''] = readdirSync(join(home, 'targets'));
  const path = join(home, 'targets', file);
  const text = readFileSync(path, 'utf8');
  writeFileSync(path, damage(text));
  expect(await start()).toEqual({ target, isBuilt: true });
  expect(readFileSync(path, 'utf8')).toBe(text);
});
