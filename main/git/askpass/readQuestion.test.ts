import { expect, test } from 'vitest';
import { readQuestion } from './readQuestion.ts';

test.each([
  ["Enter passphrase for key '/home/ann/.ssh/id_ed25519': ", '/home/ann/.ssh/id_ed25519'],
  ['Enter passphrase for /home/ann/.ssh/id_ed25519: ', '/home/ann/.ssh/id_ed25519'],
  ['Enter passphrase for "/home/ann/.ssh/id_ed25519": ', '/home/ann/.ssh/id_ed25519'],
  [String.raw`Enter passphrase for key 'C:\Users\ann/.ssh/id_ed25519': `, String.raw`C:\Users\ann/.ssh/id_ed25519`],
])('%s names the key, in the words of each version of ssh', (text, keyPath) => {
  expect(readQuestion(text)?.question).toEqual({ kind: 'sshPassphrase', keyPath });
});
