/*
 * Tests references to definitions in other files, with real files in a temporary folder and a
 * window that works on them. A typical test writes models or schemas, opens one, refers to
 * another, changes that file, updates, and compares the outline a person would see. Dialogs are
 * answered through the window's state, so an action that asks something is dispatched first, its
 * dialogs are answered in their order, and its promise is awaited last. The folder, the window and
 * the boxes to press are shared variables that are set anew before each test.
 */
import { mkdirSync, mkdtempSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { readFiles } from '../../formats/importing/readFiles.ts';
import { convertEntityToJsonSchema } from '../../formats/jsonSchema/writeSchema.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { getItemByPath } from '../../modelling/navigation.ts';
import { getForeign, type FieldNode } from '../../modelling/picking/fieldNodes.ts';
import { resolveEntityReferenceDiff } from '../../modelling/references/polyglot.ts';
import { findFaults } from '../../testing/invariants.ts';
import { acceptUpdates } from '../../testing/acceptUpdates.ts';
import { createWindowWithFiles } from '../../testing/windowWithFiles.ts';
import { openSourceFile } from '../../workers/openSourceFile.ts';
import { getFieldBranches } from '../browser/rows/fieldBranches.ts';
import type { Branch } from '../browser/rows/growRows.ts';
import { getComparedRows } from '../comparing/comparing.ts';
import { pressUpdateBox } from '../comparing/decide.ts';
import { addChoice, addField } from '../editing/fields/addFields.ts';
import { replaceByAttributes } from '../editing/fields/addReferences.ts';
import { convertToDefinition } from '../editing/fields/convertToDefinition.ts';
import { removeFields } from '../editing/fields/removeFields.ts';
import { changeItemProperty } from '../editing/items/changeItemProperty.ts';
import { deleteSelected } from '../editing/items/deleteSelected.ts';
import { connectFields } from '../editing/relationships/connectFields.ts';
import { setSelectedObject } from '../editing/selection/selectObjects.ts';
import { isEnableDeleteItem } from '../frame/commands/menuItemRules.ts';
import { getSelectedContext } from '../frame/commands/selectedContext.ts';
import type { MessageBoxRequest } from '../frame/dialogs/messageBox.ts';
import type { FieldPickerRequest } from '../frame/fieldPicker/fieldPicker.ts';
import { runImport, type ImportSource } from '../importing/runImport.ts';
import { openProject } from '../lifecycle/opening/openModel.ts';
import { findOutsideChange } from '../lifecycle/outsideChanges.ts';
import { saveProjectAs } from '../lifecycle/saving/saveModel.ts';
import { saveModelFile } from '../lifecycle/withoutQuestions.ts';
import { redo, undo } from '../store/history.ts';
import { isModelChanged } from '../store/openFile.ts';
import { getTarget } from '../store/targets.ts';
import { readExternalDefinitionModels } from './readFiles.ts';
import { changeReferencePath, referToFile, type ExternalUse } from './referToFiles.ts';
import { replaceExternalReferences } from './replaceReferences.ts';
import { updateAndShowResult } from './updateDefinitions.ts';
import { updateModelFile } from './updateModelFile.ts';

let folder: string;
let window: ReturnType<typeof createWindowWithFiles>;
/** The definitions whose boxes are pressed in the impact analysis. */
let press: readonly string[];
// The callback reads `press` when an update is accepted, so a test can set it after the window has
// been made.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'external-'));
  window = createWindowWithFiles(folder);
  press = [];
  acceptUpdates(window, () => press.forEach((id) => window.dispatch(pressUpdateBox(id))));
});

/**
 * Texts are written as they are, which YAML and broken files need, and other content as JSON. The
 * folder of the file is made first, because writing into one that doesn't exist fails.
 */
const write = (name: string, content: unknown): void => {
  mkdirSync(dirname(join(folder, name)), { recursive: true });
  writeFileSync(join(folder, name), typeof content === 'string' ? content : JSON.stringify(content));
};

/** Fields are texts. They and entities have their names as ids unless "id:name" says otherwise. */
const writeModel = (name: string, entities: Readonly<Record<string, readonly string[]>>, appTarget = 'MONGODB') =>
  write(name, {
    GUID: name,
    modelName: name,
    appTarget,
    dbVendor: appTarget,
    persistenceSchemaVersion: 1,
    collections: Object.entries(entities).map(([entity, fields]) => ({
      GUID: entity.split(':')[0],
      collectionName: entity.split(':').at(-1),
      properties: fields.map((field) => {
        // A third part gives another type: `name` has itself as id, `2:city` is a string with the
        // id `2`, and `bill:bill:document` is a document.
        const [id, fieldName = id, type = 'string'] = field.split(':');
        return { GUID: id, name: fieldName, type };
      }),
    })),
  });

const getModel = () => window.getState().mainModel;
/**
 * Without `updateReferences` a changed file makes opening ask what to do; with true the
 * definitions are updated without that question.
 */
const open = (name: string, updateReferences?: boolean) =>
  window.dispatch(openProject({ path: join(folder, name), updateReferences }));

/**
 * Waits for a dialog, answers the topmost one and returns its request, so that a test can look at
 * what was asked. A function is called with the request, for answers that depend on what the
 * dialog offers.
 */
