import { expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import { buildTarget } from '../../config/plugins/buildTarget.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { adaptModelJsonFieldTypesToVarchar, convertType } from './compatibleTypes.ts';

const city: Field = { id: 'city', type: 'jsonString', name: 'city' };

test('a field becomes one of the type that its own names, or of the default type', () => {
  const fieldTypesDescriptions = { array: { compatibleWith: { type: 'object', minProperties: 1 } } };
  const target: TargetConfigs = {
    ...jsonTarget,
    fieldConfiguration: { ...jsonTarget.fieldConfiguration, fieldTypesDescriptions },
  };

  expect(convertType(target, { id: 'list', type: 'array', name: 'list', properties: [city] })).toMatchObject({
    id: 'list',
    name: 'list',
    childType: 'object',
    minProperties: 1,
    properties: [city],
  });
  expect(convertType(target, { id: 'size', type: 'number', name: 'size' })).toMatchObject({ type: 'string' });
});

test('JSON can be kept in columns of text, and what is in it stays known', async () => {
  const target = buildTarget({
    package: { name: 'Columns' },
    types: {
      char: { name: 'char', defaultValues: { mode: 'varchar' }, mode: [{ name: 'varchar' }, { name: 'nvarchar' }] },
      json: { name: 'json', parentType: 'document', defaultValues: {}, jsonType: { jsonRoot: true } },
    },
  });
  const address: Field = { id: 'a', type: 'document', childType: 'json', subtype: 'object', properties: [city] };
  const modelOf = (...properties: Field[]): Model => ({
    id: 'model',
    appTarget: 'COLUMNS',
    modelName: '',
    collections: [{ id: 'person', collectionName: 'person', properties }],
  });

  const { mainModel, isChanged } = await adaptModelJsonFieldTypesToVarchar(target, modelOf(address));

  expect(isChanged).toBe(true);
  expect(mainModel.collections?.[0]?.properties).toMatchObject([
    { ...address, childType: 'char', mode: 'nvarchar', hasMaxLength: true },
  ]);
  expect((await adaptModelJsonFieldTypesToVarchar(target, modelOf(city))).isChanged).toBe(false);
});
