/*
 * Computes and stores the paths of hand-shaped lines when the boxes at their ends change.
 * pullLines and releaseLines both ask findShapedLines which of these lines have an end box whose
 * rectangle differs between the layout passed as before and the one in the store. pullLines then
 * works out new paths and hands them to reshapeLines, while releaseLines turns automatic
 * positioning on again. Both must therefore be dispatched after the boxes have changed, with a
 * layout taken beforehand.
 */
import { getLineStyle } from '../../../diagrams/scene/lineStyle.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import type { LineShape } from '../../../diagrams/actions.ts';
import { isSameRectangle } from '../../../diagrams/geometry/rectangles.ts';
import { asHighAsDrawn, followBoxes } from '../../../diagrams/geometry/dragLine.ts';
import { getAllBoxesFromDbLevel } from '../../../diagrams/layout/containers.ts';
import { changeDiagramView, findDiagramView } from '../../../model/layoutLists.ts';
import type { ErdBox, ErdLayout } from '../../../model/layout.ts';
import { readHandShape, type HandShape } from '../../../diagrams/scene/handShape.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { changeRelationshipStyleBlockProperty } from '../relationships/lineStyle.ts';
import { mapList } from '../../../model/lists.ts';
import { changeLayout } from '../../store/layout.ts';
import { modelPropertiesChanged } from '../../store/mainModel.ts';

/** Keeps lines as a person shaped them: with the relationship, or for one diagram view alone. */
export const reshapeLines = (lines: readonly LineShape[], diagramId?: Id): Thunk =>
  function reshapeLinesAction(dispatch, getState) {
    if (lines.length === 0) return;

    const shapes = new Map(lines.map(({ relationshipId, ...shape }) => [relationshipId, shape]));
    if (diagramId) {
      // An entry that the view already has keeps its other properties, as the shape is spread over
      // it; a line without one gets a new entry. Changed entries move to the end of the list, and
      // the relationship itself stays untouched.
      dispatch(
        changeLayout((layout) =>
          changeDiagramView(layout, diagramId, ({ relationships = [], ...view }) => ({
            ...view,
            relationships: [
              ...relationships.filter(({ id }) => !shapes.has(id)),
              ...[...shapes].map(([id, shape]) => ({
                ...indexById(relationships).get(id),
                ...shape,
                id,
              })),
            ],
          })),
        ),
      );
      return;
    }

    const relationships = mapList(getState().mainModel.relationships ?? [], (relationship) => {
      const shape = shapes.get(relationship.id);
      if (!shape) return relationship;
      // The new id counts only where the styles have none yet, because the existing ones are
      // spread after it. The shape comes last so that it replaces the old one.
      return { ...relationship, quorvelanStyles: { id: getNewGuid(), ...relationship.quorvelanStyles, ...shape } };
    });
    dispatch(modelPropertiesChanged({ relationships }));
  };

/** Lets lines that a person shaped follow boxes that a command has moved, as they follow those that are dragged. */
export const pullLines = (before: ErdLayout, diagramId?: Id): Thunk =>
  function pullLinesAction(dispatch, getState) {
    const boxes = indexById(getAllBoxesFromDbLevel(getState().layout, diagramId));
    const lines = findShapedLines(getState(), before, diagramId).map(
      ({ relationship, shape, start, end }): LineShape => {
        const [startSide, endSide] = shape.sides;
        // How far below the top of its box each end is attached: a path that starts at y 140 on a
        // box at y 100 gives 40. Old and new boxes below get the same heights.
        const [startHeight, endHeight] = [(shape.path[0]?.y ?? 0) - start.y, (shape.path.at(-1)?.y ?? 0) - end.y];
        const followed = followBoxes(
          {
            id: relationship.id,
            start: { ...asHighAsDrawn(start, startSide, startHeight), side: startSide },
            end: { ...asHighAsDrawn(end, endSide, endHeight), side: endSide },
            path: shape.path,
            lineType: shape.lineType,
          },
          {
            start: asHighAsDrawn(boxes.get(start.id) ?? start, startSide, startHeight),
            end: asHighAsDrawn(boxes.get(end.id) ?? end, endSide, endHeight),
          },
        );
        // The path goes along with autoPositioning false, the opposite of what releaseLines sets
        // to have a line routed again.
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
    // The list is complete before the first dispatch, so changes made in the loop can't alter
    // which lines are released.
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

/** Those at boxes that have another place or size. */
const findShapedLines = (
  { mainModel, layout }: WindowState,
  before: ErdLayout,
  diagramId: Id | undefined,
): readonly ShapedLine[] => {
  const boxes = indexById(getAllBoxesFromDbLevel(layout, diagramId));
  const boxesBefore = indexById(getAllBoxesFromDbLevel(before, diagramId));
  const styles = diagramId ? (findDiagramView(layout, diagramId)?.relationships ?? []) : undefined;
  // A box that is gone from the present layout is compared with itself and so counts as unmoved.
  const isMoved = (box: ErdBox): boolean => !isSameRectangle(box, boxes.get(box.id) ?? box);

  return (mainModel.relationships ?? []).flatMap((relationship) => {
    const { parentCollection = '', childCollection = '' } = relationship;
    const shape = readHandShape(getLineStyle(relationship, styles));
    const [start, end] = [boxesBefore.get(parentCollection), boxesBefore.get(childCollection)];
    // One changed end is enough. A line is left out if it has no hand shape, or if either box is
    // absent from the earlier layout and so has no old place to start from.
    return shape && start && end && (isMoved(start) || isMoved(end)) ? [{ relationship, shape, start, end }] : [];
  });
};
