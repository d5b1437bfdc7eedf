/*
 * Pins down when two names count as one in a database. The same models go through checkAllNames,
 * which puts marks on the items, and findNameFaults, which lists the faults as paths for a script.
 * Two tests share `clients`, so its fields are judged once by a target that ignores letter case
 * and once by one that heeds it. The last test uses findNameFaults alone, with a dialect passed in
 * place of the target's own.
 */
import { expect, test } from 'vitest';
import { jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { WrittenDialect } from '../../config/writtenDialect.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { View } from '../../model/view.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { getConditionalItem } from '../items/newFields.ts';
import { checkAllNames } from './checkAllNames.ts';
import { findNameFaults } from './namesInDatabase.ts';

const text = (id: string, others: Partial<Field> = {}) => field(id, 'string', others);
/**
 * The order of the fields matters: the expected marks are matched by place, and `(7)` is the place
 * of `none` counted from one, with the deactivated `old` included.
 */
const clients = entity('clients', [
  text('mail', { name: 'E-mail', code: 'email' }),
  text('email'),
  text('Phone'),
  text('phone'),
  text('fax'),
  text('old', { name: 'fax', isActivated: false }),
  text('none', { name: '' }),
  field('home', 'object', {
    properties: [text('Zip'), text('zip'), text('street'), text('other', { name: 'street' })],
  }),
]);

test('what the database would get under one name is marked in the model, and named for a script', () => {
  const model = modelOf([clients, entity('old', [], { collectionName: 'Customers', code: 'CLIENTS' })], {
    views: [{ id: 'view', name: 'clients', bucketId: 'sales', properties: [] } as unknown as View],
  });

  const [checked, old] = checkAllNames(exampleTarget, model).collections!;
  expect(old?.quorvelanMeta?.validationErrors).toEqual({ code: 'duplicate' });
  expect(checked?.quorvelanMeta?.validationErrors).toEqual({ collectionName: 'duplicate' });
  // Marks count deactivated fields too, so `fax` and `old` are both duplicates here, while the
  // list for a script below leaves that pair out.
  expect(checked?.properties?.map(({ error }) => error)).toEqual([
    { code: 'duplicate' },
    { name: 'duplicate' },
    { name: 'duplicate' },
    { name: 'duplicate' },
    { name: 'duplicate' },
    { name: 'duplicate' },
    { name: true },
    undefined,
  ]);

  // Tables and views are judged as one list here, so `CLIENTS`, once lowercased, meets both the
  // entity and the view. The model's own names follow in parentheses only where they differ, which
  // is why `street` has none. `Zip` and `zip` lie inside an object column, where case counts, so
  // they are no fault.
  expect(findNameFaults({ target: exampleTarget, model })).toEqual({
    repeated: [
      'sales.clients ("clients", "Customers", "clients")',
      'sales.clients.email ("E-mail", "email")',
      'sales.clients.Phone ("Phone", "phone")',
      'sales.clients.home.street',
    ],
    nameless: ['sales.clients (7)'],
  });
});

test('documents tell letter cases apart', () => {
  const model = modelOf([clients, entity('Clients', [])]);
  expect(findNameFaults({ target: mongoDbTarget, model }).repeated).toEqual([
    'sales.clients.email ("E-mail", "email")',
    'sales.clients.home.street',
  ]);
  // Index 3 is `phone`, which differs from `Phone` for this target.
  expect(checkAllNames(mongoDbTarget, model).collections?.[0]?.properties?.[3]).not.toHaveProperty('error');
});

test('conditionals have no names that could stand twice', () => {
  const model = modelOf([entity('clients', [getConditionalItem(jsonTarget), getConditionalItem(jsonTarget)])]);
  expect(findNameFaults({ target: jsonTarget, model })).toEqual({ repeated: [], nameless: [] });
  expect(checkAllNames(jsonTarget, model)).toEqual(model);
});

test('keys of one schema and indexes of one table have names of their own, as far as the database wants that', () => {
  const keyed = (id: string, others: Partial<Entity> = {}) =>
    entity(id, [text('a')], {
      primaryKey: [{ id: `${id}p`, constraintName: 'PK' }],
      Indxs: [{ id: `${id}i`, indxName: 'i' }],
      ...others,
    });
  const twice = [
    { id: 'one', indxName: 'j' },
    { id: 'two', indxName: 'J' },
    { id: 'off', indxName: 'i', isActivated: false },
  ];
  // The bucket `other` holds a third key named `PK`, which must not be counted with the two in
  // `sales`.
  const model = modelOf([keyed('t'), keyed('u', { Indxs: twice }), keyed('elsewhere', { bucketId: 'other' })], {
    buckets: [
      { id: 'sales', name: 'sales' },
      { id: 'other', name: 'other' },
    ],
  });
  const find = (dialect: WrittenDialect) => findNameFaults({ target: exampleTarget, model, dialect }).repeated;
  // With key names in the schema, both `PK` become `sales.PK` and the owning tables are listed.
  // Index names keep their table in the path, and `j` and `J` are reported by the first spelling.
  expect(find('mssql')).toEqual(['sales.PK ("t", "u")', 'sales.u.j']);
  expect(find('redshift')).toEqual(['sales.u.j']);
});
