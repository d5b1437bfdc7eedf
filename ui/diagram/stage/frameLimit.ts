/** How many boxes and lines can be painted in one frame: each machine finds its own limit. */
export interface FrameLimit {
  readonly get: () => number;
  /** @param things how many were in sight, where the frame only moved the view: no other tells what painting costs */
  readonly recordFrame: (time: number, things: number | undefined) => void;
  /** What was found on a canvas of another size doesn't hold. */
  readonly reset: (pixelRatio: number) => void;
}

const slowFrame = 20;
const thingsAtFirst = 5000;

export const createFrameLimit = (): FrameLimit => {
  let limit = thingsAtFirst;
  let slowFrames = 0;
  let lastFrame = 0;

  return {
    get: () => limit,
    recordFrame: (time, things) => {
      const duration = time - lastFrame;
      lastFrame = time;
      if (things === undefined) return;

      slowFrames = duration > slowFrame && duration < 500 ? slowFrames + 1 : 0;
      if (slowFrames >= 3 && things < limit) {
        limit = 0.8 * things;
        slowFrames = 0;
      }
    },
    reset: (pixelRatio) => {
      limit = thingsAtFirst / pixelRatio ** 2;
    },
  };
};
