/*
 * Checks how plugin folders and a person's own changes become one set of targets, and what is told
 * when a part of them is faulty. The helpers make the folders in memory and call the builder
 * directly, so nothing has to be installed. A changed collection name serves as the probe: if it
 * comes back from the registry, the change has reached its target.
 */
import { expect, test } from 'vitest';
import type { PluginFolder, PluginsContent } from '../../common/channels/plugins.ts';
import { builtInRegistry } from '../../config/registry/targetRegistry.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { buildRegistry } from './buildRegistry.ts';

/**
 * A package.json with nothing but the name is there unless the given files bring their own, since
 * they are spread after it.
 */
const plugin = (name: string, files: Readonly<Record<string, string>> = {}): PluginFolder => ({
  name,
  path: `/plugins/${name}`,
  files: Object.entries({ 'package.json': `{ "name": "${name}" }`, ...files }).map(([path, text]) => ({ path, text })),
});
const text = (name: string) => ({
  files: [{ path: 'localization/en.json', text: `{ "PROPERTIES_PANE___COLLECTION_NAME": "${name}" }` }],
});
const build = (content: Partial<PluginsContent>) => {
  const { registry, problems } = buildRegistry({ plugins: [], customizations: {}, ...content });
  const getName = (link: string) => getTargetText(registry.get(link), 'PROPERTIES_PANE___COLLECTION_NAME');
  // Errors are reduced to pairs of target and message, so that toEqual can compare them.
  return { registry, getName, problems: problems.map(({ target, error }) => [target, (error as Error).message]) };
};

test('a person’s own folder adds to a plugin and to a built-in target', () => {
  const { getName, problems } = build({
    plugins: [plugin('shop')],
    customizations: { SHOP: text('Shelf'), MONGODB: text('Pile') },
  });
  expect([getName('SHOP'), getName('MONGODB'), problems]).toEqual(['Shelf', 'Pile', []]);
});

test('what can’t be used is told, and costs nothing else', () => {
  const { registry, getName, problems } = build({
    plugins: [
      plugin('broken', { 'types/text.json': '{' }),
      { ...plugin('locked'), files: [], problem: 'EACCES' },
      plugin('shop'),
    ],
    customizations: {
      BROKEN: text('Box'),
      SHOP: { files: [{ path: 'localization/en.json', text: '{' }] },
      JSON: text('Kind'),
    },
  });
  // SHOP stays although the person's file for it is faulty: the plugin is then built without that
  // file.
  expect([...registry.keys()].filter((link) => !builtInRegistry.has(link))).toEqual(['SHOP']);
  expect(getName('JSON')).toBe('Kind');
  // BROKEN is told once, since its customization can be read. EACCES names no file, so no folder
  // is added.
  expect(problems).toEqual([
    ['BROKEN', expect.stringContaining('File: /plugins/broken/types/text.json')],
    ['LOCKED', 'EACCES'],
    ['SHOP', expect.stringContaining('localization/en.json')],
  ]);
});

test('a slip that costs nothing is told with its whole path', () => {
  const shop = plugin('shop', { 'types/text.json': '{ "parentType": "strnig", "defaultValues": {} }' });
  const { registry, warnings } = buildRegistry({ plugins: [shop], customizations: {} });
  expect(registry.has('SHOP')).toBe(true);
  const message = 'The type: "parentType" is unknown: "strnig".\nFile: /plugins/shop/types/text.json:1';
  expect(warnings).toEqual([{ target: 'SHOP', message }]);
});

test('a plugin doesn’t take the place of a built-in target', () => {
  const { registry } = build({ plugins: [plugin('json')] });
  // Built-in targets come after the plugins in the list, and in a Map the later entry of a key
  // wins.
  expect(registry.get('JSON')).toBe(builtInRegistry.get('JSON'));
});
