/*
 * Checks the rules for adding a remote without a store or a dialog: which typed field gets a
 * fault, and which address of a fork is chosen or recognised. The tests share one list, whose only
 * remote is reached by ssh.
 */
import { expect, test } from 'vitest';
import { findRemoteFaults, findRemoteOf, toNewRemote } from './addRemote.ts';

const refData = { protocol: 'ssh', host: 'git.example', owner: 'shop', name: 'models' } as const;
const remotes = [{ name: 'origin', ref: 'git@git.example:shop/models.git', refData }];

test.each([
  ['', '', []],
  ['bob', 'https://git.example/bob/models.git', []],
  ['bob', '/srv/models', []],
  ['bob', String.raw`\\server\models`, []],
  ['origin', 'git@git.example:bob/models.git', ['name']],
  ['b ob', 'models', ['name', 'url']],
])('a remote "%s" at "%s" has these faults: %j', (remoteName, remoteUrl, expected) => {
  const faults = Object.entries(findRemoteFaults({ remoteName, remoteUrl }, remotes));

  // Both keys are there even without a fault; flatMap drops those whose text is undefined.
  expect(faults.flatMap(([key, fault]) => (fault ? key : []))).toEqual(expected);
});

test('a fork is reached as the repository is, unless it has a remote already', () => {
  const fork = {
    nameWithOwner: 'bob/models',
    url: 'https://git.example/bob/models.git',
    sshUrl: 'git@git.example:bob/models.git',
  };

  expect(toNewRemote(fork, remotes)).toEqual({ remoteName: 'bob', remoteUrl: fork.sshUrl });
  // Without a remote there is no ssh protocol to follow, so the other address is taken.
  expect(toNewRemote(fork, []).remoteUrl).toBe(fork.url);
  expect(findRemoteOf(fork, remotes)).toBeUndefined();
  expect(findRemoteOf({ ...fork, sshUrl: remotes[0]!.ref }, remotes)).toBe(remotes[0]);
});
