import ElkApi, { type ElkNode } from 'elkjs/lib/elk-api.js';
import ElkWorker from 'elkjs/lib/elk-worker.min.js?worker';

/**
 * Runs the layout engine in a worker, for as long as it has something to do, so that the page stays fluid.
 * `vite.config.ts` puts it in the place of `diagrams/arrange/layeredEngine.ts`.
 */
export const layOut = async (graph: ElkNode): Promise<ElkNode> => {
  const engine = new ElkApi.default({ workerFactory: () => new ElkWorker() });
  try {
    return await engine.layout(graph);
  } finally {
    engine.terminateWorker();
  }
};
