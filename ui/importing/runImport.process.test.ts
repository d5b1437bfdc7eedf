/*
 * Runs imports end to end: real files on disk go through a main process and its workers, then
 * through merging and arranging into a window's store. Each test opens its own window, writes its
 * input, dispatches the import and checks the report, the store or both. Where the import has to
 * ask, the test keeps the promise, answers the dialog and only then awaits the result, because the
 * import stands still until it has the answer.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { polyglotTarget } from '../../config/builtInTargets.ts';
import { createMainProcess } from '../../main/mainProcess.ts';
import { openSettings } from '../../main/settings/settings.ts';
import { openNodeWindow } from '../../main/window/nodeWindow.ts';
import type { Model } from '../../model/model.ts';
import { findFaults } from '../../testing/invariants.ts';
import { object, refer, writeFile } from '../../testing/powerDesignerFile.ts';
import { createNewProjectHandle } from '../lifecycle/newModel/newModel.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { optionsChanged } from '../store/options.ts';
import { runImport } from './runImport.ts';

/**
 * All tests share this folder, and names such as a.json and shop.sql are written again and again.
 * An import therefore has to be finished before the next write to the same name.
 */
const folder = mkdtempSync(join(tmpdir(), 'run-import-'));
afterAll(() => rmSync(folder, { recursive: true }));

/** A window with an empty model and real workers. The test answers its dialogs. */
const openWindow = async (target = 'MONGODB') => {
  const main = createMainProcess({ settings: openSettings(join(folder, 'settings')) });
  // Runs after a failed test too, so no main process outlives its test.
  onTestFinished(main.close);
  const store = await openNodeWindow({ windows: main.windows, handlers: main.handlers });
  store.dispatch(createNewProjectHandle({ target }));
  const answer = async (button: string) => {
    // The dialog opens only once the reading has got that far, so this polls. Two dialogs at once
    // would fail it as well. The 30 seconds fit into the 60 that each test gets.
    await expect.poll(() => store.getState().dialogs, { timeout: 30_000 }).toHaveLength(1);
    store.getState().dialogs[0]?.answer(button);
  };
  return { ...store, answer };
};

const write = (name: string, content: unknown) => {
  const path = join(folder, name);
  writeFileSync(path, typeof content === 'string' ? content : JSON.stringify(content));
  // A caller with another format spreads this object and sets its own format after it.
  return { path, format: 'json' as const };
};

test('the files that can be read come in, in one step, and the others are told', { timeout: 60_000 }, async () => {
  const { dispatch, getState } = await openWindow();
  const files = [write('a.json', { a: 1 }), write('broken.json', '{\n"a": }'), write('b.json', { b: 1 })];

  expect(await dispatch(runImport({ files }))).toMatchObject({
    imported: 'Imported. Collections: 2',
    failures: [{ path: files[1]?.path, error: { code: 'UNREADABLE', place: { line: 2 } } }],
  });
  const { buckets = [], collections } = getState().mainModel;
  expect(buckets).toHaveLength(1);
  expect(collections?.map(({ bucketId }) => bucketId)).toEqual([buckets[0]?.id, buckets[0]?.id]);
  // The import dispatches the model, the layout and more, yet one undo has to take all of it back.
  expect(getState().history.undoable).toHaveLength(1);
});

test('a foreign key that goes with the table it led to is named', { timeout: 60_000 }, async () => {
  const { dispatch } = await openWindow();
  // The strategy is given, so no conflict dialog opens and nothing has to be answered.
  const read = async (ddl: string, strategy: 'merge' | 'replace') =>
    dispatch(
      runImport({ files: [{ ...write('shop.sql', ddl), format: 'ddl' }], options: { dialect: 'postgres' }, strategy }),
    );
  await read(
    'CREATE TABLE x.a (id int PRIMARY KEY); CREATE TABLE y.b (c int CONSTRAINT to_a REFERENCES x.a (id));',
    'merge',
  );
  // The new x.a has no id. The column is lost, and with it to_a, which pointed there, although y.b
  // itself isn't in this script and stays.
  const report = await read('CREATE TABLE x.a (other int PRIMARY KEY);', 'replace');
  expect(report?.warnings.map(({ message }) => message)).toContainEqual(
    expect.stringContaining('are gone: x.a.id, y.b.to_a'),
  );
});

