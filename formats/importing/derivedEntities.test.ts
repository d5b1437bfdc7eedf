/*
 * Checks that reading a file again leaves people's edits alone, in models that derive from a
 * polyglot model and in tables that stand for a definition. A test reads a small schema or script
 * into a model, derives or converts, edits the outcome, then reads or updates once more and
 * compares. The helpers look fields up by name in the content that entities show, because a
 * derived entity holds a reference and not plain fields. Models are passed on from step to step,
 * so the order of reading, deriving and editing is what tells the cases apart.
 */
import { expect, test } from 'vitest';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { jsonTarget, mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { changeChildren, changeField, insertFields } from '../../modelling/edits/fieldTree.ts';
import { turnEntityIntoReference } from '../../modelling/edits/entityReferences.ts';
import { moveField } from '../../modelling/edits/moveField.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { renewIds } from '../../modelling/items/duplicate.ts';
import { getEmptyDefinitions, getEmptyModel } from '../../modelling/items/newEntities.ts';
import { deleteRelationshipLinks } from '../../modelling/items/relationshipLinks.ts';
import { getItemByPath } from '../../modelling/navigation.ts';
import { addDefinitionsToPaths } from '../../modelling/polyglot/addDefinitionsToPaths.ts';
import { asOwnItem } from '../../modelling/polyglot/asOwnItem.ts';
import { mergeFile, mergeOrder } from '../../testing/mergeFile.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { deriveOrUpdate } from '../../testing/polyglotShop.ts';
import { readText } from '../../testing/readText.ts';
import { readDdl } from '../sql/readDdl.ts';
import { getShownContent, listShownEntities } from './derivedEntities.ts';

/**
 * The given properties are spread last, so one with a known name replaces the whole entry:
 * `schema({ total: { minLength: 2 } })` states a limit for `total` but no type any more.
 */
const schema = (properties: object) => ({
  $schema: 'http://json-schema.org/draft-07/schema#',
  type: 'object',
  properties: {
    id: { type: 'string' },
    total: { type: 'string' },
    home: { type: 'object', properties: { zip: { type: 'string' } } },
    lines: { type: 'array', items: { type: 'object', properties: { sku: { type: 'string' } } } },
    ...properties,
  },
});

/**
 * Searches the entities in order and takes the first field of that name, so `id` means the one of
 * the first entity that has it. An unknown name gives an empty path and no error. A path belongs
 * to the model it was found in, so callers search again after each edit.
 */
const find = (model: Model, name: string): IdPath => {
  const fields = listShownEntities(model).flatMap((entity) => [...indexFields(entity).values()]);
  return addDefinitionsToPaths(model, fields.find(({ field }) => field.name === name)?.path ?? []);
};

/**
 * Makes three kinds of edit that a later import could undo: new names, a description, and a new
 * place. `{ id, total, home { zip }, lines { sku } }` becomes `{ number, home { zip, total },
 * lines { article } }`.
 */
const edit = (target: TargetConfigs, model: Model): Model => {
  const change = (edited: Model, name: string, values: Partial<Field>): Model =>
    changeField(edited, find(edited, name), (field) => ({ ...field, ...values }));
  // The inner call runs first, and the outer one then searches its result for `id`.
  const renamed = change(change(model, 'sku', { name: 'article' }), 'id', { name: 'number', description: 'mine' });
  return moveField({ target, model: renamed }, find(renamed, 'total'), { parentPath: find(renamed, 'home') }).model;
};

/**
 * Resolves references first, so that a derived model and one with its own content give comparable
 * text. It shows names, types and keys but no descriptions or limits, which is why the tests look
 * for those in the JSON.
 */
const outline = (model: Model) =>
  outlineParts({
    collections: model.collections?.map((each) => asOwnItem(model, each)),
    relationships: model.relationships?.map((each) => asOwnItem(model, each)),
  });

test.each([
  ['the polyglot model', mongoDbTarget],
  ['the polyglot model', exampleTarget],
  ['the derived one', mongoDbTarget],
  ['the derived one', exampleTarget],
])('what people have edited in %s stays as it is when that reads the same file', async (where, target) => {
  const polyglotModel = await mergeOrder(polyglotTarget, getEmptyModel(polyglotTarget), schema({}));
  const derived = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel }).model;
  // An edit of the derived model is a difference from its origin, whereas one of the polyglot
  // model arrives through an update. Both have to lead to the same protection.
  const edited =
    where === 'the derived one'
      ? edit(target, derived)
      : deriveOrUpdate({ target, model: derived, polyglotModel: edit(polyglotTarget, polyglotModel) }).model;
  // Without this, the comparison below would also pass if the edits had never reached the derived
  // model.
  expect(outline(edited)).not.toEqual(outline(derived));

  // The derived model reads the file itself for the first time here. The file still says `id`,
  // `sku` and a `total` beside `home`, so these must be recognised as `number`, `article` and the
  // `total` within `home`, and not be added anew.
  const again = await mergeOrder(target, edited, schema({}));
  expect(outline(again)).toEqual(outline(edited));
  // No polyglot model could hand this on to a table.
  const { properties } = listShownEntities(await mergeOrder(target, edited, schema({ total: { minLength: 2 } })))[0]!;
  // The search covers the whole tree of the entity, since `total` is now below `home`.
  expect(JSON.stringify(properties)).toContain('"minLength":2');
});

