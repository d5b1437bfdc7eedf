/*
 * Runs derivation, updates, breaking of links and conversion against real files in a temporary
 * folder. The usual course is to write a polyglot source, derive a model from it, edit either
 * side, update, and compare an outline of the model with the expected one. Dialogs are answered by
 * run, which also checks the model for faults after the operation. Some tests work without the
 * window and call the modelling functions directly. Comparisons with toBe are meant strictly: an
 * update without changes must leave the very same model object.
 */
import {
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { couchbaseTarget, mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import { intersects } from '../../diagrams/geometry/rectangles.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { emptyLayout } from '../../model/layout.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { denormalize } from '../../modelling/denormalization/denormalize.ts';
import { planDenormalization } from '../../modelling/denormalization/plan.ts';
import { copyObjects } from '../../modelling/edits/copyObjects.ts';
import { getChildren } from '../../modelling/edits/fieldTree.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { createModelSource } from '../../modelling/lineage/sources.ts';
import { asOwnItem } from '../../modelling/polyglot/asOwnItem.ts';
import { breakAllLinks } from '../../modelling/polyglot/breakLink.ts';
import { readNamingOptions } from '../../modelling/names/conventions/namingOptions.ts';
import { getLinks } from '../../modelling/polyglot/links.ts';
import { resolveEntityReferenceDiff } from '../../modelling/references/polyglot.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { findFaults, findRepeatedIds } from '../../testing/invariants.ts';
import { mergeOrder } from '../../testing/mergeFile.ts';
import { polyglotShop, table, deriveOrUpdate, text } from '../../testing/polyglotShop.ts';
import { acceptUpdates } from '../../testing/acceptUpdates.ts';
import { createWindowWithFiles } from '../../testing/windowWithFiles.ts';
import { showDenormalized } from '../denormalization/suggestDenormalization.ts';
import { changeContainerKey } from '../editing/containers/containerKeys.ts';
import { createNewDiagramView } from '../editing/diagramViews/addDiagramView.ts';
import { getChoiceId, getComparedRows, getShownFile } from '../comparing/comparing.ts';
import { pressUpdateBox } from '../comparing/decide.ts';
import { addField } from '../editing/fields/addFields.ts';
import { replaceByAttributes } from '../editing/fields/addReferences.ts';
import { cutPasteDroppedFields } from '../editing/fields/moveFields.ts';
import { removeFields } from '../editing/fields/removeFields.ts';
import { changeFieldBusinessName } from '../editing/fields/fieldNames.ts';
import { changeItemProperty } from '../editing/items/changeItemProperty.ts';
import { removeObjects } from '../editing/items/removeObjects.ts';
import { renameItem } from '../editing/names/renameItem.ts';
import { createCheckTree, getChosenEntities } from '../frame/checkTree/checkTree.ts';
import type { SelectionRequest } from '../frame/checkTree/selectionDialog.ts';
import { setSelectedObject } from '../editing/selection/selectObjects.ts';
import type { MessageBoxRequest } from '../frame/dialogs/messageBox.ts';
import { createNewProjectHandle } from '../lifecycle/newModel/newModel.ts';
import { saveProjectFromModel } from '../lifecycle/saving/saveGivenModel.ts';
import { saveProjectAs } from '../lifecycle/saving/saveModel.ts';
import { saveModelFile } from '../lifecycle/withoutQuestions.ts';
import { describeShownItem } from '../properties/shownItem.ts';
import { applyNamingConventions } from '../naming/applyNamingConventions.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { getDocument } from '../store/document.ts';
import { undo } from '../store/history.ts';
import { namingConventionChanged } from '../store/options.ts';
import type { Thunk } from '../store/store.ts';
import { optionFilesRead } from '../store/targetOptions.ts';
import { deriveModelFile, updateModelFile, type Derivation } from './byCommand.ts';
import { askToBreakLink, changeLinkPath, makeEntityIndependent } from './changeLinks.ts';
import { convertToPolyglotModel } from './convert.ts';
import { deriveFromPolyglot } from './derive.ts';
import { readPolyglotModel } from './sources.ts';
import { updateFromLinks } from './update.ts';

let folder: string;
let window: ReturnType<typeof createWindowWithFiles>;
/**
 * Called while the changes of an update are shown, before they are accepted. A test puts its own
 * function here to look at them or to press boxes.
 */
let lookAtUpdate: () => void;
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'polyglot-'));
  window = createWindowWithFiles(folder);
  lookAtUpdate = () => {};
  // Wrapped in a function so that the variable is read at each call. Passed directly, the empty
  // function would stay in use after a test has assigned another.
  acceptUpdates(window, () => lookAtUpdate());
  // So shop.json exists at the start of each test, and tests overwrite it to play a change of the
  // source.
  await writeSource(polyglotShop);
});
afterEach(() => rmSync(folder, { recursive: true }));

const at = (name: string) => join(folder, name);
const writeSource = (model: Model, name = 'shop.json') =>
  window.dispatch(saveProjectFromModel({ document: { model, layout: emptyLayout }, path: at(name), chosen: 'file' }));
/**
 * What a test passes comes last and replaces the defaults, for example another target or several
 * sources.
 */
const derive = (more: Partial<Derivation> = {}) =>
  window.dispatch(
    deriveModelFile({
      path: at('derived.json'),
      target: mongoDbTarget,
      polyglotPaths: [at('shop.json')],
      kind: 'relative',
      normalization: false,
      ...more,
    }),
  );

/** Runs an operation, and answers its dialogs in turn. Tells what they asked. */
const run = async (operation: Thunk<Promise<unknown>>, ...answers: readonly unknown[]) => {
  // Not awaited yet: the operation itself waits for the dialogs that are answered below.
  const running = window.dispatch(operation);
  const asked: Partial<MessageBoxRequest>[] = [];
  for (const given of answers) {
    // Dialogs are told apart by their request object, so one that was answered but still stands in
    // the state isn't answered twice.
    const isNew = ({ request }: { readonly request: unknown }) => !asked.includes(request as never);
    const dialog = await vi.waitUntil(() => window.getState().dialogs.find(isNew), { timeout: 20_000, interval: 5 });
    asked.push(dialog.request as never);
    // A function as answer gets the request. This serves answers that depend on what is offered,
    // and side effects at the time of the question.
    dialog.answer(typeof given === 'function' ? given(dialog.request) : given);
  }
  // With fewer answers than dialogs the operation never gets to its end here. That is how a run
  // without answers shows that nothing was asked.
  await running;
  expect(findFaults(getModel(), window.getState().layout)).toEqual([]);
  return asked;
};
/**
 * The answer of a person who accepts the selection dialog with the boxes ticked as they come.
 */
