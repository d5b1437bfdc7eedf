/*
 * Opens a folder and clones a repository through the store of a window, and reads the message
 * boxes that appear on the way. The results are awaited only after the boxes are answered, because
 * the actions wait for those answers.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { answer, pathOf, store } from '../../testing/windowRun.ts';
import { cloneRepository, openLocalRepository } from './repository.ts';

afterEach(() => {
  // Otherwise the failing command would stay in place of ssh for later tests in this process.
  delete process.env['GIT_SSH_COMMAND'];
});

test('a folder inside of a repository leads to its root', async () => {
  using repository = createTestRepository({ files: { 'models/sales/shop.json': '{}' } });
  // The path chosen lies two folders below the root, so reading it fails at first and yields the
  // root to offer.
  const opened = store.dispatch(openLocalRepository(join(repository.folder, 'models/sales')));
  expect(await answer('open')).toContain(repository.folder);
  expect(await opened).toBe(true);
  expect(store.getState().gitContext.repositoryFolderPath).toBe(repository.folder);
});

test('who may not clone reads which address refused', async () => {
  // The parentheses are escaped for the inner shell, which would take them for syntax. What git
  // appends becomes arguments of that shell, and the script ignores them.
  process.env['GIT_SSH_COMMAND'] = 'sh -c "echo Permission denied \\(publickey\\). >&2; exit 255"';
  const destinationFolderPath = pathOf('clone');
  mkdirSync(destinationFolderPath, { recursive: true });
  const repositoryUrl = 'git@models.example.com:sales/shop.git';
  const cloned = store.dispatch(cloneRepository({ repositoryUrl, destinationFolderPath }));
  expect(await answer()).toContain(`access to ${repositoryUrl}`);
  expect(await cloned).toBe(false);
});
