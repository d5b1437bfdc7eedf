import { getScrollRange } from '../../../diagrams/scene/boxGeometry.ts';
import type { DiagramSelection } from '../../../diagrams/scene/highlights.ts';
import type { Hit } from '../../../diagrams/scene/hitTest.ts';
import type { Id } from '../../../model/ids.ts';

/** The wheel scrolls what a selected box or note holds; elsewhere it moves the view, so that no box stops it on its way. */
export const findRowScroll = (
  hit: Hit,
  { itemIds }: Pick<DiagramSelection, 'itemIds'>,
  distance: number,
): { readonly id: Id; readonly scroll: number } | undefined => {
  if ((hit.kind !== 'box' && hit.kind !== 'annotation') || !itemIds.includes(hit.item.id)) return undefined;
  const range = getScrollRange(hit.item);
  return range === 0
    ? undefined
    : { id: hit.item.id, scroll: Math.max(0, Math.min(range, hit.item.scroll + distance)) };
};
