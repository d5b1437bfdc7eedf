/** What was typed so far of a name in a list, and when. */
export interface Typing {
  readonly text: string;
  readonly time: number;
}

/** After so long a pause, a letter begins a new name. */
const typingPause = 800;

export const typeOn = (
  { text, time }: Typing,
  { key, timeStamp }: { readonly key: string; readonly timeStamp: number },
): Typing => ({ text: timeStamp - time > typingPause ? key : text + key, time: timeStamp });

/**
 * The next row whose name begins with what was typed, from the present one on and then from the top. While one letter
 * is typed again and again, it goes from one such row to the next.
 */
export const findTypedRow = (
  length: number,
  index: number,
  typed: string,
  getName: (index: number) => string,
): number | undefined => {
  const letters = new Set(typed.toLowerCase());
  const beginning = letters.size === 1 ? [...letters].join('') : typed.toLowerCase();
  const first = letters.size === 1 ? 1 : 0;

  for (let distance = first; distance < length + first; distance += 1) {
    const candidate = (index + distance) % length;
    if (getName(candidate).toLowerCase().startsWith(beginning)) return candidate;
  }
  return undefined;
};
