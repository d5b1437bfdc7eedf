/*
 * Runs one small model through the script writer in both ArchiMate formats and compares chosen
 * lines of the text. The model, the layout and the chosen ids are shared, so a change to one of
 * them affects the expectations of several tests. The filters pick lines by their tags or
 * attributes, which leaves the indentation and the remaining lines free to change, except where a
 * slice or a whole line is compared.
 */
import { expect, test } from 'vitest';
import { polyglotTarget } from '../../config/builtInTargets.ts';
import type { ErdLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { writeScriptFiles } from '../scripts/scriptFiles.ts';

/**
 * Entity 2 is the supertype of 3, since it lists 3 as a child. Entity 4 has neither a name nor a
 * container, and its description has a control character that must not reach the XML. Relationship
 * 7 ends at 5, which is not chosen, so it must be missing from the output.
 */
const model: Model = {
  id: 'm1',
  appTarget: 'Vodaravo',
  modelName: 'People & pets',
  buckets: [{ id: '1', name: 'home', description: 'Where <they> live' }],
  collections: [
    { id: '2', collectionName: 'person', code: 'PRSN', bucketId: '1', childCollection: ['3'], relationName: 'by job' },
    { id: '3', collectionName: 'teacher', bucketId: '1' },
    { id: '4', collectionName: '', description: 'Line one\nline\u0000 two' },
    { id: '5', collectionName: 'unrelated' },
  ],
  relationships: [
    { id: '6', name: 'owns', parentCollection: '2', childCollection: '4' },
    { id: '7', name: '', parentCollection: '4', childCollection: '5' },
  ],
};
const box = (id: string, x: number, y: number) => ({ id, x, y, width: 300, height: 200 });
/**
 * Box 5 is in the corner but not chosen, so positions count from box 3. Box 4 is 140 to the right
 * and 70 below it, which gives 140 / 1.4 + 50 = 150 and 70 / 1.4 + 50 = 100.
 */
const layout: ErdLayout = {
  erd: [box('3', 140, 70), box('4', 280, 140), box('5', 0, 0)],
  buckets: [],
  decorativeSymbols: [],
};

const write = async (format: string) => {
  // Only 3 and 4 are chosen. Entity 2 has to come along by itself, as the supertype of 3.
  const request = { target: polyglotTarget, model, layout, kindKey: 'ArchiMate', format, ids: new Set(['3', '4']) };
  const [file] = await writeScriptFiles(request, { level: 'model' });
  return { path: file?.path, lines: String(file?.text).trimEnd().split('\n') };
};

test('a model becomes a file of the ArchiMate tool, with the supertypes of what was chosen', async () => {
  const { path, lines } = await write('archimate');

  expect(path).toBe('People & pets.archimate');
  expect(lines.slice(4, 14).map((line) => line.trim())).toEqual([
    '<folder name="Application" id="folder-application" type="application">',
    '<folder name="home" id="folder-id-1">',
    '<element xsi:type="archimate:DataObject" name="person" id="id-2"/>',
    '<element xsi:type="archimate:DataObject" name="teacher" id="id-3"/>',
    '</folder>',
    '<element xsi:type="archimate:DataObject" name="" id="id-4">',
    '<documentation>Line one',
    'line two</documentation>',
    '</element>',
    '</folder>',
  ]);
  // Entity 2 is an element but has no box in the layout. Hence there are two bounds, and no
  // connection is drawn although both relationships are written.
  expect(lines.filter((line) => /Relationship"|bounds/.test(line)).map((line) => line.trim())).toEqual([
    '<element xsi:type="archimate:AssociationRelationship" name="owns" id="id-6" source="id-2" target="id-4" directed="false"/>',
    '<element xsi:type="archimate:SpecializationRelationship" name="by job" id="id-3-2" source="id-3" target="id-2"/>',
    '<bounds x="50" y="50" width="120" height="55"/>',
    '<bounds x="150" y="100" width="120" height="55"/>',
  ]);
});

test('only the diagram views that a person has chosen go along', async () => {
  const diagramViews = ['one', 'two'].map((id) => ({ id, name: id }));
  // These views have no graph layout, so their graph variants have no nodes and are left out.
  const views = diagramViews.map(({ id }) => ({ id, entities: [box('3', 0, 0)], buckets: [], decorativeSymbols: [] }));
  const list = async (additionalOptions: object) => {
    const request = {
      target: polyglotTarget,
      model: { ...model, diagramViews },
      layout: { ...layout, diagramViews: views },
      kindKey: 'ArchiMate',
      format: 'archimate',
      ids: new Set(['3']),
      options: { additionalOptions: { includeModelDiagram: false, ...additionalOptions } },
    };
    const [file] = await writeScriptFiles(request, { level: 'model' });
    return [...String(file?.text).matchAll(/DiagramModel" name="(\w+)"/g)].map(([, name]) => name);
  };

  expect(await list({})).toEqual(['one', 'two']);
  // The key is the option's name with the id of the view directly behind it. An explicit false for
  // one view wins over the general option.
  expect(await list({ includeDiagramViewsone: false })).toEqual(['two']);
});

test('the exchange format has no direction of a specialization, no empty lists, and no element without a name', async () => {
  const { path, lines } = await write('Open Exchange');

  expect(path).toBe('People & pets.xml');
  expect(lines).toContain('      <name xml:lang="en"> </name>');
  // The space after the tag's name keeps out the surrounding lists and the item of the folder
  // itself, which has no attributes.
  expect(
    lines.filter((line) => /<(relationship|node|connection|item|documentation) /.test(line)).map((line) => line.trim()),
  ).toEqual([
    '<documentation xml:lang="en">Line one',
    '<relationship identifier="id-6" source="id-2" target="id-4" xsi:type="Association" isDirected="false">',
    '<relationship identifier="id-3-2" source="id-3" target="id-2" xsi:type="Specialization">',
    '<item identifierRef="id-2"/>',
    '<item identifierRef="id-3"/>',
    '<node identifier="id-main-erd-view-id-3" elementRef="id-3" xsi:type="Element" x="50" y="50" w="120" h="55"/>',
    '<node identifier="id-main-erd-view-id-4" elementRef="id-4" xsi:type="Element" x="150" y="100" w="120" h="55"/>',
  ]);
});
