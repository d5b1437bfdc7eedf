/*
 * Prints the shop diagram from a real window as PDF, PNG and SVG, and judges the files themselves:
 * by the number of pages, the colour of pixels and the text inside. The printing dialog stays open
 * throughout, so each step starts from the choices of the one before. The last step aims at a file
 * that can't be written and waits for the message.
 */
import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createShopSource } from './exampleShop.ts';
import { openWindowOn } from './openWindowOn.ts';

test('a person prints some pages of a diagram, saves it as pictures, and hears of a file that was not written', async () => {
  const { model, layout, target } = createShopSource();
  const { page, person, close } = await openWindowOn({ model, layout }, target);
  onTestFinished(close);
  const folder = mkdtempSync(join(tmpdir(), 'printing-'));
  const printTo = async (path: string) => {
    await person.click('Print');
    // The focused box holds a suggested name. Typing any sooner could go to another element.
    await page.waitForFunction(() => (document.activeElement as HTMLInputElement).value?.startsWith('Shop diagram - '));
    await person.press('Control+a');
    await person.type(path);
    await person.press('Enter');
  };
  const print = async (format: string) => {
    const path = join(folder, `shop.${format}`);
    await printTo(path);
    await vi.waitUntil(() => existsSync(path), { timeout: 60_000 });
    // The printing dialog is the one that remains. Its being alone means that the dialog for the
    // path has closed.
    await page.waitForFunction(() => document.querySelectorAll('dialog[open]').length === 1);
    return readFileSync(path);
  };

  await person.findBox('orders');
  await person.press('Control+p');
  await person.see('Zoom:');
  await page.select('.printing select:has([value=fit])', '2');
  await person.click('Page 2');
  // Five others show nothing but the ground of containers.
  expect(await page.$eval('.modal-footer [role=status]', ({ textContent }) => textContent)).toBe('3 of 9 pages');
  // The word boundary keeps /Type /Pages, the node above the pages, out of the count.
  expect((await print('pdf')).toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(3);

  // Wider than a tile. The browser judges the file: it shows the ground of the last container where that stands.
  await page.select('.print-format select', 'png');
  await page.select('.printing select:has([value="4"])', '4');
  const colors = await page.evaluate(
    async (bytes) => {
      // Bytes travel to the page as base64 text, since arguments of evaluate are serialized.
      const image = await createImageBitmap(new Blob([Uint8Array.from(atob(bytes), (letter) => letter.charCodeAt(0))]));
      const pen = new OffscreenCanvas(image.width, image.height).getContext('2d')!;
      pen.drawImage(image, 0, 0);
      // Compares the blue of two pixels in row 400: full in the last column, less 300 pixels
      // further left.
      return [image.width - 1, image.width - 300].map((x) => pen.getImageData(x, 400, 1, 1).data[2] === 255);
    },
    (await print('png')).toString('base64'),
  );
  expect(colors).toEqual([true, false]);

  await page.select('.print-format select', 'svg');
  await page.select('.printing select:has([value=collection])', 'collection');
  expect(String(await print('svg'))).toContain('>street<');

  // Read-only, so that writing fails even after the person has agreed to replace it.
  writeFileSync(join(folder, 'locked.svg'), 'old', { mode: 0o444 });
  await printTo(join(folder, 'locked.svg'));
  await person.click('Replace');
  await page.waitForSelector('.message-box ::-p-text(could not be written)');
}, 180_000);