const answer = async <Request = MessageBoxRequest>(given: unknown): Promise<Request> => {
  const dialog = await vi.waitUntil(() => window.getState().dialogs.at(-1), { timeout: 20_000, interval: 5 });
  dialog.answer(typeof given === 'function' ? given(dialog.request) : given);
  return dialog.request as Request;
};

/** Picks by the names in the tree: "Definitions.address". */
const pick =
  (names: string) =>
  ({ roots, model }: FieldPickerRequest): readonly IdPath[] => {
    const top = { getChildren: () => roots } as FieldNode;
    const item = names.split('.').reduce((node, name) => node.getChildren().find((each) => each.name === name)!, top);
    return [getForeign({ model: model!, item })];
  };

/**
 * Plays a whole reference: the link, the pick, and as many notices as the caller expects. `done`
 * is awaited last, since it can't resolve while a dialog is open. Expecting a notice too many
 * makes `answer` run into its time limit.
 */
const refer = async (use: ExternalUse, file: string, names: string, notices = 0): Promise<readonly string[]> => {
  const done = window.dispatch(referToFile(use));
  await answer({ text: file, kind: 'relative' });
  await answer(pick(names));
  const said: string[] = [];
  while (said.length < notices) said.push((await answer('ok')).message ?? '');
  await done;
  return said;
};

const inOrders = { as: 'add', path: ['orders'] } as const;

/** What a person sees below an item: "a b(c d)". */
const outline = (item: TreeItem | undefined = getItemByPath(getModel(), ['orders'])): string =>
  (resolveEntityReferenceDiff({ model: getModel(), reference: item! })?.properties ?? [])
    .map((field: Field) => `${field.name ?? '[]'}${outline(field) && `(${outline(field)})`}`)
    .join(' ');

/**
 * Checks that the model and its layout still agree with each other and with the target after what
 * a test did to them.
 */
const expectSound = () =>
  expect(findFaults(getModel(), window.getState().layout, getTarget(window.getState()))).toEqual([]);

test('a model follows another when it is opened, and what leads to a renamed field holds', async () => {
  writeModel('shared/people.json', { person: ['1:name', '2:city', '3:age'] });
  writeModel('shop/shop.json', { orders: ['no'], towns: ['town'] });
  await open('shop/shop.json');
  await refer(inOrders, '../shared/people.json', 'person');
  const [definition] = getModel().externalDefinitions!.properties!;
  expect(definition).toMatchObject({ link: '../shared/people.json', kind: 'relative', fieldRelativePath: '#/person' });
  // A path through a reference goes on below it with the definition's id and then the field's:
  // `orders`, the reference, the definition of `person`, and `2` for the city.
  const city = [...definition!.definitionRefs![0]!, definition!.id, definition!.properties![1]!.id];
  window.dispatch(connectFields({ fromPath: ['towns', 'town'], toPath: city, isAlternative: false }));
  await window.dispatch(saveModelFile);

  // The shared file is as it was when it was referred to, so the update finds nothing and the
  // model counts as unchanged.
  await open('shop/shop.json', true);
  expect(isModelChanged(window.getState())).toBe(false);

  // Field `2` is now called `place`, while the name `city` belongs to the new field `4`. Following
  // ids leads the relationship to `place`; following names would lead it to the wrong field.
  writeModel('shared/people.json', { person: ['1:name', '2:place', '4:city'] });
  // Cancelling stops the opening, and `no` opens the model with the old copy. The outline is the
  // same in both cases.
  for (const [button, isOpen] of [
    ['cancel', false],
    ['no', true],
  ] as const) {
    const opening = open('shop/shop.json');
    await answer(button);
    expect([await opening, outline()]).toEqual([isOpen, 'no person(name city age)']);
  }
  const opening = open('shop/shop.json');
  expect((await answer('ok')).message).toBe(join(folder, 'shared/people.json'));
  await opening;
  expect(outline()).toBe('no person(name place city)');
  // The path was made of ids before the renaming and still finds the field.
  expect(getItemByPath(getModel(), city)?.name).toBe('place');
  expect(getModel().relationships).toHaveLength(1);
  expectSound();

  // The update is a step in the history of the opened model, so it can be taken back on its own.
  window.dispatch(undo);
  expect(outline()).toBe('no person(name city age)');
});

test('whoever uses a definition is seen to change before it is updated', async () => {
  writeModel('people.json', { person: ['1:name', '2:city'] });
  writeModel('shop.json', { orders: ['no'], towns: ['town'] });
  await open('shop.json');
  // Both entities refer to the same place, so one definition has two users.
  for (const entity of ['orders', 'towns']) await refer({ as: 'add', path: [entity] }, 'people.json', 'person');
  writeModel('people.json', { person: ['1:name', '2:place'] });

  const seen: string[] = [];
  // The compared rows are there while the update is being decided, and the window accepts it by
  // itself. So they are caught on the way, at the first state that has some.
  const stopLooking = window.subscribe(() => {
    const rows = getComparedRows(window.getState());
    if (seen.length === 0) seen.push(...rows.map(({ row }) => row.item.name ?? String(row.item.collectionName ?? '')));
  });
  await window.dispatch(updateAndShowResult());
  stopLooking();
  // `person` and `place` appear three times: below `orders`, below `towns`, and once for the
  // definition itself. Rows without a name are left out.
  expect(seen.filter(Boolean)).toEqual(['orders', 'person', 'place', 'towns', 'person', 'place', 'person', 'place']);
  expect(outline()).toBe('no person(name place)');
  expectSound();
});

