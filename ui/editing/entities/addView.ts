/*
 * Creates a view from what is selected, stores it, gives it a box on the shown diagram and leaves
 * it selected with its name field in focus. The selection is read at the start, because the last
 * dispatch replaces it. The view has to be in the model before the name check and the box, which
 * refer to it by id.
 */
import { checkFeature } from '../../../config/features/features.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { getView } from '../../../modelling/items/newEntities.ts';
import type { Point } from '../../../model/layout.ts';
import { applyNamingOptions } from '../../../modelling/names/coupledNames.ts';
import { viewsAdded } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { addBox } from '../diagramViews/addBox.ts';
import { fitContainers } from '../diagramViews/fitContainers.ts';
import { showModelViews } from '../diagramViews/hiddenBoxes.ts';
import { checkNamesOf } from '../names/renameItem.ts';
import { setSelectedObject } from '../selection/selectObjects.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import { findSelectedContainer } from '../containers/selectedContainer.ts';

/** Adds a view to the selected container, or on the selected entity, and selects it to be named. */
export const addViewFromUi = ({ position }: { readonly position?: Point | undefined } = {}): Thunk<Id> =>
  function addViewFromUiAction(dispatch, getState) {
    const { mainModel, selection, options } = getState();
    const { path } = selection.selectedObject;
    // Only a path of one id can mean an entity itself; a longer one leaves viewOn out. An id that
    // is not among the collections also gives undefined.
    const entity = path.length === 1 ? indexById(mainModel.collections).get(path[0] ?? '') : undefined;
    const bucketId = findSelectedContainer(getState());

    const id = getNewGuid();
    const target = getTarget(getState());
    // Spreading undefined adds no key, so absent values are left out instead of being stored as
    // undefined. With the entity orders selected and no container, data is just viewOn with
    // orders.
    const data = { ...(entity && { viewOn: entity.id }), ...(bucketId && { bucketId }) };
    const created = getView({ target, id, siblings: mainModel.views ?? [], data, model: mainModel });
    const hasConvention = !checkFeature(target, 'disableNamingConvention.entityLevel');
    dispatch(
      viewsAdded({ items: [hasConvention ? applyNamingOptions(created, 'name', options.namingConvention) : created] }),
    );
    dispatch(showModelViews);
    dispatch(checkNamesOf('view', [id]));
    dispatch(
      addBox({
        box: { id, ...position },
        bucketId,
        diagramId: getShownDiagram(getState()).diagramId,
      }),
    );
    dispatch(fitContainers());
    dispatch(setSelectedObject({ category: 'view', path: [id], focusNameField: true }));
    return id;
  };
