/*
 * Drives denormalization through the menu of an open window: a run that succeeds, one that finds
 * nothing to do, and the undo. It is one long test in which each step relies on the state the last
 * one left.
 */
import { expect, onTestFinished, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { intersects } from '../../diagrams/geometry/rectangles.ts';
import { findFaults } from '../../testing/invariants.ts';
import { createJoinedModel } from '../../testing/joinedModel.ts';
import { openWindowOn } from '../../testing/openWindowOn.ts';

test('a person denormalizes from the menu, and takes it back at once', { timeout: 120_000 }, async () => {
  // The boxes stand in one column at 50, 160 and 270, with gaps of 20. A box that grows by more
  // than that would overlap the next one, which is what the check with `intersects` is about.
  const erd = ['c', 'b', 'a'].map((id, row) => ({ id, x: 50, y: 50 + row * 110, width: 200, height: 90 }));
  const document = { model: createJoinedModel(['a>b', 'b>c']), layout: { erd, buckets: [], decorativeSymbols: [] } };
  const { person, close } = await openWindowOn(document, mongoDbTarget);
  onTestFinished(close);
  const { click, see, press, findBox, getDocument } = person;
  const countRelationships = async () => (await getDocument()).model.relationships?.length;
  await findBox('a');
  const before = await getDocument();

  for (const name of ['Tools', 'Suggest Denormalization...']) await click(name);
  await see('This copies up to 10 fields.');
  await click('Denormalize');
  // The names of the relationships have no place any more.
  await click('OK');
  // Polled, since the run goes on after the click has returned.
  await expect.poll(countRelationships).toBe(6);
  const { model, layout } = await getDocument();
  expect(findFaults(model, layout)).toEqual([]);
  expect(layout.erd.filter((box) => layout.erd.some((other) => other !== box && intersects(box, other)))).toEqual([]);

  // A run that finds nothing leaves the dialog open.
  for (const name of ['Tools', 'Suggest Denormalization...', 'Create without saving', 'Denormalize', 'OK'])
    await click(name);
  await see('Suggest denormalization');
  await click('Cancel');

  // A single undo must bring back the whole document, so the second run may not have left a step
  // of its own.
  await press('Control+z');
  await expect.poll(getDocument).toEqual(before);
});