test('what a file has told both models is there once after an update, as people have edited it', async () => {
  const target = exampleTarget;
  const read = async (of: TargetConfigs, model: Model, more = '') => {
    // An empty `more` leaves out the column as well as the second table, so one flag switches
    // between the short script and the long one.
    const text = `CREATE TABLE orders (id INT PRIMARY KEY${more && ', total INT'}); ${more}`;
    const result = await readText(readDdl, { text, target: of, model });
    return mergeFile(of, model, { path: 'shop.sql', format: 'ddl', result });
  };
  const more = 'CREATE TABLE lines (id INT PRIMARY KEY, order_id INT REFERENCES orders (id), note TEXT);';
  const polyglotModel = await read(polyglotTarget, getEmptyModel(polyglotTarget));
  const derived = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel }).model;
  // The derived model learns of `total` and `lines` before its polyglot model does, and so holds
  // them as its own.
  const own = await read(target, derived, more);
  const edited = changeField(own, find(own, 'note'), (field) => ({ ...field, name: 'remark', description: 'mine' }));

  // Now the polyglot model reads the same long script, and both sides have `total` and `lines`
  // with separate histories. The update has to join them.
  const later = await read(polyglotTarget, polyglotModel, more);
  const call = (name: string) => changeField(later, find(later, 'total'), (field) => ({ ...field, name }));
  const updated = deriveOrUpdate({ target, model: edited, polyglotModel: call('sum') });
  expect(updated.warnings).toEqual([]);
  expect(outline(updated.model)).toEqual([
    'orders { id!* int, sum int }',
    'lines { id!* int, order_id int, remark varchar }',
    'lines.order_id -> orders.id (1..n)',
  ]);

  // A second new name in the polyglot model shows that the joined column really follows it: `sum`
  // turns into `price`, with no second column beside it.
  const { model } = deriveOrUpdate({ target, model: updated.model, polyglotModel: call('price') });
  expect(outline(model)[0]).toBe('orders { id!* int, price int }');
  expect(JSON.stringify(listShownEntities(model))).toContain('"description":"mine"');

  // The first part of the path to `note` is its table, so `total` moves from `orders` to `lines`.
  // The update must find it there and not add another to `orders`.
  const moved = moveField({ target, model: own }, find(own, 'total'), { parentPath: find(own, 'note').slice(0, 1) });
  expect(outline(deriveOrUpdate({ target, model: moved.model, polyglotModel: later }).model).slice(0, 2)).toEqual([
    'orders { id!* int }',
    'lines { id!* int, order_id int, note varchar, total int }',
  ]);
});

test.each([
  ['only its polyglot model reads files', false],
  ['it has read one itself', true],
])('what its polyglot model gets back from a file is in a derived model again, where %s', async (_, isReader) => {
  const polyglotModel = await mergeOrder(polyglotTarget, getEmptyModel(polyglotTarget), schema({}));
  const derive = (from: Model, model: Model): Model =>
    deriveOrUpdate({ target: jsonTarget, model, polyglotModel: from }).model;
  const edited = edit(jsonTarget, derive(polyglotModel, getEmptyModel(jsonTarget)));
  const derived = isReader ? await mergeOrder(jsonTarget, edited, schema({ more: { type: 'string' } })) : edited;

  const path = find(polyglotModel, 'id');
  // `id` comes first in the schema, so dropping the first field removes just that one. Reading the
  // file again then brings it back.
  const lacking = changeChildren(polyglotModel, path.slice(0, -1), (fields) => fields.slice(1));
  const later = await mergeOrder(polyglotTarget, lacking, schema({}));
  // The derived model never saw the state without `id`, so its own name `number` outlives the
  // detour.
  expect(outline(derive(later, derived))).toEqual(outline(derived));
  // Here the update in between has taken the field away, and its edits with it. It returns as
  // `id`, directly followed by `home` because `total` still lies within that.
  expect(outline(derive(later, derive(lacking, derived)))[0]).toContain('{ id string, home ');
});

