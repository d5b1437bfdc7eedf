import type { ElkNode } from 'elkjs/lib/elk-api.js';
import type { ArrangeInLayers } from './arrange.ts';

/** The layout engine, wherever it runs. */
export interface LayeredEngine {
  readonly layout: (graph: ElkNode) => Promise<ElkNode>;
}

const options = {
  'elk.algorithm': 'layered',
  'elk.direction': 'RIGHT',
  'elk.edgeRouting': 'ORTHOGONAL',
  'elk.aspectRatio': '1.6',
  'elk.spacing.nodeNode': '70',
  'elk.spacing.componentComponent': '85',
  'elk.layered.spacing.nodeNodeBetweenLayers': '110',
  'elk.layered.nodePlacement.strategy': 'NETWORK_SIMPLEX',
};

/** Parents stand to the left of their children, with as few crossing lines as can be found. */
export const createArrangeInLayers =
  (engine: LayeredEngine): ArrangeInLayers =>
  async (boxes, relationships) => {
    const { children = [] } = await engine.layout({
      id: 'diagram',
      layoutOptions: options,
      children: boxes.map(({ id, width, height }) => ({ id, width, height })),
      edges: relationships
        .filter(({ parentCollection, childCollection }) => parentCollection !== childCollection)
        .map(({ id, parentCollection = '', childCollection = '' }) => ({
          id,
          sources: [parentCollection],
          targets: [childCollection],
        })),
    });

    return children.map(({ id, x = 0, y = 0 }) => ({ id, x: Math.round(x), y: Math.round(y) }));
  };