test('schemas in JSON and YAML bring what they refer to, and name what is missing', async () => {
  write('types/money.yaml', 'type: object\nproperties:\n  amount: {type: number}\n');
  // The slash in `a/b` has to be escaped in a path, and `gone.json` is not written, so it is the
  // file to be reported. `more` puts further fields before `sku`.
  const schema = (more = {}) => ({
    $schema: 'https://json-schema.org/draft/2020-12/schema',
    $defs: {
      'a/b': { properties: { lines: { type: 'array', items: { properties: { ...more, sku: { type: 'string' } } } } } },
      price: { properties: { net: { $ref: 'money.yaml' }, tax: { $ref: 'gone.json' } } },
    },
  });
  write('types/all.json', schema());
  writeModel('shop.json', { orders: [] });
  await open('shop.json');

  // The one notice is about `gone.json`, named by its full path, which is found from the schema's
  // folder and not from the model's.
  const [said] = await refer(inOrders, 'types/all.json', 'Definitions.price', 1);
  // The same schema is read again and still lacks a file, so this reference brings a notice too.
  // The next one takes a file that refers to nothing.
  await refer(inOrders, 'types/all.json', 'Definitions.a/b.lines.[0]', 1);
  await refer(inOrders, 'types/money.yaml', 'money');
  expect(said).toContain(join(folder, 'types/gone.json'));
  const definitions = getModel().externalDefinitions!.properties!;
  // A definition is kept by its place in the file, as a JSON pointer, where `a/b` is written
  // `a~1b`. A file taken as a whole has `#/`.
  expect(definitions.map(({ fieldRelativePath }) => fieldRelativePath)).toEqual([
    '#/$defs/price',
    '#/$defs/a~1b/properties/lines/items',
    '#/',
  ]);

  // Changes the lines but not the price, so that the two definitions can be told apart after the
  // update.
  write('types/all.json', schema({ count: { type: 'integer' } }));
  // The update waits for its notice to be answered, so awaiting it alone would not end.
  await Promise.all([window.dispatch(updateAndShowResult()), answer('ok')]);
  expect(outline()).toBe('price(net(amount) tax) New Field(count sku) money(amount)');
  const [price, line] = getModel().externalDefinitions!.properties!;
  // An untouched definition stays the very same object, not just an equal one.
  expect(price).toBe(definitions[0]);
  // `sku` has moved from the first place to the second and keeps its id, although the schema gives
  // it none. What leads to it by id therefore still holds.
  expect(line?.properties?.[1]?.id).toBe(definitions[1]?.properties?.[0]?.id);
});

test('a choice can be taken from a file only where the item has none of its kind, or replaces that one', async () => {
  write('price.json', { type: 'object', oneOf: [{ type: 'object' }], anyOf: [{ type: 'object' }] });
  writeModel('shop.json', { orders: [] });
  await open('shop.json');
  const choiceId = window.dispatch(addChoice({ path: ['orders'], typeOfChoice: 'oneOf' }));
  // Answers the picker with undefined, which picks nothing, so both calls look at the same model.
  // What it returns are the names of the nodes that `canPick` accepts.
  const listOffered = async (use: ExternalUse) => {
    const done = window.dispatch(referToFile(use));
    await answer({ text: 'price.json', kind: 'relative' });
    const { roots, canPick } = await answer<FieldPickerRequest>(undefined);
    await done;
    // An empty list adds nothing in a `flatMap`, so nodes that can't be picked drop out.
    return roots![0]!.getChildren().flatMap((node) => (canPick!(node) ? node.name : []));
  };

  expect(await listOffered(inOrders)).toEqual(['anyOf']);
  // The `oneOf` that stands in the way is the one to be replaced, so it no longer rules out
  // another.
  expect(await listOffered({ as: 'replace', path: ['orders', choiceId] })).toEqual(['oneOf', 'anyOf']);
});

test('a file that a schema stands on goes missing, and the model keeps what it had of it', async () => {
  const money = { $ref: 'money.json' };
  // The price reaches `money.json` in two ways, directly and by way of `same`, so a missing file
  // has to be noticed through both.
  const price = { properties: { net: money, tax: { $ref: '#/definitions/same' } } };
  write('money.json', { properties: { amount: { type: 'number' } } });
  write('all.json', { type: 'object', definitions: { price, same: money, note: { type: 'string' } } });
  writeModel('shop.json', { orders: [] });
  await open('shop.json');
  // `same` is nothing but a reference to a file, and the tree shows it with that file's name in
  // brackets.
  for (const name of ['note', 'price', 'same[money]']) await refer(inOrders, 'all.json', `Definitions.${name}`);
  const { properties } = getModel().externalDefinitions!;
  // Renaming keeps the content for later while the path leads nowhere.
  renameSync(join(folder, 'money.json'), join(folder, 'gone.json'));

  // It is none of this one's business.
  await window.dispatch(updateAndShowResult(properties![0]!.id));
  const [, { message }] = await Promise.all([window.dispatch(updateAndShowResult()), answer('ok')]);
  expect(message).toContain(join(folder, 'money.json'));
  // The amounts came from the file that is missing now and are still there, from the copy in the
  // model.
  expect(outline()).toBe('note price(net(amount) tax(amount)) same(amount)');
  // The missing path is noted in the model relative to it, whereas the message names it in full.
  expect(getModel().externalDefinitions?.missedFilePaths).toEqual(['money.json']);

  renameSync(join(folder, 'gone.json'), join(folder, 'money.json'));
  // No notice is answered here: with the file back, the update goes through and empties the list
  // of missed files.
  await window.dispatch(updateAndShowResult());
  expect(getModel().externalDefinitions?.missedFilePaths).toEqual([]);
});

