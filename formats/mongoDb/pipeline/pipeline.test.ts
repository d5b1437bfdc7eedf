/*
 * Checks the way from the text of a pipeline to the fields of a view, and back to a pipeline after
 * an edit. `read` turns stages into a view on `orders`, `edit` passes changed fields through the
 * update of a model, and `outline` shortens fields to a line that can be compared. Tables of cases
 * come first for reading, then for editing; single tests deal with scripts, links to other
 * collections, patterns, long numbers and definitions. A test that needs other collections spreads
 * the shared model or builds its own, so the shared one stays unchanged.
 */
import { describe, expect, it } from 'vitest';
import { atOnce } from '../../../common/breathe.ts';
import { mongoDbTarget as target } from '../../../config/builtInTargets.ts';
import type { Field } from '../../../model/field.ts';
import type { View } from '../../../model/view.ts';
import { changeField } from '../../../modelling/edits/fieldTree.ts';
import { entity, field, itemOf, modelOf } from '../../../testing/documentModels.ts';
import { print } from '../../writing/javaScript.ts';
import { completeViews } from './completeViews.ts';
import { createLookup } from './readPipeline.ts';
import { updatePipelinesAfterEdit } from './updatePipelinesAfterEdit.ts';
import { generateViewFromPipeline, updateView } from './updateView.ts';
import { writeScriptStages } from './writePipeline.ts';

const address = field('address', 'document', { properties: [field('city', 'string')] });
const lines = field('lines', 'array', {
  properties: [itemOf('line', 'document', { properties: [field('price', 'numeric'), field('article', 'string')] })],
});
/**
 * A reference into the definitions of the model, so a path such as `to.city` has to be followed
 * through `address`; the field has no members of its own.
 */
const to = field('to', 'reference', {
  refType: 'model',
  ref: 'address',
  refIdPath: ['model', 'definitions', 'address'],
});
const model = modelOf(
  [
    entity('orders', [field('_id', 'objectId'), field('at', 'date'), to, lines]),
    entity('buyers', [field('name', 'string'), field('age', 'numeric')]),
  ],
  { definitions: { id: 'definitions', properties: [address] } },
);
/**
 * The constant is named like the stage, so `{ $lookup }` in the cases below is a complete stage.
 * Its result replaces nothing that the model knows, since `orders` has no field `buyer` there.
 */
const $lookup = { from: 'buyers', localField: 'buyer', foreignField: '_id', as: 'buyer' };

/**
 * The text is indented by one space, while a pipeline that is written anew comes out compact. A
 * test that compares whole views therefore notices when a pipeline is rewritten without need.
 */
const read = (stages: readonly object[]): View =>
  generateViewFromPipeline({
    target,
    model,
    view: { id: 'view', name: 'view', viewOn: 'orders', pipeline: JSON.stringify(stages, undefined, 1) },
  });

/** As if a person had edited the view's fields. */
const edit = (view: View, properties: readonly Field[] = []): View =>
  updatePipelinesAfterEdit({
    target,
    model: { ...model, views: [{ ...view, properties }] },
    before: { ...model, views: [view] },
  }).views![0]!;

/**
 * A linked field is shown as its name and the last id of its path, a computed one as its name and
 * type. Items of an array have no name, so a list of a linked date and a number reads `pair[=at
 * :numeric]`.
 */
const outline = (fields: readonly Field[] = []): string =>
  fields
    .map(({ name = '', type, refIdPath, properties }) => {
      if (refIdPath) return `${name}=${refIdPath.at(-1)}`;
      return type === 'array'
        ? `${name}[${outline(properties)}]`
        : type === 'document'
          ? `${name}{${outline(properties)}}`
          : `${name}:${type}`;
    })
    .join(' ');

