/*
 * Runs exports and imports end to end: real main process, a window without a screen, and workbooks
 * in a temporary folder. Most tests write a workbook, edit cells in it, read it back and compare
 * the store with what was there before. A window's read answers the first question by itself,
 * while tests that expect no question call runImport directly. All tests share the folder, so each
 * uses a file name of its own.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { getEngineeringLogPath } from '../../main/log/engineeringLog.ts';
import { createMainProcess } from '../../main/mainProcess.ts';
import { openSettings } from '../../main/settings/settings.ts';
import { openNodeWindow } from '../../main/window/nodeWindow.ts';
import { editWorkbook } from '../../testing/editWorkbook.ts';
import { runImport } from '../importing/runImport.ts';
import { createNewProjectHandle } from '../lifecycle/newModel/newModel.ts';
import { undo } from '../store/history.ts';
import { layoutChanged } from '../store/layout.ts';
import { documentSaved } from '../store/openFile.ts';
import { optionsChanged } from '../store/options.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { getWorkbookOptions, writeDefaultColumns } from './columnChoice.ts';
import { exportWorkbook } from './exportWorkbook.ts';

const folder = mkdtempSync(join(tmpdir(), 'workbooks-'));
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * Gives each test its own main process, window and new model, with helpers bound to them. It has
 * to be called inside a test, since onTestFinished registers the closing there.
 */
const openWindow = async () => {
  const main = createMainProcess({ settings: openSettings(join(folder, 'settings')) });
  onTestFinished(main.close);
  const { dispatch, getState } = await openNodeWindow({ windows: main.windows, handlers: main.handlers });
  dispatch(createNewProjectHandle({ target: 'MONGODB' }));
  // Lays the given parts over the current model, so its id and whatever isn't named stay.
  const put = (more: object) => dispatch(modelReplaced({ model: { ...getState().mainModel, ...more } }));
  // Exports without the dialog and without a choice of objects, so all of them get rows.
  const write = async (name: string) => {
    const path = join(folder, name);
    const options = getWorkbookOptions(getState());
    await dispatch(exportWorkbook({ path, options, fullPathTechnicalNames: false, resolvedDefinitions: false }));
    return path;
  };
  /** Says "Proceed" to the warning. */
  const read = async (path: string) => {
    // Not awaited here: the import stands still until its question is answered, so awaiting it at
    // once would block the test.
    const report = dispatch(runImport({ files: [{ path, format: 'excel' }] }));
    // Waits for exactly one dialog. An import that asks nothing, such as one into an empty model,
    // would run into the time limit here.
    await expect.poll(() => getState().dialogs, { timeout: 30_000 }).toHaveLength(1);
    getState().dialogs[0]?.answer('proceed');
    return report;
  };
  return { dispatch, getState, put, write, read };
};

const readLog = () => readFileSync(getEngineeringLogPath('reverseEngineering'), 'utf8');

/**
 * The name and the description begin with signs that a spreadsheet may take for a formula. They
 * have to come back as plain text.
 */
const orders = { id: 'orders', type: 'object', collectionName: '=1+1', description: '@SUM(A1)', properties: [] };

test('a workbook that was edited comes back in one step', { timeout: 60_000 }, async () => {
  const { dispatch, getState, put, write, read } = await openWindow();
  put({ collections: [orders] });
  // Kept as the state to compare with: the model by identity and later by content, the history by
  // its length.
  const { mainModel, history } = getState();
  const path = await write('edited.xlsx');

  expect(await read(path)).toMatchObject({ imported: 'The workbook brings nothing new.' });
  // The very same object, not just an equal one: an import without changes must not replace the
  // model.
  expect(getState().mainModel).toBe(mainModel);

  // The keys name sheet, column and row, with the headings in row 1. The model has one collection,
  // in row 2, so a name in row 3 makes a new one.
  await editWorkbook(path, {
    'Model/Author/2': 'Ann',
    'Collections/Description/2': 'bought',
    'Collections/Collection name/3': 'customers',
  });
  expect(await read(path)).toMatchObject({ imported: 'Imported. Collections: 2', warnings: [], failures: [] });
  expect(getState().mainModel.author).toBe('Ann');
  expect(getState().mainModel.collections).toMatchObject([
    { ...orders, description: 'bought' },
    { collectionName: 'customers' },
  ]);
  // Three edited cells on two sheets make a single step to undo.
  expect(getState().history.undoable).toHaveLength(history.undoable.length + 1);
  dispatch(undo);
  expect(getState().mainModel).toEqual(mainModel);
});

