import { expect, test } from 'vitest';
import { filterConfig } from './filterConfig.ts';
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

  expect(shown.map(({ fieldKeyword, disabled }) => [fieldKeyword, disabled])).toEqual([
    ['port', undefined],
    ['key', false],
    ['id', true],
  ]);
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
  expect(optionsFor({ collation: { locale: 'en' } })).toEqual([]);
  expect(optionsFor({})).toBeUndefined();
});

test('marks a coupled name whose partner is not there', () => {
  const name: PropertyDescriptor = { fieldKeyword: 'name', fieldType: 'coupled', coupledBy: 'namingConvention' };
  const code: PropertyDescriptor = { fieldKeyword: 'code', fieldType: 'coupled', coupledBy: 'namingConvention' };
  const plainName: PropertyDescriptor = { fieldKeyword: 'name', fieldType: 'text' };

  expect(filterConfig({ descriptors: [name, code], item: {} })).toEqual([name, code]);
  expect(filterConfig({ descriptors: [plainName, code], item: {} })).toEqual([plainName, { ...code, isAlone: true }]);
});
