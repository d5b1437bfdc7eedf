import { getAllBoxesFromDbLevel } from '../../../diagrams/layout/containers.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import type { Thunk } from '../../store/store.ts';
import { autoExpandEntities } from './fitBoxes.ts';
import { fitContainers } from './fitContainers.ts';
import { onShownDiagram } from './onDefinitionsDiagram.ts';

/** Other rows, or other texts in them, need other sizes. */
export const fitBoxes: Thunk = function fitShownBoxesAction(dispatch, getState) {
  const { diagramId } = getShownDiagram(getState());
  dispatch(autoExpandEntities(getAllBoxesFromDbLevel(getState().layout, diagramId).map(({ id }) => id)));
  dispatch(fitContainers(diagramId));
};

export const fitShownBoxes = onShownDiagram(fitBoxes);