const asOffered = ({ nodes }: SelectionRequest) => getChosenEntities(createCheckTree(nodes));

const getModel = () => window.getState().mainModel;
/**
 * Looks the id up by the present name, so after a renaming the new name has to be given. An
 * unknown name gives an empty text, not an error.
 */
const idOf = (name: string) => getModel().collections?.find(({ collectionName }) => collectionName === name)?.id ?? '';
/**
 * pathOf('orders', 'buyer') gives the id of the entity, then orders, then buyer.
 */
const pathOf = (entity: string, ...fields: readonly string[]) => [idOf(entity), entity, ...fields];
/**
 * One line for each entity and view with the names of its fields, then the names of the
 * relationships. Fields are resolved from the definition and the differences of the reference, so
 * the outline shows what a person would see and not what is stored.
 */
const outline = (model = getModel()) => {
  const listFields = (reference: TreeItem) =>
    resolveEntityReferenceDiff({ model, reference })?.properties?.map(getName);
  const objects = [...model.collections!, ...model.views!];
  return [
    ...objects.map((each) => `${getName(each)}: ${listFields(each)?.join(' ')}`),
    ...model.relationships!.map(getName),
  ];
};
/**
 * The outline of a model that has everything from the unchanged shop: two entities, a view and a
 * relationship.
 */
const shop = ['customers: customerId fullName home', 'orders: orderId buyer tags', 'names: fullName', 'bought'];

const [customers, orders] = polyglotShop.collections as readonly [Entity, Entity];
/**
 * The shop after its owner has worked on it: customers is now clients with email in place of
 * fullName, orders is purchases with a description on each field, and stock is new. The spread
 * keeps the ids, so an update can recognize the first two as renamed.
 */
const changedShop: Model = {
  ...polyglotShop,
  collections: [
    { ...customers, collectionName: 'clients', properties: customers.properties!.with(1, text('email')) },
    {
      ...orders,
      collectionName: 'purchases',
      properties: orders.properties!.map((field) => ({ ...field, description: 'theirs' })),
    },
    table('stock', [text('sku')]),
  ],
};

test("an update brings the source's changes, keeps the model's own and the places of boxes, and is one step", async () => {
  await derive();
  const { dispatch, getState } = window;
  const buyer = { category: 'field', path: pathOf('orders', 'buyer') } as const;
  // Four changes of the model's own: a new field, a business name, a description and the name of
  // an entity.
  dispatch(addField({ path: pathOf('customers') }));
  dispatch(changeFieldBusinessName({ path: pathOf('orders', 'orderId'), value: '_id' }));
  dispatch(changeItemProperty({ selected: buyer, fieldKeyword: 'description', value: 'ours' }));
  dispatch(renameItem({ category: 'collection', id: idOf('orders'), fieldKeyword: 'collectionName', value: 'sold' }));
  // Model and layout together, to see at the end that one undo brings both back.
  const before = getDocument(getState());
  await writeSource(changedShop);
  await run(updateFromLinks(), asOffered);

  // Where only the source has changed something, its value comes: customers becomes clients. Where
  // the model has its own, that stays: sold, _id. The view loses fullName along with the source's
  // field.
  expect(outline()).toEqual([
    'clients: customerId email home New Field',
    'sold: _id buyer tags',
    'stock: sku',
    'names: ',
    'bought',
  ]);
  const sold = resolveEntityReferenceDiff({ model: getModel(), reference: getModel().collections![1]! });
  // Only buyer was described here, so only the second field keeps its own text.
  expect(sold?.properties?.map(({ description }) => description)).toEqual(['theirs', 'ours', 'theirs']);
  // Boxes are compared by id and position; a box for the new entity may only come after them.
  expect(getState().layout.erd.slice(0, 3)).toMatchObject(before.layout.erd.map(({ id, x, y }) => ({ id, x, y })));

  const updated = getDocument(getState());
  await run(updateFromLinks());
  expect(getModel()).toBe(updated.model);
  // The second update has added no step of its own, or this undo would take back that one instead.
  dispatch(undo);
  expect(getDocument(getState())).toEqual(before);
});

/**
 * With these options a business name leads to a technical one: fullName becomes full_name.
 */
const inSnakeCase = {
  nameCoupling: 'businessToTechnical',
  businessToTechnicalConversion: { caseType: 'snakeCase' },
};

/**
 * The codes of customers after the update, with the field eMail that the source adds as the last
 * one.
 */
const codes = ['customer_id', 'full_name', 'home', 'e_mail'];
/**
 * Sets the conventions in both places that hold them, the options of the target and those of the
 * open model.
 */
const setNaming = (namingConventions: object) => {
  window.dispatch(optionFilesRead({ MONGODB: { namingConventions } }));
  window.dispatch(namingConventionChanged(readNamingOptions(namingConventions)));
};

// Each row has the conventions at the time of deriving, those of whoever updates, and the codes
// expected. The codes follow the first and never the second: derived without coupling, no code
// appears even if the updating person couples names.
test.each([
  ['one who couples no names', {}, inSnakeCase, []],
  ['one who couples names', inSnakeCase, {}, codes],
  ['one who writes them otherwise', inSnakeCase, { ...inSnakeCase, businessToTechnicalConversion: {} }, codes],
])('whoever updates a model of %s brings changes of the source, and no names', async (_name, theirs, own, expected) => {
  setNaming(theirs);
  await derive();
  setNaming(own);
  const derived = getModel();
  // The same links without their naming, which an update has to cope with as well. Neither form
  // may lead to a change as long as the source is the same.
  const ofEarlierVersion = { vodaravoModelPaths: getLinks(derived).map((link) => omit(link, ['naming'])) };
  for (const model of [{ ...derived, ...ofEarlierVersion }, derived]) {
    window.dispatch(modelReplaced({ model }));
    await run(updateFromLinks());
    expect(getModel()).toBe(model);
  }

  await writeSource({
    ...polyglotShop,
    collections: [{ ...customers, properties: [...customers.properties!, text('eMail')] }, orders],
  });
  await run(updateFromLinks());
  const { properties } = getModel().vodaravoDefinitions!.properties!.find(({ id }) => id === 'customers')!;
  // Fields without a code fall out of the list, so an empty list means that no name was converted.
  expect(properties?.flatMap(({ code = [] }) => code)).toEqual(expected);
});

