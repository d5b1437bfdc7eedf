import { createForces, type ForceSystem, type StepRequest } from '../../../diagrams/graph/forces.ts';

let takeStep: ReturnType<typeof createForces> | undefined;

/** A system replaces the one before. Each request is answered with a step of the last one. */
self.addEventListener('message', ({ data }: MessageEvent<ForceSystem | StepRequest>) => {
  if ('bodies' in data) takeStep = createForces(data);
  else self.postMessage(takeStep?.(data));
});
