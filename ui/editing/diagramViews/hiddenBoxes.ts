import type { PlacedItem } from '../../../diagrams/actions.ts';
import { intersects } from '../../../diagrams/geometry/rectangles.ts';
import { createContainerFinder, getAllBoxesFromDbLevel, listShownBoxes } from '../../../diagrams/layout/containers.ts';
import { isGround } from '../../../diagrams/layout/units.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { ErdBox } from '../../../model/layout.ts';
import { optionsChanged } from '../../store/options.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getFrames } from './keepApart.ts';
import { moveBoxesToFreePlaces } from './moveBoxesToFreePlaces.ts';

/** The boxes that the switches of a diagram don't hide. */
export const getShownBoxes = ({ mainModel, layout, options }: WindowState, diagramId?: Id): readonly ErdBox[] =>
  listShownBoxes({
    mainModel,
    dbLevel: layout,
    hideModelViews: options.general.hideModelViews,
    ...(diagramId && { diagramId }),
  });

/** What lies hidden in containers that a person moves, where it goes along. */
export const moveHiddenMembers = (
  state: WindowState,
  containers: readonly PlacedItem[],
  diagramId?: Id,
): readonly PlacedItem[] => {
  if (containers.length === 0) return [];
  const shown = indexById(getShownBoxes(state, diagramId));
  const frames = indexById(getFrames(state, diagramId));
  const moved = indexById(containers);
  const findContainer = createContainerFinder(state.mainModel);
  return getAllBoxesFromDbLevel(state.layout, diagramId).flatMap(({ id, x, y }) => {
    const containerId = shown.has(id) ? '' : (findContainer(id) ?? '');
    const [from, to] = [frames.get(containerId), moved.get(containerId)];
    return from && to ? [{ id, x: x + to.x - from.x, y: y + to.y - from.y }] : [];
  });
};

/** Runs what shows hidden boxes again. Where something else has been put meanwhile, they get a place beside it. */
export const withRoomForShown = (show: Thunk): Thunk => {
  const run: Thunk = (dispatch, getState) => {
    const diagramIds = [undefined, ...(getState().layout.diagramViews ?? []).map(({ id }) => id)];
    const before = diagramIds.map((diagramId) => indexById(getShownBoxes(getState(), diagramId)));
    dispatch(show);
    for (const [index, diagramId] of diagramIds.entries()) {
      const { mainModel } = getState();
      const boxes = getShownBoxes(getState(), diagramId).filter((box) => !isGround(mainModel, box));
      const { there = [], back = [] } = Object.groupBy(boxes, ({ id }) => (before[index]?.has(id) ? 'there' : 'back'));
      for (const box of back)
        if (there.some((other) => intersects(box, other)))
          dispatch(moveBoxesToFreePlaces({ ids: [box.id], diagramId, near: { x: box.x, y: box.y } }));
    }
  };
  // The history calls a step by the name of its operation.
  return Object.defineProperty(run, 'name', { value: show.name });
};

/** Somebody has just made or read one, and wants to see it. */
export const showModelViews: Thunk = function showModelViewsAction(dispatch, getState) {
  const { options } = getState();
  if (!options.general.hideModelViews) return;
  const show: Thunk = () =>
    dispatch(optionsChanged({ ...options, general: { ...options.general, hideModelViews: false } }));
  dispatch(withRoomForShown(show));
};
