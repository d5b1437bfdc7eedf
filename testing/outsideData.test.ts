/*
 * Feeds damaged schemas, plugin answers and workbooks to the readers, and checks that whatever
 * model comes out can be saved and opened again. A source picks its damage and hands back a name
 * and a function; the test runs that function, saves the model with an empty layout and reads the
 * saved content. A read failure is a fair end for damaged input, while any other error fails the
 * test. All cases draw from one seeded generator, so the damages of a case depend on those that
 * ran before it.
 */
import { Faker, base } from '@faker-js/faker';
import { expect, test } from 'vitest';
import { builtInRegistry, type TargetRegistry } from '../config/registry/targetRegistry.ts';
import type { TargetConfigs } from '../config/target.ts';
import { readJson } from '../formats/documents/readFile.ts';
import { readModelFile } from '../formats/modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../formats/modelFile/writeModelFile.ts';
import { readPackages } from '../formats/pluginPackages/readPackages.ts';
import { isReadFailure } from '../formats/reading/readFailure.ts';
import type { ReadResult } from '../formats/reading/reader.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { itemShapes } from '../model/shapes.ts';
import { getEmptyModel } from '../modelling/items/newEntities.ts';
import { damage, listPlaces, wrongValues } from './damage.ts';
import { exampleTarget } from './examplePlugin.ts';
import { orderSchema } from './exampleSchemas.ts';
import { shopModel } from './exampleShop.ts';
import { mergeFile } from './mergeFile.ts';
import { readText } from './readText.ts';
import { readBook, writeBook } from './workbookInMemory.ts';

/**
 * The example plugin joins the built-in targets under its own link. Both the list of cases and the
 * reading of saved models use this map, so a target missing here would be neither tested nor found
 * again.
 */
const targets: TargetRegistry = new Map([...builtInRegistry, [exampleTarget.target.link, exampleTarget]]);
/**
 * The fixed seed makes a full run repeatable. A case that runs alone starts the sequence from its
 * beginning and so meets other damages than in a full run.
 */
const { helpers: random } = new Faker({ locale: base, seed: 1 });

/** All that a plugin may say of two tables. */
const answer = {
  packages: [
    {
      dbName: 'shop',
      collectionName: 'orders',
      documents: [{ id: 1, address: { lines: [1] } }],
      bucketInfo: { description: 'What is sold' },
      entityLevel: { description: 'By day', Indxs: [{ name: 'byId', indxKey: [{ name: 'id', type: 'asc' }] }] },
      validation: { jsonSchema: orderSchema },
      modelDefinitions: { properties: { money: { type: 'number', description: 'In cents' } } },
      views: [{ name: 'ids', data: { description: 'All', selectStatement: 'SELECT id FROM orders' } }],
    },
    {
      dbName: 'shop',
      collectionName: 'people',
      validation: { jsonSchema: { properties: { id: { type: 'string' } } } },
    },
  ],
  info: { version: '3', description: 'The shop' },
  relationships: [
    {
      relationshipName: 'buyer',
      dbName: 'shop',
      parentCollection: 'people',
      parentField: ['id'],
      childDbName: 'shop',
      childCollection: 'orders',
      childField: ['id'],
      relationshipInfo: { description: 'Who pays' },
    },
  ],
};

/** The content with a wrong value in one of its members, or in one that means something in a model. */
const damageSomewhere = (content: object): { readonly name: string; readonly text: string } => {
  const text = JSON.stringify(content);
  const places = listPlaces(content);
  const present = random.arrayElement(places);
  // The second choice keeps the parents and swaps the last key for one that models use:
  // properties/id/type may become properties/id/name. It can thus add a member that the content
  // never had. Replacing the last key needs a path with at least one.
  const path = random.arrayElement([present, present.with(-1, random.arrayElement([...itemShapes.keys()]))]);
  const value = random.arrayElement(wrongValues);
  return { name: `${path.join('/')} = ${JSON.stringify(value)}`, text: damage(text, path, value) };
};

const merge = (target: TargetConfigs, result: ReadResult): Promise<Model> =>
  mergeFile(target, getEmptyModel(target), { path: 'order.json', format: 'json', result });

/**
 * The name is known before anything is read, so that a failure can tell which damage led to it.
 * Reading waits for the call of take, which puts its errors inside the try block of the test.
 */
interface Taken {
  readonly name: string;
  readonly take: () => Model | Promise<Model>;
}

const sources: Readonly<Record<string, (target: TargetConfigs) => Taken>> = {
  'a schema': (target) => {
    const { name, text } = damageSomewhere(orderSchema);
    return { name, take: async () => merge(target, await readText(readJson, { text, target, path: 'order.json' })) };
  },
  "a plugin's answer": (target) => {
    const { name, text } = damageSomewhere(answer);
    const model = getEmptyModel(target);
    const request = { target, model, earlier: [], options: {}, report: () => {}, ask: async () => false };
    // Set after the damaged members, so that no damage can switch it off.
    const given = { ...JSON.parse(text), usesDocuments: true };
    return { name, take: async () => merge(target, await readPackages(given, request, () => {})) };
  },
  'a workbook': (target) => {
    const model = { ...shopModel, appTarget: target.target.link };
    const book = writeBook(target, model);
    // The first row has the titles. Sheets with nothing but titles are left out, as they have no
    // row to damage.
    const [titles = [], ...rows] = random.arrayElement([...book.values()].filter(({ length }) => length > 1));
    const column = random.arrayElement([...titles.keys()]);
    // Cells take JSON text. For undefined there is none, and the cell becomes null.
    const cell = JSON.stringify(random.arrayElement(wrongValues)) ?? null;
    // Destructuring copied the list of rows but not the rows themselves, so this changes the book
    // that is read below.
    random.arrayElement(rows)[column] = cell;
    return { name: `${String(titles[column])} = ${cell}`, take: () => readBook(target, model, book).model };
  },
};

test.each(Object.keys(sources).flatMap((source) => [...targets].map(([link, target]) => ({ source, link, target }))))(
  'what $source with one damage has made of a $link model opens again',
  async ({ source, target }) => {
    // Models that don't open are gathered over the 80 rounds, so that one run shows them all.
    const faults: string[] = [];
    for (let count = 0; count < 80; count++) {
      const { name, take } = sources[source]!(target);
      try {
        const document = { model: await take(), layout: emptyLayout };
        const reading = readModelFile(
          prepareModelContentForSave({ document, target, applicationVersion: '6.3.0' }),
          targets,
        );
        if (reading.kind !== 'document') faults.push(`${name}: ${reading.message}`);
      } catch (error) {
        // The new error names the damage and keeps the original as its cause.
        if (!isReadFailure(error)) throw new Error(name, { cause: error });
      }
    }
    expect(faults).toEqual([]);
  },
);