// Equal names and types don't suffice to join two fields if no file has told of them: the ids
// differ, and both cities stay.
test('what people have added to both models by hand is two things', async () => {
  const polyglotModel = await mergeOrder(polyglotTarget, getEmptyModel(polyglotTarget), schema({}));
  const { model } = deriveOrUpdate({ target: jsonTarget, model: getEmptyModel(jsonTarget), polyglotModel });
  const add = (to: Model, id: string): Model =>
    insertFields(to, { parentPath: find(to, 'home') }, [{ id, name: 'city', type: 'string' }]);
  const updated = deriveOrUpdate({
    target: jsonTarget,
    model: add(model, 'own'),
    polyglotModel: add(polyglotModel, 'other'),
  });

  expect(outline(updated.model)[0]).toContain('home object { zip string, city string, city string }');
});

test.each(['definitions', 'externalDefinitions'] as const)(
  'a table that stands for one of the %s differs from it in what its script says anew, and keeps all else',
  async (kind) => {
    const target = exampleTarget;
    const read = async (model: Model, size: number, more = '') => {
      const text = `CREATE TABLE customers (id INT PRIMARY KEY, name VARCHAR(${size}), city VARCHAR(30)${more});
        CREATE TABLE orders (id INT PRIMARY KEY, buyer INT REFERENCES customers (id));
        CREATE VIEW names AS SELECT c.id, c.name FROM customers c;`;
      const result = await readText(readDdl, { text, target, model });
      return mergeFile(target, model, { path: 'shop.sql', format: 'ddl', result });
    };
    const first = await read(getEmptyModel(target), 20);
    const [{ id: entityId, properties }] = first.collections as [Entity];
    const describe = (field: Field): Field => ({ ...deleteRelationshipLinks(field), description: 'mine' });
    // New ids keep the fields of the definition distinct from the columns they were copied from,
    // so a lookup by id can't confuse the two.
    const person = renewIds({
      id: 'person',
      name: 'person',
      type: 'object',
      properties: properties!.map(describe),
    }).item;
    const block = { ...getEmptyDefinitions(), properties: [person] };
    const refType = kind === 'definitions' ? 'model' : 'external';
    const edited = turnEntityIntoReference(
      { target, model: { ...first, [kind]: block } },
      { entityId, refIdPath: [first.id, block.id, person.id], refType },
    );
    // Gathers what has to survive: the columns as shown, the relationships alone, and the view
    // with the names of the fields that its paths lead to. A path that no longer resolves would
    // show up as an undefined name. A missing length or description leaves an empty part, hence
    // the two spaces in `id  mine`.
    const list = (model: Model) => {
      const { properties: columns } = getShownContent(model, model.collections![0]!);
      const [view] = model.views!;
      return {
        columns: columns?.map(({ name, length, description }) => [name, length, description].join(' ')),
        keys: outline({ ...model, collections: [] }),
        view: [
          view?.selectStatement,
          ...view!.properties!.map(({ refIdPath }) => getItemByPath(model, refIdPath!)?.name),
        ],
      };
    };
    expect(list(await read(edited, 20))).toEqual(list(edited));

    const later = await read(edited, 50, ', note TEXT');
    expect(list(later)).toEqual({
      ...list(edited),
      columns: ['id  mine', 'name 50 mine', 'city 30 mine', 'note  '],
    });
    // The definition itself stays as it was, with three fields and the old length. The length of
    // 50 and the column `note` are differences of the table alone.
    expect(later[kind]).toMatchObject({ properties: [{ properties: person.properties }] });
    // Compares whole models and not outlines: a repeated import may not even add to what is noted
    // about the file.
    expect(await read(later, 50, ', note TEXT')).toEqual(later);

    const rename = (field: Field): Field => ({ ...field, name: `our ${field.name}` });
    // `name` comes from the definition and `note` is the table's own, so this edits one column of
    // each kind. The new name must join the length of 50 and not replace it.
    const renamed = ['name', 'note'].reduce((model, name) => changeField(model, find(model, name), rename), later);
    expect(list(renamed).columns).toEqual(['id  mine', 'our name 50 mine', 'city 30 mine', 'our note  ']);
  },
);
