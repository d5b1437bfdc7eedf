/*
 * Runs graph edits on a store filled with the `films` example and checks what they leave in the
 * nodes, the boxes, the selection and the history. Nodes belong to a graph, while `layout.erd`
 * holds the boxes of entities and of graph connections, so several tests look at both to see which
 * of the two an edit has touched. The test on opening a file needs no store: it runs the repair
 * directly and looks at the document that comes out.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../../common/breathe.ts';
import { countOverlaps } from '../../../testing/countOverlaps.ts';
import { getCompleteGraph, getNodeArea } from '../../../diagrams/graph/graphLayout.ts';
import { repairInSlices } from '../../../formats/modelFile/repairs/repairDocument.ts';
import { readColor } from '../../../model/color.ts';
import { indexById } from '../../../model/indexById.ts';
import { createDiagramViewOfSelection } from '../../../testing/edits/combinedEdits.ts';
import { createGraphStore, createNetwork, films, networkTarget } from '../../../testing/graphPlugin.ts';
import { findFaults } from '../../../testing/invariants.ts';
import { isEnableCopyItem } from '../../frame/commands/menuItemRules.ts';
import { getSelectedContext } from '../../frame/commands/selectedContext.ts';
import { selectionChanged } from '../../store/selection.ts';
import { copyToClipboard, pasteFromClipboard } from '../items/pasteItems.ts';
import { getDocument } from '../../store/document.ts';
import { undo } from '../../store/history.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { documentSaved, isModelChanged } from '../../store/openFile.ts';
import { optionsChanged } from '../../store/options.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import { addContainer } from '../containers/addContainer.ts';
import { changeContainer } from '../containers/changeContainer.ts';
import { alignSelectedBoxes, distributeSelectedBoxes } from '../diagramViews/arrangeBoxes.ts';
import { addToDiagramView } from '../diagramViews/members.ts';
import { removeFromDiagramView } from '../items/removeObjects.ts';
import { setChildEntityOfRelationship } from '../relationships/ends.ts';
import { withNewLineSizes } from '../relationships/lineSize.ts';
import { goToObject } from '../selection/goToObject.ts';
import { selectBoxes } from '../selection/selectObjects.ts';
import { showModelPage } from '../tabs/tabActions.ts';
import { addGraphViewNodeWithRelationship, toggleRecursiveRelationship } from './edges.ts';
import { changeCircleSize, changeNodeColor, toggleForceLayout } from './editGraph.ts';
import { moveGraphViewNodes, storeNodesMovedByForces } from './moveNodes.ts';

/**
 * Puts the model's graph in front, because aligning and spacing work on the diagram that is shown.
 * `getNodes` reads the state anew at each call; without an id it gives the graph of the whole
 * model.
 */
const open = () => {
  const store = createGraphStore(films);
  store.dispatch(showModelPage('graphdiagram'));
  const getNodes = (diagramId?: string) => getCompleteGraph({ ...getDocument(store.getState()), diagramId }).erd;
  return { ...store, getNodes };
};

test('aligning and spacing on a graph move its nodes by their sizes, and no box', () => {
  const { dispatch, getState, getNodes } = open();
  dispatch(changeCircleSize({ ids: ['Film'] }, 180));
  dispatch(moveGraphViewNodes({ places: [{ id: 'Studio', x: 1000, y: 700 }] }));
  dispatch(selectBoxes(['Film', 'Person', 'Studio']));
  // Film is 180 high and ends at y 100, so its middle is at 190. Nodes of 100 must start at 140 to
  // share it.
  dispatch(alignSelectedBoxes('middle'));
  // Person and Studio stay at the ends, x 100 and 1000. From 100 to 1100 the nodes take 100 + 180
  // + 100 = 380, which leaves 620, or 310 for each gap. Film therefore starts at 200 + 310 = 510.
  dispatch(distributeSelectedBoxes('horizontally'));

  expect(
    getNodes()
      .slice(0, 3)
      .map(({ x, y }) => [x, y]),
  ).toEqual([
    [100, 140],
    [510, 100],
    [1000, 140],
  ]);
  // `toBe` compares the reference: even an equal copy of the list of boxes would fail.
  expect(getState().layout.erd).toBe(films.layout.erd);
});

test.each([
  [false, ['Film']],
  [true, ['Person', 'Film', 'Studio', 'Genre']],
])('size and colour are those of one node, or of all if a person wants that (%s)', (isForAll, changed) => {
  const { dispatch, getState, getNodes } = open();
  dispatch(changeCircleSize({ ids: ['Film'], isForAll }, 180));
  dispatch(changeNodeColor({ ids: ['Film'], isForAll }, { hex: '#123456' }));

  const { erd } = getState().layout;
  const idsOf = (list: readonly { readonly id: string }[]) => list.map(({ id }) => id);
  expect(idsOf(getNodes().filter(({ size }) => size === 180))).toEqual(changed);
  // Colour is kept on the boxes, size on the nodes of the graph. `erd` also holds the boxes of
  // connections, and the four ids expected for all show that those keep their colour.
  expect(idsOf(erd.filter(({ color }) => readColor(color)?.hex === '#123456'))).toEqual(changed);
});

