/*
 * Checks that a merge of two versions against their common one recognises objects that both people
 * have under different ids. The tests build small documents in memory, give both sides and the
 * common version to compareWithBase, and, where the merged model matters, pass its comparison and
 * decisions on to mergeModels. The assertions look at the differences, at the conflicts among
 * them, and at the names of tables, fields and definitions that come out. Several tests run with
 * the sides swapped, since the result must not depend on who merges. The documents shared at the
 * top are only read: variants are made by spreading them.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Document } from '../../model/document.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import { emptyLayout } from '../../model/layout.ts';
import { changeChildren } from '../../modelling/edits/fieldTree.ts';
import { copyDefinitionIntoEntity } from '../../modelling/edits/polyglotItems.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { breakAllLinks } from '../../modelling/polyglot/breakLink.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { deriveOrUpdate } from '../../testing/polyglotShop.ts';
import { compareVersions } from './compareVersions.ts';
import { compareWithBase } from './compareWithBase.ts';
import { mergeModels } from './mergeModels.ts';

const shopOf = (...collections: readonly Entity[]): Document => ({
  model: { id: 'shop', modelName: 'Shop', appTarget: 'MONGODB', collections },
  layout: emptyLayout,
});
/**
 * Column ids contain the owner, so the same table built for two owners has equal names but no id
 * in common: orders('ours', 'id') has the column id 'ours id', and orders('theirs', 'id') has
 * 'theirs id'.
 */
const orders = (owner: string, ...fields: readonly string[]): Entity => ({
  id: owner,
  type: 'object',
  collectionName: 'orders',
  properties: fields.map((name) => ({ id: `${owner} ${name}`, name, type: 'string' })),
});
/**
 * This table is the same in every version and has no properties, which is why expected lists of
 * columns begin with an empty one.
 */
const customers: Entity = { id: 'customers', type: 'object', collectionName: 'customers' };

// Both have added a table under one name, and the merged model has it under the id that it has on our side.
const ours = shopOf(customers, orders('ours', 'id'));
const theirs = shopOf(customers, orders('theirs', 'id'));

// The last entry of each case lists the column names of every table that is left, customers first.
// A deletion therefore leaves [[]], although our side still has the table under its own id.
test.each([
  ['adds a column', shopOf(customers, orders('theirs', 'id', 'total')), [[], ['id', 'total']]],
  ['deletes the table', shopOf(customers), [[]]],
])('nobody is asked when somebody %s that was merged with another one before', (_, theirsNow, expected) => {
  for (const sides of [
    { left: ours, right: theirsNow },
    { left: theirsNow, right: ours },
  ]) {
    // The common version has the table under the id 'theirs', and our side has it under 'ours'.
    // Unless the two are matched, our side seems to have deleted one table and added another.
    const { comparison, decisions } = atOnce(compareWithBase({ target: mongoDbTarget, ...sides }, theirs));
    const { collections = [] } = atOnce(mergeModels(comparison, decisions)).model;

    expect(comparison.differences.filter(({ isConflict }) => isConflict)).toEqual([]);
    expect(collections.map(({ properties = [] }) => properties.map(({ name }) => name))).toEqual(expected);
  }
});

