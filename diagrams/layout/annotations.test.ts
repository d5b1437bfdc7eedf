/*
 * Checks that moving an annotation changes its place in the list of its own diagram, both for the
 * model's diagram and for a diagram view, and that an unusable index changes nothing.
 */
import { expect, test } from 'vitest';
import { changeDecorativeSymbolRenderingOrder } from './annotations.ts';
import type { AnnotationBox, ErdLayout } from '../../model/layout.ts';

const note = (id: string): AnnotationBox => ({ id, x: 0, y: 0, width: 10, height: 10 });
const notes = ['a', 'b', 'c'].map(note);
/**
 * Both diagrams hold the same three notes, so one move can be tried on either list.
 */
const layout: ErdLayout = {
  erd: [],
  buckets: [],
  decorativeSymbols: notes,
  diagramViews: [{ id: 'view', entities: notes }],
  options: [{ id: 'a' }, { id: 'ab' }],
};

test('an annotation moves within the order of its diagram', () => {
  const move = { dbLevel: layout, currentIndex: 2, newIndex: 0 };
  const inModel = changeDecorativeSymbolRenderingOrder({ ...move, diagramType: 'erd' });
  const inView = changeDecorativeSymbolRenderingOrder({ ...move, diagramType: 'diagramView', diagramId: 'view' });

  expect(inModel.decorativeSymbols.map(({ id }) => id)).toEqual(['c', 'a', 'b']);
  expect(inView.diagramViews?.[0]?.entities.map(({ id }) => id)).toEqual(['c', 'a', 'b']);
  // An index of -1 gives back the very same layout object, hence toBe instead of toEqual.
  expect(changeDecorativeSymbolRenderingOrder({ ...move, newIndex: -1, diagramType: 'erd' })).toBe(layout);
});