test(
  'where the workbook and the model have both changed, the person decides once for all',
  { timeout: 60_000 },
  async () => {
    const { getState, put, write, read } = await openWindow();
    put({ collections: [orders] });
    const path = await write('both.xlsx');
    await editWorkbook(path, { 'Collections/Description/2': 'bought', 'Collections/Comments/2': 'new' });

    // Each round starts from the same conflict and differs in the answer alone.
    for (const [answer, description] of [
      ['cancel', 'ordered'],
      ['keep', 'ordered'],
      ['take', 'bought'],
    ] as const) {
      put({ collections: [{ ...orders, description: 'ordered' }], quorvelanMeta: {} });
      const report = read(path);
      // The first dialog is the general warning, which read answers; polling goes on until the
      // question about the conflict has taken its place.
      await expect
        .poll(() => getState().dialogs[0]?.request, { timeout: 30_000 })
        .toMatchObject({
          message: expect.stringMatching(
            /column "Description".*: the workbook says "bought", and the model "ordered"$/,
          ),
        });
      getState().dialogs[0]?.answer(answer);
      await report;
      // The comments changed in the workbook alone, so they come in whether the conflict is kept
      // or taken. A cancel brings in nothing.
      const comments = answer === 'cancel' ? undefined : 'new';
      expect(getState().mainModel.collections?.[0]).toEqual({ ...orders, description, ...(comments && { comments }) });
      const nothing = { imported: expect.stringContaining('The workbook brings nothing new.') };
      // A second reading must not raise the settled conflict again: read answers a single dialog
      // and would wait forever on another.
      if (answer !== 'cancel') expect(await read(path)).toMatchObject(nothing);
    }
  },
);

test('with lineage, what a workbook has changed notes it', { timeout: 60_000 }, async () => {
  const { getState, put, write, read } = await openWindow();
  const properties = ['price', 'buyer'].map((name) => ({ id: name, name, type: 'string' }));
  put({ collections: [{ ...orders, properties }], isLineageEnabled: true });
  const path = await write('traced.xlsx');

  // Row 3 belongs to "buyer", the second of the two fields.
  await editWorkbook(path, { 'Collection fields/Description/3': 'who pays' });
  await read(path);
  const { sources, collections } = getState().mainModel;
  // The file is noted once as a source of the model, and the changed field refers to it by id.
  // "price" is unchanged and gets no sources.
  expect(sources).toMatchObject([{ sourceName: "RE'd from Excel file", lineageFilePathName: path }]);
  expect(collections?.[0]?.properties?.map((field) => field.sources)).toMatchObject([
    undefined,
    [{ lineageSourceGUID: (sources as readonly { id: string }[])[0]?.id, lineageSourceAttrBusName: 'buyer' }],
  ]);
});

/**
 * The same box is drawn in the main diagram and in both views, so what differs between them below
 * is the color.
 */
const box = { id: 'orders', x: 80, y: 80, width: 200, height: 90 };
/**
 * Colors stand with each box, once per view, while the options stand once per object and are
 * shared. One color has just a hex value and the other an rgba value too, so that both forms are
 * tried.
 */
const drawn = {
  erd: [{ ...box, color: {} }],
  buckets: [],
  decorativeSymbols: [],
  diagramViews: [
    { id: 'one', entities: [{ ...box, color: { hex: '#ff0000' } }] },
    { id: 'two', entities: [{ ...box, color: { hex: '#00ff00', rgba: { r: 0, g: 255, b: 0, a: 0.5 } } }] },
  ],
  options: [{ id: 'orders', autoWidth: false, autoHeight: false, fontStyle: ['bold', 'italic'] }],
};
const diagramViews = [
  { id: 'one', name: 'one', entities: ['orders'] },
  { id: 'two', name: 'two', entities: ['orders'] },
];

