/*
 * Drives the whole application through its window, as a person would with mouse and keys, and
 * compares the document after the main steps. A helper opens a hidden application and returns the
 * person who acts in its page. The test is one long sequence: later steps build on the entities,
 * selection and saved states of earlier ones, so their order can't be changed freely. At the end,
 * a second application opens the saved file and has to show the same model.
 */
import { mkdtemp, readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openSettings } from '../main/settings/settings.ts';
import { mainWindowId, openApplication, type Application, type OpenOptions } from '../main/window/openApplication.ts';
import type { Document } from '../model/document.ts';
import { createPerson, type Person } from './person.ts';

/**
 * Holds the settings, which both sittings share, and the saved model. It is set before the test
 * runs, so it can't be read while the module loads.
 */
let folder: string;
/**
 * Collects what sitDown opens, so that it is closed at the end even if the test fails halfway.
 */
const applications: Application[] = [];

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quorvelan-road-'));
});
afterAll(() => Promise.all(applications.map((application) => application.close())));

/**
 * Opens another application and returns once its page is connected, has its size and is measuring.
 * The given options come last and so win over the ones set here.
 */
const sitDown = async (options: Pick<OpenOptions, 'modelToOpen'> = {}): Promise<Person> => {
  const settings = openSettings(join(folder, 'settings'));
  const application = await openApplication({
    isHidden: true,
    isMeasured: true,
    settings,
    onClose: () => {},
    ...options,
  });
  applications.push(application);
  const { page } = await application.windows.whenConnected(mainWindowId);
  // The check that a new entity is in view relies on this size.
  await page!.driver.setViewport({ width: 1600, height: 1000 });
  await page!.driver.waitForFunction(() => globalThis.measuring);
  return createPerson(page!.driver);
};

test(
  'a person models a shop, undoes and redoes it, saves it, closes it, and finds it as it was',
  { timeout: 120_000 },
  async () => {
    const { click, see, type, press, point, scroll, drag, findBox, getDocument } = await sitDown();
    const name = async (text: string) => {
      await type(text);
      await press('Enter');
    };
    // Gives one row per collection, its name first and then its fields, such as ['customers',
    // 'email'].
    const namesOf = ({ model }: Document) =>
      model.collections?.map(({ collectionName, properties = [] }) => [
        collectionName,
        ...properties.map((field) => field.name),
      ]);

    await click('New data model');
    await click('MongoDB');
    await click('Create');
    await click('Add Database');
    await name('sales');
    // A database without collections: the state to which undoing has to lead back.
    const empty = await getDocument();

    await click('Add Collection');
    await type('customers');
    // Held a moment too long, the key doesn't add another one.
    await press('Enter+Enter');
    await click('Add Field');
    await name('email');
    await click('Min length');
    await type('5');
    // A number doesn't count down while a person scrolls past it.
    await scroll(100);
    await press('Enter');
    expect((await getDocument()).model.collections?.[0]?.properties?.[0]?.minLength).toBe(5);
    await click('sales');
    await click('Add Collection');
    await name('orders');
    await click('Add Field');
    await name('placed_at');
    expect(namesOf(await getDocument())).toEqual([
      ['customers', 'email'],
      ['orders', 'placed_at'],
    ]);

    const customers = await findBox('customers');
    const orders = await findBox('orders');
    // Takes "orders" 60 to the right of its left edge and drops it 260 beyond the right edge of
    // "customers", so its own left edge should end about 200 away. The expectation of 100 leaves
    // room.
    await drag({ x: orders.x + 60, y: orders.y + 14 }, { x: customers.x + customers.width + 260, y: customers.y + 60 });
    expect((await findBox('orders')).x).toBeGreaterThan(customers.x + customers.width + 100);

    // Measured again, since the box from before the drag is out of date.
    const moved = await findBox('orders');
    const firstRow = customers.y + 40;
    await point({ x: customers.x + 60, y: firstRow });
    // The dot from which a relationship is drawn appears beside the row.
    await drag({ x: customers.x + customers.width + 9, y: firstRow }, { x: moved.x + 60, y: moved.y + 14 });
    const drawn = await getDocument();
    expect(drawn.model.relationships).toMatchObject([{ parentCollection: drawn.model.collections?.[0]?.id }]);

    await click('Add Database');
    // Undoes until no collection is left, which also takes back the database added just before.
    while ((await getDocument()).model.collections?.length) await press('Control+z');
    expect(await getDocument()).toEqual(empty);
    // Pressing more often than there are steps must do no harm. Redoing ends with the second
    // database, so a single undo then leads to the state with the drawn relationship.
    for (let step = 0; step < 40; step++) await press('Control+y');
    await press('Control+z');
    expect((await getDocument()).model).toEqual(drawn.model);

    // Keys mean the copy at once, also where the page has had no time since the press.
    const copied = await findBox('orders');
    // A drag that ends where it starts is a click, which here selects "orders" for the keys that
    // follow.
    await drag({ x: copied.x + 60, y: copied.y + 14 }, { x: copied.x + 60, y: copied.y + 14 });
    await press('Control+d');
    await press('F2');
    await name('refunds');
    expect(namesOf(await getDocument())?.map(([entity]) => entity)).toEqual(['customers', 'orders', 'refunds']);
    // Held too long, the key doesn't take the next one as well.
    await press('Delete+Delete');
    expect((await getDocument()).model).toEqual(drawn.model);

    await press('Control+s');
    const path = join(folder, 'shop.json');
    await click('File name');
    await press('Control+a');
    await name(path);
    // The file is written some time after the key, so this asks repeatedly and takes a missing
    // file for an empty one.
    await expect.poll(() => readFile(path, 'utf8').catch(() => '')).toContain('"customers"');

    // Whoever has found something goes on from there.
    await press('Control+f');
    await name('orders');
    await press('Escape');
    await press('Escape');
    await press('Insert');
    await name('paid_at');
    expect(namesOf(await getDocument())?.[1]).toContain('paid_at');

    await click('sales');
    await click('Add Collection');
    await name('payments');
    // What is new is brought into view, also where a person works in the diagram and sees a part of it.
    const { x: left, y: top } = await findBox('payments');
    await drag({ x: left + 60, y: top + 14 }, { x: left + 60, y: top + 14 });
    // Enlarges the diagram, so that a new entity could easily lie outside the visible part.
    for (let step = 0; step < 4; step++) await click('Zoom in');
    await click('Add Collection');
    await name('returns');
    const { x, y, width, height } = await findBox('returns');
    // All four edges have to lie within the window of 1600 by 1000.
    expect([x > 0, y > 0, x + width < 1600, y + height < 1000]).toEqual([true, true, true, true]);
    const unsaved = await getDocument();
    await click('File');
    await click('Close');
    // It asks first.
    await click('Save');
    // The model has the same name as its file: first it has to be gone.
    await see('Open data model');
    await click('shop');
    // Opening takes a moment. The names show when the model has arrived, and the full comparisons
    // follow.
    await expect.poll(async () => namesOf(await getDocument())).toEqual(namesOf(unsaved));
    const opened = await getDocument();
    expect(opened.model).toEqual(unsaved.model);
    expect(opened.layout.erd).toEqual(unsaved.layout.erd);
    expect(opened.layout.buckets).toEqual(unsaved.layout.buckets);

    // The first application is still open here. This one gets the path directly instead of having
    // the file chosen in its window.
    const nextDay = await sitDown({ modelToOpen: path });
    await expect.poll(async () => (await nextDay.getDocument()).model).toEqual(unsaved.model);
  },
);