// Each case gives the stages and the outline expected from them. A field that the model doesn't
// know, such as `lost: 1`, is expected as a string, and `_id` appears wherever the stages don't
// leave it out.
describe.each<[readonly object[], string]>([
  [[{ $match: { at: 1 } }], '_id=_id at=at to=to lines=lines'],
  [
    [{ $project: { town: '$to.city', at: 1, kind: 'order', lost: 1 } }],
    '_id=_id town=city at=at kind:string lost:string',
  ],
  [
    [{ $project: { _id: 0, 'lines.price': 1, to: { city: true } } }, { $limit: 1 }],
    'lines[{price=price}] to{city=city}',
  ],
  [[{ $unset: ['_id', 'lines.price'] }, { $project: { to: 0 } }], 'at=at lines[{article=article}]'],
  [[{ $project: { pair: ['$at', 1], year: { $year: '$at' } } }], '_id=_id pair[=at :numeric] year:numeric'],
  [[{ $lookup }, { $project: { buyer: 1 } }], '_id=_id buyer[{name=name age=age}]'],
  [[{ $lookup }, { $unwind: '$buyer' }, { $project: { _id: 0, who: '$buyer.name' } }], 'who=name'],
  [
    [
      { $unwind: '$lines' },
      { $group: { _id: '$lines.article', sum: { $sum: '$lines.price' }, last: { $max: '$at' } } },
    ],
    '_id=article sum:numeric last:date',
  ],
  [[{ $facet: { all: [{ $count: 'orders' }] } }], 'all[{orders:numeric}]'],
  [[{ $replaceWith: '$to' }, { $set: { near: true } }], 'city=city near:boolean'],
])('%j', (stages, fields) => {
  it(`gives ${fields}, and stays as it was typed`, () => {
    const view = read(stages);

    expect(outline(view.properties)).toBe(fields);
    // Handing back the same fields must return an equal view, including the exact text of the
    // pipeline.
    expect(edit(view, view.properties)).toEqual(view);
  });

  it('follows when each field gets another name', () => {
    // Adds a 2 to each name at every depth, so `at` becomes `at2`. Items of arrays have no name
    // and get none, but their members are renamed.
    const renameAll = (list: readonly Field[] = []): readonly Field[] =>
      list.map((each) => ({
        ...each,
        ...(each.name && { name: `${each.name}2` }),
        ...(each.properties && { properties: renameAll(each.properties) }),
      }));
    const view = read(stages);
    const properties = renameAll(view.properties);
    // The fields are emptied before the edited pipeline is read again, so the new names can't come
    // from the list that was passed in. They have to be in the stages.
    const again = generateViewFromPipeline({ target, model, view: { ...edit(view, properties), properties: [] } });

    expect(outline(again.properties)).toBe(outline(properties));
  });
});

it('drops a lookup with its field, and keeps the stages that choose documents', () => {
  const view = read([{ $match: { paid: true } }, { $lookup }, { $project: { at: 1, buyer: 1 } }, { $limit: 5 }]);
  // The view shows `_id`, `at` and `buyer` in this order, and the slice keeps `at` alone. That is
  // why the expected projection also has `_id` at 0: the server would let it through if it weren't
  // mentioned.
  const { pipeline } = edit(view, view.properties?.slice(1, 2));

  expect(pipeline).toBe('[{"$match":{"paid":true}},{"$project":{"at":1,"_id":0}},{"$limit":5}]');
});

it('comments deactivated fields in a script', () => {
  const view = read([{ $project: { at: 1, to: 1 } }]);
  // Only `at` stays active, which turns off `_id` as well as `to`. The script shows `to` as a
  // comment, but has to say `_id: 0`, because leaving `_id` out of a projection doesn't hide it.
  const properties = view.properties?.map((each) => ({ ...each, isActivated: each.name === 'at' }));
  const text = print(writeScriptStages({ target, model, view: { ...view, properties } }));

  expect(text).toContain('// "to": 1,');
  expect(JSON.parse(text.replace(/\/\/.*/g, ''))).toEqual([{ $project: { _id: 0, at: 1 } }]);
});

/**
 * Builds a function that changes the fields of one name at any depth. Returning an empty list
 * removes the field. The members of a field that was changed aren't visited.
 */
const each = (change: (field: Field) => Field | readonly Field[], name: string) => {
  const below = (fields: readonly Field[] = []): readonly Field[] =>
    fields.flatMap((one) =>
      one.name === name ? change(one) : one.properties ? { ...one, properties: below(one.properties) } : one,
    );
  return below;
};
const remove = (name: string) => each(() => [], name);
const renamed = (name: string) => each((one) => ({ ...one, name: 'new' }), name);