test('a cancel leaves the model as it was, and the next import works', { timeout: 60_000 }, async () => {
  const { dispatch, getState } = await openWindow();
  const { mainModel } = getState();
  const files = [write('a.json', { a: 1 })];

  const cancelled = dispatch(runImport({ files }));
  // Gives the import time to register its long run. Without one in the list, the cancel below
  // would do nothing and the import would go through.
  await new Promise((resolve) => setTimeout(resolve, 20));
  getState().longRuns[0]?.cancel();
  expect(await cancelled).toBeUndefined();
  // Compares by identity: not even an equal copy may have been put in the store.
  expect(getState().mainModel).toBe(mainModel);

  await dispatch(runImport({ files }));
  expect(getState().mainModel.collections).toHaveLength(1);
});

test('a reader’s question reaches the person, and the answer the reader', { timeout: 60_000 }, async () => {
  const { dispatch, getState, answer } = await openWindow();
  // Twenty keys from 2024-01-10 to 2024-01-29 with values of one shape, so that they can be read
  // as one pattern instead of twenty fields.
  const days = Array.from({ length: 20 }, (_, day) => [`2024-01-${10 + day}`, { visits: day }]);

  const importing = dispatch(runImport({ files: [write('visits.json', { days: Object.fromEntries(days) })] }));
  await answer('yes');
  await importing;
  const field = getState().mainModel.collections?.[0]?.properties?.find(({ name }) => name === 'days');
  // The array must match in length too, so exactly one field stands for all the days.
  expect(field?.properties).toMatchObject([{ isPatternField: true }]);
});

test('a saved model is opened instead, before anything else is asked', { timeout: 60_000 }, async () => {
  const { dispatch, getState, answer } = await openWindow();
  const { options } = getState();
  const namingConvention = { ...options.namingConvention, nameCoupling: 'technicalToBusiness' } as const;
  dispatch(optionsChanged({ ...options, namingConvention }));
  const ids = Array.from({ length: 20 }, (_, index) => `00000000-0000-0000-0000-0000000000${10 + index}`);
  const idToNameHashTable = Object.fromEntries(ids.map((id) => [id, 'a name']));
  const content = { modelName: 'Shop', dbVendor: 'MongoDB', persistenceSchemaVersion: '1', idToNameHashTable };
  const file = write('model.json', content);

  // Opening is offered only when a single file was read, whatever this flag says.
  const importing = dispatch(runImport({ files: [file], canModelBeOpened: true }));
  // The question about the model file comes before the one about names, so the first dialog has to
  // be the one that takes this answer.
  await answer('open');
  expect(await importing).toEqual({ warnings: [], failures: [], modelToOpen: file.path });
});

test('a script of indexes brings its buckets, and a later one changes those indexes', { timeout: 60_000 }, async () => {
  const { dispatch, getState } = await openWindow('COUCHBASE');
  const read = (text: string) =>
    dispatch(runImport({ files: [{ ...write('a.n1ql', text), format: 'n1ql' }], strategy: 'merge' }));

  await read('CREATE PRIMARY INDEX ON beers; CREATE INDEX a ON wines(year); CREATE INDEX b ON beers(abv);');
  const { mainModel } = getState();
  const properties = [{ id: 'label', name: 'name', type: 'string' }];
  // The first bucket is beers, since the script names it first. The collection gives the later
  // index a field to point to.
  const beer = { id: 'beer', collectionName: 'beer', bucketId: mainModel.buckets![0]!.id, properties };
  dispatch(modelReplaced({ model: { ...mainModel, collections: [beer] } }));
  expect(await read('CREATE INDEX b ON beers(name);')).toMatchObject({ imported: 'Changed. Buckets: 1 (beers)' });
  // Two indexes in beers mean that b was changed in place, from abv to name, and that the primary
  // one, which the second script leaves out, was kept. The path holds ids, not names.
  expect(getState().mainModel.buckets).toMatchObject([
    {
      name: 'beers',
      indexes: [{ indxType: 'Primary' }, { indxName: 'b', indxKey: [{ name: 'name', path: ['beer', 'label'] }] }],
    },
    { name: 'wines' },
  ]);
});

