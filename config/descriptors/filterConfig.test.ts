/*
 * Checks which descriptors are left for an item, and how their choices, disabled states and
 * pairing are worked out. Each test writes small descriptors, passes them with an item and looks
 * at the returned ones. Comparing by identity or reusing a descriptor across calls shows where the
 * code returns the given object and where it makes a copy.
 */
import { expect, test } from 'vitest';
import { filterConfig, getConfigByFieldKeywords } from './filterConfig.ts';
import type { PropertyDescriptor } from './propertyDescriptor.ts';

test('shows what applies to the item, and disables what the item rules out', () => {
  const descriptors: readonly PropertyDescriptor[] = [
    { fieldKeyword: 'metadata', fieldType: 'block', hidden: true },
    { fieldKeyword: 'port', fieldType: 'text', dependency: { key: 'hasPort', value: true } },
    { fieldKeyword: 'host', fieldType: 'text', dependency: { key: 'hasPort', value: false } },
    { fieldKeyword: 'key', fieldType: 'text', disabled: true, disabledOnCondition: { key: 'local', value: true } },
    { fieldKeyword: 'id', fieldType: 'text', disabled: true, disabledOnCondition: [] },
  ];

  const shown = filterConfig({ descriptors, item: { hasPort: true } });

  // `key` turns from disabled to enabled because its condition fails for an item without `local`.
  // The empty condition of `id` is ignored, so its fixed state stays; evaluated as a list without
  // elements, it would fail and enable the property.
  expect(shown.map(({ fieldKeyword, disabled }) => [fieldKeyword, disabled])).toEqual([
    ['port', undefined],
    ['key', false],
    ['id', true],
  ]);
});

test('finds the one of several properties of a keyword that applies to the item', () => {
  const name: PropertyDescriptor = { fieldKeyword: 'name', fieldType: 'text' };
  const keys = (kind: string, structure: readonly PropertyDescriptor[]): PropertyDescriptor => {
    return { fieldKeyword: 'keys', fieldType: 'group', dependency: { key: 'kind', value: kind }, structure };
  };
  const request = { descriptors: [keys('hash', []), keys('range', [name])], item: { kind: 'range' } };

  expect(getConfigByFieldKeywords(request, ['keys', 'name'])).toBe(name);
  // `name` has no structure, so the search ends there and the rest of the path is dropped.
  expect(getConfigByFieldKeywords(request, ['keys', 'name', 'more'])).toBe(name);
  // For 'hash', the first `keys` is chosen. Its structure is empty but present, so the search goes
  // on inside it and finds nothing, rather than returning `keys`.
  expect(getConfigByFieldKeywords({ ...request, item: { kind: 'hash' } }, ['keys', 'name'])).toBeUndefined();
});

test('offers the choices that another property allows, and leaves the shared descriptor untouched', () => {
  const variant: PropertyDescriptor = {
    fieldKeyword: 'variant',
    fieldType: 'select',
    parentObject: 'collation',
    dependencyOptionsParameter: 'locale',
    dependencyOptions: { ar: ['null', 'compat'] },
  };
  const optionsFor = (item: object) => filterConfig({ descriptors: [variant], item })[0]?.options;

  expect(optionsFor({ collation: { locale: 'ar' } })).toEqual(['null', 'compat']);
  // A locale without an entry gives an empty list, which differs from the case below: without a
  // `collation` record the descriptor comes back as it is. Its options are still undefined there,
  // although two earlier calls have set some on their copies.
  expect(optionsFor({ collation: { locale: 'en' } })).toEqual([]);
  expect(optionsFor({})).toBeUndefined();
});

test('marks a coupled name whose partner is not there', () => {
  const name: PropertyDescriptor = { fieldKeyword: 'name', fieldType: 'coupled', coupledBy: 'namingConvention' };
  const code: PropertyDescriptor = { fieldKeyword: 'code', fieldType: 'coupled', coupledBy: 'namingConvention' };
  const plainName: PropertyDescriptor = { fieldKeyword: 'name', fieldType: 'text' };

  expect(filterConfig({ descriptors: [name, code], item: {} })).toEqual([name, code]);
  // Only descriptors of type 'coupled' count as partners. The plain `name` has the same keyword
  // but another type, so `code` is the only one in its group and is marked.
  expect(filterConfig({ descriptors: [plainName, code], item: {} })).toEqual([plainName, { ...code, isAlone: true }]);
});
