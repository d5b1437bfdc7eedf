/*
 * Runs the opening of further models against a window whose main process is replaced by handlers:
 * one records what would be started, the others answer by words in the path, "gone" for a file
 * that isn't there and "lost" for a link that fails. The tests answer the dialogs in the order in
 * which they appear.
 */
import { readFileSync } from 'node:fs';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { answer, pathOf, shop, startWindow, store } from '../../../testing/windowRun.ts';
import { openInNewInstanceByPath, openReferencedModel } from './openInNewInstance.ts';
import { showDocument } from './showDocument.ts';

describe('another model opens in a window of its own', () => {
  const started = vi.fn();
  beforeEach(async () => {
    started.mockReset();
    await startWindow({
      'instances:start': started,
      'files:describe': ({ path }) =>
        path.includes('gone') ? undefined : { path, name: '', isFolder: false, changedAt: 0, size: 0 },
      'links:readLinkedFile': ({ path }) => {
        // downloadModel catches this and shows its message, so nothing is thrown to the caller.
        if (path.includes('lost')) throw new Error('Not found');
        return '{}';
      },
    });
    // Relative references are resolved from the folder of the open file, here /models.
    store.dispatch(showDocument({ document: shop, file: { path: '/models/shop.json' } }));
  });

  // The fragment is cut only at a # that follows an extension. In
  // "/models/C#/people.json#/definitions/address" the first # stays, as no dot comes before it.
  test.each([
    ['people.json#/definitions/address', '/models/people.json'],
    ['/models/C#/people.json#/definitions/address', '/models/C#/people.json'],
    ['../shared/people.json', '/models/../shared/people.json'],
  ])('the one that %s leads to', async (reference, modelPath) => {
    // This action returns no promise to wait for, hence the polling.
    store.dispatch(openReferencedModel(reference));
    await expect.poll(() => started.mock.calls[0]?.[0]).toEqual({ modelPath });
  });

  test('one from the web, once the person has put it somewhere', async () => {
    // The suggested name drops "?raw=1" and turns %20 into a space.
    const opened = store.dispatch(openInNewInstanceByPath('https://models.example/a/shop%20v2.json?raw=1'));
    await answer('yes');
    await expect.poll(() => store.getState().dialogs[0]?.request).toMatchObject({ fileName: 'shop v2.json' });
    await answer([pathOf('models/web.json')]);
    await opened;
    expect(readFileSync(pathOf('models/web.json'), 'utf8')).toBe('{}');
    expect(started.mock.calls[0]?.[0]).toEqual({ modelPath: pathOf('models/web.json') });
  });

  test('nothing opens that can’t be had', async () => {
    // A local path is looked up without a question first, so the first dialog is already the
    // problem.
    const missing = store.dispatch(openInNewInstanceByPath('/models/gone.json'));
    expect(await answer()).toContain('There is no file in\n/models/gone.json');
    await missing;
    const opened = store.dispatch(openInNewInstanceByPath('https://models.example/lost.json'));
    await answer('yes');
    expect(await answer()).toBe('Open in new instance: Not found');
    await opened;
    expect(started).not.toHaveBeenCalled();
  });
});
