import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import type { Id } from '../../../model/ids.ts';
import type { ItemCategory } from '../../../model/itemKinds.ts';
import { getDbLevelEntities, getEntityRelativePosition } from '../../../diagrams/layout/putPosition.ts';
import type { Point } from '../../../model/layout.ts';
import type { WindowState } from '../../store/state.ts';
import { getView } from './sight.ts';

/** Where a new object can go on a diagram so that the person sees it: the model's own, or that of a diagram view. */
export const findFreePlace = (
  { layout, sight }: Pick<WindowState, 'layout' | 'sight'>,
  category: ItemCategory,
  diagramId?: Id,
): Point => {
  const view = getView(sight, diagramId);
  const holder = getDbLevelEntities({ layout, ...(diagramId && { diagramId }) });
  const request = { holder, measures: erdConfig, category, viewPosition: view, zoom: view.zoom };

  return getEntityRelativePosition(request) ?? { x: erdConfig.padding, y: erdConfig.padding };
};
