/*
 * Checks that the pipelines of views survive saving, edits and merges, and that they still show
 * the same once fields or collections have other names. Each query becomes a view of one typed
 * model. A test edits that model in a new store, saves and opens the result, and then compares the
 * pipeline texts, or runs them with mingo on small collections held in memory. Queries and views
 * are linked only by their place in the list, so both must keep the same order.
 */
import { aggregate } from 'mingo';
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../config/builtInTargets.ts';
import { builtInRegistry } from '../config/registry/targetRegistry.ts';
import { readModelFile } from '../formats/modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../formats/modelFile/writeModelFile.ts';
import { atOnce } from '../common/breathe.ts';
import { compareWithBase } from '../compare/merging/compareWithBase.ts';
import { compareVersions } from '../compare/merging/compareVersions.ts';
import { mergeModels } from '../compare/merging/mergeModels.ts';
import { isEqual } from '../common/records.ts';
import { mapFieldsBelow } from '../model/mapFields.ts';
import { indexFields } from '../modelling/fieldIndex.ts';
import { getDocumentPath } from '../modelling/keys/documentPaths.ts';
import { obfuscateModel } from '../formats/obfuscation/obfuscate.ts';
import { generateViewFromPipeline, updateViews } from '../formats/mongoDb/pipeline/updateView.ts';
import { writeScriptStages } from '../formats/mongoDb/pipeline/writePipeline.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { addField } from '../ui/editing/fields/addFields.ts';
import { changeFieldBusinessName } from '../ui/editing/fields/fieldNames.ts';
import { removeFields } from '../ui/editing/fields/removeFields.ts';
import { renameItem } from '../ui/editing/names/renameItem.ts';
import type { WindowServices } from '../ui/store/services.ts';
import { createWindowStore, type Thunk } from '../ui/store/store.ts';
import { entity, field, itemOf, modelOf } from './documentModels.ts';
import { unrunQueries, viewOfBoth, viewQueries } from './viewQueries.ts';

const person = (_id: number, name: string, city: string, age: number) => ({
  _id,
  name,
  email: `${name[0]!.toLowerCase()}@Shop.example`,
  age,
  active: age < 50,
  phone: 100 + _id,
  tags: ['new', city],
  address: { street: 'Kaai', city, zip: _id },
});
/**
 * The gaps are deliberate input for the queries: order 3 has no `total` and no lines, Di has no
 * `boss`, and parcel 2 has no `label`, so `$ifNull` has to fall back there. Days 1, 4 and 6 leave
 * 2, 3 and 5 for `$densify` to add.
 */
const documents = {
  customers: [person(1, 'Ann', 'Ghent', 20), person(2, 'Bo', 'Ulm', 40), person(3, 'Cy', 'Ghent', 60)],
  orders: [
    { _id: 1, customerId: 1, day: 1, total: 9, lines: [{ sku: 'pen', price: 4, count: 1 }] },
    { _id: 2, customerId: 2, day: 4, total: 12, lines: [{ sku: 'ink', price: 6, count: 1 }] },
    { _id: 3, customerId: 1, day: 6, lines: [] },
  ],
  employees: [
    { _id: 1, name: 'Di', age: 50 },
    { _id: 2, name: 'Ed', age: 30, boss: 1 },
  ],
  parcels: [
    { _id: 1, depot: 1, label: { to: 'Ann' }, items: [{ sku: 'pen' }], pairs: [['k', 'v']] },
    { _id: 2, depot: 1, items: [{ sku: 'ink' }], pairs: [['k', 'w']] },
  ],
  depots: [{ _id: 1, place: 'Ulm' }],
};
/**
 * Looser than the type of `documents`, because renamed fields and collections bring in keys that
 * the literal doesn't have.
 */
type Documents = Readonly<Record<string, readonly Readonly<Record<string, unknown>>[]>>;

const numbers = (...names: readonly string[]) => names.map((name) => field(name, 'numeric'));
const texts = (...names: readonly string[]) => names.map((name) => field(name, 'string'));
const line = itemOf('line', 'document', { properties: [...texts('sku'), ...numbers('price', 'count')] });
/**
 * Field ids get the id of their collection in front, also for nested fields: `city` within
 * `address` becomes `customers city`. Without this, `_id`, `name` and `age` would have the same id
 * in several collections, and a lookup by id would find more than one field.
 */
