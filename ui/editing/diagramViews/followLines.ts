import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import type { LineShape } from '../../../diagrams/actions.ts';
import { applyOffsetToRelationship } from '../../../diagrams/geometry/dragLine.ts';
import { getAllBoxesFromDbLevel } from '../../../diagrams/layout/containers.ts';
import { findDiagramView } from '../../../model/layoutLists.ts';
import type { ErdBox, ErdLayout, Point } from '../../../model/layout.ts';
import { readHandShape, type HandShape } from '../../../diagrams/scene/handShape.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { changeRelationshipStyleBlockProperty } from '../relationships/lineStyle.ts';
import { reshapeLines } from './moveBoxes.ts';

/** Lets lines that a person shaped follow boxes that a command has moved, as they follow those that are dragged. */
export const pullLines = (before: ErdLayout, diagramId?: Id): Thunk =>
  function pullLinesAction(dispatch, getState) {
    const boxes = indexById(getAllBoxesFromDbLevel(getState().layout, diagramId));
    const lines = findShapedLines(getState(), before, diagramId).map(
      ({ relationship, shape, start, end }): LineShape => {
        const [from, to] = [boxes.get(start.id) ?? start, boxes.get(end.id) ?? end];
        const [startSide, endSide] = shape.sides;
        const followed = applyOffsetToRelationship(
          {
            id: relationship.id,
            start: { ...from, side: startSide },
            end: { ...to, side: endSide },
            path: shape.path,
            lineType: shape.lineType,
          },
          { ...getMove('start', start, from), ...getMove('end', end, to) },
        );
        return {
          relationshipId: relationship.id,
          shape: followed.path,
          sides: [followed.start.side, followed.end.side],
          autoPositioning: false,
        };
      },
    );
    dispatch(reshapeLines(lines, diagramId));
  };

/** Where boxes were arranged anew, the old shapes of lines make no sense any more: they are routed again. */
export const releaseLines = (before: ErdLayout, diagramId?: Id): Thunk =>
  function releaseLinesAction(dispatch, getState) {
    for (const { relationship } of findShapedLines(getState(), before, diagramId)) {
      const change = { fieldKeyword: 'autoPositioning', value: true, diagramId };
      dispatch(changeRelationshipStyleBlockProperty({ ...change, relationshipId: relationship.id }));
    }
  };

interface ShapedLine {
  readonly relationship: RelationshipRecord;
  readonly shape: HandShape;
  /** The boxes where they were. */
  readonly start: ErdBox;
  readonly end: ErdBox;
}

/** Those at boxes that have moved. */
const findShapedLines = (
  { mainModel, layout }: WindowState,
  before: ErdLayout,
  diagramId: Id | undefined,
): readonly ShapedLine[] => {
  const boxes = indexById(getAllBoxesFromDbLevel(layout, diagramId));
  const boxesBefore = indexById(getAllBoxesFromDbLevel(before, diagramId));
  const styles = indexById(diagramId ? findDiagramView(layout, diagramId)?.relationships : undefined);
  const isMoved = (box: ErdBox): boolean => 'start' in getMove('start', box, boxes.get(box.id) ?? box);

  return (mainModel.relationships ?? []).flatMap((relationship) => {
    const { id, quorvelanStyles, parentCollection = '', childCollection = '' } = relationship;
    const shape = readHandShape(styles.get(id) ?? quorvelanStyles ?? {});
    const [start, end] = [boxesBefore.get(parentCollection), boxesBefore.get(childCollection)];
    return shape && start && end && (isMoved(start) || isMoved(end)) ? [{ relationship, shape, start, end }] : [];
  });
};

const getMove = <End extends 'start' | 'end'>(end: End, before: Point, now: Point): { readonly [Key in End]?: Point } =>
  before.x === now.x && before.y === now.y
    ? {}
    : ({ [end]: { x: now.x - before.x, y: now.y - before.y } } as { readonly [Key in End]: Point });
