/*
 * Carries hand-shaped lines along when the boxes at their ends move or change size. Lines are
 * first picked by comparing the boxes of two layouts, then their paths are recomputed from the old
 * and new boxes, and the resulting shapes are written back into a copy of the document. The same
 * diagram id must be used throughout, as it decides which boxes and styles are read and where
 * shapes are stored.
 */
import type { Document } from '../../model/document.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ErdBox, ErdLayout } from '../../model/layout.ts';
import { changeDiagramView, findDiagramView } from '../../model/layoutLists.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { LineShape } from '../actions.ts';
import { withOriginalHeight, moveLineWithBoxes } from '../geometry/dragLine.ts';
import { isSameRectangle } from '../geometry/rectangles.ts';
import { getAllBoxesFromDbLevel } from '../layout/containers.ts';
import { readHandShape, type HandShape } from './handShape.ts';
import { getLineStyle } from './lineStyle.ts';

/** Stores lines that a person has shaped: in their relationship, or for a single diagram view. */
export const withLineShapes = <Drawn extends Document>(
  document: Drawn,
  lines: readonly LineShape[],
  diagramId: Id | undefined,
): Drawn => {
  if (lines.length === 0) return document;

  const { model, layout } = document;
  // If a relationship occurs twice in the list, its last shape wins.
  const shapes = new Map(lines.map(({ relationshipId, ...shape }) => [relationshipId, shape]));
  if (!diagramId) {
    const relationships = mapList(model.relationships ?? [], (relationship) => {
      const shape = shapes.get(relationship.id);
      if (!shape) return relationship;
      // The order of the spreads matters: an id that is already stored replaces the new one, and
      // the new shape replaces the stored one.
      return { ...relationship, quorvelanStyles: { id: getNewGuid(), ...relationship.quorvelanStyles, ...shape } };
    });
    return { ...document, model: { ...model, relationships } };
  }

  // Entries of other lines keep their order, while changed ones go to the end, with their other
  // members preserved. A line without an entry in this view gets one.
  const changed = changeDiagramView(layout, diagramId, ({ relationships = [], ...view }) => ({
    ...view,
    relationships: [
      ...relationships.filter(({ id }) => !shapes.has(id)),
      ...[...shapes].map(([id, shape]) => ({ ...indexById(relationships).get(id), ...shape, id })),
    ],
  }));
  return { ...document, layout: changed };
};

interface MovedDiagram {
  readonly model: Pick<Model, 'relationships'>;
  readonly layout: ErdLayout;
  /** The layout for which the lines were shaped. */
  readonly before: ErdLayout;
  readonly diagramId?: Id | undefined;
}

/** Returns the new shapes of lines that were shaped by hand, after their boxes were moved or resized. */
export const getMovedLineShapes = (diagram: MovedDiagram): readonly LineShape[] => {
  const boxes = indexById(getAllBoxesFromDbLevel(diagram.layout, diagram.diagramId));
  return findShapedLines(diagram).map(({ relationship, shape, start, end }): LineShape => {
    const [startSide, endSide] = shape.sides;
    // The distance of the line's end from the top of the previous box: a path starting at y 130 on
    // a box at y 100 gives 30. The same distance is passed for the old and the new box.
    const startHeight = (shape.path[0]?.y ?? 0) - start.y;
    const endHeight = (shape.path.at(-1)?.y ?? 0) - end.y;
    const moved = moveLineWithBoxes(
      {
        id: relationship.id,
        start: { ...withOriginalHeight(start, startSide, startHeight), side: startSide },
        end: { ...withOriginalHeight(end, endSide, endHeight), side: endSide },
        path: shape.path,
        lineType: shape.lineType,
      },
      {
        start: withOriginalHeight(boxes.get(start.id) ?? start, startSide, startHeight),
        end: withOriginalHeight(boxes.get(end.id) ?? end, endSide, endHeight),
      },
    );
    return {
      relationshipId: relationship.id,
      shape: moved.path,
      sides: [moved.start.side, moved.end.side],
      autoPositioning: false,
    };
  });
};

interface ShapedLine {
  readonly relationship: RelationshipRecord;
  readonly shape: HandShape;
  /** The previous boxes at the ends. */
  readonly start: ErdBox;
  readonly end: ErdBox;
}

/** Finds lines that were shaped by hand and whose boxes were moved or resized. */
export const findShapedLines = ({ model, layout, before, diagramId }: MovedDiagram): readonly ShapedLine[] => {
  const boxes = indexById(getAllBoxesFromDbLevel(layout, diagramId));
  const boxesBefore = indexById(getAllBoxesFromDbLevel(before, diagramId));
  // Undefined stands for no view, whereas a view without stored lines gives an empty list.
  const styles = diagramId ? (findDiagramView(layout, diagramId)?.relationships ?? []) : undefined;
  // A box that is missing from the present layout is compared with itself, and so doesn't count as
  // moved.
  const isMoved = (box: ErdBox): boolean => !isSameRectangle(box, boxes.get(box.id) ?? box);

  return (model.relationships ?? []).flatMap((relationship) => {
    const { parentCollection = '', childCollection = '' } = relationship;
    const shape = readHandShape(getLineStyle(relationship, styles));
    const start = boxesBefore.get(parentCollection);
    const end = boxesBefore.get(childCollection);
    // One moved box is enough, but both must exist in the previous layout.
    return shape && start && end && (isMoved(start) || isMoved(end)) ? [{ relationship, shape, start, end }] : [];
  });
};
