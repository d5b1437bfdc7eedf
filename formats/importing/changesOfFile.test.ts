/*
 * Takes a model through a whole round: it is written as a Mongoose script, the script is edited as
 * text, and the result is read and merged back into the model. The edits must reach the right
 * fields without flattening the reference or the alternatives, and merging the same script again
 * must change nothing.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { mergeFile, mergeOrder } from '../../testing/mergeFile.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { readText } from '../../testing/readText.ts';
import { scriptOf } from '../../testing/scriptOf.ts';
import { readMongoose } from '../mongoose/readMongoose.ts';

test('what somebody changes in a Mongoose file changes the fields behind references and in alternatives', async () => {
  const text = { type: 'string' };
  const address = { type: 'object', properties: { street: { ...text, maxLength: 40 }, floor: { type: 'integer' } } };
  const card = { type: 'object', properties: { number: text, size: { type: 'integer' } }, required: ['number'] };
  const cash = { type: 'object', properties: { paid: text } };
  // The address is there twice, once behind the reference "home" and once written out in "flat",
  // so an edit has to arrive in both.
  const known = await mergeOrder(target, getEmptyModel(target), {
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { home: { $ref: '#/definitions/address' }, pay: { oneOf: [card, cash] }, flat: address },
    definitions: { address },
  });
  const script = await scriptOf({ target, model: known, kindKey: 'Mongoose Schema' });
  // The first edit changes each street, the second only the first "paid" found, which is in the
  // second alternative.
  const changed = script
    .replaceAll('"maxlength": 40', '"maxlength": 50, "required": true')
    .replace(/"paid": \{\s+"type": String/, '"paid": { "type": Date');
  const merge = async (model: Model) => {
    const result = await readText(readMongoose, { text: changed, target, model, path: 'order.js' });
    return mergeFile(target, model, { path: 'order.js', format: 'mongoose', result });
  };
  const model = await merge(known);
  const [order] = model.collections!;
  // "home" is still a reference, "pay" still has its two alternatives, and the integers are still
  // integers.
  expect(outlineParts({ collections: [order!], definitions: order!.definitions!.properties! })).toEqual([
    'order { home #address, pay document { oneOf { document { number! string, size integer64 }, document { paid date } } }, flat document { street! string, floor integer64 } }',
    '#address document { street! string, floor integer64 }',
  ]);
  // One match is in "flat" and one in the definition; a third would mean that "home" had got a
  // copy.
  expect(JSON.stringify(order).match(/"maxLength":\d+/g)).toEqual(['"maxLength":50', '"maxLength":50']);
  expect(await merge(model)).toEqual(model);
});