test('a moved folder loses nothing, and one new path brings all of its definitions back', async () => {
  writeModel('old/people.json', { person: ['name'], firm: ['vat'] });
  writeModel('shop.json', { orders: [], buyers: ['own'] });
  await open('shop.json');
  await refer(inOrders, 'old/people.json', 'person');
  // `firm` is referred to by an entity and `person` by a field, so the new path has to serve both
  // kinds of user.
  await refer({ as: 'entity', entityId: 'buyers' }, 'old/people.json', 'firm');
  renameSync(join(folder, 'old'), join(folder, 'new'));

  const [, { title, message }] = await Promise.all([window.dispatch(updateAndShowResult()), answer('ok')]);
  // The first line of the message is looked at alone, since more may follow the path.
  expect([title, message?.split('\n')[0]]).toEqual([
    'Following referenced external schemas were not found:',
    join(folder, 'old/people.json'),
  ]);
  expect(outline()).toBe('person(name)');

  // `seat` is new, so it shows that the file was read at its new path and not just linked.
  writeModel('new/people.json', { person: ['name'], firm: ['vat', 'seat'] });
  // The path is changed for the definition of `person`, yet the next lines expect `buyers`, which
  // stands for `firm`, to follow as well.
  const changing = window.dispatch(changeReferencePath(getModel().externalDefinitions!.properties![0]!.id));
  await Promise.all([changing, answer({ text: 'new/people.json', kind: 'relative' })]);
  expect(outline(getItemByPath(getModel(), ['buyers']))).toBe('vat seat');
  expect(getModel().externalDefinitions?.missedFilePaths).toEqual([]);
  expectSound();
});

test('what was renamed in its model is followed, also where something else has its name now', async () => {
  writeModel('people.json', { person: ['1:name'], firm: ['2:vat'] });
  writeModel('shop.json', { orders: [] });
  await open('shop.json');
  // Three kinds of place are referred to: an entity, a field in it, and an entity whose name will
  // pass to another.
  for (const names of ['person', 'person.name', 'firm']) await refer(inOrders, 'people.json', names);

  // The ids `person`, `1`, `firm` and `2` stay while names change, and the name `firm` goes to an
  // entity with the id `new`. Whoever looked for names would take `seat` for `vat`.
  writeModel('people.json', { 'person:human': ['1:title', '3:age'], 'firm:former': ['2:vat'], 'new:firm': ['4:seat'] });
  await window.dispatch(updateAndShowResult());
  const places = getModel().externalDefinitions?.properties?.map(({ fieldRelativePath }) => fieldRelativePath);
  expect(places).toEqual(['#/human', '#/human/properties/title', '#/former']);
  // The references keep the names they have in `orders`; what is below them follows the file.
  expect(outline()).toBe('person(title age) name firm(vat)');
  expectSound();
});

test('a model gives up its external definitions in one step, and keeps what it showed of them', async () => {
  writeModel('people.json', { person: ['name'], firm: ['vat'] });
  writeModel('shop.json', { orders: [], buyers: [], towns: ['town'] });
  await open('shop.json');
  await refer(inOrders, 'people.json', 'person');
  await refer({ as: 'entity', entityId: 'buyers' }, 'people.json', 'firm');
  // `firm` was referred to second, so its definition is at index 1.
  const { id, properties } = getModel().externalDefinitions!.properties![1]!;
  // The entity itself is the reference, so the definition's id follows directly after the
  // entity's, with no field between.
  const toPath = ['buyers', id, properties![0]!.id];
  window.dispatch(connectFields({ fromPath: ['towns', 'town'], toPath, isAlternative: false }));
  // Kept to compare identity: a model that is the same object has not been touched.
  const linked = getModel();

  // The copy isn't the place to change it.
  window.dispatch(removeFields({ paths: [[linked.id, linked.externalDefinitions!.id, ...toPath.slice(1)]] }));
  expect(getModel()).toBe(linked);

  // Afterwards the fields belong to the model itself, so the relationship must lead to them
  // without the definition in between.
  await window.dispatch(replaceExternalReferences());
  expect([outline(), outline(getItemByPath(getModel(), ['buyers']))]).toEqual(['person(name)', 'vat']);
  expect(getModel()).toMatchObject({ externalDefinitions: { properties: [] }, relationships: [{}] });
  expectSound();
  window.dispatch(undo);
  // One undo brings back the very model from before, so the replacing was a single step.
  expect(getModel()).toBe(linked);
});

