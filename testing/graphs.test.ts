/*
 * Tests how edges of a graph model carry fields through the application: on import, on reading
 * model files, in scripts for a plugin, in update scripts and during editing. Most tests start
 * from one small graph with two edges that end at the same node, and spread it into variants.
 * Helpers outline the edges as text, read a made-up database, or return the data a plugin would
 * receive. The recurring rule is that a relationship and the graph connection with its fields
 * belong together by id.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../common/breathe.ts';
import { sortAdapters } from '../config/plugins/modelAdapters.ts';
import { describeImported } from '../formats/importing/describeImport.ts';
import { readMermaid } from '../formats/mermaid/readMermaid.ts';
import { readModelFile } from '../formats/modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../formats/modelFile/writeModelFile.ts';
import { readPackages } from '../formats/pluginPackages/readPackages.ts';
import type { ScriptSubject } from '../formats/scripts/writeScript.ts';
import { readDdl } from '../formats/sql/readDdl.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { getMark } from '../modelling/checks/itemErrors.ts';
import { getEmptyModel } from '../modelling/items/newEntities.ts';
import { changeFieldBusinessName } from '../ui/editing/fields/fieldNames.ts';
import { reverseRelationship } from '../ui/editing/graphs/edges.ts';
import { setParentEntityOfRelationship } from '../ui/editing/relationships/ends.ts';
import { renameRelationship } from '../ui/editing/relationships/names.ts';
import { createGraphStore, createNetwork, networkTarget as target } from './graphPlugin.ts';
import { importFile, mergeFile } from './mergeFile.ts';
import { deriveOrUpdate } from './polyglotShop.ts';
import { readText } from './readText.ts';
import { scriptOf } from './scriptOf.ts';
import { createDelta } from './writeAlter.ts';

/**
 * Shared by the tests, so they make changed copies rather than altering it. Both edges begin with
 * one field, `since` of type `text`.
 */
const { model: awards } = createNetwork(['Person', 'Film', 'Award'], ['Person WON Award', 'Film GOT Award']);

/** "WON: year text, role text" */
const outlineEdges = ({ relationships = [], graphConnections = [] }: Model): readonly string[] =>
  relationships.map(({ id, name }) => {
    // Found by id, since two edges may have the same name. An edge whose connection has no fields
    // gives "WON: ", while one without a connection gives "WON: undefined", so the outline tells
    // the two apart.
    const edge = graphConnections.find((each) => each.id === id);
    const fields = edge?.properties?.map((field) => `${field.name} ${field.childType ?? field.type}`);
    return `${name}: ${fields?.join(', ')}`;
  });

/**
 * The foreign key joins columns, but in a graph the resulting line must join whole entities.
 */
const sql = 'CREATE TABLE film (id int PRIMARY KEY); CREATE TABLE award (film int REFERENCES film (id));';

test.each<[string, () => Model | Promise<Model>]>([
  [
    'a script',
    async () => {
      const result = await readText(readDdl, { text: sql, target, options: { dialect: 'postgres' } });
      return mergeFile(target, getEmptyModel(target), { path: 'films.sql', format: 'ddl', result });
    },
  ],
  [
    'a diagram',
    async () => {
      const result = await readText(readMermaid, { text: 'erDiagram\n film ||--o{ award : won', target });
      return mergeFile(target, getEmptyModel(target), { path: 'films.mmd', format: 'mermaid', result });
    },
  ],
  ['a polyglot model', () => deriveOrUpdate({ target, model: getEmptyModel(target) }).model],
  [
    'a file in which it joins fields',
    () => {
      // These are the ids that `createNetwork` gives to the `name` fields.
      const ends = { parentField: [['Person', 'Person name']], childField: [['Film', 'Film name']] };
      // The file holds a relationship at field level and no graph connections. Reading it must
      // lift the line to entity level, empty its field lists and add the connection.
      const old = { ...awards.relationships![0]!, ...ends, level: 'field' as const };
      const document = { model: { ...awards, relationships: [old], graphConnections: [] }, layout: emptyLayout };
      const text = prepareModelContentForSave({ document, target, applicationVersion: '6.3.0' });
      const reading = readModelFile(text, new Map([['NETWORK', target]]));
      // Narrows the type, and makes a failed reading show its kind instead of a confusing mismatch
      // later.
      if (reading.kind !== 'document') throw new Error(reading.kind);
      return reading.document.model;
    },
  ],
])('a line of a graph that comes from %s can have fields', async (_, getModel) => {
  const { collections, relationships, graphConnections } = await getModel();
  const node = collections?.find(({ id }) => id === relationships?.[0]?.childCollection);

  // For arrays, `toMatchObject` also compares the length. So there must be exactly one line, and
  // the empty lists must really be empty.
  expect(relationships).toMatchObject([{ level: 'entity', parentField: [], childField: [] }]);
  // The line belongs to the container of the node at its child end. Where models have no
  // containers, both sides are undefined.
  expect(relationships?.[0]?.bucketId).toBe(node?.bucketId);
  expect(graphConnections).toMatchObject([
    { id: relationships?.[0]?.id, name: relationships?.[0]?.name, properties: [] },
  ]);
});

