import type { Page } from 'puppeteer-core';
import { countPictures } from './countPictures.ts';

/** Moves the mouse for two seconds in small steps, like a hand. */
export const moveAround = async (driver: Page, start: { readonly x: number; readonly y: number }): Promise<void> => {
  const end = performance.now() + 2000;
  for (let step = 0; performance.now() < end; step++) {
    await driver.mouse.move(start.x + 150 * Math.sin(step / 12), start.y + 100 * Math.sin(step / 17));
  }
};

/** Scrolls the current diagram for two seconds, or zooms it with Control, and counts the frames. */
export const spinWheel = async (driver: Page, how: Spin): Promise<string> => {
  const { turns = 30 } = how;
  await driver.mouse.move(800, 500);
  if (how.withControl) await driver.keyboard.down('Control');
  // With a longer distance, the diagram would leave the pane, and an empty pane isn't drawn again.
  const distance = how.withControl ? 40 : 15;
  const pictures = await countPictures(driver, async () => {
    const end = performance.now() + 2000;
    // An event is only confirmed after the page has drawn it. Waiting for that would halve the speed.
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
  /**
   * The number of turns in one direction. At the largest zoom, further turns change nothing, which would be measured as
   * a delay.
   */
  readonly turns?: number;
}
