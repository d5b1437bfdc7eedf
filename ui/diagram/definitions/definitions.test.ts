import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { builtInRegistry, setConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import { showDefinitionsAsEntities } from '../../../diagrams/definitions/asEntities.ts';
import { countOverlaps } from '../../../diagrams/geometry/rectangles.ts';
import { getDiagramContent } from '../../../diagrams/scene/diagramContent.ts';
import { createScene } from '../../../diagrams/scene/scene.ts';
import { isValid } from '../../../modelling/relationships/rules.ts';
import { field } from '../../../testing/documentModels.ts';
import { shopLayout, shopModel } from '../../../testing/exampleShop.ts';
import { getDiagramSource } from '../../editing/diagramViews/diagramSource.ts';
import { editingCommands } from '../../editing/editingCommands.ts';
import { showModelPage } from '../../editing/tabs/tabActions.ts';
import { undo } from '../../store/history.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore } from '../../store/store.ts';
import { addDefinitionBoxes } from './definitionBoxes.ts';
import { createDefinitionsActions } from './definitionsActions.ts';

const root = ['shop', 'definitions'];

const openDefinitions = async () => {
  const features = mongoDbTarget.featuresConfigJSON;
  const featuresConfigJSON = {
    ...features,
    erdDefinitions: { enabled: true },
    relationships: { connectOnFieldLevel: true, definitionRelationships: true },
  };
  const properties = [
    field('person', 'document', { properties: [field('personId', 'string', { primaryKey: true })] }),
    field('pet', 'document', { properties: [field('owner', 'string')] }),
    field('zip', 'string'),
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
  store.dispatch(showModelPage('definitionsdiagram'));
  await store.dispatch(addDefinitionBoxes);
  return {
    ...store,
    actions: createDefinitionsActions({ ...store, onPickColor: () => {} }),
    run: (command: keyof typeof editingCommands) => store.dispatch(editingCommands[command]!.run),
    getScene: () => createScene(getDiagramContent(showDefinitionsAsEntities(getDiagramSource(store.getState())))),
  };
};

test('definitions with fields get boxes, which move and align without a change to anything else', async () => {
  const { dispatch, getState, actions, run, getScene } = await openDefinitions();
  const { mainModel } = getState();
  expect(
    getScene()
      .boxes.map(({ title }) => title)
      .toSorted(),
  ).toEqual(['person', 'pet']);
  expect(countOverlaps(getScene().boxes)).toBe(0);

  actions.onMoveBoxes({
    boxes: [
      { id: 'pet', x: 900, y: 700 },
      { id: 'person', x: 300, y: 100 },
    ],
    containers: [],
    lines: [],
  });
  run('selectAll');
  expect(getState().selection.selectedObjects).toEqual(
    ['person', 'pet'].map((id) => ({ category: 'field', path: [...root, id] })),
  );
  run('alignLeft');
  expect(getScene().boxes.map(({ x }) => x)).toEqual([300, 300]);
  expect(getState().mainModel).toBe(mainModel);
  expect(getState().layout).toMatchObject({ ...shopLayout, erdDefinitions: { rootPath: root } });

  dispatch(undo);
  expect(getScene().boxes.find(({ id }) => id === 'pet')?.x).toBe(900);
  expect(getState().history.undoable).toHaveLength(1);
});

test('fields are renamed and joined there, and a note stays there', async () => {
  const { getState, actions, run, getScene } = await openDefinitions();
  actions.onRename({ category: 'field', path: ['pet', 'owner'] }, 'keeper');
  actions.onConnect({ fromPath: ['person', 'personId'], toPath: ['pet', 'owner'], isAlternative: false });
  run('addAnnotation');

  const { boxes, lines, annotations } = getScene();
  expect(boxes.find(({ id }) => id === 'pet')?.list.getTexts(0).name).toBe('keeper');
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
  expect(getState().layout.decorativeSymbols).toEqual(shopLayout.decorativeSymbols);
  expect(getState().mainModel.collections?.map(({ id }) => id)).toEqual(['customers', 'orders']);
});
