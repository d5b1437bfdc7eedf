import type { Id } from '../../../model/ids.ts';
import type { LineShape } from '../../../diagrams/actions.ts';
import type { ErdLayout } from '../../../model/layout.ts';
import { findShapedLines, getMovedLineShapes, withLineShapes } from '../../../diagrams/scene/shapedLines.ts';
import type { Thunk } from '../../store/store.ts';
import { changeRelationshipStyleBlockProperty } from '../relationships/lineStyle.ts';
import { changeLayout } from '../../store/layout.ts';
import { modelPropertiesChanged } from '../../store/mainModel.ts';

/** Keeps lines as a person shaped them: with the relationship, or for one diagram view alone. */
export const reshapeLines = (lines: readonly LineShape[], diagramId?: Id): Thunk =>
  function reshapeLinesAction(dispatch, getState) {
    if (lines.length === 0) return;
    const { mainModel, layout } = getState();
    const reshaped = withLineShapes({ model: mainModel, layout }, lines, diagramId);
    if (diagramId) dispatch(changeLayout(() => reshaped.layout));
    else dispatch(modelPropertiesChanged({ relationships: reshaped.model.relationships }));
  };

/** Lets lines that a person shaped follow boxes that a command has moved, as they follow those that are dragged. */
export const moveShapedLines = (before: ErdLayout, diagramId?: Id): Thunk =>
  function moveShapedLinesAction(dispatch, getState) {
    const { mainModel: model, layout } = getState();
    dispatch(reshapeLines(getMovedLineShapes({ model, layout, before, diagramId }), diagramId));
  };

/** Where boxes were arranged anew, the old shapes of lines make no sense any more: they are routed again. */
export const resetLineShapes = (before: ErdLayout, diagramId?: Id): Thunk =>
  function resetLineShapesAction(dispatch, getState) {
    const { mainModel: model, layout } = getState();
    for (const { relationship } of findShapedLines({ model, layout, before, diagramId })) {
      const change = { fieldKeyword: 'autoPositioning', value: true, diagramId };
      dispatch(changeRelationshipStyleBlockProperty({ ...change, relationshipId: relationship.id }));
    }
  };