test('lines that come with an import are as thick as the person wants new ones, and the others stay', () => {
  const { dispatch, getState } = open();
  const { options, mainModel } = getState();
  dispatch(optionsChanged({ ...options, general: { ...options.general, defaultLineThickness: 3 } }));
  const [known] = mainModel.relationships!;
  // The second relationship arrives with the thickness of the first, being a copy of it. Its id,
  // which the store doesn't know, is what makes it new and gives it 3.
  const imported = { ...mainModel, relationships: [known!, { ...known!, id: 'imported' }] };
  const sizes = withNewLineSizes(getState(), imported).relationships?.map(({ lineSize }) => lineSize);
  expect(sizes).toEqual([known!.lineSize, 3]);
});

test('an edge is copied alone, between the same entities and with data of its own', () => {
  const { dispatch, getState } = open();
  dispatch(selectionChanged({ selectedObject: { category: 'relationship', path: ['DIRECTED'] }, selectedObjects: [] }));
  expect(isEnableCopyItem(getSelectedContext(getState())!)).toBe(true);
  dispatch(copyToClipboard);
  dispatch(pasteFromClipboard());

  const { mainModel: model, layout, selection } = getState();
  const copy = model.relationships!.at(-1)!;
  expect(copy).toMatchObject({ name: 'DIRECTED_1', parentCollection: 'Person', childCollection: 'Film' });
  const data = model.graphConnections!.at(-1)!;
  expect([data.id, data.name, data.properties?.[0]?.name]).toEqual([copy.id, copy.name, 'since']);
  // The property keeps its name but needs a new id, or two fields of the model would share one.
  expect(data.properties?.[0]?.id).not.toBe('DIRECTED since');
  expect(layout.erd.some(({ id }) => id === copy.id)).toBe(true);
  expect(selection.selectedObject.path).toEqual([copy.id]);
  expect(findFaults(model, layout)).toEqual([]);

  // A model without these entities stays as it is, and the person is told why.
  dispatch(modelReplaced(createNetwork(['City'], [])));
  // The clipboard still holds the edge after the model was replaced. Keeping the model here lets
  // `toBe` show that the refused paste made no new object.
  const before = getState().mainModel;
  dispatch(pasteFromClipboard());
  expect(getState().mainModel).toBe(before);
  expect(getState().dialogs).toHaveLength(1);
});

test('where forces come to rest is undone with what began it; after opening it is no edit', () => {
  const { dispatch, getState, getNodes } = open();
  dispatch(documentSaved({ saved: getDocument(getState()) }));
  // Nothing can be undone yet, so this move counts as part of opening: it is stored, but the
  // document still passes as saved.
  dispatch(storeNodesMovedByForces([{ id: 'Person', x: 111, y: 111 }]));
  expect(isModelChanged(getState())).toBe(false);

  dispatch(addGraphViewNodeWithRelationship({ parentId: 'Film', position: { x: 700, y: 900 } }));
  const { id, ...node } = getNodes().at(-1)!;
  expect(node).toEqual({ x: 700, y: 900, size: 100 });
  expect(getState().mainModel.relationships?.at(-1)).toMatchObject({
    level: 'entity',
    parentCollection: 'Film',
    childCollection: id,
  });
  dispatch(storeNodesMovedByForces([{ id: 'Person', x: 222, y: 222 }]));
  dispatch(undo);
  // The second move joined the step that added the node, so one undo takes back both. Person
  // returns to 111, not to its place in the example, since the first move was no step of its own.
  expect([getNodes().length, getNodes()[0]?.x, isModelChanged(getState())]).toEqual([4, 111, false]);
});

test('new containers cover neither nodes nor each other, and going to one stays on the graph', () => {
  const { dispatch, getState, getNodes } = open();
  dispatch(addContainer());
  const id = dispatch(addContainer());
  const { buckets } = getCompleteGraph(getDocument(getState()));
  // Nodes and containers share one list, so an overlap between the two kinds counts as well. A
  // container without a size stands as a point; the spread comes last and replaces the zeros where
  // there is a size.
  expect(
    countOverlaps([...getNodes().map(getNodeArea), ...buckets.map((box) => ({ width: 0, height: 0, ...box }))]),
  ).toBe(0);

  dispatch(goToObject({ category: 'bucket', path: [id] }));
  expect(getShownDiagram(getState()).isGraph).toBe(true);
});

