/*
 * Checks with real git processes that programs named in a repository's settings run only after the
 * folder is trusted. Each trap plants the same small program, which leaves a marker file when git
 * starts it, so the existence of that file shows whether anything ran. The tests send requests
 * through windows that give a fixed answer to the question of trust and record which folders they
 * were asked about. Trust can come from that answer, from cloning here, or from git's own
 * settings.
 */
import { chmodSync, existsSync, mkdirSync, mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { createTestRepository, type TestRepository } from '../../testing/gitRepository.ts';
import { openGitWindow } from '../../testing/gitWindow.ts';
import { readText } from './fileTexts.ts';
import { openRepository } from './repository.ts';

// Other tests need no question: their folders are named to git.
delete process.env['GIT_CONFIG_COUNT'];

const ran = join(mkdtempSync(join(tmpdir(), 'trust-')), 'ran');
/**
 * Git appends arguments to some of the commands it runs. The colon at the end takes them, so that
 * they don't become arguments of "exit".
 */
const program = `touch '${ran}'; exit 1; :`;
// Without this, a marker left by one test would count as a run in the next.
beforeEach(() => rmSync(ran, { force: true }));

const openWindow = (isTrusted: boolean) => {
  const window = openGitWindow();
  const asked: string[] = [];
  window.answer('git:askTrust', ({ folder }) => {
    asked.push(folder);
    return isTrusted;
  });
  return { asked, request: window.request, [Symbol.dispose]: () => window[Symbol.dispose]() };
};
const detection = { quorvelanModelDetectionType: 'qzvSuffix' } as const;

const writeHook = ({ folder }: TestRepository, name: string) => {
  mkdirSync(join(folder, '.git/hooks'), { recursive: true });
  writeFileSync(join(folder, '.git/hooks', name), `#!/bin/sh\n${program}\n`);
  // Git ignores a hook that isn't executable, and the trap would then prove nothing.
  chmodSync(join(folder, '.git/hooks', name), 0o755);
};

const traps: Readonly<Record<string, (repository: TestRepository) => void>> = {
  'a filter': (repository) => {
    repository.git('config', 'filter.x.clean', program);
    // The new text is as long as the committed "{}", two bytes. Git can't see a change from the
    // size, so it has to compare the contents, which pass through the filter.
    repository.write({ '.gitattributes': '*.json filter=x', 'shop.json': '[]' });
  },
  'a filter in a file that the settings include, behind a link to another folder': (repository) => {
    repository.write({
      '.gitattributes': '*.json filter=x',
      'shop.json': '[]',
      more: `[filter "x"]\nclean = "${program}"`,
    });
    repository.git('config', 'include.path', join(repository.folder, 'more'));
    // The settings now lie beside the work tree, and ".git" is only a file that leads there. Trust
    // has to be decided for the place where they really are.
    renameSync(join(repository.folder, '.git'), `${repository.folder}.git`);
    repository.write({ '.git': `gitdir: ${repository.folder}.git` });
  },
  'a way to the server': (repository) => {
    repository.git('config', 'core.sshCommand', program);
    // An address of this form makes git connect through ssh, and so start the program set above in
    // its place.
    repository.git('remote', 'add', 'origin', 'git@example.com:shop.git');
  },
  'a program on the server': (repository) => {
    repository.git('remote', 'add', 'origin', repository.folder);
    repository.git('config', 'remote.origin.uploadpack', program);
  },
  'a hook': (repository) => {
    repository.git('remote', 'add', 'origin', repository.folder);
    // This hook runs when references change, which a fetch from the new remote causes by creating
    // its remote branches.
    writeHook(repository, 'reference-transaction');
  },
};

test.each(Object.entries(traps))('%s of a stranger runs only for those who trust them', async (_, setTrap) => {
  using shop = createTestRepository({ files: { 'shop.json': '{}' } });
  setTrap(shop);
  const place = { repositoryFolderPath: shop.folder };
  const work = async ({ request }: ReturnType<typeof openWindow>) => {
    await request('git:getLocalRepositoryData', { ...place, ...detection });
    // The planted program ends with an error, so a fetch can fail even when trusted. The request
    // before it isn't caught, so a refusal still reaches the test.
    await request('git:fetch', place).catch(() => {});
  };

  using careful = openWindow(false);
  await expect(work(careful)).rejects.toMatchObject({ code: 'CANCELLED' });
  // These requests may fail or succeed. What counts is that none of them leaves the marker.
  await Promise.allSettled(
    (['git:status', 'git:fetch', 'git:getStashes'] as const).map((channel) => careful.request(channel, place)),
  );
  // What shows without a question that a file lies in a repository.
  await careful.request('git:getRecentFilesVersionedGit', { recentFiles: [join(shop.folder, 'shop.json')] });
  await careful.request('git:getRepositoryRemoteUrl', { folderPath: shop.folder });
  expect(existsSync(ran)).toBe(false);
  // This also holds for the moved settings, since their path is that of the work tree with ".git"
  // added.
  expect(careful.asked[0]).toContain(shop.folder);

  using trusting = openWindow(true);
  await work(trusting);
  expect(existsSync(ran)).toBe(true);
  // This window would refuse, but the trust given in the previous one still applies, so it isn't
  // asked.
  using next = openWindow(false);
  await work(next);
  expect([trusting.asked.length, next.asked.length]).toEqual([1, 0]);
});

test('a clone that was made here is trusted', async () => {
  using shop = createTestRepository({ files: { 'shop.json': '{}' } });
  using window = openWindow(false);
  const folder = `${shop.folder} copy`;
  await window.request('git:cloneRepository', { repositoryUrl: shop.folder, destinationFolderPath: folder });
  await window.request('git:getLocalRepositoryData', { repositoryFolderPath: folder, ...detection });
  // The window would have refused, so an empty list shows that the clone itself recorded the
  // trust.
  expect(window.asked).toEqual([]);
});

test('without a window, a version is read where that runs nothing; else a sentence says what to do', async () => {
  const pointer = `version https://git-lfs.github.com/spec/v1\noid sha256:${'0'.repeat(64)}\nsize 5\n`;
  using shop = createTestRepository({ files: { 'shop.json': '{}', 'large.json': pointer } });
  shop.git('config', 'filter.x.smudge', program);
  shop.write({ '.gitattributes': '*.json filter=x' });
  const read = (filePath: string) => readText(openRepository(shop.folder), { sources: ['main'], filePath });
  expect(await read('shop.json')).toBe('{}');
  // This file needs a command that guardCommand doesn't let through for an untrusted folder, so
  // its explanation arrives here, with the command that would name the folder to git.
  await expect(read('large.json')).rejects.toThrow(`git config --global --add safe.directory ${shop.folder}`);

  // What is missing would be fetched.
  shop.git('config', 'core.repositoryFormatVersion', '1');
  // With these settings git treats a missing object as one that the remote can supply, and starts
  // the remote's program to get it.
  shop.git('config', 'extensions.partialClone', 'origin');
  shop.git('config', 'remote.origin.promisor', 'true');
  shop.git('config', 'remote.origin.url', shop.folder);
  shop.git('config', 'remote.origin.uploadpack', program);
  const hash = shop.git('rev-parse', 'main:shop.json');
  // Git keeps a loose object in a folder named after the first two digits of its hash, in a file
  // named after the rest.
  rmSync(join(shop.folder, '.git/objects', hash.slice(0, 2), hash.slice(2)));
  await read('shop.json').catch(() => {});
  expect(existsSync(ran)).toBe(false);

  // Only trusted folders are remembered, so the new entry counts at the next command. That the
  // marker now appears proves that the trap worked and was held back before.
  shop.git('config', '--file', process.env['GIT_CONFIG_GLOBAL'] ?? '', '--add', 'safe.directory', shop.folder);
  await read('shop.json').catch(() => {});
  expect(existsSync(ran)).toBe(true);
});
