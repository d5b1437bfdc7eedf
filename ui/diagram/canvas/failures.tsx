import type { SceneBox } from '../../../diagrams/scene/sceneItems.ts';

type Report = (title: string, failure: unknown) => void;

/** Tells once of each box whose rows can't be read. */
export interface FailureReport {
  /** After the picture: most texts are read only when they are painted. */
  readonly reportWhenIdle: (boxes: readonly SceneBox[], report: Report) => void;
}

export const createFailureReport = (signal: AbortSignal): FailureReport => {
  const reported = new WeakSet<object>();
  let idle = 0;
  signal.addEventListener('abort', () => cancelIdleCallback(idle));

  return {
    reportWhenIdle: (boxes, report) => {
      cancelIdleCallback(idle);
      idle = requestIdleCallback(() => {
        for (const { item, title, list } of boxes) {
          const failure = list.getFailure();
          if (failure === undefined || reported.has(item)) continue;
          reported.add(item);
          report(title, failure);
        }
      });
    },
  };
};
