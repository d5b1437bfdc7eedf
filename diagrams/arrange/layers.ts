/*
 * Passes boxes and links to ELK's layered algorithm and turns its answer back into boxes. Earlier
 * positions aren't handed over, so they don't affect the result.
 */
import type { ErdBox } from '../../model/layout.ts';
import type { Link } from './grid.ts';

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

/** Arranges boxes in layers from left to right, with parents before their children and few crossing lines. */
export const arrangeInLayers = async (boxes: readonly ErdBox[], links: readonly Link[]): Promise<readonly ErdBox[]> => {
  // The engine is only loaded when a layout is needed, not along with this module.
  const { layOut } = await import('./layeredEngine.ts');
  // Both ends of a link must be among the boxes, because ELK rejects edges to unknown nodes. Links
  // from a box to itself are dropped.
  const { children = [] } = await layOut({
    id: 'diagram',
    layoutOptions: options,
    children: boxes.map(({ id, width, height }) => ({ id, width, height })),
    edges: links
      .filter(([parent, child]) => parent !== child)
      .map(([parent, child], index) => ({ id: `line ${index}`, sources: [parent], targets: [child] })),
  });

  return children.map(({ id, x = 0, y = 0, width = 0, height = 0 }) => ({ id, x, y, width, height }));
};
