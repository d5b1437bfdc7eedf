/*
 * Feeds `readQuestion` the prompts as ssh prints them and compares the parsed question, so a
 * pattern that no longer fits one of these wordings fails here.
 */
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

test('a server that is new is named with all that tells who it is', () => {
  const question = (place: string) =>
    `The authenticity of host '${place}' can't be established.\nED25519 key fingerprint is SHA256:abc.\nAre you sure?`;
  // The full stop after the fingerprint ends ssh's sentence and must not become part of the value.
  const asked = { kind: 'sshHost', host: 'git.example', keyType: 'ED25519', fingerprint: 'SHA256:abc' };

  // Without an address in parentheses, the default `ip = host` fills both fields with the name.
  expect(readQuestion(question('git.example (10.0.0.7)'))?.question).toEqual({ ...asked, ip: '10.0.0.7' });
  expect(readQuestion(question('git.example'))?.question).toEqual({ ...asked, ip: 'git.example' });
});