// `buyer: 1` would show all of the document, the deactivated `age` included, so the remaining
// members have to be listed. Without a projection that names fields, a last stage that leaves out
// `buyer.age` does the same and lets the rest through.
it.each<[readonly object[], readonly object[]]>([
  [
    [{ $lookup }, { $project: { buyer: 1, 'to.city': 1 } }],
    [{ $lookup }, { $project: { _id: 1, buyer: { name: 1 }, 'to.city': 1 } }],
  ],
  [[{ $lookup }], [{ $lookup }, { $project: { 'buyer.age': 0 } }]],
])('a script for %j shows no deactivated field of a document', (stages, written) => {
  const view = read(stages);
  const properties = each((one) => ({ ...one, isActivated: false }), 'age')(view.properties);
  // The fields are passed straight to the script writer, without `edit`, so the writer itself has
  // to heed what is deactivated.
  const text = print(writeScriptStages({ target, model, view: { ...view, properties } }));

  expect(JSON.parse(text.replace(/\/\/.*/g, ''))).toEqual(written);
});

/**
 * This `$map` computes with its variable `$$line`, so it can't be read as a mere choice of
 * members. It has to stay one expression, and the case that uses it expects it back word for word.
 */
const doubled = { $map: { input: '$lines', as: 'line', in: { twice: { $multiply: ['$$line.price', 2] } } } };

// Each case has a title, the stages, the change to the fields and the stages expected afterwards.
// A stage in the middle may still need what the view no longer shows: when `at` is removed but
// `$sort` reads it, the first projection goes on passing it and a stage at the end hides it.
it.each<[string, readonly object[], (fields?: readonly Field[]) => readonly Field[], readonly object[]]>([
  [
    'sorts by a field that the view has lost',
    [{ $project: { at: 1, to: 1 } }, { $sort: { at: -1 } }],
    remove('at'),
    [{ $project: { _id: 1, to: 1, at: 1 } }, { $sort: { at: -1 } }, { $project: { at: 0 } }],
  ],
  [
    'matches by a field that has another name now',
    [{ $project: { to: { city: 1 } } }, { $match: { 'to.city': 'Ulm' } }],
    renamed('city'),
    [
      { $project: { _id: 1, to: { new: '$to.city', city: 1 } } },
      { $match: { 'to.city': 'Ulm' } },
      { $project: { 'to.city': 0 } },
    ],
  ],
  [
    'shows nothing of a document whose last field is gone',
    [{ $project: { 'to.city': 1 } }],
    remove('city'),
    [{ $project: { _id: 1, to: { $literal: {} } } }],
  ],
  [
    'keeps expressions and constants what they are',
    [{ $project: { doubled, none: '', at: 1 } }],
    remove('at'),
    [{ $project: { _id: 1, doubled, none: '' } }],
  ],
  [
    'keeps paths as somebody has written them',
    [{ $lookup }, { $project: { at: 1, 'to.city': { $toUpper: '$to.city' }, 'lines.price': 1, 'buyer.age': 1 } }],
    renamed('at'),
    [
      { $lookup },
      { $project: { _id: 1, new: '$at', 'to.city': { $toUpper: '$to.city' }, 'lines.price': 1, 'buyer.age': 1 } },
    ],
  ],
  [
    'leaves out what a person has removed, and hides nothing that the model doesn’t know',
    [{ $match: { paid: true } }, { $lookup }],
    (fields) => remove('to')(remove('buyer')(fields)),
    [{ $match: { paid: true } }, { $project: { to: 0 } }],
  ],
  [
    'gives another name to what comes in, also where that was left out',
    [{ $match: { paid: true } }, { $project: { to: 0, new: 0 } }],
    renamed('at'),
    [{ $match: { paid: true } }, { $addFields: { new: '$at' } }, { $project: { to: 0, at: 0 } }],
  ],
  [
    'brings a field out of a document, and lets all else through',
    [{ $match: { paid: true } }],
    (fields = []) => [...fields, ...read([{ $project: { _id: 0, town: '$to.city' } }]).properties!],
    [{ $match: { paid: true } }, { $addFields: { town: '$to.city' } }],
  ],
  [
    'leaves out a field of a document that was looked up',
    [{ $lookup }, { $unwind: '$buyer' }],
    remove('age'),
    [{ $lookup }, { $unwind: '$buyer' }, { $project: { 'buyer.age': 0 } }],
  ],
  [
    'goes on hiding what a document has left out',
    [{ $project: { lines: { price: 0 } } }],
    remove('at'),
    [{ $project: { 'lines.price': 0, at: 0 } }],
  ],
  [
    'finds an array inside of a document',
    [{ $project: { 'box.lines': '$lines' } }, { $project: { 'box.lines.price': 1 } }],
    renamed('price'),
    [
      { $project: { 'box.lines': '$lines' } },
      {
        $project: {
          _id: 1,
          box: { lines: { $map: { input: '$box.lines', as: 'item', in: { new: '$$item.price' } } } },
        },
      },
    ],
  ],
])('%s', (_title, stages, change, written) => {
  const view = read(stages);
  const updated = edit(view, change(view.properties));

  expect(JSON.parse(updated.pipeline ?? '')).toEqual(written);
  // A second edit without changes must not add or rewrite anything, or the pipeline would grow
  // each time it is saved.
  expect(edit(updated, updated.properties).pipeline).toBe(updated.pipeline);
});

