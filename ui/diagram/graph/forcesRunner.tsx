import { createForces, type ForceSystem, type Step, type StepRequest } from '../../../diagrams/graph/forces.ts';

/** Asks for a step, unless one is still being made. */
export type AskForStep = (request: StepRequest) => void;

/** With more nodes, a tick takes too much of a frame. */
const mostInPage = 150;

/** Runs one system of forces after the other: a small one in the page, a large one in a worker. */
export const createForcesRunner = (
  signal: AbortSignal,
): ((system: ForceSystem, onStep: (step: Step) => void) => AskForStep) => {
  let worker: Worker | undefined;
  let waiting: ((step: Step) => void) | undefined;
  signal.addEventListener('abort', () => worker?.terminate());

  const startWorker = (): Worker => {
    const started = new Worker(new URL('./forcesWorker.tsx', import.meta.url), { type: 'module' });
    started.addEventListener('message', ({ data }: MessageEvent<Step>) => {
      waiting?.(data);
      waiting = undefined;
    });
    return started;
  };

  return (system, onStep) => {
    if (system.bodies.length <= mostInPage) {
      const takeStep = createForces(system);
      return (request) => onStep(takeStep(request));
    }
    const running = (worker ??= startWorker());
    running.postMessage(system);
    return (request) => {
      if (waiting) return;
      waiting = onStep;
      running.postMessage(request);
    };
  };
};
