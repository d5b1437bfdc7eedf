export const mask = '*****';

const quoted = String.raw`N?'(?:[^'\\]|\\[^]|'')*(?:'|$)|"(?:[^"\\]|\\[^])*(?:"|$)`;
const password = String.raw`(?:${quoted}|[^\s;,()]+)`;
const identifiedBy =
  String.raw`\bidentified\s{1,9}(?:(?:with|via)\s{1,9}\S{1,99}\s{1,9})?(?:by|as|using)\s{1,9}` +
  String.raw`(?:(?:password|values)[\s(]{1,9})?`;
const nameOfSecret = 'password|passwd|pwd|passphrase|secret|(?:access|master)_?key|key_id|_token|credentials';

/** What follows IDENTIFIED BY, and such values behind PASSWORD, SECRET, AWS_KEY_ID and the like. */
const createPattern = (value: string): RegExp =>
  new RegExp(
    String.raw`(${identifiedBy})${password}(?:\s{1,9}replace\s{1,9}${password})?|` +
      String.raw`((?:${nameOfSecret})\w{0,20}[\s=>(:]{1,9})(?:${value})`,
    'gi',
  );

const inText = createPattern(quoted);
const inScript = createPattern(String.raw`${quoted}|(?<==\s{0,9})[^\s;,()]+`);

const replaceSecrets = (text: string, pattern: RegExp, cover: (secret: string) => string): string =>
  text.replaceAll(pattern, (all, identified: string | undefined, named = '') => {
    const { length } = identified ?? named;
    return all.slice(0, length) + cover(all.slice(length));
  });

/** The same text, which may quote a script somewhere, without the secrets of that. */
export const hideSecretsOfSql = (text: string): string => replaceSecrets(text, inText, () => mask);

/** A part of a script as it may be shown. What stands before the part tells whether that is a secret. */
export const quoteSql = (script: string, start = 0, end = script.length): string => {
  const from = Math.max(0, start - farthestWord);
  const covered = replaceSecrets(script.slice(from, end), inScript, (secret) => '\0'.repeat(secret.length));
  return covered.slice(start - from).replaceAll(/\0+/g, mask);
};

const farthestWord = 200;