const collections = [
  entity('customers', [
    ...numbers('_id', 'age'),
    ...texts('name', 'email', 'active'),
    field('tags', 'array', { properties: [itemOf('tag', 'string')] }),
    field('address', 'document', { properties: [...texts('street', 'city'), ...numbers('zip')] }),
  ]),
  entity('orders', [...numbers('_id', 'customerId', 'day', 'total'), field('lines', 'array', { properties: [line] })]),
  entity('employees', [...numbers('_id', 'boss', 'age'), ...texts('name')]),
  entity('parcels', [field('items', 'array', { properties: [] }), field('label', 'document', { properties: [] })]),
  entity('depots', []),
].map((each) => mapFieldsBelow(each, (own) => ({ ...own, id: `${each.id} ${own.id}` })));

/**
 * `unrunQueries` must stay last, as a later test takes them from the end of the list. `isRun`
 * compares the list itself, not its content.
 */
const queries = [...Object.entries(viewQueries), ['customers', unrunQueries] as const].flatMap(([viewOn, lists]) =>
  lists.map((stages) => ({ viewOn, stages, isRun: lists !== unrunQueries })),
);
const fresh = modelOf(collections);
/**
 * View number n holds query number n, and `show` and the tests rely on that to find the query of a
 * view.
 */
const typed: Model = {
  ...fresh,
  views: queries.map(({ viewOn, stages }, place) => {
    const view = {
      id: `view ${place}`,
      name: `view ${place}`,
      bucketId: 'sales',
      viewOn,
      pipeline: JSON.stringify(stages, undefined, 1),
    };
    // Each view is derived from `fresh`, which has no views yet, so none depends on those before
    // it.
    return generateViewFromPipeline({ target, model: fresh, view });
  }),
};

/**
 * Takes a model through the file format and back, after updating its views to the current names.
 * Tests therefore see what somebody would get on opening the file again.
 */
const saveAndOpen = (model: Model): Model => {
  const document = { model: updateViews({ target, model }), layout: emptyLayout };
  const reading = readModelFile(
    prepareModelContentForSave({ document, target, applicationVersion: '6.3.0' }),
    builtInRegistry,
  );
  // Narrows the type for the next line, and makes a failed reading end the test with its kind as
  // the message.
  if (reading.kind !== 'document') throw new Error(reading.kind);
  return reading.document.model;
};

/**
 * Each call starts again from `typed`, so edits don't add up between calls. The state is read
 * right after `dispatch`, without waiting, so a thunk has to finish its change synchronously.
 * `services` is empty, so the thunk can't rely on one.
 */
const edit = (thunk: Thunk<unknown>): Model => {
  const preloadedState = { mainModel: typed, layout: emptyLayout };
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, isChecked: true, preloadedState });
  dispatch(thunk);
  return saveAndOpen(getState().mainModel);
};

/** What each view shows. New names end in "Now", and count as the old ones. */
const show = ({ views = [] }: Model, held: Documents = documents): readonly unknown[] =>
  views.map(({ pipeline = '' }, place) => {
    // A collection that was renamed is held under its new name, while `viewOn` here is still the
    // old one; hence the second try with "Now" when reading. Queries that aren't run are compared
    // by their stages instead.
    const { viewOn, isRun } = queries[place]!;
    const stages = JSON.parse(pipeline);
    // The engine changes documents in place.
    const read = (name: string) => structuredClone([...(held[name] ?? [])]);
    const shown = isRun
      ? aggregate(read(held[viewOn] ? viewOn : `${viewOn}Now`), stages, { collectionResolver: read })
      : stages;
    // Removes "Now" from the whole text, in keys and in values, so `emailNow` counts as `email`.
    // No document or query may contain that word for another reason, or a real difference could be
    // hidden.
    return JSON.parse(JSON.stringify(shown).replaceAll('Now', ''));
  });

const pipelineOf = (place: number): string => typed.views![place]!.pipeline!;
const listPipelines = ({ views = [] }: Model) => views.map(({ pipeline }) => pipeline);

test('unless somebody edits it, a view keeps its query to the letter', () => {
  // Each id begins with its collection, so `customers email` gives the path `['customers',
  // 'customers email']`.
  const lost = ['customers email', 'customers address', 'orders lines'].map((id) => [id.split(' ')[0]!, id]);
  const models = {
    'saved and opened': saveAndOpen(typed),
    'with a new field': edit(addField({ path: ['customers'], initialData: { name: 'phone' } })),
    'without fields': edit(removeFields({ paths: lost })),
  };
  for (const [title, model] of Object.entries(models)) {
    expect(listPipelines(model), title).toEqual(listPipelines(typed));
    // The text of the pipeline and the stages written for a script are checked separately: the
    // first against the views before the edit, the second against the queries as they were
    // written.
    const scripted = model.views!.map((view) => writeScriptStages({ target, model, view }));
    expect(scripted, title).toEqual(queries.map(({ stages }) => stages));
  }
});