test('an update leaves the names that a person has given the whole model by their options', async () => {
  await derive();
  setNaming(inSnakeCase);
  await window.dispatch(applyNamingConventions({ applyTo: 'entire_model' }));
  const listCodes = () => JSON.stringify(getModel()).match(/"code":"[^"]*"/g);
  const named = listCodes();
  // The options go back to none after the names were given. An update that worked the names out
  // again would now lose them.
  setNaming({});
  await run(updateFromLinks());
  expect(listCodes()).toEqual(named);
  // Also guards the comparison above: if there were no codes at all, match would give null both
  // times and the two would be equal.
  expect(named).toContain('"code":"full_name"');
});

test('queries, checks and computed columns follow what its source has renamed', async () => {
  await derive();
  const view = { id: 'v', name: 'v', selectStatement: 'SELECT fullName FROM customers' };
  window.dispatch(modelReplaced({ model: { ...getModel(), views: [...getModel().views!, view] } }));
  // A path with a third part leads to a field, a shorter one to the entity.
  const change = (path: readonly string[], fieldKeyword: string, value: unknown) =>
    changeItemProperty({ selected: { category: path[2] ? 'field' : 'collection', path }, fieldKeyword, value });
  const check = { id: 'check', constrExpression: "fullName <> ''" };
  window.dispatch(change(pathOf('customers'), 'chkConstr', [check]));
  window.dispatch(change(pathOf('customers', 'customerId'), 'expression', 'length(fullName)'));
  // The name changes while the id stays fullName. That makes it a renaming and not one field lost
  // and another added.
  const properties = customers.properties!.map((field) =>
    field.id === 'fullName' ? { ...field, name: 'title' } : field,
  );
  await writeSource({
    ...polyglotShop,
    collections: [{ ...customers, collectionName: 'clients', properties }, orders],
  });
  await run(updateFromLinks());

  // The entity and the field are both renamed in the statement, although the view belongs to this
  // model alone.
  const followed = getModel().views?.find(({ id }) => id === 'v');
  expect(followed?.selectStatement).toBe('SELECT title FROM clients');
  // The expression was set on a derived field, so it is found among the differences of the
  // reference, and is rewritten there.
  expect(getModel().collections?.[0]).toMatchObject({
    chkConstr: [{ constrExpression: "title <> ''" }],
    referenceDiff: { properties: [{ expression: 'length(title)' }] },
  });
});

test('the person sees what an update would change, and leaves out an entity', async () => {
  await derive();
  await writeSource(changedShop);
  const seen: string[] = [];
  // Notes the differences as they are shown, then presses the box of customers, which takes that
  // entity out of the update.
  lookAtUpdate = () => {
    const { differences = [] } = getShownFile(window.getState())?.comparison ?? {};
    seen.push(...differences.map(({ item, types }) => `${getName(item)} ${types.join()}`));
    window.dispatch(pressUpdateBox('customers'));
  };
  await run(updateFromLinks(), asOffered);
  // Fields are listed below their entity: the replaced field shows up as one deleted and one
  // added.
  expect(seen.slice(0, 4)).toEqual(['clients modified', 'fullName deleted', 'email added', 'purchases modified']);
  expect(seen).toContain('stock added');
  // customers stays entirely as it was, its name included, while orders takes what the source
  // brings.
  expect(outline().slice(0, 2)).toEqual([shop[0], 'purchases: orderId buyer tags']);
});

test('who leaves out what an update brings into a moved object leaves out the entity from which that came', async () => {
  // A source in which customers has an object home with the given fields. Between the two versions
  // only the field town is added.
  const withHome = (...fields: readonly string[]): Model => {
    const home = { id: 'home', name: 'home', type: 'document', properties: fields.map((name) => text(name)) };
    const collections = [table('customers', [text('email'), home]), table('orders', [text('number')])];
    return { ...polyglotShop, collections, views: [], relationships: [] };
  };
  await writeSource(withHome('road'));
  await derive();
  // The target path is cut down to the id of orders, so home lands directly in that entity.
  const moving = {
    paths: [pathOf('customers', 'home')],
    targetPath: pathOf('orders').slice(0, 1),
    losses: 'known',
  } as const;
  window.dispatch(cutPasteDroppedFields(moving));
  // Fields without children give nothing, so the list has just the names inside of home, wherever
  // that stands in orders.
  const listHome = () =>
    getChildren(getModel(), [idOf('orders'), 'orders']).flatMap(({ properties = [] }) => properties.map(getName));
  await writeSource(withHome('road', 'town'));
  lookAtUpdate = () => {
    const state = window.getState();
    // The change appears in the row of orders, where home is now. The choice that belongs to the
    // row has its own id, and pressing it has to act on the entity from which home came.
    const shown = getComparedRows(state).find(({ row }) => row.item.id === idOf('orders'));
    const choiceId = (shown && getChoiceId(state, shown.row)) ?? '';
    window.dispatch(pressUpdateBox(choiceId));
  };
  await run(updateFromLinks(), asOffered);
  expect(listHome()).toEqual(['road']);
  // It stays so until the person presses that box again.
  await run(updateFromLinks(), asOffered);
  expect(listHome()).toEqual(['road', 'town']);
});

