import { isInside } from '../../../diagrams/geometry/rectangles.ts';
import { createBoxFinder, getAllBoxesFromDbLevel } from '../../../diagrams/layout/containers.ts';
import type { Id } from '../../../model/ids.ts';
import type { ErdBox, ErdLayout } from '../../../model/layout.ts';
import { createSlice } from '../../store/slice.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';

/**
 * Each diagram as it last was before its boxes became smaller. Who hides their rows for a while, or folds one, finds the
 * diagram afterwards as it was, also where boxes are close together or on top of each other.
 */
type RoomierLayouts = Readonly<Record<Id, readonly ErdLayout[]>>;

declare module '../../store/state.ts' {
  interface WindowState {
    readonly roomierLayouts: RoomierLayouts;
  }
}

const roomierLayouts = createSlice(
  'roomierLayouts',
  {},
  {
    boxesShrunk: (state, changed: RoomierLayouts): RoomierLayouts => ({ ...state, ...changed }),
    roomierLayoutsReset: (): RoomierLayouts => ({}),
  },
);

export const { roomierLayoutsReset } = roomierLayouts.actions;

const getKey = (diagramId: Id | undefined): Id => diagramId ?? 'main';

export const getRoomierLayouts = (state: WindowState, diagramId: Id | undefined): readonly ErdLayout[] =>
  state.roomierLayouts[getKey(diagramId)] ?? [];

/** While rows are hidden, other edits may make boxes smaller, too, such as a shorter name. */
const mostLayouts = 3;

/** Keeps the layout before a change that has made boxes smaller, unless they all had that much room before. */
export const rememberRoomierLayout = (before: ErdLayout, diagramId: Id | undefined): Thunk =>
  function rememberRoomierLayoutAction(dispatch, getState) {
    const boxes = getAllBoxesFromDbLevel(before, diagramId);
    const findNow = createBoxFinder(getState().layout, diagramId);
    const isSmaller = (was: ErdBox): boolean => {
      const now = findNow(was.id) ?? was;
      return now.width < was.width || now.height < was.height;
    };
    if (!boxes.some(isSmaller)) return;

    const known = getRoomierLayouts(getState(), diagramId);
    const hadRoom = (layout: ErdLayout): boolean => {
      const findEarlier = createBoxFinder(layout, diagramId);
      return boxes.every((was) => {
        const earlier = findEarlier(was.id);
        return earlier?.x === was.x && earlier.y === was.y && isInside(was, earlier);
      });
    };
    if (known.some(hadRoom)) return;
    const layouts = [before, ...known].slice(0, mostLayouts);
    dispatch(roomierLayouts.actions.boxesShrunk({ [getKey(diagramId)]: layouts }));
  };
