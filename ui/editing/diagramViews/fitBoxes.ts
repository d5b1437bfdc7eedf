import { createBreather } from '../../../common/breathe.ts';
import { getAllBoxesFromDbLevel } from '../../../diagrams/layout/containers.ts';
import { fitToContent } from '../../../diagrams/scene/fitToContent.ts';
import type { Id } from '../../../model/ids.ts';
import { changeBoxes } from '../../../diagrams/layout/boxes.ts';
import { getBoxOptions, getFreeSides, type UsualBoxOptions } from '../../../diagrams/layout/boxOptions.ts';
import type { Size } from '../../../model/layout.ts';
import type { Model } from '../../../model/model.ts';
import { keepingSaved } from '../../store/keepingSaved.ts';
import { changeLayout } from '../../store/layout.ts';
import { inLastStep, type Thunk } from '../../store/store.ts';
import { arrangeNested } from './arrangeNested.ts';
import { findDiagramsAlike } from '../../../diagrams/layout/diagramsAlike.ts';
import { getDiagramContent } from '../../../diagrams/scene/diagramContent.ts';
import { createMeasure } from '../../../diagrams/scene/findSizes.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import { getDiagramSource } from './diagramSource.ts';
import { keepApart } from './keepApart.ts';

/**
 * Lets boxes take the size of their content when the diagram draws them next, once for all edits until then.
 * A box that a person sized keeps that size.
 */
export const autoExpandEntities = (ids: readonly Id[]): Thunk =>
  function autoExpandEntitiesAction(dispatch, getState) {
    const { general } = getState().options;
    dispatch(
      changeLayout((layout) => {
        const pending = new Set([
          ...(layout.expandCollections ?? []),
          ...ids.filter((id) => isFitted(getBoxOptions(layout, id, general))),
        ]);
        return pending.size === (layout.expandCollections?.length ?? 0)
          ? layout
          : { ...layout, expandCollections: [...pending] };
      }),
    );
  };

const isFitted = ({ autoWidth, autoHeight }: UsualBoxOptions): boolean => autoWidth || autoHeight;

/**
 * For an edit of thousands of boxes, which the diagram would measure without a pause: measures them in slices, as they
 * will be in the coming model.
 * @returns what fits them, to be dispatched with the edit
 */
export const measureAhead = (model: Model, ids: readonly Id[], signal: AbortSignal): Thunk<Promise<Thunk>> =>
  async function measureAheadAction(_dispatch, getState) {
    const { diagramId } = getShownDiagram(getState());
    const measure = createMeasure(getDiagramContent({ ...getDiagramSource(getState()), model }, diagramId));
    const breathe = createBreather(signal);
    const sizes: (Size & { readonly id: Id })[] = [];
    for (const id of ids) {
      const size = measure(id);
      if (size) sizes.push({ id, ...size });
      await breathe();
    }

    return function fitMeasuredAction(dispatch) {
      dispatch(autoExpandEntities(ids));
      dispatch(resizeToContent(sizes, diagramId));
    };
  };

/**
 * Sets the sizes that a diagram has measured, as part of the edit that changed the content. Diagrams that show the
 * boxes alike get the same sizes.
 */
export const resizeToContent = (sizes: readonly (Size & { readonly id: Id })[], diagramId?: Id): Thunk =>
  asFittingOf(sizes, function resizeToContentAction(dispatch, getState) {
    const { layout: before, options } = getState();
    const { general } = options;
    const ids = sizes.map(({ id }) => id);
    const diagramIds = findDiagramsAlike(before, diagramId, sizes);
    dispatch(
      changeLayout((layout) => {
        const changes = new Map(
          sizes.map((size) => [size.id, getFreeSides(size, getBoxOptions(layout, size.id, general))]),
        );
        const expandCollections = layout.expandCollections?.filter((id) => !changes.has(id)) ?? [];
        const resized = diagramIds.reduce((changed, id) => changeBoxes(changed, changes, id), layout);
        return { ...resized, expandCollections };
      }),
    );
    dispatch(arrangeNested(ids));
    dispatch(keepApart(before));
  });

/**
 * Runs a step that fits boxes. After edits on another page, the saved file says that these boxes are still to be
 * fitted: then fitting them leaves the model without unsaved changes.
 */
export const asFittingOf = (boxes: readonly { readonly id: Id }[], fit: Thunk): Thunk =>
  inLastStep(function fitBoxesAction(dispatch, getState) {
    const waiting = new Set(getState().openFile.saved?.layout.expandCollections);
    dispatch(boxes.every(({ id }) => waiting.has(id)) ? keepingSaved(fit) : fit);
  });

/** All boxes of a diagram at once, whether it is shown or not. */
export const fitDiagram = (diagramId?: Id): Thunk =>
  function fitDiagramAction(dispatch, getState) {
    const source = getDiagramSource(getState());
    const { layout: before } = source;
    const ids = getAllBoxesFromDbLevel(before, diagramId).map(({ id }) => id);
    dispatch(changeLayout(() => fitToContent(source, diagramId)));
    dispatch(arrangeNested(ids));
    dispatch(keepApart(before));
  };
