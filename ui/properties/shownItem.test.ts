/*
 * Checks what getLook returns for different kinds of selected item, with and without a diagram
 * view in front. Each case puts a layout with known colours into a fresh store, opens the view if
 * one is named, selects the item and compares the look.
 */
import { expect, test } from 'vitest';
import type { SelectedItem } from '../../model/selectedItem.ts';
import { createShopStore, shopLayout } from '../../testing/exampleShop.ts';
import { openTab } from '../editing/tabs/tabActions.ts';
import { layoutChanged } from '../store/layout.ts';
import { selectionChanged } from '../store/selection.ts';
import { getLook } from './shownItem.ts';

/**
 * Two different colours, so that the background of the model can't pass for the colour of a box.
 */
const [erdBackgroundColor, color] = [{ hex: '#102030' }, { hex: '#aabbcc' }];
const options = [{ id: 'places', options: [] }];
const relationships = [{ id: 'places', options: [] }];

test.each<[string | undefined, SelectedItem['category'], string[], object]>([
  [undefined, 'model', [], { color: erdBackgroundColor, lineStyles: options }],
  [undefined, 'relationship', ['places'], { lineStyles: options }],
  ['overview', 'relationship', ['places'], { lineStyles: relationships }],
  [undefined, 'collection', ['customers'], { color }],
  [undefined, 'field', ['customers', 'address'], {}],
])('in the diagram view %s, a %s shows how it is drawn there', (id, category, path, expected) => {
  const { dispatch, getState } = createShopStore();
  // Only the first box gets the colour; the cases for a collection and its field rely on that box
  // being the customers.
  const [customers, ...others] = shopLayout.erd;
  const diagramViews = shopLayout.diagramViews!.map((view) => ({ ...view, relationships }));
  const erd = [{ ...customers!, color }, ...others];
  dispatch(layoutChanged({ layout: { ...shopLayout, erd, erdBackgroundColor, options, diagramViews } as never }));
  if (id) dispatch(openTab({ id }));
  dispatch(selectionChanged({ selectedObject: { category, path }, selectedObjects: [] }));

  const look = getLook(getState());
  expect(look).toMatchObject(expected);
  // toMatchObject ignores additional properties, so the empty expectation for a field would accept
  // any look. This line makes sure that a colour is there only when expected.
  expect('color' in look).toBe('color' in expected);
});
