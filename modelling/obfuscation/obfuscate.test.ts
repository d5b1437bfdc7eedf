import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { obfuscateModel } from './obfuscate.ts';

/**
 * The name recurs as sharding key, as a key of another tool's data and inside the pipeline text,
 * so one replacement has to fit all these places. Sample and default are dropped, since made-up
 * words can't stand in for numbers.
 */
const salary = { id: 'secretPay', name: 'secretPay', type: 'numeric', mode: 'double', sample: 4711, default: 4712 };
const model: Model = {
  id: 'secretModel',
  appTarget: 'MONGODB',
  modelName: 'Secret staff',
  author: 'Ann Secret',
  sources: [{ path: '/home/secret.sql' }],
  definitions: { id: 'block', properties: [{ id: 'place', name: 'model', type: 'string' }] },
  collections: [
    {
      id: 'secretPeople',
      collectionName: 'Secret people',
      description: 'Секрет 4713',
      validationLevel: 'Strict',
      sharding: { key: 'secretPay' },
      ofAnotherTool: { notes: ['secret'], secretPay: { type: 'secret', most: 4715 } },
      'x-secret-owner': 'Ann',
      quorvelanMeta: { validatorOnServer: { deviations: [{ path: ['$expr'], told: { $gt: ['$secretPay', 4717] } }] } },
      properties: [
        { id: 'key', name: '_id', type: 'objectId' },
        salary,
        { id: 'rank', name: 'type', type: 'string', enum: ['secret', 'top'], default: 'top', pattern: '^secret' },
        {
          id: 'badge',
          name: 'badge',
          type: 'string',
          format: 'secret-badge',
          quorvelanMeta: { untoldType: 'string', mayBeNull: true, namespaceOfType: 'secret' },
        },
        { id: 'grade', name: 'grade', type: 'numeric', enum: [4716] },
        { id: 'part', type: 'document', childType: 'multipleDocument', multipleParentType: 'document' },
        {
          id: 'home',
          type: 'reference',
          refType: 'model',
          $ref: '#model/definitions/model',
          refIdPath: ['secretModel', 'block', 'place'],
        },
      ],
    } as Entity,
  ],
  views: [
    { id: 'rich', name: 'Secret rich', viewOn: 'secretPeople', pipeline: '[{"$match":{"secretPay":{"$gt":4714}}}]' },
  ],
};
/**
 * The id must equal the entity's. It lacks the form of a generated id, so it is replaced here too.
 */
const layout = { ...emptyLayout, erd: [{ id: 'secretPeople', x: 5, y: 7, width: 200, height: 90 }] };
const copy = atOnce(obfuscateModel({ model, layout }, target));

// "top" is sought with its quotes because a longer made-up word may contain these letters. "type"
// and "model" count only as names, since they stay as keys.
test('nothing that a person wrote stays, wherever it stands', () => {
  expect(JSON.stringify(copy)).not.toMatch(/secret|секрет|staff|471\d|"top"|"name":"(type|model)"/i);
});

test('the copy is built like the model, and what named an item names it still', () => {
  const [entity] = copy.model.collections!;
  const [, pay, rank] = entity!.properties!;
  expect(entity).toMatchObject({
    validationLevel: 'Strict',
    quorvelanMeta: {},
    sharding: { key: pay!.name },
    properties: [
      { name: '_id' },
      { type: 'numeric', mode: 'double' },
      { enum: [expect.any(String), rank!.default] },
      { type: 'string', quorvelanMeta: { untoldType: 'string', mayBeNull: true } },
      expect.not.objectContaining({ enum: [] }),
      { childType: 'multipleDocument', multipleParentType: 'document' },
      { $ref: `#model/definitions/${copy.model.definitions!.properties![0]!.name}` },
    ],
  });
  // The pipeline is parsed as JSON: operators stay, the field name changes, and 4714 shrinks to
  // its sign, 1.
  expect(copy.model.views).toMatchObject([{ viewOn: entity!.id, pipeline: `[{"$match":{"${pay!.name}":{"$gt":1}}}]` }]);
  expect(copy.layout.erd).toEqual([{ ...layout.erd[0], id: entity!.id }]);
});
