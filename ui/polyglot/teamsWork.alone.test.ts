import { copyFileSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { setConfigsByTarget } from '../../config/registry/targetRegistry.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { acceptUpdates } from '../../testing/acceptUpdates.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { findFaults } from '../../testing/invariants.ts';
import { polyglotShop, table, text } from '../../testing/polyglotShop.ts';
import { createWindowWithFiles } from '../../testing/windowWithFiles.ts';
import { addField } from '../editing/fields/addFields.ts';
import { removeFields } from '../editing/fields/removeFields.ts';
import { changeItemProperty } from '../editing/items/changeItemProperty.ts';
import { addRelationship } from '../editing/relationships/addRelationship.ts';
import type { SelectionRequest } from '../frame/checkTree/selectionDialog.ts';
import { createCheckTree, getChosenEntities } from '../frame/checkTree/checkTree.ts';
import { saveProjectFromModel } from '../lifecycle/saving/saveGivenModel.ts';
import { openModelFile, saveModelFile } from '../lifecycle/withoutQuestions.ts';
import type { Thunk } from '../store/store.ts';
import { targetsChanged } from '../store/targets.ts';
import { deriveModelFile, updateModelFile } from './byCommand.ts';
import { updateFromLinks } from './update.ts';

const [customers, orders] = polyglotShop.collections as readonly [Entity, Entity];
const shop: Model = {
  ...polyglotShop,
  collections: [
    customers,
    { ...orders, properties: [...orders.properties!, text('remark')] },
    table('stock', [text('sku')]),
  ],
};

type Edit = (model: Model) => Thunk<unknown>;
const idOf = (list: readonly object[] | undefined, name: string): string =>
  (list?.find((each) => getName(each) === name) as { id?: string })?.id ?? '';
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

/** What a team makes of a derived table. All of it contains a word, or a number, by which it is found again. */
const edits: Readonly<Record<string, Edit>> = {
  'describes a table': say('description', 'ours'),
  'calls a table otherwise': say('collectionName', 'ours'),
  'gives a table a check': say('chkConstr', [{ id: 'check', chkConstrName: 'ours', constrExpression: "remark <> ''" }]),
  'gives a table an index': say('Indxs', [
    { id: 'index', indxName: 'ours', indxKey: [{ keyId: 'remark', type: 'ascending' }] },
  ]),
  'describes a column': say('description', 'ours', 'remark'),
  'calls a column otherwise': say('name', 'ours', 'remark'),
  'gives a column a length': say('length', 7654, 'remark'),
  'gives a column a default': say('default', 'ours', 'remark'),
  'adds a column': ({ collections }) => addField({ path: [idOf(collections, 'orders'), 'orders'] }),
};

const change = (id: string, edit: (table: Entity) => Partial<Entity>): Partial<Model> => ({
  collections: shop.collections!.map((each) => (each.id === id ? { ...each, ...edit(each) } : each)),
});
const withoutNote = ({ properties = [] }: Entity): readonly Field[] => properties.filter(({ id }) => id !== 'remark');
const note = (values: Partial<Field>) =>
  change('orders', (each) => ({ properties: [...withoutNote(each), { ...text('remark'), ...values }] }));

const changes: Readonly<Record<string, Partial<Model>>> = {
  'loses the table': { collections: shop.collections!.filter(({ id }) => id !== 'orders'), relationships: [] },
  'loses all': { collections: [], relationships: [], views: [], buckets: [], definitions: undefined },
  'loses the column': change('orders', (each) => ({ properties: withoutNote(each) })),
  'renames the table': change('orders', () => ({ collectionName: 'deals' })),
  'renames the column': note({ name: 'memo' }),
  'gives the column another type': note({ type: 'boolean', childType: undefined }),
  'moves the column to another table': {
    collections: change('orders', (each) => ({ properties: withoutNote(each) })).collections!.map((each) =>
      each.id === 'stock' ? { ...each, properties: [...each.properties!, text('remark')] } : each,
    ),
  },
};

const createWindow = () => {
  const folder = mkdtempSync(join(tmpdir(), 'teams-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const window = createWindowWithFiles(folder);
  window.dispatch(targetsChanged(setConfigsByTarget(window.getState().targets, exampleTarget)));
  acceptUpdates(window);
  const at = (name: string): string => join(folder, name);
  const write = (model: Model) =>
    window.dispatch(saveProjectFromModel({ document: { model, layout: emptyLayout }, path: at('shop.json') }));
  return { ...window, at, write };
};

/** The text of a model, with new ids by their order. */
const readText = (path: string): string => {
  const ids = new Map<string, number>();
  return readFileSync(path, 'utf8').replace(/[\da-f]{8}-[\da-f-]{27}/g, (id) => {
    ids.set(id, ids.get(id) ?? ids.size);
    return `id ${ids.get(id)}`;
  });
};

const cases = Object.keys(changes).flatMap((source) => Object.keys(edits).map((team) => ({ source, team })));

test.each(cases)('a team $team, and its source $source', async ({ source, team }) => {
  const { dispatch, getState, at, write } = createWindow();
  await write(shop);
  await dispatch(
    deriveModelFile({
      path: at('own.json'),
      target: exampleTarget,
      polyglotPaths: [at('shop.json')],
      kind: 'relative',
      normalization: false,
    }),
  );
  await dispatch(edits[team]!(getState().mainModel));
  await dispatch(saveModelFile);
  copyFileSync(at('own.json'), at('seen.json'));
  await write({ ...shop, ...changes[source] });

  const report = await dispatch(updateModelFile(at('own.json'), []));
  const byCommand = readText(at('own.json'));
  const told = [...(report?.warnings ?? []), ...(report?.metChanges ?? [])].join('\n');
  console.log('@@' + team + ' / ' + source + ' => ' + told.replaceAll('\n', ' | '));
  expect(byCommand + told).toMatch(/ours|7654|new_column/);
  expect(findFaults(getState().mainModel, getState().layout)).toEqual([]);
  await dispatch(updateModelFile(at('own.json'), []));
  expect(readText(at('own.json'))).toBe(byCommand);

  await dispatch(openModelFile(at('seen.json')));
  const updating = dispatch(updateFromLinks({ asksOnlyAboutNew: true }));
  let isDone = false;
  void updating.then(() => (isDone = true));
  await vi.waitUntil(
    () => {
      const box = getState().dialogs.find(({ name }) => name === 'messageBox');
      box?.answer('ok');
      return isDone;
    },
    { timeout: 20_000, interval: 5 },
  );
  await dispatch(saveModelFile);
  expect(readText(at('seen.json'))).toBe(byCommand);
});