test('the person sees no difference in what both models have read from a file', async () => {
  // Merges the named fields into the model as if read from a file, each with the value x.
  const read = (target: TargetConfigs, model: Model, names: readonly string[]) =>
    mergeOrder(target, model, Object.fromEntries(names.map((name) => [name, 'x'])));
  const source = await read(polyglotTarget, getEmptyModel(polyglotTarget), ['a']);
  await writeSource(source);
  await derive();
  // The derived model has read both a and b by itself, while the source has only a so far.
  window.dispatch(modelReplaced({ model: await read(mongoDbTarget, getModel(), ['a', 'b']) }));
  const later = await read(polyglotTarget, source, ['a', 'b']);
  // The source now has b as well, which the derived model has already. The description of a is the
  // one real difference.
  await writeSource(mapFields(later, (field) => (field.name === 'a' ? { ...field, description: 'New' } : field)));
  const seen: string[] = [];
  lookAtUpdate = () => {
    const { differences = [] } = getShownFile(window.getState())?.comparison ?? {};
    seen.push(...differences.map(({ item, types }) => `${getName(item)} ${types.join()}`));
  };
  await run(updateFromLinks());
  // Nothing is said about b, and the outline shows it only once.
  expect(seen).toEqual(['a modified']);
  expect(outline()).toEqual(['order: a b']);
});

test('a field that was deleted here can be brought back by an update', async () => {
  await derive();
  const [customersAsDerived] = outline();
  window.dispatch(removeFields({ paths: [pathOf('customers', 'fullName')] }));
  // The deleted field is offered again but not ticked, so accepting the dialog as it comes leaves
  // it out.
  await run(updateFromLinks(), asOffered);
  expect(outline()[0]).toBe('customers: customerId home');
  // Adding its id to the ticked ones brings the field back at its old place, as the comparison
  // with the first outline shows.
  await run(updateFromLinks(), (request: SelectionRequest) => new Set([...asOffered(request), 'fullName']));
  expect(outline()[0]).toBe(customersAsDerived);
});

test('who leaves out all of an update is not told that the model is up to date', async () => {
  await derive();
  const before = getModel();
  await writeSource({
    ...polyglotShop,
    collections: polyglotShop.collections?.map((entity) => ({ ...entity, description: 'New' })),
  });
  // Both entities have changed, and both are taken out, so nothing of the update remains.
  lookAtUpdate = () => {
    for (const id of ['customers', 'orders']) window.dispatch(pressUpdateBox(id));
  };
  await run(updateFromLinks());
  // Only the link differs afterwards: it remembers in keptIds which entities were left out.
  const vodaravoModelPaths = [{ ...getLinks(before)[0], keptIds: ['customers', 'orders'] }];
  expect(getModel()).toEqual({ ...before, vodaravoModelPaths });
  // The counts say that something was there and nothing was taken, which a message of being up to
  // date would hide.
  expect(window.getState().toast.text).toBe('Objects added: 0, changed: 0, removed: 0.');
});

test('by command, what is new comes, what was left out or deleted stays out, and what the source has lost goes', async () => {
  // Only customers is named, so orders and the relationship stay out, while the view on customers
  // comes along.
  await derive({ entities: { sales: ['customers'] } });
  expect(outline()).toEqual(['customers: customerId fullName home', 'names: fullName']);
  window.dispatch(removeObjects([getModel().views![0]!.id]));
  // The command works on the file, so the removal of the view has to be saved first.
  await window.dispatch(saveModelFile);
  // Cutting off the first entity removes customers from the source. purchases is the orders that
  // was left out, and stock is new.
  await writeSource({ ...changedShop, collections: changedShop.collections?.slice(1) });
  await run(updateModelFile(at('derived.json'), ['shop']));
  expect(outline()).toEqual(['stock: sku']);

  // The failing calls below must leave the file as it is now, which the last line checks.
  const saved = readFileSync(at('derived.json'), 'utf8');
  // An empty list of names updates from all sources.
  await run(updateModelFile(at('derived.json'), []));
  await expect(window.dispatch(updateModelFile(at('derived.json'), ['shop', 'b']))).rejects.toThrow(
    /Names "b" .* "shop"/,
  );
  // The name is misspelt on purpose, and the error has to repeat it with its container.
  await expect(derive({ entities: { sales: ['odrers'] } })).rejects.toThrow('sales.odrers');
  await expect(derive({ polyglotPaths: [at('gone.json')] })).rejects.toThrow(`There is no file in\n${at('gone.json')}`);
  // A file of the same shape but with another target, which must be refused as a source.
  writeFileSync(at('other.json'), readFileSync(at('shop.json'), 'utf8').replace('"Vodaravo"', '"ELSEWHERE"'));
  await expect(derive({ polyglotPaths: [at('other.json')] })).rejects.toThrow('must be a Vodaravo data model');
  expect(readFileSync(at('derived.json'), 'utf8')).toBe(saved);
});

test('fields that were added here keep their entity, and the person is told of those that go', async () => {
  const size = { id: 'size', name: 'size', type: 'document', properties: [] };
  await writeSource({ ...polyglotShop, collections: [{ ...customers, properties: [size] }, orders] });
  await derive();
  // One own field goes directly into orders, the other into the object size of customers.
  window.dispatch(addField({ path: pathOf('orders') }));
  window.dispatch(addField({ path: pathOf('customers', 'size') }));
  // The source loses orders altogether, and customers loses size.
  await writeSource({ ...polyglotShop, collections: [customers] });
  const [told] = await run(updateFromLinks({ asksOnlyAboutNew: true }), 'ok');

  // Two fates in one message: orders stays because of the field added to it, while the field
  // inside of size goes with its object.
  expect(told?.message).toMatch(/here: orders\.\n\n.*model: customers\.size\.New Field\.$/);
  // The entity keeps its derived fields too, not just the one that was added.
  expect(getChildren(getModel(), pathOf('orders')).map(getName)).toEqual(['orderId', 'buyer', 'tags', 'New Field']);
  const updated = getModel();
  // The fate of orders is settled by now, so a second update neither asks nor changes anything.
  await run(updateFromLinks({ asksOnlyAboutNew: true }));
  expect(getModel()).toBe(updated);
});