it('looks nothing up in a deactivated collection', () => {
  // Only `orders` stays active. The view is read with the full model and written with this one, so
  // the writer has to drop the `$lookup` together with `buyer`. What remains is `_id: 1`.
  const collections = model.collections!.map((one) => ({ ...one, isActivated: one.id === 'orders' }));
  const view = read([{ $lookup }, { $project: { buyer: 1 } }]);
  const text = print(writeScriptStages({ target, model: { ...model, collections }, view }));

  expect(JSON.parse(text.replace(/\/\/.*/g, ''))).toEqual([{ $project: { _id: 1 } }]);
});

// These pipelines name no fields to keep, so documents may carry fields that aren't in the model.
// Turning such a pipeline into a list of known fields would hide them.
it.each([[[]], [[{ $match: { paid: true } }]], [[{ $project: { to: 0 } }]]])(
  '%j goes on letting through all that the model doesn’t know',
  (stages) => {
    const view = read(stages);
    // Changes the collection, not the view, and returns the stages that the updated view is
    // written with. A field added or turned off in the collection is expected to leave them as
    // they were.
    const editSource = (change: (fields: readonly Field[]) => readonly Field[]) => {
      const [orders, ...others] = model.collections!;
      const collections = [{ ...orders!, properties: change(orders!.properties!) }, ...others];
      const before = { ...model, views: [view] };
      const after = updatePipelinesAfterEdit({ target, model: { ...before, collections }, before });
      return writeScriptStages({ target, model: after, view: after.views![0]! });
    };
    const turnOff = (one: Field): Field => (one.name === 'at' ? { ...one, isActivated: false } : one);

    expect(editSource((fields) => [...fields, field('note', 'string')])).toEqual(stages);
    expect(editSource((fields) => fields.map(turnOff))).toEqual(stages);
    // Turned off in the view itself, the field does have to be hidden. This takes an exclusion,
    // and one that is there already is extended: `{ to: 0 }` becomes `{ to: 0, at: 0 }`. The empty
    // record stands for the case without stages.
    const properties = view.properties!.map(turnOff);
    expect(writeScriptStages({ target, model, view: { ...view, properties } })).toEqual([
      ...stages.filter((stage) => !('$project' in stage)),
      { $project: { ...('$project' in (stages[0] ?? {}) && { to: 0 }), at: 0 } },
    ]);
  },
);

it('shows a field of another collection only once that is looked up', () => {
  const [at] = read([{ $project: { _id: 0, at: 1 } }]).properties!;
  // Links to `buyers`, while the view is on `orders` and has no lookup yet. The field belongs to
  // the view, but no stage can deliver it so far.
  const who = field('who', 'reference', { refIdPath: ['buyers', 'name'] });
  const imported = { id: 'view', name: 'view', viewOn: 'orders', properties: [at!, who] };
  const view = updateView({ target, model, view: imported });
  // `$name` would be read from an order, which isn't the name of a buyer. Completing the view is
  // expected to take this link out and to arrive at the same view as `updateView`.
  const falseLink = '[{"$project":{"at":1,"who":"$name","_id":0}}]';
  const [opened] = atOnce(
    completeViews({ target, model: { ...model, views: [{ ...view, pipeline: falseLink }] } }),
  ).views!;

  expect(view.pipeline).toBe('[{"$project":{"at":1,"_id":0}}]');
  expect(opened).toEqual(view);
  expect(print(writeScriptStages({ target, model, view }))).toContain('// "who": "$name"');

  const before = { ...model, views: [view] };
  // After the rename in the collection, the view keeps its own name `at` and reads from `$day`.
  // The field `who` must survive this, although the pipeline doesn't mention it.
  const after = changeField(before, ['orders', 'at'], (one) => ({ ...one, name: 'day' }));
  const [renamedView] = updatePipelinesAfterEdit({ target, model: after, before }).views!;
  expect(renamedView).toMatchObject({
    pipeline: '[{"$project":{"at":"$day","_id":0}}]',
    properties: [{ name: 'at' }, who],
  });

  // Adds a lookup with the given keys to the view and returns how `who` is projected then. The
  // `$lookup` has to come before the projection that reads from it, and the stages must be
  // readable as the same fields again.
  const joinBy = (localField: string, foreignField: string) => {
    const lookup = { ...$lookup, localField, foreignField };
    const joined = edit(view, [...view.properties!, createLookup({ target, model, view }, lookup)]);
    const stages = JSON.parse(joined.pipeline!);
    expect(outline(read(stages).properties)).toBe('at=at who=name buyer[{name=name age=age}]');
    expect(stages).toEqual([{ $lookup: lookup }, expect.anything()]);
    return stages[1].$project.who;
  };
  // By its id, one buyer is found at most.
  expect(joinBy('at', '_id')).toEqual({ $arrayElemAt: ['$buyer.name', 0] });
  // If `localField` is an array, or `foreignField` isn't the id, several buyers can match. Taking
  // the first would lose the others, so `who` stays the list of all their names.
  expect(joinBy('lines', '_id')).toBe('$buyer.name');
  expect(joinBy('at', 'age')).toBe('$buyer.name');
});

