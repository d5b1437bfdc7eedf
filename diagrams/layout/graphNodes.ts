import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { ErdBox, ErdLayout } from '../../model/layout.ts';

/** In a graph target each box has a node in the graph view too, at first where the box stands. */
export const addGraphNodes = (
  layout: ErdLayout,
  boxes: readonly ErdBox[],
  size: number = erdConfig.graphDefaultData.size,
): ErdLayout => {
  if (boxes.length === 0) return layout;

  const { graphView = { erd: [], buckets: [], decorativeSymbols: [] } } = layout;
  const nodes = boxes.map(({ id, x, y }) => ({ id, x, y, size }));
  return { ...layout, graphView: { ...graphView, erd: [...graphView.erd, ...nodes] } };
};
