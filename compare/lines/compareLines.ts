import { diffArrays } from 'diff';

/** Lines that follow each other, all alike on both sides or all different. */
export interface LineBlock {
  readonly isSame: boolean;
  /** Where it begins on each side, and how many lines it has there. */
  readonly left: number;
  readonly right: number;
  readonly leftCount: number;
  readonly rightCount: number;
}

export interface ComparedLines {
  readonly left: readonly string[];
  readonly right: readonly string[];
  readonly blocks: readonly LineBlock[];
}

/** In milliseconds. After that, texts that have hardly anything in common count as different from end to end. */
const longestSearch = 10_000;

/** Two texts, line by line. It shares its thread with others while it searches. */
export const compareLines = async (leftText: string, rightText: string): Promise<ComparedLines> => {
  const left = splitLines(leftText);
  const right = splitLines(rightText);
  const changes = await new Promise<ReturnType<typeof diffArrays<string>> | undefined>((resolve) =>
    diffArrays(left, right, { timeout: longestSearch, callback: resolve }),
  );
  if (!changes) {
    return {
      left,
      right,
      blocks: [{ isSame: false, left: 0, right: 0, leftCount: left.length, rightCount: right.length }],
    };
  }
  const blocks: LineBlock[] = [];
  let place = { left: 0, right: 0 };
  for (const { added, removed, count } of changes) {
    const leftCount = added ? 0 : count;
    const rightCount = removed ? 0 : count;
    const last = blocks.at(-1);
    const isSame = !added && !removed;
    // What was taken out and what came in its place belong side by side.
    if (last && !last.isSame && !isSame) {
      blocks[blocks.length - 1] = {
        ...last,
        leftCount: last.leftCount + leftCount,
        rightCount: last.rightCount + rightCount,
      };
    } else blocks.push({ isSame, ...place, leftCount, rightCount });
    place = { left: place.left + leftCount, right: place.right + rightCount };
  }
  return { left, right, blocks };
};

/** However the lines end. An empty text has none. */
const splitLines = (text: string): string[] => (text === '' ? [] : text.replace(/\r?\n$/, '').split(/\r?\n/));
