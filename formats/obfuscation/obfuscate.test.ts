import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { emptyLayout } from '../../model/layout.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { modelOfDdl, writeDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { obfuscateModel } from './obfuscate.ts';

const salary = { id: 'secretPay', name: 'secretPay', type: 'numeric', mode: 'double', sample: 4711, default: 4712 };
/**
 * Whatever has to vanish contains a telltale word or a number from 4711 to 4717, so one pattern
 * can find it at any depth. The names "model" and "type" are harder: they are also words of the
 * application, which stay in other places.
 */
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
 * This id isn't a generated one, so it counts as a possible name and is scrambled in the layout
 * just as in the model.
 */
const layout = { ...emptyLayout, erd: [{ id: 'secretPeople', x: 5, y: 7, width: 200, height: 90 }] };
const copy = atOnce(obfuscateModel({ model, layout }, target));

test('nothing that a person wrote stays, wherever it stands', () => {
  // The serialized text covers keys as well as values. "type" and "model" are refused only as
  // names, since they may stand elsewhere.
  expect(JSON.stringify(copy)).not.toMatch(/secret|секрет|staff|471\d|"top"|"name":"(type|model)"/i);
});

test('the copy is built like the model, and what named an item names it still', () => {
  const [entity] = copy.model.collections!;
  const [, pay, rank] = entity!.properties!;
  // The numeric enum [4716] loses its only value, and the key has to go with it, because an empty
  // list would allow nothing. The reference must end in the definition's new name, although
  // "model" is among the words that references may keep.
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
  // Numbers in pipelines shrink to their sign, so 4714 becomes 1.
  expect(copy.model.views).toMatchObject([{ viewOn: entity!.id, pipeline: `[{"$match":{"${pay!.name}":{"$gt":1}}}]` }]);
  expect(copy.layout.erd).toEqual([{ ...layout.erd[0], id: entity!.id }]);
});

test('nobody finds a name or an id of the model in the copy, whose script says the same in other words', async () => {
  const read = await modelOfDdl(`CREATE SCHEMA bank;
    CREATE TABLE bank.holder (iban varchar(34) PRIMARY KEY, salary decimal(38,2) CHECK (salary > 0), [date] date,
      made_on date DEFAULT CURRENT_TIMESTAMP, fraud_score AS (salary * 2));
    CREATE TABLE bank.loan (holder_iban varchar(34) REFERENCES bank.holder, status char(1) DEFAULT 'N');
    CREATE VIEW bank.risky AS SELECT h.[date], CONVERT(char(8), h.made_on, 112) AS day,
      CAST(h.made_on AS date) AS begun FROM bank.holder h JOIN bank.loan l ON h.iban = l.holder_iban
      WHERE l.status = 'bad' AND h.[date] > '1999-12-31';`);
  const [holder, loan] = read.collections!;
  // Occurs only under a key that is dropped, so it must disappear and not merely be renewed.
  const former = crypto.randomUUID();
  const noted: Model = {
    ...read,
    id: crypto.randomUUID(),
    quorvelanMeta: { sourceDigests: { [holder!.id]: { iban: 'ibansAid' } }, formerIds: { [loan!.id]: `${former};` } },
    modelSourceMeta: { repository: 'https://bank.example/holder' },
  };
  const box = { id: holder!.id, x: 0, y: 0, width: 9, height: 9 };
  // The id under options joins two ids without a separator, as lines of diagrams do; both halves
  // have to be renewed.
  const layout = {
    ...emptyLayout,
    erd: [box],
    options: [{ id: `${holder!.id}${loan!.id}` }],
    diagramViews: [{ id: crypto.randomUUID(), entities: [box] }],
  };
  const copied = atOnce(obfuscateModel({ model: noted, layout }, exampleTarget));
  const text = JSON.stringify(copied);

  // The quotes around 'bad' matter: its letters are hexadecimal digits, which a new random id may
  // contain by chance.
  expect(text).not.toMatch(/bank|holder|iban|salary|fraud|score|made|loan|status|risky|begun|'bad'|1999/i);
  // Comparing a filtered list with an empty one makes a failure show which ids survived.
  expect([...collectIds([noted, layout]), former].filter((id) => text.includes(id))).toEqual([]);
  const [{ id } = box] = copied.model.collections!;
  // Model and layout must be renewed with the same map of ids, or the boxes would lose their
  // entity.
  expect(copied.layout).toMatchObject({ erd: [{ id }], diagramViews: [{ entities: [{ id }] }] });

  const script = await writeDdl(copied.model);
  expect(script).toMatch(/DATE DEFAULT CURRENT_TIMESTAMP,\s+\[\w+\] AS \((\w+) \* 2\),\s+CHECK \(\1 > 0\)/);
  // The groups are the first alias, the bracketed column, the second alias and the key column. The
  // name made of two others keeps its parts: its end must equal the new name of the key. 112 stays
  // because numbers up to 131 do, while the date turns into 2000-01-01.
  expect(script).toMatch(
    new RegExp(
      String.raw`AS SELECT (\w+)\.(\[\w+\]).*, 112\) AS \w+,\s+CAST\(\1\.\w+ AS date\) AS \w+ ` +
        String.raw`FROM \w+\.\w+ \1 JOIN \w+\.\w+ (\w+) ON \1\.(\w+) = \3\.\w+_\4\s+` +
        String.raw`WHERE \3\.\w+ = '\w+' AND \1\.\2 > '2000-01-01'`,
    ),
  );
});