test.each(['one', 'all'])('what passes a reference in a model definition holds when %s is replaced', async (which) => {
  writeModel('people.json', { person: ['name'] });
  writeModel('shop.json', { orders: ['bill:bill:document'], towns: ['town'] });
  await open('shop.json');
  await refer({ as: 'add', path: ['orders', 'bill'] }, 'people.json', 'person');
  // `bill` becomes a definition of the model, and the reference to `person` lies inside that. A
  // path to the name now passes two references, one in the model and one to the other file.
  window.dispatch(convertToDefinition({ path: ['orders', 'bill'] }));
  const { id, properties, definitionRefs } = getModel().externalDefinitions!.properties![0]!;
  const [path = []] = definitionRefs!;
  // `path` begins with the ids of the model and of its definitions. `slice(2)` drops these, and
  // the rest continues after `orders` and `bill`: the definition of the bill, the reference, the
  // external definition, the name.
  const toPath = ['orders', 'bill', ...path.slice(2), id, properties![0]!.id];
  window.dispatch(connectFields({ fromPath: ['towns', 'town'], toPath, isAlternative: false }));

  // Both ways have to lead to the same result, whether this one reference is replaced or the model
  // gives up its external definitions altogether.
  await window.dispatch(which === 'one' ? replaceByAttributes({ path }) : replaceExternalReferences());
  // Looks the relationship's end up in the new model. A path that still passed the removed
  // definition would find no name.
  const ends = getModel().relationships?.map(({ childField }) => getFieldPaths(childField)[0] ?? []);
  expect(ends?.map((end) => getItemByPath(getModel(), end)?.name)).toEqual(['name']);
  expect(getModel().externalDefinitions?.properties).toEqual([]);
  expectSound();
});

test('what differs below a reference is shown and written, and outlives an update', async () => {
  writeModel('people.json', { person: ['name', 'city'] });
  writeModel('shop.json', { orders: [] });
  await open('shop.json');
  await refer(inOrders, 'people.json', 'person');
  const getOrders = () => getModel().collections![0]!;
  // The rows below the first row of `orders`, which is the reference. They are asked for anew at
  // each call, because the model is replaced by every change.
  const getRows = () =>
    getFieldBranches({ model: getModel(), holder: getOrders(), path: ['orders'] })[0]!.getChildren!();
  // The first row is `name`. Deleting it here changes what `orders` shows, not the definition.
  window.dispatch(setSelectedObject((getRows() as Branch[])[0]!.selection!));
  expect(isEnableDeleteItem(getSelectedContext(window.getState())!)).toBe(true);
  window.dispatch(deleteSelected);
  // The file still has `name` and gains `age`. The update has to bring the new field without
  // bringing the deleted one back.
  writeModel('people.json', { person: ['name', 'city', 'age'] });
  await window.dispatch(updateAndShowResult());

  expect(getRows()).toMatchObject([{ item: { name: 'city' } }, { item: { name: 'age' } }]);
  const request = { target: getTarget(window.getState()), model: getModel(), collection: getOrders() };
  const written = JSON.stringify(convertEntityToJsonSchema({ ...request, definitionsRender: 'referenced' }));
  // With a difference below it, the reference can't be written as a `$ref`, because that would
  // bring `name` back. So the remaining fields are written out.
  expect(written.match(/"(\$ref|name|city|age)":/g)).toEqual(['"city":', '"age":']);
});

test('a field that was added below a reference is marked while the file has one of its name', async () => {
  writeModel('people.json', { person: ['name'] });
  writeModel('shop.json', { orders: [] });
  await open('shop.json');
  await refer(inOrders, 'people.json', 'person');
  const getReference = () => getModel().collections![0]!.properties![0]!;
  const getShown = () => resolveEntityReferenceDiff({ model: getModel(), reference: getReference() })!.properties!;
  // The path goes through the reference and the definition's id, so the field is added for this
  // one use.
  window.dispatch(addField({ path: ['orders', getReference().id, getReference().ref!] }));
  // The added field follows `name`, and the name it was given is then used in the file to make the
  // two collide.
  const { name } = getShown()[1]!;
  // Writes the file's fields, updates, and returns the names of those shown with an error flag
  // set.
  const listMarkedAfter = async (person: readonly string[]) => {
    writeModel('people.json', { person });
    await window.dispatch(updateAndShowResult());
    return getShown().flatMap((field) => (Object.values(field.error ?? {}).some(Boolean) ? field.name : []));
  };

  expect(await listMarkedAfter(['name', name!])).toContain(name);
  // The mark depends on the file's present fields, so it goes when the other field does.
  expect(await listMarkedAfter(['name'])).toEqual([]);
});

test('a model that is saved into another folder still names the same files', async () => {
  writeModel('people.json', { person: ['name'] });
  writeModel('shop.json', { orders: [] });
  // The note is there to make the folder that the model is saved into.
  write('copies/note.txt', '');
  await open('shop.json');
  await refer(inOrders, 'people.json', 'person');

  await Promise.all([window.dispatch(saveProjectAs()), answer([join(folder, 'copies/shop.json')])]);
  // The link is relative to the model's file, so one folder deeper `people.json` has to become
  // `../people.json`.
  expect(readFileSync(join(folder, 'copies/shop.json'), 'utf8')).toContain('"link": "../people.json"');

  // The move is no step, and holds in every state that undo and redo lead to.
  window.dispatch(undo);
  expect(getModel().externalDefinitions?.properties ?? []).toEqual([]);
  window.dispatch(redo);
  // The reference was made before the move, yet redo brings it back with the link as it is after
  // the move.
  expect(getModel().externalDefinitions?.properties).toMatchObject([{ link: '../people.json' }]);
});