test("a plugin's rules for older models change the fields of edges", () => {
  // The file is written as if by version 0.9.0 of the plugin, so that the rule for 1.0.0 below
  // applies when it is read.
  const text = prepareModelContentForSave({
    document: { model: awards, layout: emptyLayout },
    target: { ...target, plugin: { ...target.plugin!, version: '0.9.0' } },
    applicationVersion: '6.3.0',
  });
  // The rule matches fields by type: each `text` becomes a `count`. It says nothing of edges, so
  // the test shows that their fields are treated like those of nodes.
  const field = [{ from: { key: 'type', value: 'text' }, to: { type: 'count' } }];
  const updated = { ...target, adapterConfigJSON: sortAdapters({ '1.0.0': { modify: { field } } }, 'NETWORK') };
  const reading = readModelFile(text, new Map([['NETWORK', updated]]));

  // If the file isn't read as a document, this is `false`, and the comparison fails.
  expect(reading.kind === 'document' && outlineEdges(reading.document.model)).toEqual([
    'WON: since count',
    'GOT: since count',
  ]);
});

/** Reads a graph database in which people and films win awards. */
const readDatabase = async (model: Model, fieldsOfEdge: Readonly<Record<string, string>>) => {
  // Turns `{ year: 'text' }` into a schema whose property `year` has the type `text`, in the shape
  // in which a plugin describes what it has read.
  const describe = (fields: Readonly<Record<string, string>>) => {
    const properties = Object.fromEntries(Object.entries(fields).map(([name, type]) => [name, { type }]));
    return { dbName: 'films', validation: { jsonSchema: { type: 'object', properties } } };
  };
  const packages = ['Person', 'Film', 'Award'].map((collectionName) => ({ collectionName, ...describe({}) }));
  // Both relationships have the same name and the same child, and differ only in their parent. The
  // import therefore has to keep them apart by their ends.
  const edge = { relationshipName: 'WON', childCollection: 'Award' };
  const relationships = [
    { ...edge, parentCollection: 'Person', ...describe(fieldsOfEdge) },
    { ...edge, parentCollection: 'Film', ...describe({}) },
  ];
  const request = { target, model, earlier: [], options: {}, report: () => {}, ask: async () => false };
  const result = await readPackages({ packages, relationships, usesDocuments: false }, request, () => {});
  const imported = await importFile(target, model, { path: 'films', format: 'instance', result });
  return { ...imported, text: describeImported(target, { before: model, after: imported.model, ...imported }) };
};

