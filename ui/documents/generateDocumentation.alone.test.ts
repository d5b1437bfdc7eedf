import { writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { answer, pathOf, shop, store } from '../../testing/windowRun.ts';
import { showDocument } from '../lifecycle/opening/showDocument.ts';
import { documentationOptions } from '../store/documentationOptions.ts';
import { generateDocumentation } from './generateDocumentation.ts';

test('a logo that is gone is told before anything is written, and one that is there is not', async () => {
  store.dispatch(showDocument({ document: shop, file: {} }));
  store.dispatch(documentationOptions.change({ documentationLogo: pathOf('logo.png') }));
  const first = store.dispatch(generateDocumentation('md'));
  expect(await answer('options')).toBe(`Path to custom logo image is incorrect: ${pathOf('logo.png')}`);
  await first;
  await expect.poll(() => store.getState().dialogs[0]?.request).toEqual({ page: 'documentation' });
  await answer();

  writeFileSync(pathOf('logo.png'), 'png');
  const second = store.dispatch(generateDocumentation('md'));
  expect(await answer()).toBe('Generate Markdown documentation');
  await second;
});
