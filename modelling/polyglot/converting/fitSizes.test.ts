/*
 * Tests which sizes and types columns get when a target model is derived from a polyglot one, and
 * which they keep when it is derived again. Each test builds tables, derives a model from them,
 * and compares the column types in the DDL script written from it. Foreign keys matter throughout,
 * since a referring column takes its type from the key.
 */
import { expect, test } from 'vitest';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import { mapFields } from '../../../model/mapFields.ts';
import type { Model } from '../../../model/model.ts';
import { omit } from '../../../model/objects.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import { writeDdl } from '../../../testing/exampleDdl.ts';
import { deriveOrUpdate, polyglotShop, table, text } from '../../../testing/polyglotShop.ts';
import { changeField } from '../../edits/fieldTree.ts';
import { getEmptyModel } from '../../items/newEntities.ts';
import { followKeyTypes } from '../../relationships/followKeys.ts';

const price = (id: string): Field => ({ id, name: id, type: 'number', mode: 'decimal' });
const whole = (id: string, mode: string): Field => ({ id, name: id, type: 'numeric', childType: 'integer', mode });
const customer = [
  text('customer', { primaryKey: true }),
  text('about'),
  text('code', { length: 20 }),
  price('balance'),
];
const order = [text('buyer'), text('remark'), price('total')];

/**
 * `model` is the state to update: an empty model for a first derivation, or an earlier result. The
 * relationship is added when there are several tables and expects the ids `customers` and
 * `orders`.
 */
const derive = (model: Model, ...collections: readonly Entity[]): Model => {
  const bought = {
    ...polyglotShop.relationships![0]!,
    parentField: [['customers', 'customer']],
    childField: [['orders', 'buyer']],
  };
  const relationships = collections.length > 1 ? [bought] : [];
  const polyglotModel = { ...polyglotShop, collections, relationships, views: [] };
  return deriveOrUpdate({ target, model, polyglotModel }).model;
};

/**
 * Reads name and type from lines that start with a tab and a bracketed name, and ignores what
 * follows the type. A line with `[code] VARCHAR(20) NOT NULL` gives `code VARCHAR(20)`.
 */
const listTypes = async (model: Model): Promise<string> =>
  [...(await writeDdl(model)).matchAll(/^\t\[(\w+)\] (\w+(?:\([\w,]+\))?)/gm)]
    .map(([, name, type]) => `${name} ${type}`)
    .join(', ');

test('a derived column without a size gets the one that it would get from a script', async () => {
  const model = derive(getEmptyModel(target), table('customers', customer), table('orders', order));
  expect(await listTypes(model)).toBe(
    'customer VARCHAR(900), about VARCHAR(MAX), code VARCHAR(20), balance DECIMAL(38,10), ' +
      'buyer VARCHAR(900), remark VARCHAR(MAX), total DECIMAL(38,10)',
  );
});

test('columns that were derived with another size keep it, and new ones that refer to them get it', async () => {
  const derived = derive(getEmptyModel(target), table('customers', customer));
  // Imitates a model with other sizes: `balance` loses its scale and the texts get 255, except
  // `code`, which has a length of its own.
  const earlier = mapFields(derived, (field): Field => {
    if (field.name === 'balance') return { ...omit(field, ['scale']), precision: 18 };
    return field.name === 'code' ? field : { ...omit(field, ['hasMaxLength']), length: 255 };
  });
  const updated = derive(earlier, table('customers', [...customer, text('phone')]), table('orders', order));
  expect(await listTypes(updated)).toBe(
    'customer VARCHAR(255), about VARCHAR(255), code VARCHAR(20), balance DECIMAL(18), phone VARCHAR(MAX), ' +
      'buyer VARCHAR(255), remark VARCHAR(MAX), total DECIMAL(38,10)',
  );
  // `toBe` compares identity, so deriving again without a change must return the very same model.
  expect(derive(updated, table('customers', [...customer, text('phone')]), table('orders', order))).toBe(updated);
});

test('both ends of a new foreign key get a type that holds the values of both, unless a column is in use', async () => {
  const [customers, orders] = [
    table('customers', [whole('customer', 'int')]),
    table('orders', [whole('buyer', 'bigint')]),
  ] as const;
  const derived = derive(getEmptyModel(target), customers, orders);
  expect(await listTypes(derived)).toBe('customer BIGINT, buyer BIGINT');
  expect(derive(derived, customers, orders)).toBe(derived);

  // Here `customer` exists as INT before anything refers to it, so it must stay, though `buyer` is
  // wider.
  const inUse = derive(getEmptyModel(target), customers);
  expect(await listTypes(derive(inUse, customers, orders))).toBe('customer INT, buyer BIGINT');
});

test('a derived text of any length that becomes a key gets a length', async () => {
  const derived = derive(getEmptyModel(target), table('customers', [text('code')]));
  const { id = '', ref = '' } = derived.collections![0]!;
  // The path leads from the collection through its `ref` to the field, as the derived collection
  // refers to its content instead of holding it.
  const edited = changeField(derived, [id, ref, 'code'], (field) => ({ ...field, primaryKey: true }));
  const { model } = followKeyTypes({ target, model: edited }, derived);

  expect([await listTypes(derived), await listTypes(model)]).toEqual(['code VARCHAR(MAX)', 'code VARCHAR(900)']);
});