test('models in a circle end where they repeat, and stop growing', async () => {
  writeModel('a.json', { orders: ['no'] });
  writeModel('b.json', { buyer: ['name'] });
  await open('b.json');
  // Makes `b.json` refer to `a.json`, and below it the other way round, so the two files close a
  // circle.
  await refer({ as: 'add', path: ['buyer'] }, 'a.json', 'orders');
  await window.dispatch(saveModelFile);
  await open('a.json');
  await refer(inOrders, 'b.json', 'buyer');

  const [, { message }] = await Promise.all([window.dispatch(updateAndShowResult()), answer('ok')]);
  expect(message).toContain('refers to itself');
  // The inner `buyer` is where the circle repeats, so it is shown without fields.
  expect(outline()).toBe('no buyer(name orders(no buyer))');
  const settled = getModel();
  await window.dispatch(updateAndShowResult());
  // The same object means that a second update had nothing to add. Without a fixed end the copy
  // would get deeper with every update.
  expect(getModel()).toBe(settled);
});

test("another target's types become the model's own, and a definition goes with its last reference", async () => {
  writeModel('mongo.json', { person: ['id:id:objectId'] });
  // The open model has the target `JSON` and the file `MONGODB`, so types have to be converted on
  // the way in.
  writeModel('shop.json', { orders: [] }, 'JSON');
  await open('shop.json');
  await refer(inOrders, 'mongo.json', 'person');
  const [definition] = getModel().externalDefinitions!.properties!;
  expect(definition?.properties).toMatchObject([{ name: 'id', type: 'string' }]);

  // The definition has a single user, and its first reference path leads there. Removing that
  // field leaves the definition unused.
  window.dispatch(removeFields({ paths: [definition!.definitionRefs![0]!] }));
  expect(getModel().externalDefinitions?.properties).toEqual([]);
});

test("a stranger's files read no device, and call no computer unasked", async () => {
  // One reference leads to a device of the machine and the other to a remote host. Neither is to
  // be read here: a device such as this one would give zeros without end.
  const properties = { a: { $ref: '/dev/zero' }, b: { $ref: 'https://far.example/b.json' } };
  write('schema.json', { type: 'object', properties });
  writeModel('shop.json', { orders: [] });
  await open('shop.json');

  // Not done with `refer`, because the question about the host comes before the picker.
  const done = window.dispatch(referToFile(inOrders));
  await answer({ text: 'schema.json', kind: 'relative' });
  expect((await answer('no')).title).toBe('Do you want to read a referenced file from far.example?');
  await answer(pick('schema'));
  // What was not read is treated like a missing file: both are named in the notice, and the rest
  // of the schema can still be picked.
  expect((await answer('ok')).message).toMatch(/^\/dev\/zero,\nhttps:\/\/far.example\/b.json\n/);
  await done;
});

const importFile = (name: string) => {
  const files = [{ path: join(folder, name), format: 'json' } as const];
  // Reads without a worker and without dialogs: `ask` agrees to whatever it is asked, and progress
  // goes nowhere. The target is taken from the state when the import runs.
  const read: ImportSource['read'] = (given) => (_dispatch, getState) =>
    readFiles(
      { ...given, files, target: getTarget(getState()) },
      { openFile: openSourceFile, report: () => {}, ask: async () => true },
    );
  const source: ImportSource = { progress: { title: '' }, read, showFailure: () => async () => {} };
  return window.dispatch(runImport({ files: [], source, strategy: 'merge' }));
};

test('an imported schema refers to other files, and follows them', async () => {
  const text = { type: 'string' };
  const node = { properties: { next: { $ref: '#/definitions/node' } } };
  // `text` and `node` stay the same at each writing, and the fields of the price are up to the
  // caller.
  const writeTypes = (price: object) =>
    write('my types/all.json', { definitions: { text, node, 'a b': { title: 'Price', properties: price } } });
  writeTypes({ net: { $ref: '#/definitions/text' } });
  writeModel('people.json', { person: ['name'] });
  // Four cases: a definition behind escaped spaces, one that refers to itself, an entity of a
  // model inside an array, and a file that doesn't exist.
  const properties = {
    price: { $ref: 'my%20types/all.json#/definitions/a%20b' },
    chain: { $ref: 'my%20types/all.json#/definitions/node' },
    buyers: { type: 'array', items: { $ref: 'people.json#/person' } },
    lost: { $ref: 'gone.json' },
  };
  write('order.json', { type: 'object', properties, required: ['price'] });
  // The model lies in a folder of its own, so links copied from the schema as they stand would
  // lead to the wrong place.
  writeModel('models/shop.json', {});
  await open('models/shop.json');

  const report = await importFile('order.json');
  const getOrder = () => getModel().collections![0]!;
  expect(report?.warnings).toMatchObject([{ $ref: 'gone.json' }]);
  // Links are now relative to the model's folder and have plain spaces instead of `%20`. The chain
  // and the lost file have no entry here.
  expect(getModel().externalDefinitions?.properties).toMatchObject([
    { link: '../my types/all.json', fieldRelativePath: '#/definitions/a b' },
    { link: '../people.json', fieldRelativePath: '#/person' },
  ]);
  // As a copy of another file, what refers to itself would end where it repeats.
  expect(getOrder().definitions?.properties).toMatchObject([{ name: 'node' }]);
  // Being required is said in the importing schema, not in the referenced one, so it has to be
  // kept beside the reference.
  expect(getOrder().properties?.find(({ name }) => name === 'price')).toMatchObject({ required: true });
  expectSound();

  // Adds `tax` and writes the type of `net` in place, so the update shows that an imported
  // reference is as alive as one made by hand.
  writeTypes({ net: text, tax: text });
  await window.dispatch(updateAndShowResult());
  expect(outline(getOrder().properties?.find(({ name }) => name === 'price'))).toBe('net tax');
}, 60_000);

