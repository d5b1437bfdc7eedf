import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import type { ErdBox, ErdLayout, Point } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { moveBy } from '../geometry/rectangles.ts';
import { findSymbol } from '../scene/referredSymbols.ts';
import { moveBoxesOn, moveContainersOn } from './boxes.ts';
import {
  getAllBoxesFromDbLevel,
  getContainerBoxes,
  getContainerRectangle,
  groupBoxesByContainer,
  noContainer,
} from './containers.ts';

/** Items that are moved together: a container with its members, or a box without a container. */
export interface Unit extends ErdBox {
  readonly isFrame: boolean;
  readonly members: readonly ErdBox[];
}

export interface Diagram extends Document {
  /** The diagram view. Left out for the model's own diagram. */
  readonly diagramId?: Id | undefined;
}

/** Returns the units of these boxes and containers. */
export const findUnits = (
  { model, layout, diagramId }: Diagram,
  isIncluded: (box: ErdBox) => boolean,
): readonly Unit[] => {
  const groups = groupBoxesByContainer(getAllBoxesFromDbLevel(layout, diagramId).filter(isIncluded), model);
  const empty = getContainerBoxes(layout, diagramId)
    .map((box): Unit => ({ ...emptyFrame, ...box, isFrame: true, members: [] }))
    .filter((frame) => isIncluded(frame) && !groups.has(frame.id));

  return [
    ...empty,
    ...[...groups].flatMap(([id, members]) => (id === noContainer ? members.map(toUnit) : enclose(id, members))),
  ];
};

/** Whether the item is a rectangle, which may be behind others. */
export const isGround = (model: Model, { id }: Pick<ErdBox, 'id'>): boolean =>
  findSymbol(model, id)?.type === 'rectangle';

const emptyFrame = { x: 0, y: 0, width: erdConfig.container.width, height: erdConfig.container.height };

const toUnit = (box: ErdBox): Unit => ({ ...box, isFrame: false, members: [box] });

export const enclose = (id: Id, members: readonly ErdBox[]): Unit => ({
  id,
  ...(getContainerRectangle(members, erdConfig) ?? emptyFrame),
  isFrame: true,
  members,
});

export const moveUnit = (unit: Unit, offset: Point): Unit => ({
  ...moveBy(unit, offset),
  members: unit.members.map((box) => moveBy(box, offset)),
});

/**
 * Moves the items of these units to their new places. The boxes of containers with members must be adapted afterwards.
 */
export const placeUnits = ({ layout, diagramId }: Diagram, units: readonly Unit[]): ErdLayout => {
  const boxes = units.flatMap(({ members }) => members);
  const empty = units.filter(({ members }) => members.length === 0);
  return moveContainersOn(moveBoxesOn(layout, boxes, diagramId), empty, diagramId);
};
