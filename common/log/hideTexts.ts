/** Shorter ones stand in every other word, and masking them would tell what they are. */
const shortest = 4;

/**
 * Makes copies of plain data in which no text holds one of the secrets, also as an address or JSON would write it.
 * A server's answer or a plugin's message may quote a password under no name that tells.
 */
export const createTextHider = (secrets: readonly string[]) => {
  const spellings = secrets
    .filter((secret) => secret.length >= shortest)
    .flatMap((secret) => [secret, encodeURIComponent(secret.toWellFormed()), JSON.stringify(secret).slice(1, -1)])
    .toSorted((one, other) => other.length - one.length);

  const hide = (value: unknown): unknown => {
    if (typeof value === 'string') return spellings.reduce((text, secret) => text.replaceAll(secret, '*****'), value);
    if (typeof value !== 'object' || value === null) return value;
    return Array.isArray(value)
      ? value.map(hide)
      : Object.fromEntries(Object.entries(value).map(([key, member]) => [key, hide(member)]));
  };
  return hide as <Value>(value: Value) => Value;
};