test('a type that was changed here stays whole, values of a type that is gone go, and namesakes are marked', async () => {
  await derive();
  const { dispatch } = window;
  const selected = { category: 'field', path: pathOf('customers', 'fullName') } as const;
  // One change fits a text only, the length; the other makes up the type of a numeric field.
  dispatch(changeItemProperty({ selected, fieldKeyword: 'maxLength', value: 77 }));
  dispatch(
    changeItemProperty({
      selected: { ...selected, path: pathOf('customers', 'customerId') },
      fieldKeyword: 'mode',
      value: 'double',
    }),
  );
  // Both sides add a field of the same name independently, and neither may swallow the other.
  dispatch(addField({ path: pathOf('customers') }));
  const properties = [
    text('customerId'),
    text('fullName', { type: 'boolean', childType: undefined }),
    text('New Field'),
  ];
  await writeSource({ ...polyglotShop, collections: [{ ...customers, properties }, orders] });
  const [warning] = await run(updateFromLinks(), 'ok');
  expect(warning?.message).toMatch(/twice .*: sales\.customers\.New Field\.$/);

  const shown = resolveEntityReferenceDiff({ model: getModel(), reference: getModel().collections![0]! })?.properties;
  const namesake = { name: 'New Field', error: { name: 'duplicate' } };
  // customerId keeps its type together with its mode. fullName follows the source to boolean, and
  // both namesakes stay, each marked as a duplicate.
  expect(shown).toMatchObject([{ type: 'numeric', mode: 'double' }, { type: 'boolean' }, namesake, namesake]);
  // A boolean has no length, so the value set here doesn't survive the change of type.
  expect(shown?.[1]).not.toHaveProperty('maxLength');
});

test('a derived model definition shows its values, and they may differ for as long as its type has them', async () => {
  // The field code stands second in the model definitions, which is why index 1 is selected below.
  const withCode = (values: Partial<Field>): Model => ({
    ...polyglotShop,
    definitions: { id: 'block', properties: [...polyglotShop.definitions!.properties!, text('code', values)] },
  });
  await writeSource(withCode({ description: 'first', pattern: 'a' }));
  await derive();
  const { id, definitions } = getModel();
  const selected = { category: 'field', path: [id, definitions!.id, definitions!.properties![1]!.id] } as const;
  // Asks for the values as the properties of the selected definition would show them, not as they
  // are stored.
  const look = () =>
    describeShownItem({ target: mongoDbTarget, model: getModel(), selected, look: {}, diagramId: undefined })?.owner
      .values;
  window.dispatch(changeItemProperty({ selected, fieldKeyword: 'pattern', value: 'ours' }));
  await writeSource(withCode({ description: 'second', pattern: 'b' }));
  await run(updateFromLinks());
  // The description wasn't touched here and follows the source; the pattern was, and stays.
  expect(look()).toMatchObject({ type: 'string', description: 'second', pattern: 'ours', refPath: 'shop.json' });

  // Under the new type there is no pattern, so even the model's own value is no longer shown.
  await writeSource(withCode({ type: 'boolean', childType: undefined }));
  await run(updateFromLinks());
  expect(look()).not.toHaveProperty('pattern');
});

test('saved into another folder, a model still finds its source', async () => {
  await derive();
  mkdirSync(at('below'));
  // Saving under a path in another folder must rewrite the relative link, since it is read from
  // where the model file lies.
  await run(saveProjectAs(), [at('below/copy.json')]);
  await writeSource(changedShop);
  await run(updateModelFile(at('below/copy.json'), []));

  expect(getLinks(getModel())).toMatchObject([{ vodaravoModelPath: '../shop.json' }]);
  // Three entities, the view and the relationship: the update has found the changed source through
  // the new path.
  expect(outline()).toHaveLength(5);
});

test("derived entities have their bucket's key once, also after it is renamed", async () => {
  await derive({ target: couchbaseTarget });
  // The key gets another name before the update, to see that derived entities neither keep the old
  // one nor get a second.
  window.dispatch(changeContainerKey({ bucketId: getModel().buckets![0]!.id, fieldKeyword: 'keyName', value: 'id' }));
  await writeSource({ ...polyglotShop, collections: [customers, orders, table('stock', [text('sku')])] });
  await run(updateFromLinks(), asOffered);

  // Each entity has the key once and in front, also stock, which came only after the renaming.
  expect(outline().slice(0, 3)).toEqual([
    'customers: id customerId fullName home',
    'orders: id orderId buyer tags',
    'stock: id sku',
  ]);

  const buckets = [
    { id: 'sales', name: 'sales', collectionIds: ['orders'] },
    { id: 'past', name: 'past', collectionIds: ['customers'] },
  ];
  // customers moves to a second container whose key was never renamed.
  await writeSource({ ...polyglotShop, buckets, collections: [{ ...customers, bucketId: 'past' }, orders] });
  await run(updateFromLinks(), asOffered);
  // The key of the former container is gone and that of the new one is there, again only once.
  expect(outline()[0]).toBe('customers: KEY customerId fullName home');
});

test('derived from a file without boxes, nothing covers anything', async () => {
  await derive();
  const { erd, decorativeSymbols } = window.getState().layout;
  const boxes = [...erd, ...decorativeSymbols];

  // Each box is held against all others but itself, and none may overlap.
  expect(boxes.filter((box) => boxes.some((other) => other !== box && intersects(box, other)))).toEqual([]);
});

test('an entity that the source has moved to another container is drawn in that', async () => {
  await derive();
  const buckets = [
    { id: 'sales', name: 'sales', collectionIds: ['customers'] },
    { id: 'past', name: 'past', collectionIds: ['orders'] },
  ];
  const findBox = () => window.getState().layout.erd.find(({ id }) => id === idOf('orders'));
  const { x, y } = findBox()!;
  // Only orders changes its container; customers stays in sales.
  await writeSource({ ...polyglotShop, buckets, collections: [customers, { ...orders, bucketId: 'past' }] });
  await run(updateFromLinks(), asOffered);

  // The old position lay in the former container, so the box can't have stayed there.
  expect(findBox()).not.toMatchObject({ x, y });
});

test.each(['document', 'array'] as const)(
  'no update asks about a relationship that is embedded as %s',
  async (favorEmbedding) => {
    await derive();
    const plan = planDenormalization({
      target: mongoDbTarget,
      model: getModel(),
      modelSource: createModelSource('denormalization'),
      entityIds: new Set([idOf('customers'), idOf('orders')]),
      favorEmbedding,
      cascadingLevels: 0,
      twoWayReferencing: false,
    });
    // atOnce runs the denormalization to its end without pauses, so that its result can be
    // dispatched directly.
    window.dispatch(showDenormalized(atOnce(denormalize(plan))));
    const denormalized = getModel();
    // The source still has the relationship that the embedding has used up. Without answers given,
    // the update must neither ask about it nor bring it back.
    await run(updateFromLinks());

    expect(outline()).not.toContain('bought');
    expect(getModel()).toBe(denormalized);
  },
);

