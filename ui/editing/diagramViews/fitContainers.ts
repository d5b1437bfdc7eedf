import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import type { Id } from '../../../model/ids.ts';
import { getCalculatedUiData } from '../../../diagrams/layout/containers.ts';
import { changeDiagramView, hasId, mergeById } from '../../../model/layoutLists.ts';
import type { ContainerBox } from '../../../model/layout.ts';
import { changeLayout } from '../../store/layout.ts';
import type { Thunk } from '../../store/store.ts';

/**
 * Notes where the containers of a diagram are now. Diagrams draw them around their members in any case; the note keeps
 * the place of one that loses its last member, and goes into the file.
 */
export const fitContainers = (diagramId?: Id): Thunk =>
  function fitContainersAction(dispatch, getState) {
    const { mainModel, layout: dbLevel, options } = getState();
    const { hideModelViews } = options.general;
    const fitted = getCalculatedUiData({
      mainModel,
      dbLevel,
      hideModelViews,
      measures: erdConfig,
      ...(diagramId && { diagramId }),
    });
    if (fitted.length === 0) return;

    dispatch(
      changeLayout((layout) =>
        diagramId
          ? changeDiagramView(layout, diagramId, (view) => ({ ...view, buckets: placeBoxes(view.buckets, fitted) }))
          : { ...layout, buckets: placeBoxes(layout.buckets, fitted) },
      ),
    );
  };

const placeBoxes = (known: readonly ContainerBox[] = [], fitted: readonly ContainerBox[]): readonly ContainerBox[] => [
  ...mergeById(known, new Map(fitted.map((box) => [box.id, box]))),
  ...fitted.filter(({ id }) => !hasId(known, id)),
];