test("a schema with another target's types is refused", async () => {
  // `nvarchar2` is no type of JSON Schema.
  write('schema.json', {
    $schema: 'http://json-schema.org/draft-04/schema#',
    properties: { a: { type: 'nvarchar2' } },
  });
  writeModel('shop.json', {});
  await open('shop.json');
  const files = await window.dispatch(readExternalDefinitionModels([join(folder, 'schema.json')]));
  // The refusal is a failure listed for its path, not an exception, so other files of the same
  // reading can still succeed.
  expect([...files!.failures.values()]).toEqual([expect.stringContaining('non-standard data types')]);
});

test('a definition that a file lists the wrong users for outlives an update', async () => {
  writeModel('people.json', { person: ['name'] });
  writeModel('shop.json', { orders: [] });
  await open('shop.json');
  await refer(inOrders, 'people.json', 'person');
  await window.dispatch(saveModelFile);
  const saved = JSON.parse(readFileSync(join(folder, 'shop.json'), 'utf8'));
  // Names a user that doesn't exist. A definition goes with its last reference, so an update that
  // relied on this list could take it for unused.
  saved.externalDefinitions.properties[0].definitionRefs = [['orders', 'gone']];
  write('shop.json', saved);
  writeModel('people.json', { person: ['name', 'age'] });

  await open('shop.json', true);
  // The new field arrives, so the users were found in the model itself.
  expect(outline()).toBe('person(name age)');
});

test('conflicts of a merge are looked at twice', async () => {
  writeModel('shop.json', { orders: [] });
  // Keeps the sound text, to put it back later in place of the conflict markers.
  const solved = readFileSync(join(folder, 'shop.json'), 'utf8');
  write('shop.json', `{\n<<<<<<< ours\n=======\n>>>>>>> theirs\n}`);
  // Closing the message ends the opening, so the file stays in conflict for the next attempt.
  const [, { message }] = await Promise.all([open('shop.json'), answer('close')]);
  expect(message).toContain('Git conflict markers');

  // The sound text returns half a second after the opening has begun. The first look meets the
  // markers, and a later one finds them gone, so no message has to be answered.
  setTimeout(() => write('shop.json', solved), 500);
  expect(await open('shop.json')).toBe(true);
  // The file was changed while it was being opened, and what was loaded in the end is the later
  // text, so nothing counts as changed from outside.
  expect(await window.dispatch(findOutsideChange)).toBeUndefined();
});

/** What a team says below a reference, and what becomes of the field in its file. */
test.each([
  ['loses the field', ['1:name'], 'no person(name)', 'orders.person.city: Description "ours", Max length "77"'],
  ['renames the field', ['1:name', '2:place'], 'no person(name place)', undefined],
  [
    'puts another one in its place',
    ['1:name', '3:town'],
    'no person(name town)',
    'orders.person.city: Description "ours"',
  ],
])('a team describes a field of another file, and that %s', async (_, fields, expected, lost) => {
  writeModel('people.json', { person: ['1:name', '2:city'] });
  writeModel('shop.json', { orders: ['no'] });
  await open('shop.json');
  await refer(inOrders, 'people.json', 'person');
  const { id, properties, definitionRefs } = getModel().externalDefinitions!.properties![0]!;
  // Leads to `city` by its id `2`. That id survives in one of the three cases, where the field is
  // renamed.
  const path = [...definitionRefs![0]!, id, properties![1]!.id];
  for (const [fieldKeyword, value] of Object.entries({ description: 'ours', maxLength: 77 }))
    window.dispatch(changeItemProperty({ selected: { category: 'field', path }, fieldKeyword, value }));
  await window.dispatch(saveModelFile);
  writeModel('people.json', { person: fields });

  const updating = window.dispatch(updateModelFile(join(folder, 'shop.json')));
  // The notice appears when something is lost. Waiting for it after a mere renaming would end in a
  // timeout.
  if (lost) expect((await answer('ok')).message).toContain(`\n${lost}`);
  await updating;
  const byCommand = getModel();
  expect(outline()).toBe(expected);
  // The same path finds the description after a renaming. Where the id is gone, the new field in
  // that place must not inherit it.
  expect(getItemByPath(byCommand, path)?.description).toBe(lost ? undefined : 'ours');
  expectSound();
});