test('the look of boxes in diagram views is edited in a workbook, too', { timeout: 60_000 }, async () => {
  const { dispatch, getState, put, write, read } = await openWindow();
  put({ collections: [orders], diagramViews });
  // The boxes are put in the store directly, as a layout isn't part of what put replaces.
  dispatch(layoutChanged({ layout: drawn }));
  const { layout } = getState();
  const path = await write('colored.xlsx');

  expect(await read(path)).toMatchObject({ imported: 'The workbook brings nothing new.' });
  expect(getState().layout).toBe(layout);

  const sheet = 'ER Diagram Views';
  // Row 2 is the box in view "one" and row 3 that in view "two".
  await editWorkbook(path, { [`${sheet}/Color/2`]: '#0000FF', [`${sheet}/Font style/3`]: 'underline' });
  expect(await read(path)).toMatchObject({ imported: `Imported. ${sheet}: 2`, warnings: [] });
  expect(readLog()).toContain('Found items:\n\t\t0 databases\n\t\t1 collection\n');
  expect(readLog()).toContain('\t\t2 er diagram views\n');
  expect(readLog()).toContain('\tER Diagram View (1/2) "one": Collection "=1+1" updated');
  const [one, two] = drawn.diagramViews;
  // The color changes in view "one" alone and is stored in lower case. The font style was edited
  // in the row of view "two" but lands in the shared options, and it replaces both old styles.
  expect(getState().layout).toEqual({
    ...drawn,
    diagramViews: [{ ...one, entities: [{ ...box, color: { hex: '#0000ff' } }] }, two],
    options: [{ ...drawn.options[0], fontStyle: ['underline'] }],
  });
  // One undo brings back the very layout object from before.
  dispatch(undo);
  expect(getState().layout).toBe(layout);

  // Two wrong cells in different rows have to be named in the same failure, one per line.
  await editWorkbook(path, { [`${sheet}/Color/2`]: 'reddish', [`${sheet}/Auto-height/3`]: 'perhaps' });
  const message = expect.stringMatching(
    /row 2, column "Color".*"reddish" is no color.*\n.*row 3, column "Auto-height"/,
  );
  expect((await read(path))?.failures).toMatchObject([{ error: { message } }]);
  // It tells of this run alone.
  expect(readLog()).toContain('"reddish" is no color');
  // The import before this one has logged an update, so its word would still be found if the log
  // weren't started afresh.
  expect(readLog()).not.toContain('updated');
});

test('a wrong cell is named, and the model stays as it was', { timeout: 60_000 }, async () => {
  const { getState, put, write, read } = await openWindow();
  put({ collections: [orders] });
  const { mainModel } = getState();
  const path = await write('wrong.xlsx');

  // One right and one wrong cell: the right one must not come in without the other.
  await editWorkbook(path, { 'Collections/Description/2': 'bought', 'Collections/Activated/2': 'perhaps' });
  const message = expect.stringContaining('Collections, row 2, column "Activated"');
  expect((await read(path))?.failures).toMatchObject([{ error: { message } }]);
  // Identity shows that the model wasn't replaced, not even by an equal one.
  expect(getState().mainModel).toBe(mainModel);
});

test('a file that nobody may write stays, and the person is told', { timeout: 60_000 }, async () => {
  const { put, write } = await openWindow();
  put({ collections: [orders] });
  const path = join(folder, 'read-only.xlsx');
  // The file exists before the export and may only be read, by its mode.
  writeFileSync(path, 'old', { mode: 0o444 });

  await expect(write('read-only.xlsx')).rejects.toThrow('This file is read-only');
  // The old content proves that the failed export has left the file alone.
  expect(readFileSync(path, 'utf8')).toBe('old');
});

