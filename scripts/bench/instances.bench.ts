/*
 * Measures how long a hidden window takes to turn about 100 MiB of MongoDB documents into a model,
 * and how steadily it draws meanwhile. The test server is started first, since the window connects
 * to its host and port. The time runs from the click until the store has collections, while
 * countPictures watches the page. Afterwards the commands that the server received prove that the
 * samples were read.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { BSON, ObjectId } from 'mongodb';
import { openSettings } from '../../main/settings/settings.ts';
import { mainWindowId, openApplication } from '../../main/window/openApplication.ts';
import { connectToMongoDb } from '../../testing/connecting.ts';
import { createPerson } from '../../testing/person.ts';
import { startMongoDb } from '../../testing/servers/mongoDbServer.ts';
import { countPictures } from './countPictures.ts';
import { formatTime, type Measure } from './measure.ts';

/**
 * The orders differ in shape, so that samples must be combined: every third zip is a text instead
 * of a number, and there are from 10 lines (number 60) to 69 (number 59).
 */
const createOrder = (number: number) => ({
  _id: new ObjectId(),
  placed: new Date(number * 60_000),
  customer: { name: `Customer ${number}`, address: { city: 'Bergen', zip: number % 3 ? 5003 : 'N-5003' } },
  lines: Array.from({ length: 10 + (number % 60) }, (_, place) => ({
    item: `Article ${place}`,
    count: place,
    price: 9.95,
  })),
});

const readSamples = async (): Promise<string> => {
  // The number of documents in a sample of one collection.
  const documents = Array.from({ length: 1000 }, (_, number) => createOrder(number));
  // Rounded up to reach at least 100 MiB. If the 1000 orders took 2 MiB, there would be 50
  // collections.
  const count = Math.ceil((100 * 2 ** 20) / BSON.calculateObjectSize({ documents }));
  // The collections share one array, so the orders exist just once here.
  const shop = Object.fromEntries(Array.from({ length: count }, (_, number) => [`orders${number}`, { documents }]));
  const { host, port, stop, commands } = await startMongoDb({ databases: { shop } });
  const folder = mkdtempSync(join(tmpdir(), 'bench-'));
  const application = await openApplication({
    isHidden: true,
    isMeasured: true,
    settings: openSettings(folder),
    onClose: () => {},
  });
  try {
    const page = (await application.windows.whenConnected(mainWindowId)).page!.driver;
    const { click } = createPerson(page);
    await connectToMongoDb(page, `mongodb://${host}:${port}`);
    await click('Select all');

    const start = performance.now();
    await click('Reverse-Engineer');
    // Progress is only displayed after a moment. Until then, nothing is drawn, which mustn't be measured as a delay.
    await page.waitForFunction(() => {
      const dialog = document.querySelector('dialog:has(.long-run-rows)');
      return dialog && getComputedStyle(dialog).opacity !== '0';
    });
    // Without a report there is nothing to draw either. So the bar is animated by the page's own thread.
    await page.$eval('dialog:has(.long-run-rows) progress', (bar) => {
      // A width needs a new layout for each step, so a busy thread shows as missing pictures.
      bar.animate({ width: ['50%', '100%'] }, { duration: 1000, iterations: Infinity });
    });
    // Set inside the callback, so that the time excludes what countPictures does after it.
    let time = 0;
    const pictures = await countPictures(page, async () => {
      await page.waitForFunction(() => globalThis.measuring?.store.getState().mainModel.collections?.length, {
        timeout: 120_000,
      });
      time = performance.now() - start;
    });
    // The first batch of a cursor comes with the reply to its query, and the rest by getMore. A
    // thousand documents exceed the default first batch, so there must be at least one getMore per
    // collection.
    const read = commands.filter((command) => 'getMore' in command).length;
    if (read < count) throw new Error('Not all samples were read');
    return `${formatTime(time)} for ${count} collections, ${pictures}`;
  } finally {
    await application.close();
    await stop();
    rmSync(folder, { recursive: true });
  }
};

export const measures: readonly Measure[] = [
  { name: '100 MiB of samples from MongoDB become a model', run: readSamples },
];
