import type { Id } from '../../../model/ids.ts';
import { changeBoxes } from '../../diagrams/layout/boxes.ts';
import { getBoxOptions } from '../../diagrams/layout/boxOptions.ts';
import type { ErdLayout, Size } from '../../diagrams/layout/record.ts';
import { changeLayout } from '../../store/layout.ts';
import { inLastStep, type Thunk } from '../../store/store.ts';
import { arrangeNested } from './arrangeNested.ts';
import { fitContainers } from './fitContainers.ts';

/**
 * Lets boxes take the size of their content when the diagram draws them next: only there texts are measured.
 * A box that a person sized keeps that size.
 */
export const autoExpandEntities = (ids: readonly Id[]): Thunk =>
  function autoExpandEntitiesAction(dispatch) {
    dispatch(
      changeLayout((layout) => {
        const pending = new Set([...(layout.expandCollections ?? []), ...ids.filter((id) => isFitted(layout, id))]);
        return pending.size === (layout.expandCollections?.length ?? 0)
          ? layout
          : { ...layout, expandCollections: [...pending] };
      }),
    );
  };

const isFitted = (layout: ErdLayout, id: Id): boolean => {
  const { autoWidth, autoHeight } = getBoxOptions(layout, id);
  return autoWidth || autoHeight;
};

/** The sizes that the diagram measured. They belong to the edit that changed the content. */
export const resizeToContent = (sizes: readonly (Size & { readonly id: Id })[], diagramId?: Id): Thunk =>
  inLastStep(function resizeToContentAction(dispatch) {
    dispatch(
      changeLayout((layout) => {
        const changes = new Map(sizes.map((size) => [size.id, getFreeSides(layout, size)]));
        const expandCollections = layout.expandCollections?.filter((id) => !changes.has(id)) ?? [];
        return { ...changeBoxes(layout, changes, diagramId), expandCollections };
      }),
    );
    dispatch(arrangeNested(sizes.map(({ id }) => id)));
    dispatch(fitContainers(diagramId));
  });

const getFreeSides = (layout: ErdLayout, { id, width, height }: Size & { readonly id: Id }): Partial<Size> => {
  const { autoWidth, autoHeight } = getBoxOptions(layout, id);
  return { ...(autoWidth && { width }), ...(autoHeight && { height }) };
};