test('one definition can be updated alone', async () => {
  await derive();
  await writeSource(changedShop);
  // customers was renamed in the source too, but keeps its former name because only orders is
  // updated.
  await run(updateFromLinks({ definitionId: 'orders' }));
  expect(outline().slice(0, 2)).toEqual([shop[0], 'purchases: orderId buyer tags']);

  // The partial update hasn't used up the rest: a full one still finds stock.
  await run(updateModelFile(at('derived.json'), []));
  expect(outline()).toContain('stock: sku');
});

test('in the window a person chooses, is asked about relationships, and may keep the model independent', async () => {
  window.dispatch(createNewProjectHandle({ target: 'MONGODB' }));
  // In turn: the file, the ticked ids including the container, yes to the related relationships,
  // and no dependency.
  const answers = [[at('shop.json')], new Set(['sales', 'customers', 'orders']), 'yes', 'independent'];
  await run(deriveFromPolyglot, ...answers);
  // The view wasn't ticked and is missing. The relationship is there due to the "yes".
  expect(outline()).toEqual([shop[0], shop[1], 'bought']);
  expect(JSON.stringify(getModel())).not.toContain('"vodaravo"');
  expect(getModel().definitions?.properties?.map(getName)).toEqual(['address']);

  // The ids of its fields are taken by now.
  const asked = await run(deriveFromPolyglot, [at('shop.json')], asOffered, 'absolute', 'ok');
  expect(asked.at(-1)?.message).toMatch(/twice .*: sales\.customers, sales\.orders, address\.$/);
  // Two independent entities from the first time and two derived ones from the second.
  expect(getModel().collections).toHaveLength(4);
});

test('a copy of a source, and a copy of a derived entity, share no id with the original', () => {
  // A key over two fields, which brings an id of its own that copies might share by mistake.
  const stock = table(
    'stock',
    ['sku', 'depot'].map((name) => text(name, { primaryKey: true })),
  );
  const polyglotModel = { ...polyglotShop, collections: [customers, orders, stock] };
  // Derives on the first call for a path and updates on a later one, without a window.
  const take = (model: Model, path: string) =>
    deriveOrUpdate({ target: exampleTarget, model, polyglotModel, path }).model;
  // The same content under two paths counts as two sources, so each entity comes twice.
  const twice = take(take(getEmptyModel(exampleTarget), 'shop.json'), 'copy.json');
  const ids = twice.collections!.map(({ id }) => id);
  const copied = copyObjects({ target: exampleTarget, source: twice, model: twice, ids }).model;
  const own = breakAllLinks({ target: exampleTarget, model: copied });

  // Taking either source again changes nothing: the very same model comes back.
  expect(['shop.json', 'copy.json'].map((path) => take(twice, path) === twice)).toEqual([true, true]);
  // stock came from two files, and each was then copied, which makes four entities with a key.
  expect(own.collections?.filter((each) => each.primaryKey)).toHaveLength(4);
  expect([twice, own].flatMap(findRepeatedIds)).toEqual([]);
});

test('sources fill one container of their name, which stays for as long as something is in it', async () => {
  // The container is called sales as in the shop but has another id, so only the name can bring
  // the two together.
  const depot = (...names: readonly string[]): Model => ({
    ...getEmptyModel(polyglotTarget),
    buckets: [{ id: 'other', name: 'sales', collectionIds: names }],
    collections: names.map((name) => ({ ...table(name, [text(`${name}Id`)]), bucketId: 'other' })),
  });
  const listContainers = () => getModel().buckets?.map(({ name, collectionIds }) => [name, collectionIds?.length]);
  await writeSource(depot('stock'), 'depot.json');
  expect(await derive({ polyglotPaths: [at('shop.json'), at('depot.json')] })).toMatchObject({ warnings: [] });
  // customers and orders from the shop and stock from the depot share one container.
  expect(listContainers()).toEqual([['sales', 3]]);

  window.dispatch(
    renameItem({ category: 'bucket', id: getModel().buckets![0]!.id, fieldKeyword: 'name', value: 'all' }),
  );
  await writeSource(depot('stock', 'shelves'), 'depot.json');
  await run(updateFromLinks(), asOffered);
  // shelves finds its way into the container although the person has renamed it and the source
  // still calls it sales.
  expect(listContainers()).toEqual([['all', 4]]);

  await writeSource(getEmptyModel(polyglotTarget));
  await run(updateFromLinks(), 'ok');
  // The emptied shop takes its two entities along, while the two of the depot hold the container.
  expect(listContainers()).toEqual([['all', 2]]);
  const updated = getModel();
  await run(updateFromLinks());
  expect(getModel()).toBe(updated);

  await writeSource(
    { ...depot('stock'), buckets: [{ id: 'other', name: 'depot', collectionIds: ['stock'] }] },
    'depot.json',
  );
  await run(updateFromLinks());
  expect(listContainers()).toEqual([
    ['all', 0],
    ['depot', 1],
  ]);
});

test('deriving from a copy of a source tells what is lost, as from the source itself', async () => {
  // The default is a value that the derived model has no place for, so each derivation has
  // something to tell.
  const collections = [table('one', [text('a', { default: 'now()' })])];
  const source = { ...polyglotShop, collections, relationships: [], views: [] };
  for (const name of ['shop.json', 'copy.json']) await writeSource(source, name);
  const { warnings } = await derive({ polyglotPaths: [at('shop.json'), at('copy.json')] });

  // One warning for each file: the second source isn't taken for one that has been reported
  // already.
  expect(warnings?.filter((warning) => warning.includes('have no place for'))).toHaveLength(2);
});

/**
 * The id of the container is the same in each call. Written again with another name, it is
 * therefore a renaming.
 */
const writeDepot = (name: string, file = 'depot.json') =>
  writeSource(
    {
      ...getEmptyModel(polyglotTarget),
      buckets: [{ id: 'other', name, collectionIds: ['stock'] }],
      collections: [{ ...table('stock', [text('sku')]), bucketId: 'other' }],
    },
    file,
  );