test('a table that two people have added is one for whoever merges, and stays it under another name', () => {
  // The helper also asserts that there are no conflicts, so each merge below checks that too.
  const merge = (left: Document, right: Document, base: Document): Document => {
    const { comparison, decisions } = atOnce(compareWithBase({ target: exampleTarget, left, right }, base));
    expect(comparison.differences.filter(({ isConflict }) => isConflict)).toEqual([]);
    return atOnce(mergeModels(comparison, decisions));
  };
  const merged = merge(ours, theirs, shopOf(customers));
  // Whole documents are compared, ids included, so the id that stays must be the same whichever
  // side is left.
  expect(merge(theirs, ours, shopOf(customers))).toEqual(merged);

  // Only the name of the last table changes, which is orders, as customers comes first. Its id
  // stays the one from the merge.
  const renamed = {
    ...merged,
    model: {
      ...merged.model,
      collections: merged.model.collections!.map((each) =>
        each === merged.model.collections!.at(-1) ? { ...each, collectionName: 'bills' } : each,
      ),
    },
  };
  // The two former versions have the table under different ids, so at least one of them differs
  // from the merged model in both the id and the name of the table.
  for (const before of [ours, theirs]) {
    const entity = before.model.collections![1]!;
    const total = { id: 'total', name: 'total', type: 'string' };
    const extended = shopOf(customers, { ...entity, properties: [...entity.properties!, total] });
    const both = merge(renamed, extended, before);
    expect(merge(extended, renamed, before)).toEqual(both);
    // Two columns are 'id' once and the added 'total'. A third one would mean that 'id' had come
    // in under both of its ids.
    expect(both.model.collections!.map((each) => [each.collectionName, each.properties?.length])).toEqual([
      ['customers', undefined],
      ['bills', 2],
    ]);
    // So an update script renames it, and keeps its rows.
    const { differences } = atOnce(compareVersions({ target: exampleTarget, left: before, right: both }));
    expect(differences.map(({ item, types }) => [item.collectionName ?? item.name, types])).toEqual([
      ['bills', ['modified']],
      ['total', ['added']],
    ]);
  }
});

// Each expected list has the name of a table followed by its columns. Where both spellings mean
// one table, its columns are joined and only the name is in conflict; until somebody answers, the
// merged model has the spelling of the right side.
test.each([
  [exampleTarget, [['orders', 'id', 'total']], ['collectionName']],
  [
    mongoDbTarget,
    [
      ['Orders', 'id'],
      ['orders', 'id', 'total'],
    ],
    [],
  ],
])('where tables are called Orders and orders, $target.link says whether that is one', (target, expected, asked) => {
  const left = shopOf(customers, { ...orders('ours', 'id'), collectionName: 'Orders' });
  const right = shopOf(customers, orders('theirs', 'id', 'total'));
  const { comparison, decisions } = atOnce(compareWithBase({ target, left, right }, shopOf(customers)));
  const { collections = [] } = atOnce(mergeModels(comparison, decisions)).model;

  expect(
    collections.slice(1).map((each) => [each.collectionName, ...each.properties!.map(({ name }) => name)]),
  ).toEqual(expected);
  expect(comparison.differences.flatMap((row) => (row.isConflict ? row.properties.map(({ key }) => key) : []))).toEqual(
    asked,
  );
});

// A definition whose fields are all in the other one is joined with it. In the last case each has
// a field that the other one lacks, 'long' and 'high', so both stay and the right one becomes
// size_1.
test.each([
  ['the same fields', ['long', 'wide'], ['size: long, wide']],
  ['some of the fields', ['wide'], ['size: long, wide']],
  ['other fields', ['wide', 'high'], ['size: long, wide', 'size_1: wide, high']],
])('two people make a definition of one name, and the second one has %s', (_, names, expected) => {
  const defining = (owner: string, fields: readonly string[]): Document => {
    const properties = fields.map((name) => ({ id: `${owner} ${name}`, name, type: 'string' }));
    const size = { id: `${owner} size`, name: 'size', type: 'document', properties };
    const { model, layout } = shopOf(customers);
    return { model: { ...model, definitions: { id: 'block', type: 'definitions', properties: [size] } }, layout };
  };
  const sides = { left: defining('ours', ['long', 'wide']), right: defining('theirs', names) };
  const { comparison, decisions } = atOnce(compareWithBase({ target: mongoDbTarget, ...sides }, shopOf(customers)));
  const { definitions } = atOnce(mergeModels(comparison, decisions)).model;
  const describe = ({ name, properties = [] }: Field): string =>
    `${name}: ${properties.map((each) => each.name).join(', ')}`;
  expect(definitions?.properties?.map(describe)).toEqual(expected);
});

