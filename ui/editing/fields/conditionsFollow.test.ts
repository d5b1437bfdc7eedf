/*
 * Checks that conditions of a JSON schema keep their meaning when a field that they test is moved.
 * Each run builds a model from a schema, moves fields in a window store with
 * `cutPasteDroppedFields`, and then looks at the resulting model or toast. The first test judges
 * by behaviour: it writes the schema before and after the move and compares which sample documents
 * pass. The second reads the toast that names the conditions lost in a move.
 */
import { expect, test } from 'vitest';
import { convertEntityToJsonSchema } from '../../../formats/jsonSchema/writeSchema.ts';
import type { JsonSchema } from '../../../formats/jsonSchema/jsonSchema.ts';
import type { IdPath } from '../../../model/ids.ts';
import { emptyLayout } from '../../../model/layout.ts';
import type { Model } from '../../../model/model.ts';
import { modelOfSchema } from '../../../testing/exampleSchemas.ts';
import { findViolations } from '../../../workers/sampleWorker/findViolations.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore } from '../../store/store.ts';
import { cutPasteDroppedFields } from './moveFields.ts';

/**
 * `required` matters here: `properties` alone also accepts an object without `weight`, so a parcel
 * with no weight would count as heavy.
 */
const isHeavy = { properties: { weight: { const: 'heavy' } }, required: ['weight'] };
// oxlint-disable-next-line unicorn/no-thenable -- a keyword of JSON Schema
const heavyNeedsNote = { if: isHeavy, then: { required: ['note'] }, else: { required: ['unit'] } };

/** Parcels with and without each of the fields, in which "weight" stands in the object or below "size". */
const documents = [[], ['light'], ['heavy']].flatMap(([weight]) =>
  [{}, { unit: 'kg' }, { note: 'x' }, { unit: 'kg', note: 'x' }].flatMap((others) =>
    [{}, { size: {} }].map((size) => ({
      before: { ...others, ...size, ...(weight && { weight }) },
      after: { ...others, ...size, ...(weight && { size: { weight } }) },
    })),
  ),
);

/**
 * `services` is an empty object, so whatever is dispatched here has to manage without window
 * services.
 */
const open = (mainModel: Model) =>
  createWindowStore({
    services: {} as WindowServices,
    isChecked: true,
    preloadedState: { mainModel, layout: emptyLayout },
  });

// Each rule is spread into the root of the schema below. In the last one exactly one branch of
// `oneOf` may hold, so a parcel with both `unit` and `note` is refused, while one with only `unit`
// passes unless its weight is heavy.
test.each<[string, JsonSchema]>([
  ['a condition', heavyNeedsNote],
  // oxlint-disable-next-line unicorn/no-thenable -- a keyword of JSON Schema
  ['what follows from one', { if: { required: ['unit'] }, then: isHeavy }],
  ['a condition in an alternative', { allOf: [heavyNeedsNote, { required: ['unit'] }] }],
  [
    'an alternative in an alternative',
    { oneOf: [{ anyOf: [isHeavy, { required: ['note'] }] }, { required: ['unit'] }] },
  ],
])(
  '%s accepts the same after its field has moved into another object, and is the former one when that is back',
  (_, rule) => {
    const text = { type: 'string' };
    const { target, model, collection } = modelOfSchema({
      type: 'object',
      properties: { weight: text, unit: text, note: text, size: { type: 'object', properties: { width: text } } },
      ...rule,
    });
    // Takes only the entity from the model it is given; target and model stay those of the
    // example.
    const writeSchema = ({ collections }: Model) =>
      convertEntityToJsonSchema({ target, model, collection: collections![0]! });
    // Returns whole documents, not the version tested, so that the lists for `before` and `after`
    // can be compared directly.
    const listAccepted = (schema: JsonSchema, version: 'before' | 'after') =>
      documents.filter((document) => findViolations({ schema, data: document[version] }).length === 0);
    const { dispatch, getState } = open(model);
    const [weight, size] = ['weight', 'size'].map(
      (name) => collection.properties!.find((each) => each.name === name)!.id,
    );
    const object = [collection.id, size!];

    dispatch(cutPasteDroppedFields({ paths: [[collection.id, weight!]], targetPath: object }));
    const accepted = listAccepted(writeSchema(model), 'before');
    // Guards against an empty comparison: a schema that accepts nothing, or everything, would
    // agree with itself even if the condition were lost. By the first rule 12 of the 24 documents
    // pass: 4 heavy ones with a note and 8 others with a unit.
    expect(accepted.length).toBeGreaterThan(0);
    expect(accepted.length).toBeLessThan(documents.length);
    expect(listAccepted(writeSchema(getState().mainModel), 'after')).toEqual(accepted);

    // The field is now found below `size`. Index 0 puts it back where it stood, first among the
    // properties.
    dispatch(cutPasteDroppedFields({ paths: [[...object, weight!]], targetPath: [collection.id], targetIndex: 0 }));
    expect(writeSchema(getState().mainModel)).toEqual(writeSchema(model));
  },
);

test('a condition is named that has gone with the only field that it asked for, and no other', () => {
  const text = { type: 'string' };
  const object = { type: 'object' };
  const { model, collection } = modelOfSchema({
    ...object,
    title: 'parcels',
    properties: { weight: text, unit: text, note: text, size: object, sizes: { type: 'array', items: object } },
    ...heavyNeedsNote,
  });
  const others = { ...collection, id: 'others', collectionName: 'others', properties: [] };
  const find = (name: string): IdPath => [collection.id, collection.properties!.find((each) => each.name === name)!.id];
  // The path of the array's item, one level below `sizes`. A condition on the parcel can't follow
  // a field there, since each parcel may have many items.
  const item = [...find('sizes'), collection.properties!.find(({ name }) => name === 'sizes')!.properties![0]!.id];
  // Opens a new store for each move, so that every move starts from the same model and the toast
  // read is its own.
  const move = (name: string, targetPath: IdPath) => {
    const { dispatch, getState } = open({ ...model, collections: [collection, others] });
    dispatch(cutPasteDroppedFields({ paths: [find(name)], targetPath }));
    return getState().toast.text;
  };

  const notice = 'These conditions asked only for what you have moved, and are gone: parcels: if weight';
  expect([move('weight', ['others']), move('weight', item)]).toEqual([notice, notice]);
  // Inside `size` the weight can still be tested from the parcel. `unit` is only demanded by the
  // `else` branch, so the condition on `weight` outlives its move.
  expect([move('weight', find('size')), move('unit', ['others'])]).toEqual(['', '']);
});
