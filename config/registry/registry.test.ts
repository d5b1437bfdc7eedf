/*
 * Covers the registry of targets, the conversion of name patterns to and from JSON, and the
 * snippets that fill a new entity. The registry tests share one plugin target, a copy of the JSON
 * target under its own link, so that adding it extends the built-in list instead of replacing an
 * entry.
 */
import { expect, test } from 'vitest';
import { jsonTarget } from '../builtInTargets.ts';
import type { TargetConfigs } from '../target.ts';
import { deserializeTarget, deserializeValidation, serializeTarget } from './serializeTarget.ts';
import { getSnippetByType, getSnippetFields } from './snippets.ts';
import { builtInRegistry, getConfigsByTarget, setConfigsByTarget } from './targetRegistry.ts';

const plugin: TargetConfigs = { ...jsonTarget, target: { link: 'SHOP', name: 'Shop' } };

test('a target that comes again takes the place of its older configuration', () => {
  const newer = { ...plugin, target: { link: 'SHOP', name: 'Shop 2' } };
  const registry = setConfigsByTarget(setConfigsByTarget(builtInRegistry, plugin), newer);

  expect([...registry.values()].map(({ target }) => target.name)).toEqual([
    'JSON',
    'MongoDB',
    'DynamoDB',
    'Couchbase',
    'Vodaravo',
    'Shop 2',
  ]);
  // Adding a target returns another registry, so the built-in one still doesn't know the link.
  expect(getConfigsByTarget(registry, 'SHOP')).toBe(newer);
  expect(getConfigsByTarget(builtInRegistry, 'SHOP')).toBeUndefined();
});

test('reads patterns as plugins write them', () => {
  // Only the pattern with a flag has to become a `RegExp`. The second merely loses its enclosing
  // slashes and keeps the inner one, and the third has none to lose.
  const validationRegularExpressions = { name: '/^a+$/i', code: '/^a/b$/', date: '^\\d+$' };
  expect(deserializeValidation({ validationRegularExpressions }).validationRegularExpressions).toEqual({
    name: /^a+$/i,
    code: '^a/b$',
    date: '^\\d+$',
  });
});

test('a configuration that went through JSON checks the same names', () => {
  // `JSON.stringify` alone would turn a `RegExp` into an empty object, so serializing has to keep
  // both source and flags.
  const validationConfigJSON = { validationRegularExpressions: { name: /^a\/b$/i, code: /^x$/ } };
  const stored = JSON.stringify(serializeTarget({ ...plugin, validationConfigJSON }));
  const patterns = deserializeTarget(JSON.parse(stored)).validationConfigJSON.validationRegularExpressions ?? {};

  // `new RegExp` takes text as well as a `RegExp`, whose flags it keeps. A lost pattern would
  // become an empty one that matches everything, which the expected `false` for "X" would reveal.
  const matches = (name: string, text: string) => new RegExp(patterns[name] ?? '').test(text);
  expect([matches('name', 'A/B'), matches('code', 'x'), matches('code', 'X')]).toEqual([true, true, false]);
});

test('a snippet gives an entity the fields that fit it', () => {
  const target = {
    fieldConfiguration: {
      ...jsonTarget.fieldConfiguration,
      structure: {
        object: [
          {
            fieldKeyword: 'subType',
            fieldType: 'select',
            options: [{ name: 'Point', value: 'Point', snippet: 'point' }],
          },
        ],
      },
    },
    snippetConfigJSON: {
      point: {
        properties: [
          { name: 'position', type: 'object', properties: [{ name: 'x', type: 'number' }] },
          { name: 'height', type: 'number', dependency: { key: 'hasHeight', value: true } },
        ],
      },
    },
  };
  // The subtype leads to the option "Point", whose `snippet` is the key in `snippetConfigJSON`.
  const point = getSnippetByType({ target, type: 'object', subtype: 'Point' });

  expect(getSnippetByType({ target, type: 'object' })).toEqual({});
  // Without `hasHeight` the dependency of `height` isn't met, so only `position` remains, with its
  // nested field.
  expect(getSnippetFields({ snippet: point, entity: {} })).toEqual([
    { name: 'position', type: 'object', properties: [{ name: 'x', type: 'number' }] },
  ]);
  expect(getSnippetFields({ snippet: point, entity: { hasHeight: true } })).toHaveLength(2);
});