test('the copy of a node lasts as long as its relationship is recursive', () => {
  const { dispatch, getNodes } = open();
  dispatch(toggleRecursiveRelationship('KNOWS'));
  expect(getNodes().at(-1)).toMatchObject({ originId: 'Person', relationshipId: 'KNOWS' });
  // With Film as its child, KNOWS no longer joins Person to itself, so the copy goes and four
  // nodes remain.
  dispatch(setChildEntityOfRelationship({ relationshipId: 'KNOWS', value: 'Film' }));
  expect(getNodes()).toHaveLength(4);
});

test('a diagram view has the graph connections between its entities, and a graph of its own', () => {
  const { dispatch, getState, getNodes } = open();
  dispatch(selectBoxes(['Film', 'Studio']));
  const id = dispatch(createDiagramViewOfSelection);
  const getBoxes = () => getState().layout.diagramViews?.[0]?.entities.map((box) => box.id);
  expect(getBoxes()).toEqual(['Film', 'Studio', 'PRODUCED']);

  dispatch(addToDiagramView(id, { entities: ['Genre'], buckets: [] }));
  // PRODUCED now leads to Person, which the view doesn't show, so its box must leave the view.
  dispatch(setChildEntityOfRelationship({ relationshipId: 'PRODUCED', value: 'Person' }));
  expect(getBoxes()).toEqual(['Film', 'Studio', 'Genre', 'IN_GENRE']);
  dispatch(removeFromDiagramView(['Film'], id));
  expect([getBoxes(), getNodes(id).map((node) => node.id)]).toEqual([
    ['Studio', 'Genre'],
    ['Studio', 'Genre'],
  ]);

  dispatch(toggleForceLayout(id));
  const { graphView, diagramViews } = getState().layout;
  // A missing `forceLayout` counts as on, hence the `??`. The graph of the model must not follow
  // the view.
  expect([graphView?.forceLayout ?? true, diagramViews?.[0]?.graphView?.forceLayout]).toEqual([true, false]);
});

test('a relationship takes its graph connection into another container', () => {
  const { dispatch, getState } = open();
  const bucketId = dispatch(addContainer());
  // KNOWS is the id of both a relationship and a graph connection, and the two must not end up in
  // different containers.
  dispatch(changeContainer({ ids: ['KNOWS'], bucketId }));
  const { relationships, graphConnections } = getState().mainModel;

  expect([indexById(relationships).get('KNOWS'), indexById(graphConnections).get('KNOWS')]).toMatchObject([
    { bucketId },
    { bucketId },
  ]);
});

test('what a moved entity leaves behind is told, and joined again by undo', () => {
  const { dispatch, getState } = open();
  const bucketId = dispatch(addContainer());
  const { relationships } = getState().mainModel;
  dispatch(changeContainer({ ids: ['Studio'], bucketId }));

  expect(indexById(getState().mainModel.relationships).get('PRODUCED')?.parentCollection).toBe('');
  expect(getState().toast.text).toMatch(/: PRODUCED$/);
  dispatch(undo);
  expect(getState().mainModel.relationships).toEqual(relationships);
});

test('a file without graphs, or without the boxes of connections, gets them at opening', () => {
  const model = { ...films.model, diagramViews: [{ id: 'view', name: 'view', entities: ['Film', 'Studio', 'KNOWS'] }] };
  // Cutting `erd` to its first four entries keeps the entities and drops the boxes of connections.
  // `atOnce` gives the result of the sliced repair in one go.
  const opened = atOnce(
    repairInSlices({ model, layout: { ...films.layout, erd: films.layout.erd.slice(0, 4) } }, networkTarget),
  );
  const { erd, graphView, diagramViews: [view] = [] } = opened.layout;

  expect(indexById(erd).get('PRODUCED')).toMatchObject({ x: 370, y: 250 });
  expect(graphView).toMatchObject({ forceLayout: true, defaultLinkLength: 300, erd: { length: 4 } });
  // KNOWS is dropped, as Person isn't in the view, and PRODUCED is added, as both of its ends are.
  expect(view?.entities.map(({ id }) => id)).toEqual(['Film', 'Studio', 'PRODUCED']);
  // Entries 1 and 2 are Film and Studio: the view's graph starts with the places they have in the
  // model's graph.
  expect(view?.graphView?.erd).toEqual(graphView?.erd.slice(1, 3));
});

test('a diagram view shows the container that one of its edges is moved to', () => {
  const { dispatch, getState } = open();
  dispatch(selectBoxes(['Film', 'Person']));
  const viewId = dispatch(createDiagramViewOfSelection);
  const bucketId = dispatch(addContainer());
  // Counts on the first connection of the example being one that a view of Film and Person shows.
  const [edge] = getState().mainModel.graphConnections!;
  dispatch(changeContainer({ ids: [edge!.id], bucketId }));

  const { mainModel, layout } = getState();
  expect(mainModel.diagramViews?.find(({ id }) => id === viewId)?.buckets).toContain(bucketId);
  expect(findFaults(mainModel, layout, networkTarget)).toEqual([]);
});