/**
 * Follows the names down and adds "Now" to the last one only: `['address', 'city']` turns `{
 * address: { city: 'Ulm' } }` into `{ address: { cityNow: 'Ulm' } }`. An array uses up no name, so
 * `['lines', 'sku']` reaches the `sku` of each line. Where a key is absent, as `total` in order 3,
 * the document keeps its content.
 */
const renameIn = (value: unknown, [name = '', ...below]: readonly string[]): unknown => {
  if (Array.isArray(value)) return value.map((each) => renameIn(each, [name, ...below]));
  return Object.fromEntries(
    Object.entries(value as object).map(([key, member]) => {
      if (key !== name) return [key, member];
      return below.length > 0 ? [key, renameIn(member, below)] : [`${key}Now`, member];
    }),
  );
};

/**
 * One test case per named field at any depth, except `_id`. The names come from `fresh`, so they
 * are the old ones, as `renameIn` needs.
 */
const fields = collections.flatMap((owner) =>
  [...indexFields(owner).values()].flatMap(({ field: { name = '' }, path }) =>
    name && name !== '_id' ? { path, names: getDocumentPath(fresh, path)!.names } : [],
  ),
);

test.each(fields)('views show the same once $path has another name', ({ path, names }) => {
  const [owner = ''] = path;
  const model = edit(changeFieldBusinessName({ path, value: `${names.at(-1)}Now` }));
  // Only the collection that owns the field gets the new key; a field with the same name elsewhere
  // keeps it.
  const held = { ...documents, [owner]: renameIn(documents[owner as keyof typeof documents], names) } as Documents;
  const before = show(typed);
  const after = show(model, held);
  const others = queries.filter((_, place) => !isEqual(before[place], after[place]));

  const marked = queries.filter((_, place) => model.views![place]!.quorvelanMeta?.hasUnclearNames);

  // Documents of both collections come in, and one of them still has the old name.
  expect(others.map(({ stages }) => stages)).toEqual(names[0] === 'age' ? [viewOfBoth] : []);
  // The mark has to be on exactly the views whose result changed: a missing mark fails here, and
  // so does one too many.
  expect(marked).toEqual(others);
});

test.each(['customers', 'orders', 'employees', 'depots'])('views show the same once "%s" has another name', (id) => {
  const model = edit(renameItem({ category: 'collection', id, fieldKeyword: 'collectionName', value: `${id}Now` }));
  // The cast is for the compiler only; at run time this takes out whichever collection `id` names.
  // With the old key gone, a stage that still names it reads an empty list, and the results
  // differ.
  const { [id as 'customers']: renamed, ...others } = documents;

  expect(show(model, { ...others, [`${id}Now`]: renamed })).toEqual(show(typed));
});

test('the queries run in a copy for strangers, which has other names', () => {
  // One sample value for each field type that the collections use at their top level.
  const values: Readonly<Record<string, unknown>> = { numeric: 1, string: 'x', document: {}, array: [] };
  const run = (model: Model): readonly string[] => {
    // Builds one document per collection from the names in the given model, so the renamed copy is
    // read with its own names.
    const held = model.collections!.map(({ id, collectionName, properties = [] }) => {
      const document = Object.fromEntries(properties.map(({ name, type = '' }) => [name, values[type]]));
      return { id, collectionName, document };
    });
    const read = (name: string) =>
      held.flatMap((each) => (each.collectionName === name ? structuredClone(each.document) : []));
    return model.views!.map(({ viewOn, pipeline = '' }, place) => {
      // `viewOn` holds the id of a collection, whereas stages such as `$lookup` refer to its name,
      // so the name has to be looked up first.
      const name = held.find(({ id }) => id === viewOn)!.collectionName;
      try {
        const shown = queries[place]!.isRun
          ? aggregate(read(name), JSON.parse(pipeline), { collectionResolver: read })
          : [];
        // Names differ between the two models, so only the number of keys in each result is
        // compared: two documents with three and two keys give "3,2".
        return shown.map((each) => Object.keys(each as object).length).join();
      } catch (error) {
        // An error counts as a result too, so a query that fails must fail with the same text in
        // both models.
        return String(error);
      }
    });
  };
  expect(run(atOnce(obfuscateModel({ model: typed, layout: emptyLayout }, target)).model)).toEqual(run(typed));
});

