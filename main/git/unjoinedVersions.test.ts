/*
 * Checks that all three versions of a model in conflict survive the way through a request. Two
 * branches change the same base, a merge leaves the conflict in the file, and the versions sent
 * for it are completed again and compared with the originals.
 */
import { expect, test } from 'vitest';
import { completeText } from '../../common/git/relatedText.ts';
import { createTestRepository } from '../../testing/gitRepository.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';

const { request } = openGitWindow();

/** As the application writes models: each entity begins on a line of its own. */
const write = (modelName: string, ...names: readonly string[]): string =>
  JSON.stringify({ modelName, persistenceSchemaVersion: 1, collections: names.map((name) => ({ name })) }, null, 4);

// The first case has letters that take two bytes in UTF-8, so positions in bytes and in characters
// differ. The second has the same entity twice on one side and none on the other.
test.each([
  [write('Größe', 'a', 'b', 'ß'), write('Größe', 'a', 'b', 'c'), write('Größe', 'ß', 'neu', 'b')],
  [write('Mine', 'a', 'a'), write('Base', 'a'), write('Theirs')],
])('the versions of a model that a merge has left are sent by their differences: %#', async (mine, base, theirs) => {
  using repository = createTestRepository({ files: { 'shop.json': base } });
  const { folder: repositoryFolderPath, git, commit } = repository;
  git('checkout', '--quiet', '-b', 'other');
  commit('Theirs', { 'shop.json': theirs });
  git('checkout', '--quiet', 'main');
  commit('Mine', { 'shop.json': mine });
  await request('git:mergeBranch', { repositoryFolderPath, sourceBranch: 'other' });

  const versions = await request('git:getUnjoinedVersions', { repositoryFolderPath, filePath: 'shop.json' });
  // A version may arrive as plain text or as blocks that only make sense together with the current
  // version, from which the full text is rebuilt.
  const [incoming, origin] = [versions.incoming, versions.base].map((text) =>
    typeof text === 'object' && 'blocks' in text ? completeText(versions.current, text) : text,
  );
  expect([versions.current, origin, incoming]).toEqual([mine, base, theirs]);
});