it('projects no pattern, which the server would read as a path', () => {
  // The dot matters here: as a key in a projection, this pattern would be split into two names.
  const pattern = '^[a-z.]+$';
  const sizes = entity('sizes', [
    field('_id', 'objectId'),
    field('unit', 'string'),
    field(pattern, 'numeric', { isPatternField: true }),
  ]);
  const properties = ['_id', pattern].map((id) => field(id, 'reference', { refIdPath: ['sizes', id] }));
  const view = { id: 'view', name: 'view', viewOn: 'sizes', properties };

  expect(JSON.parse(updateView({ target, model: modelOf([sizes]), view }).pipeline ?? '')).toEqual([
    { $project: { _id: 1 } },
  ]);
});

it('projects no list whose items have lost all that they showed', () => {
  const at = field('at', 'reference', { refIdPath: ['orders', 'at'] });
  // An item without members leaves nothing to list for `lost`, so the field is expected to be
  // missing from the projection altogether.
  const lost = field('lost', 'array', { properties: [itemOf('item', 'document', { properties: [] })] });
  const view = { id: 'view', name: 'view', viewOn: 'orders', properties: [at, lost] };

  expect(updateView({ target, model, view }).pipeline).toBe('[{"$project":{"at":1,"_id":0}}]');
});

it('a long number keeps its digits when a stage follows a renamed field', () => {
  // Written as text, since the number is above 2^53 and would end in 808 instead of 807 as a
  // JavaScript number. The space before the first colon has to survive as well.
  const textOf = (name: string) => `[{"$match" : {"${name}.price":{"$gt":9223372036854775807}}}]`;
  const before = { ...model, views: [{ ...read([]), pipeline: textOf('lines') }] };
  // The rename sets `code`, not `name`, and the path in the pipeline is expected to follow it.
  const after = changeField(before, ['orders', 'lines'], (one) => ({ ...one, code: 'items' }));

  expect(updatePipelinesAfterEdit({ target, model: after, before }).views).toMatchObject([
    { pipeline: textOf('items') },
  ]);
});

it('follows a field that is renamed in a definition of the collection itself', () => {
  const definitions = { id: 'own', type: 'definitions', properties: [address] } as const;
  // The path begins with the collection `a` and its own definitions, unlike that of `to`, which
  // begins with the model. The rename of `city` has to be found through this reference.
  const home = field('home', 'reference', { refType: 'internal', ref: 'address', refIdPath: ['a', 'own', 'address'] });
  const textOf = (name: string) => `[{"$match":{"home.${name}":"Rome"}}]`;
  const view = { id: 'view', name: 'view', viewOn: 'a', pipeline: textOf('city') };
  const before = modelOf([entity('a', [home], { definitions })], { views: [view] });
  const after = changeField(before, ['a', 'own', 'address', 'city'], (one) => ({ ...one, name: 'town' }));

  expect(updatePipelinesAfterEdit({ target, model: after, before }).views).toMatchObject([
    { pipeline: textOf('town') },
  ]);
});