test.each(['people.json', 'schema.json'])(
  'what was said of a field that %s lacks for a while holds again when it is back',
  async (file) => {
    // In the model the names serve as ids too, so a returning field has its old id. The schema has
    // no ids, and there it can be known again by its name alone.
    const writeFields = (...names: readonly string[]) =>
      file === 'people.json'
        ? writeModel(file, { person: names })
        : write(file, {
            type: 'object',
            properties: Object.fromEntries(names.map((name) => [name, { type: 'string' }])),
          });
    const update = async (...names: readonly string[]) => {
      writeFields(...names);
      const updating = window.dispatch(updateModelFile(join(folder, 'shop.json')));
      // A single name is the step that takes `city` away, and the notice then lists the
      // description and the relationship. The later steps bring no notice, so a loss is told once.
      if (names.length === 1) expect((await answer('ok')).message).toMatch(/Description "ours"\nfk_towns/);
      await updating;
      expectSound();
    };
    writeFields('name', 'city');
    writeModel('shop.json', { orders: ['no'], towns: ['town'] });
    await open('shop.json');
    await refer(inOrders, file, file === 'people.json' ? 'person' : 'schema');
    const { id, properties, definitionRefs } = getModel().externalDefinitions!.properties![0]!;
    const path = [...definitionRefs![0]!, id, properties![1]!.id];
    window.dispatch(
      changeItemProperty({ selected: { category: 'field', path }, fieldKeyword: 'description', value: 'ours' }),
    );
    window.dispatch(connectFields({ fromPath: ['towns', 'town'], toPath: path, isAlternative: false }));
    // One index has `city` as its whole key, the other has `no` before it, so the loss is tried on
    // a key that becomes empty and on one that keeps a part.
    const keys = [[path.at(-1)], ['no', path.at(-1)]].map((ids) => ids.map((keyId) => ({ keyId, type: 'ascending' })));
    const value = keys.map((key, place) => ({ id: `${place}`, name: `by_${place}`, key }));
    const selected = { category: 'collection', path: ['orders'] } as const;
    window.dispatch(changeItemProperty({ selected, fieldKeyword: 'indexes', value }));
    await window.dispatch(saveModelFile);
    const before = getModel();

    await update('name');
    expect(getModel().relationships ?? []).toEqual([]);
    // `city` is still missing, and other fields come in. They must not take over what was said of
    // it.
    await update('name', 'age', 'street');
    await update('name', 'city');
    // Compares the whole model, so the description, the relationship, both indexes and the ids
    // have to be as they were.
    expect(getModel()).toEqual(before);
  },
);

test.each(['a command', 'the window', 'an import'])(
  '%s names the keys whose field another file has lost',
  async (by) => {
    const text = { type: 'string' };
    const writeAddress = (...names: readonly string[]) =>
      write('address.json', { type: 'object', properties: Object.fromEntries(names.map((name) => [name, text])) });
    writeAddress('zip', 'city');
    write('orders.json', { type: 'object', properties: { no: text, home: { $ref: 'address.json' } } });
    writeModel('shop.json', {});
    await open('shop.json');
    const read = async () => (await importFile('orders.json'))!;
    await read();
    const [{ id: orders, properties } = { id: '' }] = getModel().collections!;
    // The keys name the field by its id in the external definition, which is what the update has
    // to watch.
    const zip = getModel().externalDefinitions!.properties![0]!.properties![0]!.id;
    const indexes = [[zip], [properties![0]!.id, zip]].map((ids, place) => ({
      id: `${place}`,
      name: `by_${place}`,
      key: ids.map((keyId) => ({ keyId, type: 'ascending' })),
    }));
    window.dispatch(
      changeItemProperty({
        selected: { category: 'collection', path: [orders] },
        fieldKeyword: 'indexes',
        value: indexes,
      }),
    );
    await window.dispatch(saveModelFile);
    // `zip` gives way to `postcode`. Without ids in the schema this counts as a loss and not as a
    // renaming.
    writeAddress('postcode', 'city');

    // A lost key is named by entity and index, then by the path of its field: `home` is the
    // reference and `zip` was below it.
    const names = 'orders.by_0: home.zip\norders.by_1: home.zip';
    // An import puts the loss into the warnings of its report, while the other two ways show a
    // message that has to be answered.
    if (by === 'an import')
      expect((await read()).warnings).toMatchObject([{ message: expect.stringContaining(names) }]);
    else {
      const updating = window.dispatch(
        by === 'a command' ? updateModelFile(join(folder, 'shop.json')) : updateAndShowResult(),
      );
      expect((await answer('ok')).message).toContain(names);
      await updating;
    }
    // The keys keep their lost part with its name and a mark, and the part for `no` stays in its
    // place. An empty object matches whatever is there.
    expect(getModel().collections).toMatchObject([
      { indexes: [{ key: [{ name: 'zip', isLost: true }] }, { key: [{}, { name: 'zip', isLost: true }] }] },
    ]);
    expectSound();
  },
);

test('a definition that a person leaves as it is stays so, by command too, until somebody decides otherwise', async () => {
  writeModel('people.json', { person: ['1:name'] });
  writeModel('shop.json', { orders: [] });
  await open('shop.json');
  await refer(inOrders, 'people.json', 'person');
  writeModel('people.json', { person: ['1:name', '2:city'] });
  const { id } = getModel().externalDefinitions!.properties![0]!;
  // Pressing the box of this definition takes it out of the update, so the model keeps its old
  // copy.
  press = [id];
  await window.dispatch(updateAndShowResult());
  await window.dispatch(saveModelFile);

  const updating = window.dispatch(updateModelFile(join(folder, 'shop.json')));
  // The command shows no boxes to press, so it respects the earlier decision and says which
  // definitions it left.
  expect((await answer('ok')).message).toMatch(/left these definitions as they are.*: person\.$/);
  await updating;
  expect(outline()).toBe('person(name)');
  // `press` still holds the id, so the box is pressed again. This time it starts from the earlier
  // decision, and the press turns the update on.
  await window.dispatch(updateAndShowResult());
  expect(outline()).toBe('person(name city)');
});
