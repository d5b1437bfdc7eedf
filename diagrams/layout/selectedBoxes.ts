/*
 * Computes new places for the selected boxes and hands them to `moveBoxesOn`, which returns the
 * new layout. Both operations find their boxes in the same way, on the main diagram or on one
 * diagram view. Each changes one axis and passes the other coordinate on as it was. If there is
 * nothing to align or space, the given layout itself is returned.
 */
import type { Id } from '../../model/ids.ts';
import { moveBoxesOn } from './boxes.ts';
import { findDiagramView } from '../../model/layoutLists.ts';
import type { ErdBox, ErdLayout, ErdMeasures } from '../../model/layout.ts';

/** Aligning and spacing the boxes that are selected together. */

export type AlignSide = 'left' | 'center' | 'right' | 'top' | 'middle' | 'bottom';

interface AlignRequest {
  readonly side: AlignSide;
  /** The box to which the others are aligned. */
  readonly referenceId: Id;
  /**
   * Without it, the main diagram is meant.
   */
  readonly diagramId?: Id;
  readonly measures: Pick<ErdMeasures, 'padding'>;
}

export const alignBoxes = (layout: ErdLayout, request: AlignRequest): ErdLayout => {
  const boxes = getSelectedBoxes(layout, request.diagramId);
  const reference = boxes.find(({ id }) => id === request.referenceId);
  const alignment = alignments[request.side];
  // The reference has to be selected too, since it is looked up among the selected boxes only.
  if (!reference || !alignment) return layout;

  const line = Math.round(alignment.lineOf(reference));
  const moves = boxes.map((box) => {
    // No box goes beyond the padding, even if it then misses the line.
    const place = Math.max(request.measures.padding, line - alignment.shareBefore(box));
    // The computed key comes last and so overrides either `x` or `y`.
    return { id: box.id, x: box.x, y: box.y, [alignment.axis]: place };
  });

  return moveBoxesOn(layout, moves, request.diagramId);
};

interface Alignment {
  readonly axis: 'x' | 'y';
  /** Returns the coordinate to which all boxes are aligned. */
  readonly lineOf: (reference: ErdBox) => number;
  /** The share of a box that is before this coordinate. */
  readonly shareBefore: (box: ErdBox) => number;
}

/**
 * The halves are rounded like the line itself, so a reference with an odd size keeps its place: at
 * 100 with a width of 101, the line is 151 and the share 51, which gives 100 again.
 */
const alignments: Readonly<Record<AlignSide, Alignment>> = {
  left: { axis: 'x', lineOf: ({ x }) => x, shareBefore: () => 0 },
  center: { axis: 'x', lineOf: ({ x, width }) => x + width / 2, shareBefore: ({ width }) => Math.round(width / 2) },
  right: { axis: 'x', lineOf: ({ x, width }) => x + width, shareBefore: ({ width }) => width },
  top: { axis: 'y', lineOf: ({ y }) => y, shareBefore: () => 0 },
  middle: { axis: 'y', lineOf: ({ y, height }) => y + height / 2, shareBefore: ({ height }) => Math.round(height / 2) },
  bottom: { axis: 'y', lineOf: ({ y, height }) => y + height, shareBefore: ({ height }) => height },
};

/** Makes the gaps between the selected boxes equal. The first and the last box aren't moved. */
export const distributeBoxes = (
  layout: ErdLayout,
  direction: 'horizontally' | 'vertically',
  diagramId?: Id,
): ErdLayout => {
  const boxes = getSelectedBoxes(layout, diagramId);
  // A single box has no gap, and the division below would be by zero.
  if (boxes.length < 2) return layout;

  const [axis, size] = direction === 'horizontally' ? (['x', 'width'] as const) : (['y', 'height'] as const);
  const start = Math.min(...boxes.map((box) => box[axis]));
  // The furthest edge counts, which needn't belong to the box that begins last.
  const end = Math.max(...boxes.map((box) => box[axis] + box[size]));
  // Negative if the boxes need more room than there is between the outer edges. They then overlap
  // evenly.
  const gap = (end - start - boxes.reduce((sum, box) => sum + box[size], 0)) / (boxes.length - 1);

  let place = start;
  const moves = boxes
    .toSorted((one, other) => one[axis] - other[axis])
    .map((box) => {
      const move = { id: box.id, x: box.x, y: box.y, [axis]: place };
      // Rounded at each step, so that the boxes after the first get whole coordinates.
      place = Math.round(place + gap + box[size]);
      return move;
    });

  return moveBoxesOn(layout, moves, diagramId);
};

/**
 * Follows the order of the lists, not that of the selection. Selected ids without a box here are
 * ignored, and an unknown diagram view gives an empty list.
 */
const getSelectedBoxes = (layout: ErdLayout, diagramId: Id | undefined): readonly ErdBox[] => {
  const selected = new Set(layout.selectedCollections);
  const candidates = diagramId
    ? (findDiagramView(layout, diagramId)?.entities ?? [])
    : [
        ...layout.erd,
        ...(layout.erdDefinitions?.erd ?? []),
        ...layout.decorativeSymbols,
        ...(layout.erdDefinitions?.decorativeSymbols ?? []),
      ];

  return candidates.filter(({ id }) => selected.has(id));
};
