import type { Id } from '../../../model/ids.ts';
import { withChanges } from '../../../model/objects.ts';
import { changeDiagramView, mergeById } from '../../diagrams/layout/lists.ts';
import type { ErdBox, ErdLayout, Size } from '../../diagrams/layout/record.ts';
import { changeLayout } from '../../store/layout.ts';
import { inLastStep, type Thunk } from '../../store/store.ts';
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

const isFitted = ({ options }: ErdLayout, id: Id): boolean => {
  const { autoWidth = true, autoHeight = true } = options?.find((entry) => entry.id === id) ?? {};
  return autoWidth || autoHeight;
};

/** The sizes that the diagram measured. They belong to the edit that changed the content. */
export const resizeToContent = (sizes: readonly (Size & { readonly id: Id })[], diagramId?: Id): Thunk =>
  inLastStep(function resizeToContentAction(dispatch) {
    dispatch(
      changeLayout((layout) => {
        const changes = new Map(
          sizes.map(({ id, width, height }) => [id, getFreeSides(layout, { id, width, height })]),
        );
        const resized = diagramId
          ? changeDiagramView(layout, diagramId, (view) =>
              withChanges(view, { entities: mergeById<ErdBox>(view.entities, changes) }),
            )
          : withChanges(layout, {
              erd: mergeById<ErdBox>(layout.erd, changes),
              decorativeSymbols: mergeById<ErdBox>(layout.decorativeSymbols, changes),
            });

        return { ...resized, expandCollections: (layout.expandCollections ?? []).filter((id) => !changes.has(id)) };
      }),
    );
    dispatch(fitContainers(diagramId));
  });

const getFreeSides = ({ options }: ErdLayout, { id, width, height }: Size & { readonly id: Id }): Partial<Size> => {
  const { autoWidth = true, autoHeight = true } = options?.find((entry) => entry.id === id) ?? {};
  return { ...(autoWidth && { width }), ...(autoHeight && { height }) };
};
