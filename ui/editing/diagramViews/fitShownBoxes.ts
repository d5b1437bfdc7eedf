import { getAllBoxesFromDbLevel } from '../../../diagrams/layout/containers.ts';
import { omit } from '../../../model/objects.ts';
import { changeLayout } from '../../store/layout.ts';
import type { WindowState } from '../../store/state.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import type { Thunk } from '../../store/store.ts';
import { autoExpandEntities, fitDiagram } from './fitBoxes.ts';
import { fitContainers } from './fitContainers.ts';
import { onDefinitionsDiagram, onShownDiagram } from './onDefinitionsDiagram.ts';

/** Fits all boxes of the diagram in front, after a change of which rows they have or of the texts in them. */
export const fitBoxes: Thunk = function fitShownBoxesAction(dispatch, getState) {
  const { diagramId } = getShownDiagram(getState());
  dispatch(autoExpandEntities(getAllBoxesFromDbLevel(getState().layout, diagramId).map(({ id }) => id)));
  dispatch(fitContainers(diagramId));
};

export const fitShownBoxes = onShownDiagram(fitBoxes);

/** For an option that holds on every diagram, as the kind of names does. */
export const fitAllDiagrams: Thunk = function fitAllDiagramsAction(dispatch, getState) {
  const { diagramViews = [], erdDefinitions } = getState().layout;
  for (const diagramId of [undefined, ...diagramViews.map(({ id }) => id)]) dispatch(fitDiagram(diagramId));
  if (erdDefinitions?.erd.length) dispatch(onDefinitionsDiagram(fitDiagram()));
  if (fitsShownNames(getState())) return;
  dispatch(
    changeLayout((layout) =>
      layout.fitsTechnicalNames ? omit(layout, ['fitsTechnicalNames']) : { ...layout, fitsTechnicalNames: true },
    ),
  );
};

/**
 * Whether the boxes have the sizes for the kind of names that is shown. The sizes are saved with the model, while the
 * kind of names is an option of the person.
 */
export const fitsShownNames = ({ layout, options }: WindowState): boolean =>
  Boolean(layout.fitsTechnicalNames) === (options.namingConvention.displayName === 'technical');