test('a graph database that is read again changes the fields of edges, and leaves what people have made of them', async () => {
  // The fields cover the cases of a second reading: `year` changes its type, `gone` disappears,
  // and `speech` stays but gets a description by hand. `role` is new the second time.
  const { model } = await readDatabase(getEmptyModel(target), { year: 'text', gone: 'text', speech: 'text' });
  const edited: Model = {
    ...model,
    graphConnections: model.graphConnections!.map((edge) => ({
      ...edge,
      properties: edge.properties!.map((field) =>
        field.name === 'speech' ? { ...field, description: 'Thanks' } : field,
      ),
    })),
  };
  const fields = { year: 'count', role: 'text', speech: 'text' };
  const again = await readDatabase(edited, fields);

  // The vanished field stays in the model, and the new one is placed before `speech`, which it
  // precedes in the source. The edge from `Film` still has no fields, so nothing has leaked
  // between the namesakes.
  expect(outlineEdges(again.model)).toEqual(['WON: year count, gone text, role text, speech text', 'WON: ']);
  expect(again.model.graphConnections![0]!.properties!.at(-1)).toMatchObject({ description: 'Thanks' });
  // The vanished field is reported though it is kept, so that people can decide about it. Only one
  // of the two edges counts as changed.
  expect(again.text).toBe(
    'Gone from the source since it was last read, and kept in the model: WON.gone\nChanged. Relationships: 1 (WON)',
  );
  // Reading the same source once more must change nothing.
  expect((await readDatabase(again.model, fields)).model).toEqual(again.model);
});

/** What a plugin is asked for a script. */
const ask = async (model: Model, subject?: ScriptSubject, resolvedDefinitions = false) => {
  const request = {
    target: { ...target, forwardEngineeringJSON: { TargetScript: { name: 'Own', resolvedDefinitions } } },
    model,
    kindKey: 'TargetScript',
    // Echoes the data as JSON in place of a script, so `ask` can parse the script and return
    // exactly what the plugin would have been sent.
    callPlugin: async (_: string, data: unknown) => JSON.stringify(data),
  };
  return JSON.parse(await scriptOf(request, subject));
};

test('a plugin gets edges with their fields, and the nodes at their ends', async () => {
  const won = { id: 'WON', parentCollection: 'Person', childCollection: 'Award', properties: [{ name: 'since' }] };

  // Without a subject, the edges are found within `modelData`. For a container or an entity they
  // are at the top level.
  expect((await ask(awards)).modelData.relationships).toMatchObject([won, { id: 'GOT' }]);
  expect((await ask(awards, { level: 'container' })).relationships).toMatchObject([won, { id: 'GOT' }]);
  // Both edges end at `Award`, so its script gets both.
  expect((await ask(awards, { level: 'entity', id: 'Award' })).relationships).toMatchObject([won, { id: 'GOT' }]);
  // The id of an edge is accepted where an entity is expected. The script then gets this edge
  // alone, and the nodes at its ends, parent first.
  expect(await ask(awards, { level: 'entity', id: 'WON' })).toMatchObject({
    relationships: [won],
    relatedEntities: ['Person', 'Award'],
  });
});

test("a field of an edge comes with the content of its definition, as a node's does", async () => {
  const place = { id: 'place', name: 'place', type: 'text', description: 'A city' };
  // The field refers to the definition by the path of ids, and has no type of its own beyond
  // `reference`.
  const at = { id: 'at', name: 'at', type: 'reference', ref: 'place', refIdPath: ['network', 'definitions', 'place'] };
  const model: Model = {
    ...awards,
    definitions: { id: 'definitions', type: 'definitions', properties: [place] },
    graphConnections: [{ id: 'WON', name: 'WON', properties: [{ ...at, refType: 'model' }] }],
  };
  const [won] = (await ask(model, { level: 'model' }, true)).modelData.relationships;

  // The field keeps its own id and name, while type and description come from the definition. This
  // is asked for with `resolvedDefinitions`, the last argument above.
  expect(won.properties).toMatchObject([{ id: 'at', name: 'at', type: 'text', description: 'A city' }]);
});

test("a container's script has all edges around its nodes, and what lies at their other ends", async () => {
  // `WON` crosses from one container to the other, while `GOT` lies wholly within `works`.
  const places: Readonly<Record<string, string>> = { Person: 'people', Film: 'works', Award: 'works' };
  const model: Model = {
    ...awards,
    buckets: ['people', 'works'].map((id) => ({ id, name: id })),
    collections: awards.collections!.map((node) => ({ ...node, bucketId: places[node.id]! })),
  };
  const { relationships, relatedEntities } = await ask(model, { level: 'container', id: 'people' });

  // `GOT` touches no node in `people`, so it is left out. `Person` is in the container itself, so
  // just `Award` is listed as related.
  expect(relationships).toMatchObject([{ id: 'WON' }]);
  expect(relatedEntities).toEqual(['Award']);
});

