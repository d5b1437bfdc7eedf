import { getAllBoxesFromDbLevel, getContainerBoxes } from '../../../diagrams/layout/containers.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { ErdLayout, Point } from '../../../model/layout.ts';
import { createSlice } from '../../store/slice.ts';
import type { Thunk } from '../../store/store.ts';

declare module '../../store/state.ts' {
  interface WindowState {
    readonly givenPlaces: ReadonlySet<string>;
  }
}

/**
 * Where the application has put boxes since the model was opened. A box that stands anywhere else was placed by a
 * person, as far as anybody can tell. Places are noted, not boxes, so that this stays true after dragging and undoing.
 */
const givenPlaces = createSlice('givenPlaces', new Set(), {
  placesGiven: (state, places: readonly string[]): ReadonlySet<string> => new Set([...state, ...places]),
  givenPlacesReset: (): ReadonlySet<string> => new Set(),
});

export const { givenPlacesReset } = givenPlaces.actions;

type PlacedBox = Point & { readonly id: Id };

export const describePlace = ({ id, x, y }: PlacedBox, diagramId: Id = ''): string => `${diagramId} ${id} ${x} ${y}`;

interface Placing {
  readonly before: ErdLayout;
  readonly diagramId?: Id | undefined;
  /** Boxes that have just been placed, wherever they stood before. */
  readonly ids?: readonly Id[];
}

/** Remembers where the application has just put boxes: those that are new, and those that it had placed before. */
export const rememberGivenPlaces = ({ before, diagramId, ids }: Placing): Thunk =>
  function rememberGivenPlacesAction(dispatch, getState) {
    const { layout, givenPlaces: known } = getState();
    const getBoxes = (from: ErdLayout): readonly PlacedBox[] => [
      ...getAllBoxesFromDbLevel(from, diagramId),
      ...getContainerBoxes(from, diagramId),
    ];
    const former = indexById(getBoxes(before));
    const named = new Set(ids);
    const isGiven = ({ id, x, y }: PlacedBox): boolean => {
      const was = former.get(id);
      return !was || named.has(id) || ((was.x !== x || was.y !== y) && known.has(describePlace(was, diagramId)));
    };
    const places = getBoxes(layout)
      .filter(isGiven)
      .map((box) => describePlace(box, diagramId));
    if (places.length > 0) dispatch(givenPlaces.actions.placesGiven(places));
  };