test('of two definitions of one name, an entity keeps the one that it stands for', () => {
  // All definitions made here are called product, so the name can't tell them apart. The entity
  // has the same id on both sides and points by ref and refIdPath to the one called 'used', whose
  // id depends on the owner.
  const deriving = (owner: string, ...names: readonly string[]): Document => {
    const definitions = names.map((name) => ({
      id: `${owner} ${name}`,
      type: 'object',
      collectionName: 'product',
      definitionEntityType: 'collection',
      link: 'source.json',
      ...(name === 'used' && { definitionRefs: [['product']] }),
      properties: [{ id: `${owner} ${name} sku`, name: 'sku', type: 'string' }],
    }));
    const refIdPath = ['shop', 'polyglot', `${owner} used`];
    const product = { id: 'product', collectionName: 'product', type: 'reference', refType: 'vodaravo' } as const;
    const { model, layout } = shopOf(customers, { ...product, ref: `${owner} used`, refIdPath, properties: [] });
    const vodaravoDefinitions = { id: 'polyglot', type: 'definitions', properties: definitions } as const;
    return { model: { ...model, vodaravoDefinitions } as Document['model'], layout };
  };
  // The unused definition comes first, so taking the first one of that name would pair the wrong
  // two.
  const before = deriving('theirs', 'left behind', 'used');
  const request = { target: mongoDbTarget, left: deriving('ours', 'used'), right: before };

  // The left side has no 'left behind' definition, and that isn't listed as a difference either.
  expect(atOnce(compareWithBase(request, before)).comparison.differences).toEqual([]);
});

test('tables of one model whose names differ in case alone stay two, and each finds its own', () => {
  const table = (id: string, collectionName: string, ...fields: readonly string[]): Entity => ({
    id,
    type: 'object',
    collectionName,
    properties: fields.map((name) => ({ id: `${id} ${name}`, name, type: 'string' })),
  });
  // Tables and columns are in opposite order on the two sides and share no ids. Pairing them by
  // position or regardless of case would match Orders with orders, whose columns differ.
  const left = shopOf(customers, table('a', 'Orders', 'Id', 'id'), table('b', 'orders', 'total'));
  const right = shopOf(customers, table('c', 'orders', 'total'), table('d', 'Orders', 'id', 'Id'));
  const { comparison } = atOnce(compareWithBase({ target: exampleTarget, left, right }, shopOf(customers)));
  // The changed order may show up as moves, so those rows are left out. Any other row would mean a
  // wrong pair.
  expect(comparison.differences.filter(({ types }) => !types.includes('moved'))).toEqual([]);
});

test('a derived entity that one person makes independent is the one whose link the other one breaks', () => {
  const target = exampleTarget;
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target) });
  const { id } = model.collections![0]!;
  const broken = changeChildren(breakAllLinks({ target, model }), [id], (fields) =>
    fields.map((field) => (field.name === 'fullName' ? { ...field, name: 'renamed' } : field)),
  );
  // All three versions come from one derived model: the first has the definition copied into the
  // entity, the second has its links broken and a field renamed, and the third is still derived.
  // The order must match the names on the left, and the cast is needed because map returns an
  // array of no fixed length.
  const [one, other, base] = [copyDefinitionIntoEntity(target, model, id), broken, model].map((each) => ({
    model: each,
    layout: emptyLayout,
  })) as [Document, Document, Document];

  for (const sides of [
    { left: one, right: other },
    { left: other, right: one },
  ]) {
    const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, base));
    const { collections } = atOnce(mergeModels(comparison, decisions)).model;
    // Each field is there once, so those of the copy were matched with those of the broken link.
    // The new name wins, as only one side has changed it.
    expect(collections?.[0]?.properties?.map(({ name }) => name)).toEqual(['customerId', 'renamed', 'home']);
  }
});
