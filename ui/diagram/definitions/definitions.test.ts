/*
 * Checks the diagram of definitions from user action to drawn scene. A shared helper opens a
 * window store on the example shop with a few definitions, marks the file as saved, shows the page
 * and waits until the boxes have places. The tests then act through commands or the diagram's
 * actions and read the outcome both from the state and from a scene built anew. What they guard
 * above all is that work here leaves the entities, their layout and the saved mark alone.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { builtInRegistry, setConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import { showDefinitionsAsEntities } from '../../../diagrams/definitions/asEntities.ts';
import { countOverlaps } from '../../../testing/countOverlaps.ts';
import { getDiagramContent } from '../../../diagrams/scene/diagramContent.ts';
import { findRow } from '../../../diagrams/scene/fieldRows.ts';
import { createScene } from '../../../diagrams/scene/scene.ts';
import type { Field } from '../../../model/field.ts';
import { isValid } from '../../../modelling/relationships/rules.ts';
import { field } from '../../../testing/documentModels.ts';
import { shopLayout, shopModel } from '../../../testing/exampleShop.ts';
import { getDiagramSource } from '../../editing/diagramViews/diagramSource.ts';
import { editingCommands } from '../../editing/editingCommands.ts';
import { showModelPage } from '../../editing/tabs/tabActions.ts';
import { getDocument } from '../../store/document.ts';
import { fileOpened, isModelChanged } from '../../store/openFile.ts';
import { undo } from '../../store/history.ts';
import type { WindowServices } from '../../store/services.ts';
import { autoExpandEntities } from '../../editing/diagramViews/fitBoxes.ts';
import { createWindowStore } from '../../store/store.ts';
import { addDefinitionBoxes } from './definitionBoxes.ts';
import { getItemTarget } from '../canvas/targets.ts';
import { diagramCommands } from '../page/diagramCommands.ts';
import { createDefinitionsActions } from './definitionsActions.ts';

/**
 * The path in the model at which the definitions begin. Paths in the diagram start at a box
 * instead, so expectations about the model put this in front of them.
 */
const root = ['shop', 'definitions'];

/**
 * The order inside matters: the file counts as saved before any box is placed, so a later look at
 * isModelChanged also tells whether the placing itself counted as a change.
 */
const openDefinitions = async (...more: readonly Field[]) => {
  const features = mongoDbTarget.featuresConfigJSON;
  // The spread is shallow, so the relationships object here replaces the target's own as a whole
  // instead of adding to it.
  const featuresConfigJSON = {
    ...features,
    erdDefinitions: { enabled: true },
    relationships: { connectOnFieldLevel: true, definitionRelationships: true },
  };
  // Two of the three have fields and get boxes. The plain string zip has nothing to list, so it
  // gets none, and no line can lead to it.
  const properties = [
    field('person', 'document', { properties: [field('personId', 'string', { primaryKey: true })] }),
    field('pet', 'document', { properties: [field('owner', 'string')] }),
    field('zip', 'string'),
    ...more,
  ];
  const store = createWindowStore({
    services: {} as WindowServices,
    isChecked: true,
    preloadedState: {
      targets: setConfigsByTarget(builtInRegistry, { ...mongoDbTarget, featuresConfigJSON }),
      mainModel: { ...shopModel, definitions: { id: 'definitions', type: 'definitions', properties } },
      layout: shopLayout,
    },
  });
  store.dispatch(fileOpened({ saved: getDocument(store.getState()) }));
  store.dispatch(showModelPage('definitionsdiagram'));
  // Places are found asynchronously. Without waiting, the tests would read a scene that has no
  // boxes yet.
  await store.dispatch(addDefinitionBoxes);
  return {
    ...store,
    actions: createDefinitionsActions({ ...store, onPickColor: () => {} }),
    run: (command: keyof typeof editingCommands) => store.dispatch(editingCommands[command]!.run),
    // Builds the scene from the state at the moment of the call, so it has to be called again
    // after each action whose effect is to be seen.
    getScene: () => createScene(getDiagramContent(showDefinitionsAsEntities(getDiagramSource(store.getState())))),
  };
};

// The box is marked to be fitted, the file is saved, and only then does the measured size arrive.
// The width must reach the layout, yet the saved document has to follow it, or the user would be
// told of a change right after saving.
test('fitting a box that was saved while it waited is no change', async () => {
  const { dispatch, getState, actions } = await openDefinitions();
  dispatch(autoExpandEntities(['pet']));
  dispatch(fileOpened({ saved: getDocument(getState()) }));
  actions.onFitBoxes([{ id: 'pet', width: 333, height: 99 }]);

  expect(getState().layout.erdDefinitions?.erd).toContainEqual(expect.objectContaining({ id: 'pet', width: 333 }));
  expect(isModelChanged(getState())).toBe(false);
});

