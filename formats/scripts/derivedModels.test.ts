/*
 * Checks the scripts of derived models. The first test compares each one with the script of the
 * same model after all its links are broken, for several targets and their kinds of scripts. The
 * second changes a shared definition through one of the two fields that refer to it, and reads the
 * JSON Schema.
 */
import { expect, test } from 'vitest';
import { couchbaseTarget, dynamoDbTarget, jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { breakAllLinks } from '../../modelling/polyglot/breakLink.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { polyglotShop, deriveOrUpdate, text } from '../../testing/polyglotShop.ts';
import { scriptOf } from '../../testing/scriptOf.ts';
import { removeScriptHeader } from './generationOptions.ts';
import { listKinds } from './kinds.ts';

const choices = [jsonTarget, mongoDbTarget, dynamoDbTarget, couchbaseTarget, exampleTarget].flatMap((target) =>
  listKinds(target)
    // Samples follow from ids, and a plugin's code needs a worker.
    .filter((kindKey) => !/Document|Plugin|dbt/i.test(kindKey))
    .map((kindKey) => ({ link: target.target.link, target, kindKey })),
);

test.each(choices)(
  'a derived $link model gives the $kindKey of one that has all for its own',
  async ({ target, kindKey }) => {
    // The model starts empty, so what it has comes from the derivation.
    const { model } = deriveOrUpdate({ target, model: getEmptyModel(target) });
    // The header tells the time.
    const write = async (written: typeof model) =>
      removeScriptHeader(await scriptOf({ target, kindKey, model: written }, { level: 'model' }));

    // Both sides go through the same writer, so a difference means that something was resolved
    // differently through the links.
    expect(await write(model)).toBe(await write(breakAllLinks({ target, model })));
  },
);

test('what one field has changed of a definition that its derived entity has for itself is in its schema', async () => {
  // Both fields refer to the same definition, and the path leads to it by ids: the entity, its
  // definitions, then `contact`.
  const refer = (id: string): Field => ({
    id,
    name: id,
    type: 'reference',
    refType: 'internal',
    ref: 'contact',
    refIdPath: ['orders', 'own', 'contact'],
  });
  const contact = { id: 'contact', name: 'contact', type: 'document', properties: [text('mail'), text('fax')] };
  const orders: Entity = {
    id: 'orders',
    collectionName: 'orders',
    properties: [refer('sender'), refer('payer')],
    definitions: { id: 'own', type: 'definitions', properties: [contact] },
  };
  const polyglotModel = { ...polyglotShop, collections: [orders], relationships: [], views: [] };
  const { model } = deriveOrUpdate({ target: mongoDbTarget, model: getEmptyModel(mongoDbTarget), polyglotModel });
  // Within the definition, `mail` gets another name and `fax` is removed.
  const referenceDiff = {
    properties: [
      { id: 'mail', name: 'email' },
      { id: 'fax', referenceDiffDeleted: true },
    ],
  };
  // The change is stored on the entity under the id of `payer`, with the inner `referenceDiff` for
  // what lies behind the reference. The definition itself isn't touched, nor is `sender`.
  const changed = {
    ...model,
    collections: model.collections?.map((entity) => ({
      ...entity,
      referenceDiff: { properties: [{ id: 'payer', referenceDiff }] },
    })),
  };

  const schema = JSON.parse(
    await scriptOf({ target: mongoDbTarget, kindKey: 'JSON Schema', model: changed }),
  ) as object;
  // `sender` can still point to the shared definition, which keeps `mail` and `fax`. `payer` no
  // longer matches it, so its properties are written in place, with `email` for `mail`.
  expect(schema).toMatchObject({
    properties: { sender: { $ref: '#/definitions/contact' }, payer: { properties: { email: { type: 'string' } } } },
    definitions: { contact: { properties: { mail: {}, fax: {} } } },
  });
});