test('an update script tells what has become of the fields of an edge, as it does for a table', async () => {
  // One edge gets both kinds of change: `since` has another type, and `role` is new. The other
  // edge stays as it was and must not turn up below.
  const changed: Model = {
    ...awards,
    graphConnections: awards.graphConnections!.map((edge) =>
      edge.id === 'WON'
        ? {
            ...edge,
            properties: [
              { ...edge.properties![0]!, type: 'count' },
              { id: 'role', name: 'role', type: 'text' },
            ],
          }
        : edge,
    ),
  };
  const [left, right] = [awards, changed].map((model) => ({ model, layout: emptyLayout }));
  const { model: delta } = atOnce(createDelta({ target, left: left!, right: right!, options: { matching: 'id' } }));
  // The schema arrives as JSON text within the data, so it has to be parsed separately.
  const { jsonSchema } = await ask(delta, { level: 'entity', id: delta.collections![0]!.id });
  const { added, deleted, modified } = JSON.parse(jsonSchema).properties.relationships.properties;

  expect(deleted.properties).toEqual({});
  // `created: false` tells that the edge itself existed before and only its field is new. Without
  // it, a script could create the edge a second time.
  expect(added.properties).toMatchObject({
    WON: { compMod: { created: false }, properties: { role: { type: 'text' } } },
  });
  // The changed field holds its old and new type under `compMod`, and the former fields of the
  // edge are repeated under `role`.
  expect(modified.properties).toMatchObject({
    WON: {
      properties: { since: { compMod: { oldField: { type: 'text' }, newField: { type: 'count' } } } },
      role: { properties: { since: { type: 'text' } } },
    },
  });
});

test('texts and references in the fields of an edge follow what they name', () => {
  const place = { id: 'place', name: 'place', type: 'text' };
  const definitions = { id: 'definitions', type: 'definitions' as const, properties: [place] };
  const refIdPath = ['network', 'definitions', 'place'];
  // `old` mentions its sibling `year` in an expression, and `at` points to the definition `place`,
  // so each rename below has one text to carry along.
  const properties = [
    { id: 'year', name: 'year', type: 'text' },
    { id: 'old', name: 'old', type: 'text', expression: 'year < 2000' },
    {
      id: 'at',
      name: 'at',
      type: 'reference',
      refType: 'model' as const,
      ref: 'place',
      refIdPath,
      $ref: '#model/definitions/place',
    },
  ];
  const model: Model = { ...awards, definitions, graphConnections: [{ id: 'WON', name: 'WON', properties }] };
  const { dispatch, getState } = createGraphStore({ model, layout: emptyLayout });
  dispatch(changeFieldBusinessName({ path: ['WON', 'year'], value: 'season' }));
  // The path consists of ids, which is why it still says `place` although the `$ref` afterwards
  // ends in `stage`.
  dispatch(changeFieldBusinessName({ path: refIdPath, value: 'stage' }));

  expect(getState().mainModel.graphConnections![0]!.properties).toMatchObject([
    { name: 'season' },
    { expression: 'season < 2000' },
    { $ref: '#model/definitions/stage' },
  ]);
});

test('edges that join other nodes may have one name; those between the same ones are marked', () => {
  const { dispatch, getState } = createGraphStore({ model: awards, layout: emptyLayout });
  const listMarks = () => getState().mainModel.relationships!.map((each) => getMark(each, 'relationship', 'name'));
  // Now two edges are called `WON` and end at `Award`, but one starts at `Person` and the other at
  // `Film`, so neither is marked.
  dispatch(renameRelationship({ relationshipId: 'GOT', value: 'WON' }));
  expect(listMarks()).toEqual([false, false]);

  // With the same parent as well, both are marked, not just the one changed last.
  dispatch(setParentEntityOfRelationship({ relationshipId: 'GOT', value: 'Person' }));
  expect(listMarks()).toEqual(['duplicate', 'duplicate']);
  // Direction counts: the edge now runs from `Award` to `Person`, so the pair no longer clashes.
  dispatch(reverseRelationship('GOT'));
  expect(listMarks()).toEqual([false, false]);
});
