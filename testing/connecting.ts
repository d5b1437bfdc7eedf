import type { Page } from 'puppeteer-core';
import { createPerson } from './person.ts';

/** Opens the choice of entities from the welcome page, with a new connection to MongoDB. */
export const connectToMongoDb = async (page: Page, uri: string): Promise<void> => {
  const { click, type, press, see } = createPerson(page);
  await click('Reverse-Engineer target');
  await click('MongoDB');
  await press('Enter');
  await click('Add connection');
  await click('Import from URI');
  await type(uri);
  await press('Enter');
  await click('Save');
  await page.waitForSelector('.connection-list [aria-selected="true"]');
  await click('Connect');
  await see('Collection selection');
};
