import { expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { copyExternalItem } from './copyItem.ts';

test('a copy for a target without choices has the fields of all alternatives', () => {
  const properties = ['card', 'iban'].map((name) =>
    field(`by ${name}`, 'document', { subschema: true, properties: [field(name, 'string', { required: true })] }),
  );
  const either = field('either', 'choice', { choice: 'oneOf', properties });
  const payment = field('payment', 'document', { properties: [field('id', 'string'), either] });
  const file = {
    filePath: 'shop.json',
    typeOfJson: 'quorvelanSchema',
    target: jsonTarget,
    jsonData: modelOf([entity('orders', [payment])]),
  } as const;

  const copy = copyExternalItem({
    file,
    item: payment,
    target: exampleTarget,
    files: { models: new Map(), failures: new Map() },
    id: 'copy',
  });
  expect(copy.field.properties?.map(({ name, required }) => [name, required])).toEqual([
    ['id', undefined],
    ['card', false],
    ['iban', false],
  ]);
});
