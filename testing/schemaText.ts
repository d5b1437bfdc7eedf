import type { Page } from 'puppeteer-core';
import { expect } from 'vitest';

export interface AceElement extends Element {
  readonly env: {
    readonly editor: {
      readonly getValue: () => string;
      readonly getSelectedText: () => string;
      readonly getReadOnly: () => boolean;
      readonly execCommand: (name: string, text: string) => void;
    };
  };
}

const schemaText = '.preview-half:first-of-type .ace_editor';

/** The middle of a word in the schema, as soon as it is drawn. Its text may just be written anew. */
export const findWord = async (page: Page, word: string) => {
  for (;;) {
    const place = await (await page.waitForSelector(`${schemaText} .ace_line ::-p-text(${word})`))!.boundingBox();
    if (place) return { x: place.x + place.width / 2, y: place.y + place.height / 2 };
  }
};

/** Double-clicks a word of the schema until it is marked, and can be typed over: in a busy window, the text still moves. */
export const markWord = async (page: Page, word: string): Promise<void> => {
  const mark = async () => {
    const { x, y } = await findWord(page, word);
    await page.mouse.click(x, y, { count: 2 });
    return page.$eval(schemaText, (element) => {
      const { editor } = (element as AceElement).env;
      return editor.getReadOnly() ? 'Nothing can be typed yet' : editor.getSelectedText();
    });
  };
  await expect.poll(mark).toBe(word);
};