// Each row has the sources to update, the name the depot gives its container, and the containers
// expected. In the first, only the shop moves on to crm, and sales stays for stock. In the second
// both say crm and go on sharing one container.
test.each([
  ['is updated alone', ['shop'], 'sales', ['crm', 'sales']],
  ['does so like the other', [], 'crm', ['crm']],
])('one update settles a shared container when the source that renames it %s', async (_, references, depot, names) => {
  await writeDepot('sales');
  await derive({ polyglotPaths: [at('shop.json'), at('depot.json')] });
  await writeSource({ ...polyglotShop, buckets: polyglotShop.buckets!.map((each) => ({ ...each, name: 'crm' })) });
  await writeDepot(depot);
  await window.dispatch(updateModelFile(at('derived.json'), references));

  expect(getModel().buckets?.map(({ name }) => name)).toEqual(names);
  // Settled means that a following update of all sources finds nothing to add or change.
  expect(await window.dispatch(updateModelFile(at('derived.json'), []))).toMatchObject({
    addedIds: [],
    changedIds: [],
  });
});

// Run once with all sources updated and once with the shop alone; the result has to be the same.
test.each([[[]], [['shop']]])('two sources stay together when a third renames their container (%j)', async (only) => {
  const files = ['depot.json', 'outlet.json'];
  for (const file of files) await writeDepot('sales', file);
  await derive({ polyglotPaths: ['shop.json', ...files].map((file) => at(file)) });
  await writeSource({ ...polyglotShop, buckets: polyglotShop.buckets!.map((each) => ({ ...each, name: 'crm' })) });
  await window.dispatch(updateModelFile(at('derived.json'), only));

  // The shop's two entities leave for crm. The stock of each of the other files stays behind in
  // sales.
  expect(getModel().buckets).toMatchObject([
    { name: 'crm', collectionIds: { length: 2 } },
    { name: 'sales', collectionIds: { length: 2 } },
  ]);
  const again = await window.dispatch(updateModelFile(at('derived.json'), []));
  expect(again).toMatchObject({ addedIds: [], changedIds: [], removedIds: [] });
});

test('an update that only moves entities into a namesake tells of them', async () => {
  const files = ['depot.json', 'outlet.json'];
  for (const file of files) await writeDepot('sales', file);
  await derive({ polyglotPaths: ['shop.json', ...files].map((file) => at(file)) });
  for (const file of files) await writeDepot('crm', file);
  // This first update brings crm into the model, while the depot's stock is still in the former
  // container.
  await window.dispatch(updateModelFile(at('derived.json'), ['outlet']));

  // No object is new here. The one change is that stock goes to a container that exists already,
  // and it has to be counted.
  expect(await window.dispatch(updateModelFile(at('derived.json'), ['depot']))).toMatchObject({
    changedIds: { length: 1 },
  });
});

test('a source that renames a shared container takes only its own along, on diagram views too', async () => {
  const update = () => window.dispatch(updateModelFile(at('derived.json'), []));
  await writeDepot('sales');
  await derive({ polyglotPaths: [at('shop.json'), at('depot.json')] });
  // A view with one entity of each source, so that a split of their container must show on it.
  window.dispatch(createNewDiagramView({ entities: [idOf('orders'), idOf('stock')], buckets: [] }));
  await window.dispatch(saveModelFile);

  await writeSource({ ...polyglotShop, buckets: polyglotShop.buckets!.map((each) => ({ ...each, name: 'crm' })) });
  await update();
  const { buckets = [], diagramViews } = getModel();
  expect(buckets.map(({ name, collectionIds }) => [name, collectionIds?.length])).toEqual([
    ['crm', 2],
    ['sales', 1],
  ]);
  // The view gets both containers, in the order that the model has them.
  expect(diagramViews).toMatchObject([{ buckets: buckets.map(({ id }) => id) }]);

  // Now the depot renames what is left of the shared container. Two containers are called crm
  // then, and the update warns of that.
  await writeDepot('crm');
  expect(await update()).toMatchObject({ warnings: [expect.stringMatching(/twice.*crm/)] });
});

test('a copy of a derived entity names the constraints anew that it has from its definition', () => {
  // By this rule of the target an entity gets a check constraint that isn't in the source, next to
  // the default constraint that is.
  const rules = { entity: [{ key: 'chkConstr', value: [{ id: 'check', chkConstrName: 'ck' }] }] };
  const target = { ...exampleTarget, vodaravoAdapterConfigJSON: { add: rules } };
  const collections = [table('one', [text('a', { defaultConstraintName: 'df' })])];
  const polyglotModel = { ...polyglotShop, collections, views: [] };
  const { model: derived } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });
  // Copies the last entity, so the second call makes a copy of the copy.
  const duplicate = (model: Model) =>
    copyObjects({ target, source: model, model, ids: [model.collections!.at(-1)!.id] }).model;
  const model = duplicate(duplicate(derived));

  // Read as own items, to see the names that come from the definition. The numbers go on counting:
  // ck, ck_1, ck_2, and the same for df.
  expect(model.collections?.map((entity) => asOwnItem(model, entity))).toMatchObject(
    ['', '_1', '_2'].map((end) => ({
      chkConstr: [{ chkConstrName: `ck${end}` }],
      properties: [{ defaultConstraintName: `df${end}` }],
    })),
  );
});

test('deriving by command from a file that the model has already says so, and writes only what is new', async () => {
  await derive({ entities: { sales: ['customers'] } });
  const again = { warnings: [expect.stringContaining('derives from shop.json already')] };
  // The second derivation names no entities and so adds what the first has left out, along with
  // the warning.
  expect(await derive()).toMatchObject({ ...again, addedIds: { length: 3 } });

  const { mtimeMs } = statSync(at('derived.json'));
  // Now there is nothing left to add, and the warning alone remains.
  expect(await derive()).toEqual({ ...again, addedIds: [], changedIds: [], removedIds: [] });
  // The time of the file shows that it wasn't even written again with the same content.
  expect(statSync(at('derived.json')).mtimeMs).toBe(mtimeMs);
});

