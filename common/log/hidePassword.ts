import { hideSecretsOfSql, mask } from './secretsInSql.ts';

const hiddenAnyway = ['sslCA', 'sslKey', 'sslPass', 'sslCert', 'pluginConfiguration'];
const secretWord = 'password|passwd|pwd|passphrase|secret|token|authorization|(?:access|api|private|account)[-_]?key';
const secretKey = new RegExp(`${secretWord}|^(?:pass|cookie|credentials?)$`, 'i');

/** The same in a text that quotes JSON. */
const secretMember = new RegExp(String.raw`((?:${secretWord})\w{0,20}" ?: ?")(?:[^"\\]|\\.)+`, 'gi');

/** "Password=…;" in a connection string, "?token=…" in an address. */
const secretSetting = new RegExp(
  `((?:${secretWord})\\w{0,20} ?= ?)(?!\\*{5})(?:"[^"]*"|'[^']*'|\\{[^}]{0,4000}\\}|[^;\\n]{0,4000}(?=;)|[^&\\s]+)`,
  'gi',
);

export const isSecretName = (name: string): boolean => hiddenAnyway.includes(name) || secretKey.test(name);

/** A copy that can be logged: what is a secret by its name shows as asterisks, at every depth. */
export const hidePassword = (value: unknown, hiddenKeys: readonly string[] = []): unknown => {
  const hidden = new Set(hiddenKeys);
  const isHidden = (key: string) => hidden.has(key) || isSecretName(key);
  // A value that contains itself would be walked for ever.
  const seen = new Set<object>();

  const copy = (item: unknown): unknown => {
    if (typeof item === 'string') return hideInText(item);
    if (typeof item !== 'object' || item === null) return item;
    if (item instanceof Date) return item.toJSON();
    if (seen.has(item)) return '[Circular]';
    seen.add(item);
    const copied = Array.isArray(item) ? item.map(copy) : Object.fromEntries(membersOf(item).map(copyMember));
    seen.delete(item);
    return copied;
  };

  const copyMember = ([key, member]: readonly [string, unknown]): [string, unknown] => {
    if (isHidden(key) && typeof member !== 'boolean' && !isEmpty(member)) return [key, mask];
    if (key === 'proxy' && typeof member === 'string') return [key, member.replace(/\/\/.*@/s, '//****@')];
    return [key, copy(member)];
  };
  return copy(value);
};

/** An error's message and stack are members of its own, but no walk over enumerable members finds them. */
const membersOf = (item: object): readonly [string, unknown][] =>
  item instanceof Error
    ? Object.getOwnPropertyNames(item).map((key) => [key, (item as unknown as Record<string, unknown>)[key]])
    : Object.entries(item);

/**
 * Messages of errors quote the addresses that failed. In one of MongoDB, only the host may follow the last "@": the
 * password may itself contain one, or a slash. Elsewhere those are written in another way.
 */
const hideInText = (text: string): string =>
  hideSecretsOfSql(text)
    .replace(/\S+/g, hideInMongoDbAddress)
    .replace(/(\b[a-z][a-z\d+.-]{0,20}:\/\/[^\s:/?#@]*:)[^\s/?#]*@/gi, `$1${mask}@`)
    .replace(secretMember, `$1${mask}`)
    .replace(/([?&]sig=)[^&\s"]+/g, `$1${mask}`)
    .replace(secretSetting, `$1${mask}`)
    .replace(/(\bAuthorization: *)[^\n]+/gi, `$1${mask}`);

/** Of an address: whatever stands between the name and the last "@". Texts of servers may hold thousands of beginnings. */
const hideInMongoDbAddress = (word: string): string => {
  const end = word.lastIndexOf('@');
  const begin = end < 0 ? null : /\bmongodb(?:\+srv)?:\/\/[^:/?#]*:/i.exec(word.slice(0, end));
  return begin ? `${word.slice(0, begin.index)}${begin[0]}${mask}${word.slice(end)}` : word;
};

const isEmpty = (value: unknown): boolean =>
  value == null || value === '' || (typeof value === 'object' && Object.keys(value).length === 0);
