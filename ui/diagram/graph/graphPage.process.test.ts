/*
 * Plays a person's work on a graph in an opened window and checks the stored document after each
 * part. It drags a node and undoes that, opens a menu on a node half out of sight, and draws one
 * relationship by mouse and one by keyboard. The parts build on each other, so their order must
 * stay. As forces move the nodes, positions are read only after the graph has come to rest.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { films } from '../../../testing/graphPlugin.ts';
import { openGraphWindow } from '../../../testing/graphWindow.ts';
import { createPerson } from '../../../testing/person.ts';

test(
  'a person drags a node, undoes it, and draws relationships by mouse and by keyboard',
  { timeout: 120_000 },
  async () => {
    // A fresh home folder keeps the settings of whoever runs the test out of it. Both variables
    // are set, since Windows uses the second, and this must happen before the window opens.
    const home = mkdtempSync(join(tmpdir(), 'quorvelan-graph-'));
    for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, home);
    const { page, waitForRest, close } = await openGraphWindow(home, films);
    // Registered at once, so the window is closed also when a later check fails.
    onTestFinished(close);
    const { click, press, drag, findBox, getDocument } = createPerson(page);
    const find = async (name: string) => {
      await waitForRest();
      // The names follow the picture when the page has time. A page without frames may never say so.
      await page.evaluate(
        () => new Promise((resolve) => setTimeout(() => requestIdleCallback(resolve, { timeout: 2000 }), 200)),
      );
      // The centre of the box, looked up at each call because nodes move between steps.
      const { x, y, width, height } = await findBox(name);
      return { x: x + width / 2, y: y + height / 2 };
    };
    const pressOn = async (name: string) => {
      const { x, y } = await find(name);
      await page.mouse.click(x, y);
    };
    const getNodes = async () => {
      await waitForRest();
      return (await getDocument()).layout.graphView?.erd;
    };
    const getLastEdge = async () => (await getDocument()).model.relationships?.at(-1);

    const before = await getNodes();
    const genre = await find('Genre');
    await drag(genre, { x: genre.x + 120, y: genre.y - 80 });
    expect(await getNodes()).not.toEqual(before);
    await press('Control+z');
    // Undo must bring back exactly the nodes from before the drag, including any that the forces
    // moved along.
    expect(await getNodes()).toEqual(before);

    // Half out of sight, it stays under the pointer when its menu opens.
    const { width } = await findBox('Genre');
    await page.evaluate(
      (x) => {
        const view = window.graphBench!.getView();
        window.graphBench!.setView({ ...view, x: view.x + x - window.graphBench!.getPlace().x });
      },
      (await find('Genre')).x,
    );
    const cut = await find('Genre');
    // Right of the centre by a quarter of the full width, which was measured before the view was
    // moved.
    await page.mouse.click(cut.x + width / 4, cut.y, { button: 'right' });
    await press('Escape');
    // Opening and closing the menu must not have shifted the view or the node.
    expect(await find('Genre')).toEqual(cut);
    await click('Fit Diagram to Pane');

    // A click on its name would begin to edit it, but not when a button is pressed right after.
    await pressOn('Genre');
    await click('Pin');
    await click('Pin');
    // Leaves time for a delayed edit of the name to begin; without the wait the check below could
    // pass too early.
    await new Promise((resolve) => setTimeout(resolve, 600));
    expect(await page.evaluate(() => document.activeElement?.tagName)).not.toBe('INPUT');

    await click('Add relationship');
    await pressOn('Studio');
    expect(await getLastEdge()).toMatchObject({ parentCollection: 'Genre', childCollection: 'Studio' });

    await pressOn('Film');
    await press('r');
    await press('n');
    // The node made with N is expected fifth among the stored ones, so this depends on how many
    // nodes `films` begins with.
    expect(await getLastEdge()).toMatchObject({
      parentCollection: 'Film',
      childCollection: (await getNodes())?.[4]?.id,
    });
  },
);
