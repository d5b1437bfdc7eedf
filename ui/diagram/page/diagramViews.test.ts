/*
 * Checks how diagram views and the model's diagram stay apart, and how they change together. The
 * tests cover line styles, notes that belong to an emptied view, and box sizes after a switch to
 * technical names. They read the result as a scene, as drawn SVG or straight from the state.
 */
import { expect, test } from 'vitest';
import { getDrawing } from '../../../diagrams/drawing.ts';
import { themes } from '../../../diagrams/paint/theme.ts';
import { writeSvg } from '../../../diagrams/paint/writeSvg.ts';
import { createScene } from '../../../diagrams/scene/scene.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { getDiagramSource } from '../../editing/diagramViews/diagramSource.ts';
import { fitAllDiagrams } from '../../editing/diagramViews/fitShownBoxes.ts';
import { addToDiagramView } from '../../editing/diagramViews/members.ts';
import { updateDiagramViewData } from '../../editing/diagramViews/updateDiagramView.ts';
import { addAnnotation } from '../../editing/items/addAnnotation.ts';
import { renameItem } from '../../editing/names/renameItem.ts';
import { changeRelationshipStyleBlockProperty } from '../../editing/relationships/lineStyle.ts';
import { openTab } from '../../editing/tabs/tabActions.ts';
import { namingConventionChanged } from '../../store/options.ts';
import { createContentSelector } from './diagramContent.ts';

/**
 * Puts the view 'overview' in front. Without an id, getScene reads the model's diagram, which is
 * then not in front; it builds a new scene from the current state at each call.
 */
const open = () => {
  const store = createShopStore();
  store.dispatch(openTab({ id: 'overview' }));
  const getScene = (diagramId?: string) => createScene(createContentSelector(diagramId)(store.getState()));
  return { ...store, getScene };
};

test("a line in a diagram view takes nothing of its style from the model's diagram", () => {
  const { dispatch, getScene } = open();
  // Leaving out diagramId changes the style in the model's diagram.
  const change = (fieldKeyword: string, value: unknown, diagramId?: string) =>
    dispatch(changeRelationshipStyleBlockProperty({ relationshipId: 'places', fieldKeyword, value, diagramId }));
  dispatch(addToDiagramView('overview', { entities: ['orders'], buckets: [] }));
  change('thickness', 5);
  // The model's diagram now has 5, yet the view keeps 2. The array form also demands that there is
  // exactly one line.
  expect(getScene('overview').lines).toMatchObject([{ thickness: 2 }]);

  change('color', 'red', 'overview');
  expect(getScene('overview').lines).toMatchObject([{ thickness: 2, color: 'red' }]);
  // The other direction holds as well: a colour set in the view doesn't reach the model's diagram.
  expect(getScene().lines[0]?.color).toBeUndefined();
});

test('an emptied diagram view takes along the notes that stood nowhere else, in one step', async () => {
  const { dispatch, getState } = open();
  // Two notes are in the view before it is emptied. The shop's own 'note' also stands elsewhere
  // and has to survive; the annotation added next stands only here and has to go.
  dispatch(addToDiagramView('overview', { entities: ['note'], buckets: [] }));
  dispatch(addAnnotation({ type: 'annotation' }));
  // Counted after the preparations, so the expected one more step belongs to the update alone.
  const steps = getState().history.undoable.length;
  await dispatch(updateDiagramViewData('overview', { name: 'Empty', ids: new Set() }));

  expect(getState().mainModel).toMatchObject({ decorativeSymbols: [{ id: 'note' }], diagramViews: [{ entities: [] }] });
  expect(getState().history.undoable).toHaveLength(steps + 1);
});

test('with the other kind of names, boxes are refitted: on paper, and on the diagrams that are not in front', () => {
  const { dispatch, getState, getScene } = open();
  // The name is long enough to need a box wider than 350, so a box that kept its old size would be
  // noticed.
  const code = 'a_very_long_technical_name_for_the_orders';
  dispatch(renameItem({ category: 'collection', id: 'orders', fieldKeyword: 'code', value: code }));
  dispatch(namingConventionChanged({ ...getState().options.namingConvention, displayName: 'technical' }));
  // This comes before fitAllDiagrams, so the stored sizes are still the old ones and refitsBoxes
  // has to do the work.
  const drawing = getDrawing({ ...getDiagramSource(getState()), refitsBoxes: true });
  // The angle brackets make sure that the name is written in full; a shortened one would not
  // match.
  expect(writeSvg(drawing, { theme: themes.light })).toContain(`>${code}<`);

  dispatch(fitAllDiagrams);
  expect(getScene().boxes.find(({ id }) => id === 'orders')?.width).toBeGreaterThan(350);
});