test('a new model made of a workbook is the same, and has nothing to warn of', { timeout: 60_000 }, async () => {
  // Two separate windows: one exports, and the other imports into its empty model.
  const one = await openWindow();
  const other = await openWindow();
  const { id } = one.getState().mainModel;
  // 40,000 characters are more than the 32,767 that an Excel cell holds, so the external
  // definitions can't fit in one cell.
  const money = { id: 'money', name: 'Money', type: 'numeric', link: 'money.json', description: 'x'.repeat(40_000) };
  const refIdPath = [id, 'elsewhere', 'money'];
  const $ref = '#external/definitions/Money';
  // The path begins with the model's id, so the reference fits only if the new model takes over
  // that id.
  const price = { id: 'price', name: 'price', type: 'reference', refType: 'external', ref: 'money', refIdPath, $ref };
  const content = {
    author: 'Ann',
    collections: [{ ...orders, properties: [price] }],
    externalDefinitions: { id: 'elsewhere', type: 'definitions', properties: [money] },
    diagramViews,
  };
  one.put(content);
  one.dispatch(layoutChanged({ layout: drawn }));
  // The two files lie in different folders, one of them a level deeper, so that a relative link
  // has to be rewritten on its way.
  one.dispatch(documentSaved({ path: join(folder, 'models', 'one.json') }));
  other.dispatch(documentSaved({ path: join(folder, 'copies', 'new', 'other.json') }));
  const files = [{ path: await one.write('new.xlsx'), format: 'excel' as const }];

  // Awaited without answering anything, because an import into an empty model doesn't ask.
  expect(await other.dispatch(runImport({ files }))).toMatchObject({ warnings: [], failures: [] });
  // From "copies/new" the way leads up two folders and down into "models", where the link started.
  const moved = { ...money, link: '../../models/money.json' };
  expect(other.getState().mainModel).toMatchObject({ id, ...content, externalDefinitions: { properties: [moved] } });
  const colors = drawn.diagramViews.map(({ id, entities }) => ({
    id,
    entities: [{ x: 80, color: entities[0]?.color }],
  }));
  // The looks come along as well: the colors of each view and the shared options.
  expect(other.getState().layout).toMatchObject({ diagramViews: colors, options: drawn.options });
});

test(
  'the columns of a target are in a file from their first use, and a damaged one stays',
  { timeout: 60_000 },
  async () => {
    const path = join(folder, 'custom', 'MONGODB', 'excelOptions.json');
    // Opens a new window each time, so that the second use can't rely on what the first holds in
    // its store.
    const use = async () => {
      const { dispatch, getState } = await openWindow();
      const { options } = getState();
      dispatch(
        optionsChanged({ ...options, paths: { ...options.paths, customPropertiesPath: join(folder, 'custom') } }),
      );
      await dispatch(writeDefaultColumns);
      return getWorkbookOptions(getState());
    };
    // Passing the options through JSON drops undefined values, which the file can't hold either.
    expect(JSON.parse(JSON.stringify(await use()))).toEqual(JSON.parse(readFileSync(path, 'utf8')));
    // JSON that breaks off in the middle stands for a file that somebody has damaged by hand.
    writeFileSync(path, '{ "modelLevel": [');
    await use();
    // The second use must neither fail nor write the defaults over it.
    expect(readFileSync(path, 'utf8')).toBe('{ "modelLevel": [');
  },
);

test('the workbook of another model is refused', { timeout: 60_000 }, async () => {
  // Both models get the same collection, but each window has made a model with an id of its own,
  // and that id decides.
  const one = await openWindow();
  const other = await openWindow();
  one.put({ collections: [orders] });
  other.put({ collections: [orders] });
  const files = [{ path: await one.write('other.xlsx'), format: 'excel' as const }];

  // The refusal comes before the general warning, so there is no dialog to answer.
  expect((await other.dispatch(runImport({ files })))?.failures).toMatchObject([
    { error: { title: 'Reverse-engineering from Excel not allowed' } },
  ]);
});
