/**
 * A regular expression of JavaScript for the server's engine, PCRE2. That writes a character by its number as \x{20AC},
 * and refuses a hyphen between a class and something else, as in [\w-.], which JavaScript takes for itself.
 */
export const fixRegExpForPCRE2 = (pattern: string): string =>
  pattern.replace(outside, (part, isAny?: string, start?: string, set?: string) => {
    if (isAny) return String.raw`[\s\S]`;
    return set === undefined ? writeCharacter(part) : `${start}${writeSet(set)}]`;
  });

/**
 * An escape, or a set in brackets. Whoever writes [^]] means all but the bracket, as the server does: JavaScript's [^] has
 * no other closing bracket behind it.
 */
const outside =
  /(\[\^\](?!(?:\\.|[^[\]\\])*\]))|(\[\^?)(\]?(?:\\.|[^\]\\])*)\]|\\(?:u\{[\da-fA-F]+\}|u[\da-fA-F]{4}|.)/gs;

const writeCharacter = (part: string): string =>
  part.replace(
    /^\\u(?:([\da-f]{4})|\{([\da-f]+)\})$/i,
    (_escape, short?: string, long?: string) => `\\x{${short ?? long}}`,
  );

const writeSet = (set: string): string => {
  const ranges = [...set.matchAll(range)].map(([, from = '', to = '']) => ({ from, to }));
  const isClass = (part: string): boolean => /^\\[dswp]/i.test(part);
  const isFalse = ({ from, to }: { readonly from: string; readonly to: string }): boolean =>
    to !== '' && (isClass(from) || isClass(to));
  // Beside a hyphen that stands for itself, another one could begin a range.
  const write = (part: string): string => (part === '-' && ranges.some(isFalse) ? '\\-' : writeCharacter(part));

  const written = ranges.map((each) => write(each.from) + (each.to && (isFalse(each) ? '\\-' : '-') + write(each.to)));
  // Between two of these, the server looks for the name of a class, as in [:alpha:].
  return written.join('').replace(/^([.:=])(?=.*\1$)/s, '\\$1');
};

const element = String.raw`\\u\{[\da-fA-F]+\}|\\u[\da-fA-F]{4}|\\x[\da-fA-F]{2}|\\[pP]\{[^}]*\}|\\.|[^\\]`;
const range = new RegExp(`(${element})(?:-(${element}))?`, 'gsu');

/** What the server writes its own way, as JavaScript does. */
export const readFromPCRE2 = (pattern: string): string =>
  pattern.replace(/\\(?:x\{([\da-f]+)\}|.)/gis, (escape, number?: string) =>
    number ? `\\u${number.length > 4 ? `{${number}}` : number.padStart(4, '0')}` : escape,
  );
