import { expect, test } from 'vitest';
import { readQuestion } from './readQuestion.ts';

test.each([
  "Enter passphrase for key '/home/ann/.ssh/id_ed25519': ",
  'Enter passphrase for /home/ann/.ssh/id_ed25519: ',
  'Enter passphrase for "/home/ann/.ssh/id_ed25519": ',
])('%s names the key, in the words of each version of ssh', (text) => {
  expect(readQuestion(text)?.question).toEqual({ kind: 'sshPassphrase', keyPath: '/home/ann/.ssh/id_ed25519' });
});
