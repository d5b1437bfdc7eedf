import ElkApi, { type ElkNode } from 'elkjs/lib/elk-api.js';
import ElkWorker from 'elkjs/lib/elk-worker.min.js?worker';
import type { LayeredEngine } from '../../../diagrams/arrange/layers.ts';

/** Starts the layout engine in a worker of its own, for as long as it has something to do. */
export const layeredEngine: LayeredEngine = {
  layout: async (graph: ElkNode) => {
    const engine = new ElkApi.default({ workerFactory: () => new ElkWorker() });
    try {
      return await engine.layout(graph);
    } finally {
      engine.terminateWorker();
    }
  },
};