test('who renames a field of a view changes nothing else in what that shows', () => {
  const before = show(typed);
  for (const [place, { id, properties = [] }] of typed.views!.entries()) {
    // The engine leaves holes where "$redact" takes documents out.
    const isShown = queries[place]!.isRun && !pipelineOf(place).includes('$redact');
    // Takes the first field of the view other than `_id`; a view without one is skipped, as are
    // those that can't be run.
    const shown = isShown && properties.find((each) => each.name !== '_id');
    if (!shown) continue;
    const model = edit(changeFieldBusinessName({ path: [id, shown.id], value: `${shown.name}Now` }));

    expect(show(model)[place], model.views![place]!.pipeline).toEqual(before[place]);
  }
});

test('a merge changes no query, but for the names that either person has changed', () => {
  // Finds the path by searching all collections for the id. This needs ids that are unique across
  // collections, since `flatMap` would otherwise join several paths into one.
  const rename = (id: string, value: string) =>
    changeFieldBusinessName({
      path: typed.collections!.flatMap((owner) => indexFields(owner).get(id)?.path ?? []),
      value,
    });
  const email = rename('customers email', 'mail');
  const city = rename('customers city', 'town');
  const add = (name: string) => addField({ path: ['customers'], initialData: { name } });
  // `both` lists the edits that must show in the merged queries. Adding or removing a field
  // changes no query, so those edits don't appear there.
  const cases = [
    { sides: [add('phone'), add('fax')], both: [] },
    { sides: [add('phone'), removeFields({ paths: [['customers', 'customers email']] })], both: [] },
    { sides: [add('phone'), city], both: [city] },
    { sides: [email, city], both: [email, city] },
  ];
  for (const { sides, both } of cases) {
    const [left, right] = sides.map((thunk) => ({ model: edit(thunk), layout: emptyLayout }));
    const base = { model: typed, layout: emptyLayout };
    const { comparison, decisions } = atOnce(compareWithBase({ target, left: left!, right: right! }, base));
    const merged = atOnce(mergeModels(comparison, decisions)).model;

    expect(comparison.differences.filter(({ isConflict }) => isConflict)).toEqual([]);
    // The expected queries come from a single store that gets the edits in `both` one after the
    // other. With none, that is just the typed model, saved and opened.
    expect(listPipelines(merged)).toEqual(listPipelines(edit((dispatch) => both.forEach(dispatch))));
  }
});

test('nor does a merge of two versions without a common one', () => {
  const path = ['customers', 'customers name'];
  const right = { model: edit(changeFieldBusinessName({ path, value: 'nameNow' })), layout: emptyLayout };
  const left = { model: typed, layout: emptyLayout };
  // Without a base, items are matched by id, which works because both sides stem from `typed`. No
  // decisions are passed, and the queries are then expected to be those of the right side.
  const comparison = atOnce(compareVersions({ target, left, right, options: { matching: 'id' } }));

  expect(listPipelines(atOnce(mergeModels(comparison, new Map())).model)).toEqual(listPipelines(right.model));
});

test('names follow in stages that only a server runs', () => {
  const path = ['customers', 'customers email'];
  const model = edit(changeFieldBusinessName({ path, value: 'mail' }));
  const renamed = edit(
    renameItem({ category: 'collection', id: 'customers', fieldKeyword: 'collectionName', value: 'clients' }),
  );
  const list = (each: Model) =>
    listPipelines(each)
      .slice(-unrunQueries.length)
      .map((text) => JSON.parse(text!));

  // The value `'email'` in `$search` stays, since it is the text to search for and not a field.
  // `path`, `sort`, `on`, and both sides of the `$set` do get the new name.
  expect(list(model)).toEqual([
    [{ $geoNear: { near: [0, 0], distanceField: 'far', key: 'address.city', query: { mail: 'a' } } }],
    [{ $search: { text: { path: ['mail', 'address.city'], query: 'email' }, sort: { mail: 1 } } }],
    [
      { $sample: { size: 3 } },
      { $merge: { into: 'customers', on: 'mail', whenMatched: [{ $set: { mail: '$$new.mail' } }] } },
    ],
    [{ $match: { active: true } }, { $out: 'customers' }],
  ]);
  // Only the last two queries write to a collection. `{}` matches any first stage.
  expect(list(renamed).slice(2)).toMatchObject([
    [{}, { $merge: { into: 'clients' } }],
    [{}, { $out: 'clients' }],
  ]);
});
