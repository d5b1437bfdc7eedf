/*
 * Checks that a scene derived from the previous one has the same lines as a scene drawn from
 * nothing. Small edits turn one document into the next, and every new scene starts from the former
 * one, so a mistake in what is reused can be carried along and show up several edits later. A
 * separate test looks at the path arrays themselves, which must stay the same objects where the
 * course of a line is unchanged.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Document } from '../../model/document.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { hasSamePoints } from '../geometry/line.ts';
import { createContentReader, type DiagramOptions } from './diagramContent.ts';
import { createScene, rehearseEdits } from './scene.ts';

const options = {
  general: { autoWidth: true, autoHeight: true, enableAbbreviationMode: false, hideModelViews: false },
  namingConvention: { displayName: 'business' },
} as DiagramOptions;

const all = createLargeModel(60, 6);
const others = all.model.relationships!.filter((_, place) => place % 3 === 0);

const growBox = ({ model, layout }: Document, place: number): Document => ({
  model,
  layout: {
    ...layout,
    erd: layout.erd.map((box, each) => (each === place ? { ...box, height: box.height + 18 } : box)),
  },
});

/** Each changes a list in another place than its end, where most of the lines after it are to stay as they are. */
const edits: readonly ((before: Document, number: number) => Document)[] = [
  ({ model, layout }, number) => {
    const gone = model.collections![number % model.collections!.length]!.id;
    return {
      model: {
        ...model,
        collections: model.collections!.filter(({ id }) => id !== gone),
        relationships: model.relationships!.filter(
          ({ parentCollection, childCollection }) => parentCollection !== gone && childCollection !== gone,
        ),
      },
      layout: { ...layout, erd: layout.erd.filter(({ id }) => id !== gone) },
    };
  },
  ({ model, layout }, number) => {
    // The box is found by identity, so the other boxes stay the same objects. With number 7, it
    // goes to x 259 and y 371.
    const moved = layout.erd[number % layout.erd.length]!;
    const box = { ...moved, x: (number * 37) % 3000, y: (number * 53) % 1500 };
    return { model, layout: { ...layout, erd: layout.erd.map((each) => (each === moved ? box : each)) } };
  },
  ({ model, layout }, number) => {
    // The order changes but no relationship is lost. When a line gets behind its former
    // successors, alignLines counts it as both gone and new.
    const [moved, ...rest] = model.relationships!;
    return { model: { ...model, relationships: rest.toSpliced(number % rest.length, 0, moved!) }, layout };
  },
  (document, number) => growBox(document, (number * 5) % document.layout.erd.length),
  ({ layout }) => ({ model: all.model, layout: { ...layout, erd: all.layout.erd } }),
  ({ model, layout }) => ({ model: { ...model, relationships: others }, layout }),
  ({ model, layout }) => ({
    model,
    layout: { ...layout, displayOptions: { hideFields: !layout.displayOptions?.['hideFields'] } },
  }),
];

test('a box that gets higher gives no new ways to lines that run as before', () => {
  const readContent = createContentReader(undefined);
  const read = (document: Document) => readContent({ ...document, target: mongoDbTarget, options });
  const before = createScene(read(all));
  const after = createScene(read(growBox(all, 3)), { before });
  const pairs = after.lines.map((line, place) => [line, before.lines[place]!] as const);
  // These lines were built again but have equal points. Their number is checked first, since the
  // loop below would pass with an empty list.
  const others = pairs.filter(([line, former]) => line !== former && hasSamePoints(line.path, former.path));
  expect(others.length).toBeGreaterThan(0);
  for (const [line, former] of others) expect(line.path).toBe(former.path);
});

test('after any edits, lines run as if the diagram were drawn anew', () => {
  const readContent = createContentReader(undefined);
  // The mark depends on the id alone, so both scenes that are compared mark the same lines. Of the
  // digits, 2 and 7 (codes 50 and 55) match.
  const isMarked = ({ id }: { readonly id: string }) => id.charCodeAt(id.length - 1) % 5 === 0;
  const read = (document: Document) => {
    const content = readContent({ ...document, target: mongoDbTarget, options });
    // The window marks some of the lines.
    const findFault = (relationship: { readonly id: string }) => (isMarked(relationship) ? 'No key' : undefined);
    return { ...content, reader: { ...content.reader, findFault } };
  };
  const draw = (document: Document, before?: ReturnType<typeof createScene>) =>
    createScene(read(document), before && { before });
  let document: Document = all;
  let scene = draw(document);

  for (let number = 1; number <= 60; number += 1) {
    // Squares modulo 7 are only 0, 1, 2 or 4, so the shifted number is added to reach the other
    // edits too: 4 gives 16 + 1 = 17, which is edit 3.
    document = edits[(number * number + (number >> 2)) % edits.length]!(document, number * 7);
    // The rehearsal gets the scene that the next line builds on, so it must leave that scene
    // usable.
    if (number % 20 === 0) atOnce(rehearseEdits(scene, read(document)));
    scene = draw(document, scene);
    expect(scene.lines.map(({ id, path }) => ({ id, path }))).toEqual(
      draw(document).lines.map(({ id, path }) => ({ id, path })),
    );
  }
});
