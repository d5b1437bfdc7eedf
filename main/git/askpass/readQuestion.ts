import type { CredentialQuestion } from '../../../common/git/channels.ts';

export interface AskedFor {
  /** What the answer is: a user's name, or a secret or "yes". */
  readonly wants: 'username' | 'secret';
  readonly question: CredentialQuestion;
}

/** Parses a question of git or ssh. Returns undefined for those that can only be answered in a terminal. */
export const readQuestion = (text: string): AskedFor | undefined => {
  for (const [words, read] of questions) {
    const found = words.exec(text);
    if (found) return read([...found]);
  }
  return undefined;
};

const questions: readonly (readonly [RegExp, (parts: readonly string[]) => AskedFor])[] = [
  [/^Username for '(.*)':/, ([, address = '']) => ({ wants: 'username', question: readLogin(address) })],
  [/^Password for '(.*)':/, ([, address = '']) => ({ wants: 'secret', question: readLogin(address) })],
  [
    /^Enter passphrase for (?:key )?["']?(.*?)["']?: *$/,
    ([, keyPath = '']) => ({ wants: 'secret', question: { kind: 'sshPassphrase', keyPath } }),
  ],
  [
    // "ann@example.com's password:", or a question that the server has written: "(ann@example.com) Password:".
    /^\(?([^\s@]+)@([^\s)]+?)(?:'s password|\) .*?): *$/s,
    ([, username = '', host = '']) => ({
      wants: 'secret',
      question: { kind: 'login', url: `ssh://${host}`, username },
    }),
  ],
  [
    /^The authenticity of host '(\S+)(?: \((.*?)\))?' can't be established.*?^(\S+) key fingerprint is (\S+?)\.?$/ms,
    ([, host = '', ip = host, keyType = '', fingerprint = '']) => ({
      wants: 'secret',
      question: { kind: 'sshHost', host, ip, keyType, fingerprint },
    }),
  ],
];

/** Git includes the user in the address once it is known. */
const readLogin = (address: string): CredentialQuestion => {
  const [, scheme = '', user, rest = address] = /^([a-z]+:\/\/)(?:([^/@]*)@)?(.*)$/i.exec(address) ?? [];
  return {
    kind: 'login',
    url: scheme + rest,
    ...(user !== undefined && { username: decodeURIComponent(user) }),
  };
};
