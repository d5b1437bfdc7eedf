/*
 * Checks which notes get a new size, and which size that is. Each case compares two scenes with a
 * single note of the same id, so only its text, its width or an explicit request matters.
 */
import { expect, test } from 'vitest';
import { findSizes } from './findSizes.ts';
import { emptyScene, type Scene } from './scene.ts';
import type { SceneAnnotation } from './sceneItems.ts';
import { createTextRuler } from './textRuler.ts';

/**
 * Each letter is 10 wide, so the expected sizes don't depend on real fonts.
 */
const ruler = createTextRuler(() => 10);

const showNote = (text: string, width = 300): Scene => {
  const place = { id: 'note', x: 0, y: 0, width, height: 150 };
  const symbol = { id: 'note', type: 'annotation', name: 'note' } as const;
  const note: SceneAnnotation = { kind: 'annotation', ...place, symbol, look: place, text, scroll: 0 };
  return { ...emptyScene, annotations: [note] };
};
const find = (before: Scene, scene: Scene, boxesToFit?: readonly string[]) =>
  findSizes({ scene, before, boxesToFit, ruler }).map(({ id }) => id);

test('a note is fitted when its text is edited, but not when that is undone, which brings back its size', () => {
  const before = showNote('');

  expect(find(before, showNote('Orders'))).toEqual(['note']);
  // The width goes from 175 to 300 together with the text, so the note isn't measured again.
  expect(find(showNote('Orders', 175), before)).toEqual([]);
  expect(find(before, before)).toEqual([]);
  expect(find(before, before, ['note'])).toEqual(['note']);
});

test('a note that keeps its width becomes as high as its text is there', () => {
  const scene = showNote('Orders of all customers and what they paid', 120);
  // Both scenes are the same object, so the note is only measured because boxesToFit names it.
  const measure = (isKept: boolean) =>
    findSizes({ scene, before: scene, boxesToFit: ['note'], keepsWidth: () => isKept, ruler });

  expect(measure(true)).toEqual([{ id: 'note', width: 120, height: 130 }]);
  expect(measure(false)).toMatchObject([{ width: 400 }]);
});
