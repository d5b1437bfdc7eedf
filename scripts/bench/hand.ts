import type { Page } from 'puppeteer-core';
import { countPictures } from './countPictures.ts';

/** Moves something for two seconds in small steps, as a hand does. */
export const moveAround = async (driver: Page, start: { readonly x: number; readonly y: number }): Promise<void> => {
  const end = performance.now() + 2000;
  for (let step = 0; performance.now() < end; step++) {
    await driver.mouse.move(start.x + 150 * Math.sin(step / 12), start.y + 100 * Math.sin(step / 17));
  }
};

/** Moves the diagram in front for two seconds, or with Control zooms it, and counts the pictures. */
export const spinWheel = async (driver: Page, how: Spin): Promise<string> => {
  const { turns = 30 } = how;
  await driver.mouse.move(800, 500);
  if (how.withControl) await driver.keyboard.down('Control');
  // Moved further, the diagram leaves the pane, and where nothing is in sight no picture has to reach the display.
  const distance = how.withControl ? 40 : 15;
  const pictures = await countPictures(driver, async () => {
    const end = performance.now() + 2000;
    // Each turn is answered only after the page has drawn it: waiting for the answer would halve the pace.
    for (let step = 0; performance.now() < end; step++) {
      void driver.mouse.wheel({ deltaY: step % (2 * turns) < turns ? -distance : distance });
      await new Promise((resolve) => setTimeout(resolve, 12));
    }
  });
  if (how.withControl) await driver.keyboard.up('Control');
  return pictures;
};

interface Spin {
  readonly withControl: boolean;
  /** In one direction. At the largest zoom further turns change nothing, which would count as a wait for a picture. */
  readonly turns?: number;
}
