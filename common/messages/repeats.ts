/** A part of a text: as it stands, or the place at which an earlier text has it. */
export type Part = string | readonly [start: number, end: number];

/**
 * For texts that say nearly the same, such as versions of a file: those begin alike. Where they differ, the earlier one
 * is searched for what follows, but not far.
 */
export function* findRepeats(text: string, former = ''): Generator<Part> {
  const earlier = text.startsWith(former.slice(0, 32)) ? former : '';
  let seen = 0;
  let at = 0;
  let place = 0;
  while (seen < text.length) {
    const same = countSame(text.slice(at, at + farthest), earlier.slice(place, place + farthest));
    const isRepeat = same >= shortest;
    if (at > seen && (isRepeat || at - seen > farthest || at >= text.length)) {
      yield text.slice(seen, at);
      seen = at;
    }
    if (isRepeat) {
      yield [place, place + same];
      seen = at + same;
    }
    const [ahead, further] = same === farthest ? [0, 0] : findNext(text, at + same, earlier.slice(place + same));
    at += same + ahead;
    place += same + further;
  }
}

/** Versions of a model have no two such places alike: one of its ids is in each. */
const shortest = 256;
/** What stands between two repeats comes in parts of at most twice this length, so that each fits into a portion. */
const farthest = 64 * 1024;

/** How many characters two texts begin with alike, by halves. */
const countSame = (one: string, other: string): number => {
  let same = 0;
  for (let step = farthest; step >= 1; step /= 2) {
    if (one.slice(same, same + step) === other.slice(same, same + step)) same += step;
  }
  return Math.min(same, one.length);
};

/** How far on both go on alike. */
const findNext = (text: string, at: number, earlier: string): readonly [ahead: number, further: number] => {
  for (let ahead = 0; ahead < farthest; ahead = ahead * 2 || shortest / 4) {
    const sample = text.slice(at + ahead, at + ahead + shortest);
    const further = sample.length < shortest ? -1 : earlier.slice(0, ahead + farthest).indexOf(sample);
    if (further !== -1) return [ahead, further];
  }
  return [farthest, farthest];
};
