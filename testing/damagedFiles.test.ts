/*
 * Damages saved models in one place at a time, and checks that the application either works with
 * the result or refuses it with a sentence. Files are made by applying each example edit to a shop
 * and saving it. Each damaged text is then read, and if it opens, everything a window would show
 * is worked out and the model is saved and read again. Errors that are thrown and errors that the
 * reader reports both count as faults. Further tests check the wording of the sentences and the
 * limit of nesting.
 */
import { Faker, base } from '@faker-js/faker';
import { expect, test } from 'vitest';
import { erdConfig } from '../config/defaults/diagramConstants.ts';
import { builtInRegistry, type TargetRegistry } from '../config/registry/targetRegistry.ts';
import type { TargetConfigs } from '../config/target.ts';
import { createModelReader } from '../diagrams/scene/modelReader.ts';
import { createScene } from '../diagrams/scene/scene.ts';
import { convertEntityToJsonSchema } from '../formats/jsonSchema/writeSchema.ts';
import { readModelFile } from '../formats/modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../formats/modelFile/writeModelFile.ts';
import { getSampleDocument } from '../formats/samples/sampleDocument.ts';
import type { Document } from '../model/document.ts';
import type { ErdLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { validateModel } from '../modelling/checks/validateModel.ts';
import { listRows } from '../ui/browser/rows/rowList.ts';
import { getRowTexts } from '../ui/browser/rows/rowTexts.ts';
import { getAllRows, getRowReader } from '../ui/browser/shownRows.ts';
import { describeShownItem } from '../ui/properties/shownItem.ts';
import { getDocument } from '../ui/store/document.ts';
import type { WindowServices } from '../ui/store/services.ts';
import { createWindowStore } from '../ui/store/store.ts';
import { damage, listPlaces, wrongValues } from './damage.ts';
import { edits } from './edits/exampleEdits.ts';
import { exampleTarget } from './examplePlugin.ts';
import { shopLayout, shopModel } from './exampleShop.ts';

/**
 * The example plugin's target comes last, so it would win over a built-in one with the same link.
 */
const targets: TargetRegistry = new Map([...builtInRegistry, [exampleTarget.target.link, exampleTarget]]);

/**
 * The services are an empty object, so only edits and selectors that call none of them can run in
 * this window.
 */
const createWindow = ({ model, layout }: Document) =>
  createWindowStore({ services: {} as WindowServices, preloadedState: { mainModel: model, layout, targets } });

const write = (document: Document, target: TargetConfigs): string =>
  prepareModelContentForSave({ document, target, applicationVersion: '6.3.0' });

const style = {
  autoPositioning: false,
  type: 'Orthogonal',
  sides: ['right', 'left'],
  shape: [
    { x: 340, y: 150 },
    { x: 500, y: 150 },
  ],
  thickness: 2,
  color: '#f00',
} as const;
const index = { id: 'byBuyer', name: 'byBuyer', key: [{ keyId: 'buyer', type: 'ascending' }] };
/**
 * Adds an index, cardinalities and a line style to the shop, because only members that are in a
 * file can be found and damaged there.
 */
const model: Model = {
  ...shopModel,
  collections: shopModel.collections?.map((entity) =>
    entity.id === 'orders' ? { ...entity, indexes: [index] } : entity,
  ),
  relationships: shopModel.relationships?.map((each) => ({ ...each, parentCardinality: '1', quorvelanStyles: style })),
};
const layout: ErdLayout = {
  ...shopLayout,
  erd: shopLayout.erd.map((box) => ({ ...box, color: { hex: '#f00', rgba: { r: 255, g: 0, b: 0, a: 1 } } })),
  options: [{ id: 'orders', autoWidth: true }],
  collapsedNodes: ['customers.address'],
};

/** The shop after each kind of edit: together they hold every kind of item and of link. */
const writeFiles = (target: TargetConfigs): readonly string[] =>
  Object.values(edits).map((edit) => {
    // Each edit starts from a new window, so the files don't build on each other. The target is
    // set in the model too, since `findFault` looks it up from there after reading.
    const window = createWindow({ model: { ...model, appTarget: target.target.link }, layout });
    window.dispatch(edit);
    return write(getDocument(window.getState()), target);
  });

/** Works out all that the tree, the pane, the diagram and the preview would show, and saves. */
const showAndSave = async ({ model, layout }: Document, target: TargetConfigs): Promise<void> => {
  // From here on, most results are thrown away: what counts is that working them out doesn't
  // throw.
  const state = createWindow({ model, layout }).getState();
  for (const row of listRows(getAllRows(state))) {
    expect(getRowTexts(getRowReader(state), row).name).toBeTypeOf('string');
    if (row.selection) describeShownItem({ target, model, selected: row.selection, look: {}, diagramId: undefined });
  }
  const reader = createModelReader({ target, model, display: { displayName: 'business' } });
  const { erd: boxes, decorativeSymbols: annotations, buckets: containerBoxes, options, collapsedNodes } = layout;
  const scene = createScene({ model, boxes, annotations, containerBoxes, options, collapsedNodes, reader, erdConfig });
  for (const { list } of scene.boxes) list.rows.forEach((_, index) => list.getTexts(index));
  // A scene without boundaries passes, as 0 takes their place.
  expect(scene.boundaries?.width ?? 0).not.toBeNaN();
  await validateModel({ target, model, breathe: async () => {} });
  for (const collection of model.collections ?? []) {
    convertEntityToJsonSchema({ target, model, collection });
    await getSampleDocument({ target, model, collection });
  }
  // What was saved from a damaged model must open again, or the damage would have spread to a file
  // that can't be read.
  expect(readModelFile(write({ model, layout }, target), targets).kind).toBe('document');
};

/** What is wrong with how the application takes a file; nothing where it opens, or is refused in a sentence. */
const findFault = async (text: string): Promise<unknown> => {
  let fault: unknown;
  // A refusal alone is no fault. It becomes one when the reader also reports an error here.
  const reading = readModelFile(text, targets, { onFailure: (error) => (fault = error) });
  try {
    if (reading.kind === 'document')
      await showAndSave(reading.document, targets.get(reading.document.model.appTarget)!);
  } catch (error) {
    return error;
  }
  return fault;
};

test.each([...targets])(
  'a file of %s with one damage opens, or a sentence says where it is broken',
  async (_, target) => {
    // The fixed seed gives the same choices in each run, so a fault can be repeated.
    const { helpers: random } = new Faker({ locale: base, seed: 1 });
    const files = writeFiles(target);
    // Finds the keywords at any depth of the target, without knowing how its configs are built,
    // and keeps each once.
    const keywords = [...new Set(JSON.stringify(target).match(/(?<="fieldKeyword":")\w+/g))];
    const faults: string[] = [];
    for (let count = 0; count < 300; count++) {
      const text = random.arrayElement(files);
      // Otherwise the same few members, of which there are many, would be hit again and again.
      const byKind = Object.groupBy(listPlaces(JSON.parse(text)), (path) => path.join().replace(/\d+/g, ''));
      // First a kind of place is chosen, then one of its paths. So
      // “collections,,properties,,name”, which stands for the names of many fields, is as likely
      // as a kind with a single path.
      const present = random.arrayElement(random.objectValue(byKind)!);
      // Every other time it is a property that the item didn't have.
      const items = Object.entries(byKind).flatMap(([kind, paths]) => (kind.endsWith('GUID') ? paths! : []));
      // Odd turns damage a member that is there. Even turns take the path of an item's GUID and
      // put a keyword in place of its last key: “collections/1/GUID” becomes “collections/1/” and
      // the keyword, so the wrong value lands beside the GUID. The value undefined removes a
      // member instead, as JSON leaves it out.
      const path = count % 2 ? present : random.arrayElement(items).with(-1, random.arrayElement(keywords));
      const value = random.arrayElement(wrongValues);
      const fault = (await findFault(damage(text, path, value))) as Error | undefined;
      // Two lines of the stack are enough for the message and the place where it was thrown.
      if (fault) faults.push(`${path.join('/')} = ${JSON.stringify(value)}: ${fault.stack?.split('\n', 2).join()}`);
    }
    // Comparing the whole list shows all faults of a target at once, not just the first.
    expect(faults).toEqual([]);
  },
);

const shop = write({ model: shopModel, layout: shopLayout }, targets.get('MONGODB')!);

// The paths count items from 0, but the sentences must name them, so that a person can find them:
// “collections/1” is told as “collections/orders”.
test.each([
  ['modelName', { a: 1 }, '“modelName” should be a text'],
  ['collections/1/properties', 'text', '“collections/orders/properties” should be a list'],
  [
    'collections/1/properties/0/refIdPath',
    true,
    '“collections/orders/properties/orderId/refIdPath” should be a list of ids',
  ],
])('the damage of %s is named', (path, value, sentence) => {
  expect(readModelFile(damage(shop, path.split('/'), value), targets)).toEqual({
    kind: 'problem',
    message: expect.stringContaining(sentence),
  });
});

test('fields may be nested deep, but not without end', async () => {
  // The levels are put in as text, so that building 20,000 of them needs no recursion here. For 2
  // levels, the word gives way to a list with a field “a”, whose properties hold another field “a”
  // with an empty list.
  const nest = (levels: number) =>
    damage(shop, ['collections', '1', 'properties'], 'here').replace(
      '"here"',
      `${'[{"name":"a","type":"document","properties":'.repeat(levels)}[]${'}]'.repeat(levels)}`,
    );
  // A depth of 190 must not only be read, but also be shown, checked and saved without a fault.
  expect([readModelFile(nest(190), targets).kind, await findFault(nest(190))]).toEqual(['document', undefined]);
  expect(readModelFile(nest(20_000), targets)).toMatchObject({
    message: expect.stringContaining('“collections/orders/properties/a” is nested'),
  });
});
