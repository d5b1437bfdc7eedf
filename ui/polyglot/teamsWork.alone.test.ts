/*
 * Checks that what a team adds to a derived model survives changes of its source, or is at least
 * reported when it is lost. Each test gets a folder with a source and a model derived from it,
 * makes an edit on one side and a change on the other, and updates by command, in the window or
 * both ways. The edits leave a recognisable word or number, so a search through file and messages
 * shows whether something vanished in silence. The window's dialogs are answered by a loop that
 * runs beside the update.
 */
import { copyFileSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { setConfigsByTarget } from '../../config/registry/targetRegistry.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { getObjects, getOriginId, objectKinds } from '../../modelling/polyglot/links.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { acceptUpdates } from '../../testing/acceptUpdates.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { findFaults } from '../../testing/invariants.ts';
import { polyglotShop, table, text } from '../../testing/polyglotShop.ts';
import { createWindowWithFiles } from '../../testing/windowWithFiles.ts';
import { addRelationship } from '../editing/relationships/addRelationship.ts';
import { pressUpdateBox } from '../comparing/decide.ts';
import { getLeftOut } from '../comparing/leftOut.ts';
import { addField } from '../editing/fields/addFields.ts';
import { changeItemProperty } from '../editing/items/changeItemProperty.ts';
import { createCheckTree, getChosenEntities } from '../frame/checkTree/checkTree.ts';
import { type SelectionRequest, selectionDialog } from '../frame/checkTree/selectionDialog.ts';
import type { MessageBoxRequest } from '../frame/dialogs/messageBox.ts';
import { saveProjectFromModel } from '../lifecycle/saving/saveGivenModel.ts';
import { openModelFile, saveModelFile } from '../lifecycle/withoutQuestions.ts';
import type { Thunk } from '../store/store.ts';
import { targetsChanged } from '../store/targets.ts';
import { deriveModelFile, type Derivation, updateModelFile } from './byCommand.ts';
import { updateFromLinks } from './update.ts';

/**
 * Relies on the order of the tables in the example: customers first, then orders.
 */
const [customers, orders] = polyglotShop.collections as readonly [Entity, Entity];
/**
 * Adds what the cases need: a column 'remark' that edits and changes both aim at, and a table
 * 'stock' that no relationship of the example touches.
 */
const shop: Model = {
  ...polyglotShop,
  collections: [
    customers,
    { ...orders, properties: [...orders.properties!, text('remark')] },
    table('stock', [text('sku')]),
  ],
};

/**
 * Takes the model at the time of the edit, since the ids to aim at are known only after deriving.
 */
type Edit = (model: Model) => Thunk<unknown>;
/**
 * Finds a definition by its name. Without a match it gives an empty string, so a misspelt name
 * shows up as an edit without effect, not as an error here.
 */
const idOf = (list: readonly object[] | undefined, name: string): string =>
  (list?.find((each) => getName(each) === name) as { id?: string })?.id ?? '';
/**
 * With no fields the table itself is changed and the path is just its id. With 'remark' the path
 * becomes the id of the table, then 'orders', then 'remark', and the category is that of a field.
 */
const say =
  (fieldKeyword: string, value: unknown, ...fields: readonly string[]): Edit =>
  ({ collections }) =>
    changeItemProperty({
      selected: {
        category: fields.length > 0 ? 'field' : 'collection',
        path: [idOf(collections, 'orders'), ...(fields.length > 0 ? ['orders', ...fields] : [])],
      },
      fieldKeyword,
      value,
    });

const describe = (category: ItemCategory, id: string): Thunk<unknown> =>
  changeItemProperty({ selected: { category, path: [id] }, fieldKeyword: 'description', value: 'ours' });

/** What a team makes of a derived table. All of it contains a word, or a number, by which it is found again. */
const edits: Readonly<Record<string, Edit>> = {
  'describes a table': say('description', 'ours'),
  'calls a table otherwise': say('collectionName', 'ours'),
  'gives a table a check': say('chkConstr', [{ id: 'check', constrExpression: "remark <> 'ours'" }]),
  'gives a table an index': say('Indxs', [
    { id: 'index', indxName: 'ours', indxKey: [{ keyId: 'remark', type: 'ascending' }] },
  ]),
  'describes a column': say('description', 'ours', 'remark'),
  'calls a column otherwise': say('name', 'ours', 'remark'),
  'gives a column a length': say('length', 7654, 'remark'),
  'gives a column a default': say('default', 'ours', 'remark'),
  'describes a relationship': ({ relationships }) => describe('relationship', idOf(relationships, 'bought')),
  'describes a view': ({ views }) => describe('view', idOf(views, 'names')),
  'describes a schema': ({ buckets }) => describe('bucket', idOf(buckets, 'sales')),
  'draws a relationship': ({ collections }) => {
    const [parentCollection, childCollection] = [idOf(collections, 'stock'), idOf(collections, 'orders')];
    const parentField = [[parentCollection, 'stock', 'sku']];
    const childField = [[childCollection, 'orders', 'remark']];
    return addRelationship({
      relationship: { name: 'ours', parentCollection, parentField, childCollection, childField },
    });
  },
  'adds a column': ({ collections }) => addField({ path: [idOf(collections, 'orders'), 'orders'] }),
};

/**
 * Builds a new list from the shop and leaves the shop itself alone, so the changes can't influence
 * each other.
 */
const change = (id: string, edit: (table: Entity) => Partial<Entity>): Partial<Model> => ({
  collections: shop.collections!.map((each) => (each.id === id ? { ...each, ...edit(each) } : each)),
});
const withoutNote = ({ properties = [] }: Entity): readonly Field[] => properties.filter(({ id }) => id !== 'remark');
/**
 * Takes the column out and puts it back at the end with other values. Its id stays 'remark', which
 * is why a new name is a renaming and not a loss and an addition.
 */
const note = (values: Partial<Field>) =>
  change('orders', (each) => ({ properties: [...withoutNote(each), { ...text('remark'), ...values }] }));

/**
 * What happens to the source. The keys become the names of the tests. Where the table goes, its
 * relationships go along, as they would point to nothing.
 */
const changes: Readonly<Record<string, Partial<Model>>> = {
  'loses the table': { collections: shop.collections!.filter(({ id }) => id !== 'orders'), relationships: [] },
  'loses all': { collections: [], relationships: [], views: [], buckets: [], definitions: undefined },
  'loses the column': change('orders', (each) => ({ properties: withoutNote(each) })),
  'loses its relationship and its view': { relationships: [], views: [] },
  'renames the column': note({ name: 'memo' }),
  'gives the column another type': note({ type: 'boolean', childType: undefined }),
  'moves the column to another table': {
    collections: change('orders', (each) => ({ properties: withoutNote(each) })).collections!.map((each) =>
      each.id === 'stock' ? { ...each, properties: [...each.properties!, text('remark')] } : each,
    ),
  },
};

/**
 * Sets up a window with its files, already derived once. It registers the clean-up of its folder
 * with the running test, so it must be called from inside one.
 */
const createWindow = async () => {
  const folder = mkdtempSync(join(tmpdir(), 'teams-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const window = createWindowWithFiles(folder);
  const { dispatch, getState } = window;
  const at = (name: string): string => join(folder, name);
  // Lays the given parts over the full shop, not over what was written last. That is why writing
  // an empty object restores the source.
  const write = (model: Partial<Model>) =>
    dispatch(
      saveProjectFromModel({
        document: { model: { ...shop, ...model }, layout: emptyLayout },
        path: at('shop.json'),
        chosen: 'file',
      }),
    );
  // The target must be known before the first deriving, which names it.
  dispatch(targetsChanged(setConfigsByTarget(getState().targets, exampleTarget)));
  // Read at the moment a review opens, so updateInWindow only has to set it before it starts.
  let press: readonly string[] = [];
  acceptUpdates(window, () => press.forEach((id) => dispatch(pressUpdateBox(id))));
  await write({});
  const derive = (more: Partial<Derivation> = {}) =>
    dispatch(
      deriveModelFile({
        path: at('own.json'),
        polyglotPaths: [at('shop.json')],
        kind: 'relative',
        normalization: false,
        target: exampleTarget,
        ...more,
      }),
    );
  await derive();

  /** Updates the model in the window, and presses the boxes of these definitions. Returns what the person is told. */
  const updateInWindow = async (...definitionIds: readonly string[]): Promise<string> => {
    press = definitionIds;
    const told: string[] = [];
    // Not awaited here: the update waits for dialogs that the loop below has to answer, and
    // awaiting it would stop both.
    const updating = dispatch(updateFromLinks({ asksOnlyAboutNew: true })).then(() => true);
    const answer = () => {
      // Confirms the tree with the boxes as they are preset, so new objects come in and those left
      // out before stay out.
      const choice = getState().dialogs.find(({ name }) => name === selectionDialog.name);
      choice?.answer(getChosenEntities(createCheckTree((choice.request as SelectionRequest).nodes)));
      const box = getState().dialogs.find(({ name }) => name === 'messageBox');
      if (box) told.push(String((box.request as MessageBoxRequest).message));
      box?.answer('ok');
    };
    // Looks for open dialogs every 5 milliseconds until the update wins the race. If the update
    // fails, the race fails with it, and so does the test.
    while (!(await Promise.race([updating, setTimeout(5, false)]))) answer();
    return told.join('\n');
  };
  // Gives an empty text when the command has nothing to say, which the tests use as a sign of a
  // quiet update.
  const updateByCommand = async (): Promise<string> => {
    const report = await dispatch(updateModelFile(at('own.json'), []));
    return [...(report?.warnings ?? []), ...(report?.metChanges ?? [])].join('\n');
  };
  return { ...window, at, write, derive, updateInWindow, updateByCommand };
};

/** The text of a model, with new ids by their order. */
const readText = (path: string): string => {
  // New ids are random, so two runs can't be compared as they stand. The first id found becomes
  // 'id 0', the next other one 'id 1', and a repeated one keeps its number, so references are
  // still compared.
  const ids = new Map<string, number>();
  // Matches 36 characters: eight, a hyphen and 27 more, the length of a UUID. Plain ids such as
  // 'orders' stay readable.
  return readFileSync(path, 'utf8').replace(/[\da-f]{8}-[\da-f-]{27}/g, (id) => {
    ids.set(id, ids.get(id) ?? ids.size);
    return `id ${ids.get(id)}`;
  });
};

/**
 * Seven changes of the source times thirteen edits of the team make 91 cases.
 */
const cases = Object.keys(changes).flatMap((source) => Object.keys(edits).map((team) => ({ source, team })));

test.each(cases)('a team $team, its source $source, and nothing goes unsaid', async ({ source, team }) => {
  const { dispatch, getState, at, write, updateByCommand, updateInWindow } = await createWindow();
  await dispatch(edits[team]!(getState().mainModel));
  await dispatch(saveModelFile);
  // The copy is made before the source changes, so that the window later starts from the same
  // state as the command. It lies in the same folder, where the relative link still leads to the
  // source.
  copyFileSync(at('own.json'), at('seen.json'));
  await write(changes[source]!);

  const told = await updateByCommand();
  const byCommand = readText(at('own.json'));
  // The team's mark may be in the file or in the messages; what counts is that it is in one of
  // them.
  expect(byCommand + told).toMatch(/ours|7654|new_column/);
  expect(findFaults(getState().mainModel, getState().layout)).toEqual([]);
  // Updating again must change nothing, or each run would alter the file a little more.
  await updateByCommand();
  expect(readText(at('own.json')), 'The second command finds nothing new').toBe(byCommand);

  // Now the same update through the dialogs, with no box pressed, so the presets decide.
  await dispatch(openModelFile(at('seen.json')));
  await updateInWindow();
  await dispatch(saveModelFile);
  expect(readText(at('seen.json')), 'The window does the same').toBe(byCommand);
});

test.each(Object.keys(edits))(
  'a source without its tables for a night finds all again where a team %s',
  async (team) => {
    const { dispatch, getState, write, updateByCommand } = await createWindow();
    await dispatch(edits[team]!(getState().mainModel));
    await dispatch(saveModelFile);
    // Lists kind, name and origin, but not the object's own id: an object that comes back may have
    // a new id, yet must be tied to the same origin.
    const list = () =>
      objectKinds.flatMap((kind) =>
        getObjects(getState().mainModel, kind).map((item) => [kind, getName(item), getOriginId(item)].join(' ')),
      );
    const before = list();
    // First update against an empty source, then against the full one. The second has to link
    // everything again instead of adding it beside what the team kept.
    await write(changes['loses all']!);
    await updateByCommand();
    await write({});

    expect(await updateByCommand()).toBe('');
    // Sorted, since objects that come back may stand in another order.
    expect(list().toSorted()).toEqual(before.toSorted());
    expect(JSON.stringify(getState().mainModel)).toMatch(/ours|7654|new_column/);
    expect(findFaults(getState().mainModel, getState().layout)).toEqual([]);
  },
);

test('what a person leaves as it is stays so, by command too, until somebody decides otherwise', async () => {
  const { dispatch, getState, write, derive, updateByCommand, updateInWindow } = await createWindow();
  const listNames = () => getState().mainModel.collections?.map(getName);
  const renamed = change('customers', () => ({ collectionName: 'clients' })).collections!;
  // Three changes at once: customers is renamed, stock is gone and depots is new.
  await write({ collections: [...renamed.filter(({ id }) => id !== 'stock'), table('depots', [text('depotId')])] });
  // Pressing all three boxes refuses each change, so the names stay as they were.
  await updateInWindow('customers', 'stock', 'depots');
  await dispatch(saveModelFile);

  expect(await updateByCommand()).toMatch(/left these as they are.*: customers\.$/);
  // Nothing is pressed, and the earlier decisions hold. Pressing customers alone then takes over
  // just the renaming.
  await updateInWindow();
  expect(listNames()).toEqual(['customers', 'orders', 'stock']);
  await updateInWindow('customers');
  expect(listNames()).toEqual(['clients', 'orders', 'stock']);
  await dispatch(saveModelFile);
  // Naming depots in a deriving lifts the earlier refusal for it, while stock stays.
  await derive({ entities: { sales: ['depots'] } });
  expect(listNames()).toEqual(['clients', 'orders', 'stock', 'depots']);
});

test('the box of a relationship follows that of its table, which stays or goes', async () => {
  const { dispatch, getState, subscribe, write, updateInWindow } = await createWindow();
  await dispatch(edits['describes a table']!(getState().mainModel));
  await write(changes['loses the table']!);
  // Collects the states of the choice while a review is open. The store reports more often than
  // the choice changes, so a state equal to the last one isn't added again.
  const shown: string[] = [];
  subscribe(() => {
    const leftOut = [...getLeftOut(getState())].join();
    if (getState().comparing.request && shown.at(-1) !== leftOut) shown.push(leftOut);
  });

  await updateInWindow();
  // The relationship is pressed ahead of its table on purpose: by itself that must not separate
  // the two.
  await updateInWindow('bought', 'orders');
  // An entry with only one of the two ids would mean that they had come apart. Empty states are
  // filtered out.
  expect(shown.filter(Boolean)).toEqual(['orders,bought', 'orders,bought']);
  expect(getState().mainModel.relationships).toEqual([]);
});

test('who lets a table go is told all that was said of it, and of a key that has gone', async () => {
  // Three edits on one table, so that the message has to gather them all.
  const { dispatch, getState, write, updateInWindow } = await createWindow();
  for (const edit of ['describes a table', 'gives a table a check', 'gives a column a length'])
    await dispatch(edits[edit]!(getState().mainModel));
  // Drops the first column of customers, on which its primary key rests, and the table orders with
  // its relationships.
  await write({
    collections: [{ ...customers, properties: customers.properties!.slice(1) }, shop.collections![2]!],
    relationships: [],
  });

  // The team's edits keep orders by default; pressing its box lets it go, and only then is the
  // loss to be told.
  const told = await updateInWindow('orders');
  expect(getState().mainModel.collections?.map(getName)).toEqual(['customers', 'stock']);
  expect(told).toContain('no primary key any more, since its columns are gone from the Vodaravo model: customers.');
  expect(told).toContain(
    'orders: Description "ours", Check constraint "remark <> \'ours\'"\norders.remark: Length "7654"',
  );
});
