import type { ElementHandle, KeyInput, Page } from 'puppeteer-core';
import type { Document } from '../model/document.ts';
import type {} from '../ui/app/measuring.tsx';

interface Place {
  readonly x: number;
  readonly y: number;
}

export type Person = ReturnType<typeof createPerson>;

/** Uses a window as a person does: finds things by their names, and has a mouse and a keyboard. */
export const createPerson = (page: Page) => {
  const find = async (name: string) => {
    const handle = await page
      .waitForFunction(
        (wanted) =>
          [...document.querySelectorAll<HTMLElement>('button, input, select, label, dialog h2, [role]')].findLast(
            (element) => {
              const names = [
                element.ariaLabel,
                element.title.replace(/ \(.*\)$/, ''),
                element.innerText?.trim().split('\n')[0],
              ];
              return element.checkVisibility() && names.some((each) => each?.toLowerCase() === wanted.toLowerCase());
            },
          ),
        { timeout: 30_000 },
        name,
      )
      .catch(() => {
        throw new Error(`Nothing in the window is called "${name}"`);
      });
    return handle.asElement() as ElementHandle<Element>;
  };

  const person = {
    click: async (name: string) => (await find(name)).click(),
    /** Waits until the element is there. */
    see: async (name: string) => void (await find(name)),
    type: (text: string) => page.keyboard.type(text),
    /** Presses keys, such as "Control+Shift+s". */
    press: async (keys: string) => {
      const names = keys.split('+') as KeyInput[];
      for (const key of names) await page.keyboard.down(key);
      for (const key of names.toReversed()) await page.keyboard.up(key);
    },
    point: ({ x, y }: Place) => page.mouse.move(x, y, { steps: 3 }),
    scroll: (distance: number) => page.mouse.wheel({ deltaY: distance }),
    drag: async (from: Place, to: Place) => {
      await page.mouse.move(from.x, from.y, { steps: 3 });
      await page.mouse.down();
      await page.mouse.move(to.x, to.y, { steps: 8 });
      await page.mouse.up();
    },
    /** Finds the position of a box in the diagram. The list of names has an element at the position of each box. */
    findBox: async (name: string) => {
      const box = await page.waitForSelector(`.diagram-page [role="treeitem"][aria-label^="${name},"]`);
      // The list is updated shortly after the picture. The page itself counts the time, since it may be slow.
      await page.evaluate(
        () =>
          new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(resolve, 300)))),
      );
      return (await box!.boundingBox())!;
    },
    getDocument: (): Promise<Document> =>
      page.evaluate(() => {
        const { mainModel, layout } = globalThis.measuring!.store.getState();
        return { model: mainModel, layout };
      }),
  };
  return person;
};