test('a reference inside of a derived entity can get content of its own', async () => {
  await derive();
  window.dispatch(replaceByAttributes({ path: pathOf('customers', 'home', 'address') }));
  const shown = resolveEntityReferenceDiff({ model: getModel(), reference: getModel().collections![0]! });

  // The last field now holds street itself and no longer points to a definition.
  expect(shown?.properties?.at(-1)).toMatchObject({ type: 'document', properties: [{ name: 'street' }] });
  expect(shown?.properties?.at(-1)?.refIdPath).toBeUndefined();
});

test('an entity that was replaced by its attributes stays, with its relationships, when the source loses it', async () => {
  await derive();
  window.dispatch(makeEntityIndependent(idOf('customers')));
  // The source loses the entity and all that hangs on it: the views, the relationships and the
  // model definitions.
  await writeSource({ ...polyglotShop, collections: [orders], views: [], relationships: [], definitions: undefined });
  await run(updateFromLinks());

  // The view was still derived and goes. customers and the relationship belong to the model by
  // now.
  expect(outline()).toEqual([shop[0], shop[1], 'bought']);
});

test('breaking the link needs consent, shows the name of the file as text, and loses nothing', async () => {
  // A file name that would turn into markup if it were put into the message unescaped.
  await writeSource(polyglotShop, '<i>.json');
  await derive({ polyglotPaths: [at('<i>.json')] });
  const { id = '' } = getLinks(getModel())[0]!;
  const [question] = await run(askToBreakLink(id), 'cancel');
  expect(question).toMatchObject({
    html: expect.stringContaining('<b>&#60;i&#62;.json</b>'),
    consent: expect.any(String),
  });
  // Cancelling leaves the link in place, so the second run can still find it by its id.
  expect(getLinks(getModel())).toHaveLength(1);

  await run(askToBreakLink(id), 'proceed');
  // The outline is the full one although the references are gone: the fields now stand in the
  // entities themselves.
  expect(outline()).toEqual(shop);
  expect(JSON.stringify(getModel())).not.toContain('"vodaravo"');
});

test('a source that has moved is told, and can be named anew', async () => {
  await derive();
  renameSync(at('shop.json'), at('moved.json'));
  expect(await run(updateFromLinks(), 'close')).toMatchObject([{ title: 'Vodaravo definitions cannot be found.' }]);

  // The answer to the dialog is the path as typed and its kind. The content is the same, so no
  // question about another model follows.
  await run(changeLinkPath(getLinks(getModel())[0]!), { text: 'moved.json', kind: 'relative' });
  await writeSource(changedShop, 'moved.json');
  await run(updateFromLinks(), asOffered);
  // The renamed entity is there, so the update has read the file under its new name.
  expect(idOf('clients')).not.toBe('');
});

test('a model converts to a polyglot one, and follows that with all that only its target can say', async () => {
  await derive();
  // Breaking the link first gives a model that stands on its own, as needed for a conversion from
  // scratch.
  await run(askToBreakLink(getLinks(getModel())[0]?.id ?? ''), 'proceed');
  const selected = { category: 'field', path: [idOf('customers'), 'customerId'] } as const;
  // A type of this target that the polyglot model has to give up, so the conversion has a loss to
  // report.
  window.dispatch(changeItemProperty({ selected, fieldKeyword: 'type', value: 'objectId' }));
  window.dispatch(setSelectedObject(selected));
  const { layout } = window.getState();
  // In turn: the destination, yes to the views, a relative link, and the closing message with the
  // losses.
  const asked = await run(convertToPolyglotModel, [at('new.json')], 'yes', 'relative', 'ok');
  // The field has another path now.
  expect(window.getState().selection.selectedObject.path).toEqual([]);
  expect(asked.at(-1)?.html).toContain('Type objectId (becomes varchar)</b>: customers.customerId');

  const { model: polyglot } = await window.dispatch(readPolyglotModel(at('new.json')));
  // Both sides show the same outline, the open model through its references to the new file.
  expect([outline(polyglot), outline()]).toEqual([shop, shop]);
  expect(window.getState().layout).toEqual(layout);
  const shown = resolveEntityReferenceDiff({ model: getModel(), reference: getModel().collections![0]! });
  // The polyglot field is a varchar now, but the open model keeps objectId as its own difference.
  expect(shown?.properties?.[0]?.type).toBe('objectId');

  const before = getModel();
  // The model is up to date right after the conversion: an update must not take the kept types for
  // changes.
  await run(updateFromLinks());
  expect(getModel()).toBe(before);
});

test('merged into a polyglot model, its objects keep the ids that other derived models know them by', async () => {
  await derive();
  window.dispatch(addField({ path: pathOf('orders') }));
  const collections = [...polyglotShop.collections!, table('stock', [text('sku')])];
  await writeSource({ ...polyglotShop, collections }, 'pulled.json');
  // Used as the answer about the views: the file gets another content while that question stands
  // open, as when a colleague's version is pulled.
  const pullMeanwhile = () => {
    copyFileSync(at('pulled.json'), at('shop.json'));
    return 'no';
  };
  await run(convertToPolyglotModel, [at('shop.json')], 'merge', pullMeanwhile, 'independent');

  const { model } = await window.dispatch(readPolyglotModel(at('shop.json')));
  // stock is in the result although it came after the merge was chosen, because the file is read
  // again before converting. The own field of orders is there as well.
  expect(outline(model)).toEqual([shop[0], `${shop[1]} New Field`, 'stock: sku', ...shop.slice(2)]);
  // The ids are those of the source, not the ones that the derived model gave its objects.
  expect(model.collections?.map(({ id }) => id)).toEqual(['customers', 'orders', 'stock']);

  // Another name for the file of the open model. Comparing paths as text wouldn't notice it.
  symlinkSync(at('derived.json'), at('link.json'));
  const refused = { message: expect.stringContaining('file of the open model') };
  expect(await run(convertToPolyglotModel, [at('link.json')], 'ok')).toMatchObject([{}, refused]);

  // Readable as JSON but no polyglot model, so the person is asked about replacing and not about
  // merging.
  writeFileSync(at('notes.json'), '{}');
  await run(convertToPolyglotModel, [at('notes.json')], 'cancel');
  expect(readFileSync(at('notes.json'), 'utf8')).toBe('{}');
});
