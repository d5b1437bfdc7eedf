import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { ErdBox, ErdLayout } from '../../model/layout.ts';
import { getBoundaries } from '../geometry/rectangles.ts';
import { getGraphViewSettingsByDiagramId, getNodeArea } from './graphLayout.ts';

/**
 * Adds nodes for boxes that were arranged together. They are placed below the existing nodes, with the same distances
 * as the boxes.
 */
export const addGraphNodes = (
  layout: ErdLayout,
  boxes: readonly ErdBox[],
  size: number = erdConfig.graphDefaultData.size,
): ErdLayout => {
  const added = getBoundaries(boxes);
  if (!added) return layout;

  const graphView = getGraphViewSettingsByDiagramId(layout);
  const taken = getBoundaries(graphView.erd.map(getNodeArea));
  const corner = taken ? { x: taken.x, y: taken.y + taken.height + 2 * erdConfig.padding } : added;
  const nodes = boxes.map(({ id, x, y }) => ({ id, x: x - added.x + corner.x, y: y - added.y + corner.y, size }));
  return { ...layout, graphView: { ...graphView, erd: [...graphView.erd, ...nodes] } };
};