test('a table that another one refers to by now has room for its marks', { timeout: 60_000 }, async () => {
  const { dispatch, getState } = await openWindow('Vodaravo');
  const read = async (text: string) => {
    await dispatch(runImport({ files: [{ ...write('shop.sql', text), format: 'ddl' }], strategy: 'merge' }));
    return getState().layout.erd[0]?.width;
  };
  const orders = 'CREATE TABLE orders (id bigint PRIMARY KEY, customer_number decimal(10,2));';

  const width = await read(orders);
  // Reading the same script again must not resize the box, or the growth below would prove
  // nothing.
  expect(await read(orders)).toBe(width);
  expect(await read(`${orders} CREATE TABLE bills (order_id bigint REFERENCES orders (id));`)).toBeGreaterThan(width!);
});

/**
 * The attribute's ObjectID comes from the entity's: only the first "0-" is replaced, so
 * AAAAAAA0-0000-… becomes AAAAAAA1-0000-… and the two stay distinct.
 */
const entity = (id: string, name: string, guid: string) =>
  object(
    'Entity',
    id,
    { Name: name, Code: name, ObjectID: guid },
    {
      Attributes: [
        object('EntityAttribute', `${id}-a`, { Name: 'number', DataType: 'I', ObjectID: guid.replace('0-', '1-') }),
      ],
    },
  );
/**
 * These stay the same in every file written, so a changed name is the only difference between two
 * states.
 */
const guids = ['A', 'B'].map((letter) => `${letter}AAAAAA0-0000-0000-0000-000000000000`) as [string, string];
const writeDiagram = (names: readonly [string, string]) =>
  writeFile('LDM', {
    Entities: [entity('e1', names[0], guids[0]), entity('e2', names[1], guids[1])],
    LogicalDiagrams: [
      object(
        'LogicalDiagram',
        'all',
        {},
        {
          Symbols: ['e1', 'e2'].map((id) => object('EntitySymbol', `s${id}`, {}, { Object: refer('Entity', id) })),
        },
      ),
    ],
  });

test(
  'a diagram of another tool comes with its views, and a later state of it finds what it has renamed',
  { timeout: 60_000 },
  async () => {
    const { dispatch, getState } = await openWindow('Vodaravo');
    const read = async (names: readonly [string, string], strategy: 'merge' | 'keepBoth') => {
      const file = { ...write('shop.ldm', writeDiagram(names)), format: 'powerDesigner' as const };
      await dispatch(runImport({ files: [file], strategy }));
      const { mainModel, layout } = getState();
      // Checked after every import, so a fault shows at the step that brought it in.
      expect(findFaults(mainModel, layout, polyglotTarget)).toEqual([]);
      return mainModel;
    };
    const namesOf = ({ collections }: Model) => collections?.map(({ collectionName }) => collectionName);

    const first = await read(['order', 'person'], 'merge');
    const { layout } = getState();
    expect(layout.diagramViews?.[0]?.entities).toHaveLength(2);
    // The same state again has to leave model and layout equal to what they were.
    expect(await read(['order', 'person'], 'merge')).toEqual(first);
    expect(getState().layout).toEqual(layout);

    // The second entity is found by its ObjectID: person becomes customer, and no third collection
    // appears.
    expect(namesOf(await read(['order', 'customer'], 'merge'))).toEqual(['order', 'customer']);
    const both = await read(['order', 'customer'], 'keepBoth');
    // With keepBoth the match leads to copies, which get a suffix to keep the names apart, as does
    // the diagram's view.
    expect(namesOf(both)).toEqual(['order', 'customer', 'order_1', 'customer_1']);
    expect(both.diagramViews?.map(({ name }) => name)).toEqual(['all', 'all_1']);
  },
);
