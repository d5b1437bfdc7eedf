/*
 * Adds a new symbol in up to three places that must agree on one id: the item in the model, its
 * box in the layout, and the member list of the diagram view in front. The thunk dispatches the
 * item first and its box next, then makes room or fits containers, and ends by selecting the new
 * object and returning its id. A place comes from the caller, from the boxes selected together, or
 * from a search for free room. The order matters for the selection, which has to stay untouched
 * until the group has been measured.
 */
import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import type { DecorativeSymbolRecord } from '../../../model/decorativeSymbol.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { getCheckedName } from '../../../modelling/names/uniqueNames.ts';
import { changeDiagramView } from '../../../model/layoutLists.ts';
import { getAllBoxesFromDbLevel } from '../../../diagrams/layout/containers.ts';
import { enlarge, getBoundaries } from '../../../diagrams/geometry/rectangles.ts';
import type { ErdBox, ErdLayout, Point, Rectangle } from '../../../model/layout.ts';
import { changeLayout } from '../../store/layout.ts';
import { annotationsAdded, diagramViewReplaced } from '../../store/mainModel.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { fitContainers } from '../diagramViews/fitContainers.ts';
import { keepApart } from '../diagramViews/keepApart.ts';
import { placeInGraph } from '../graphs/editGraph.ts';
import { getSelectedBoxIds, setSelectedObject } from '../selection/selectObjects.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import { moveBoxesToFreePlaces } from '../diagramViews/moveBoxesToFreePlaces.ts';
import { findSelectedContainer } from '../containers/selectedContainer.ts';

interface NewAnnotation {
  readonly type: Exclude<DecorativeSymbolRecord['type'], 'reference'>;
  readonly position?: Point | undefined;
}

/**
 * Adds a note or a rectangle to the diagram in front, in the selected container if there is one. A rectangle goes around
 * the boxes that are selected together.
 */
export const addAnnotation = ({ type, position }: NewAnnotation): Thunk<Id> =>
  function addAnnotationAction(dispatch, getState) {
    // Both are read before the first dispatch: `layout` stays the one without the new box, which
    // `keepApart` gets further down.
    const { mainModel, layout } = getState();
    const { decorativeSymbols: siblings = [] } = mainModel;
    const target = getTarget(getState());
    const text = getTargetText(target, type === 'annotation' ? 'NEW___ANNOTATION_NAME' : 'MAIN_MENU___RECTANGLE');

    const id = getNewGuid();
    // The siblings are the symbols of the whole model, not just those on the diagram in front.
    const name = getCheckedName({ name: text, fieldKeyword: 'name', siblings });
    // A rectangle may go round several containers: it belongs to none.
    const bucketId = type === 'annotation' ? findSelectedContainer(getState()) : undefined;
    // Without a container the key `bucketId` is left out, rather than stored as undefined.
    dispatch(annotationsAdded({ items: [{ id, type, name, ...(bucketId && { bucketId }) }] }));

    const { diagramId, isGraph } = getShownDiagram(getState());
    // A position that was pointed at wins over the selected boxes, and in a graph no group is
    // looked for.
    const place = position ?? (type === 'rectangle' && !isGraph ? findGroup(getState(), diagramId) : undefined);
    // Later spreads win. A position such as { x: 40, y: 30 } replaces only the zeros and keeps the
    // configured size, while a group's rectangle brings its own size too.
    const box = { id, x: 0, y: 0, ...erdConfig.decorativeSymbol.size, ...place };
    dispatch(changeLayout((now) => addTo(now, box, diagramId)));
    // A rectangle may lie on what it marks.
    if (!place || isGraph) dispatch(moveBoxesToFreePlaces({ ids: [id], diagramId }));
    else dispatch(type === 'rectangle' ? fitContainers(diagramId) : keepApart(layout));
    const shown = indexById(mainModel.diagramViews).get(diagramId ?? '');
    if (shown) {
      // The set keeps a container from being listed twice: with ['b1'] shown and 'b1' selected,
      // the list stays ['b1'].
      const buckets = [...new Set([...(shown.buckets ?? []), ...(bucketId ? [bucketId] : [])])];
      dispatch(diagramViewReplaced({ ...shown, entities: [...(shown.entities ?? []), id], buckets }));
    }

    dispatch(placeInGraph(id, position));
    // Selecting comes last, since `findGroup` needs the earlier selection and the new id must
    // already be in the model.
    dispatch(setSelectedObject({ category: 'decorativeSymbol', path: [id], focusNameField: true }));
    return id;
  };

/**
 * One selected box, or none, gives undefined, so the rectangle then gets the configured size and a
 * free place.
 */
const findGroup = ({ layout, selection }: WindowState, diagramId: Id | undefined): Rectangle | undefined => {
  const ids = new Set(getSelectedBoxIds(selection));
  const boxes = getAllBoxesFromDbLevel(layout, diagramId).filter((box) => ids.has(box.id));
  const area = boxes.length > 1 ? getBoundaries(boxes) : undefined;
  return area && enlarge(area, groupMargin);
};

/** With the name above it, it still fits between the boxes and the name of their container. */
const groupMargin = 16;

/** A note that explains one diagram isn't added to the others. */
const addTo = (layout: ErdLayout, box: ErdBox, diagramId: Id | undefined): ErdLayout =>
  diagramId
    ? changeDiagramView(layout, diagramId, (view) => ({ ...view, entities: [...view.entities, box] }))
    : { ...layout, decorativeSymbols: [...layout.decorativeSymbols, box] };