test('definitions with fields get boxes, which move and align without a change to anything else', async () => {
  const { dispatch, getState, actions, run, getScene } = await openDefinitions();
  const { mainModel } = getState();
  expect(
    getScene()
      .boxes.map(({ title }) => title)
      .toSorted(),
  ).toEqual(['person', 'pet']);
  // The places come from the automatic placing here, as nothing has been moved yet.
  expect(countOverlaps(getScene().boxes)).toBe(0);
  expect(isModelChanged(getState())).toBe(false);

  // Both boxes go in one call, which makes one step to undo.
  actions.onMoveBoxes({
    boxes: [
      { id: 'pet', x: 900, y: 700 },
      { id: 'person', x: 300, y: 100 },
    ],
    containers: [],
  });
  run('selectAll');
  expect(getState().selection.selectedObjects).toEqual(
    ['person', 'pet'].map((id) => ({ category: 'field', path: [...root, id] })),
  );
  // The left edge of the group is the smaller x, here 300 of person, so pet goes from 900 to 300.
  run('alignLeft');
  expect(getScene().boxes.map(({ x }) => x)).toEqual([300, 300]);
  // Compares identity, not content: moving and aligning must not even make a new copy of the
  // model.
  expect(getState().mainModel).toBe(mainModel);
  expect(getState().layout).toMatchObject({ ...shopLayout, erdDefinitions: { rootPath: root } });

  // Takes back the aligning alone, so pet returns to 900. The move is the one step left, which
  // shows that neither placing the boxes nor selecting them made a step of its own.
  dispatch(undo);
  expect(getScene().boxes.find(({ id }) => id === 'pet')?.x).toBe(900);
  expect(getState().history.undoable).toHaveLength(1);
});

test('fields are renamed and joined there, and a note stays there', async () => {
  const { getState, actions, run, getScene } = await openDefinitions();
  actions.onRename({ category: 'field', path: ['pet', 'owner'] }, 'keeper');
  // The path still says owner, since paths consist of ids and renaming changes only the name. The
  // name of the new relationship does use the new one, as the expected text ending in pet_keeper
  // shows.
  actions.onConnect({ fromPath: ['person', 'personId'], toPath: ['pet', 'owner'], isAlternative: false });
  run('addAnnotation');

  const { boxes, lines, annotations } = getScene();
  expect(boxes.find(({ id }) => id === 'pet')?.list.getTexts(0).name).toBe('keeper');
  // The relationship names its ends by the definitions' ids, while its field paths run from the
  // top of the model.
  expect(lines.map(({ relationship }) => relationship)).toMatchObject([
    {
      name: 'fk_person_personId_to_pet_keeper',
      parentCollection: 'person',
      childCollection: 'pet',
      childField: [[...root, 'pet', 'owner']],
    },
  ]);
  expect(isValid(lines[0]!.relationship, getState().mainModel)).toBe(true);
  expect(annotations).toHaveLength(1);
  // The note belongs to the layout of this diagram, so the shop's own symbols stay as they were.
  expect(getState().layout.decorativeSymbols).toEqual(shopLayout.decorativeSymbols);
  expect(getState().mainModel.collections?.map(({ id }) => id)).toEqual(['customers', 'orders']);
});

/**
 * Makes a field that refers to a definition of the model, with the full path to it next to its
 * name.
 */
const refer = (id: string, ref: string) => field(id, 'reference', { ref, refType: 'model', refIdPath: [...root, ref] });
/**
 * Covers the cases that differ: two references to the same box, one to its own box, and one to a
 * definition that has no box.
 */
const visit = field('visit', 'document', {
  properties: [refer('vet', 'person'), refer('payer', 'person'), refer('next', 'visit'), refer('area', 'zip')],
});

test('a reference to another box is a line that stands for its field', async () => {
  const { getScene, getState } = await openDefinitions(visit);
  // Of the four references only vet and payer yield lines. The path ends with the definition
  // referred to, which tells the line from the row of its field.
  expect(getScene().lines.map(getItemTarget)).toEqual(
    ['vet', 'payer'].map((id) => ({ category: 'referenceRoot', path: ['visit', id, 'person'] })),
  );
  expect(getState().mainModel.relationships).toBe(shopModel.relationships);
});

test('the rows of a definition that a box shows twice are told apart, and fold', async () => {
  const { dispatch, actions, getScene } = await openDefinitions(visit);
  const getList = () => getScene().boxes.find(({ id }) => id === 'visit')!.list;
  // The rows are vet 0, its personId 1, payer 2 and its personId 3. The same field appears twice,
  // and only the reference within the path tells the two apart.
  expect(['vet', 'payer'].map((id) => findRow(getList(), ['visit', id, 'person', 'personId']))).toEqual([1, 3]);
  expect(findRow(getList(), ['visit', 'vet'])).toBe(0);

  // The command takes no argument, so the box to fold is selected first.
  actions.onSelect({ category: 'collection', path: ['visit'] }, { isAdditive: false });
  dispatch(diagramCommands['collapseAllCollectionNode']!.run);
  expect(getList().rows.map((row) => row.field.id)).toEqual(['vet', 'payer', 'next', 'area']);
});

test.each([
  ['diagram', ['toggleDataTypes', 'toggleModelViews']],
  ['definitionsdiagram', ['toggleDataTypes']],
  ['modeldefinitions', ['toggleTreeDetails']],
])('the page "%s" offers only the switches that change it', async (page, expected) => {
  const { dispatch, getState } = await openDefinitions();
  dispatch(showModelPage(page));
  const switches = ['toggleDataTypes', 'toggleModelViews', 'toggleTreeDetails'];
  // A command that has no isVisible of its own would count as hidden here.
  expect(switches.filter((id) => diagramCommands[id]?.isVisible?.(getState()))).toEqual(expected);
});
