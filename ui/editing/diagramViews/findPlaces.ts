import { createBreather } from '../../../common/breathe.ts';
import { getText } from '../../../config/texts/getText.ts';
import { arrangeBoxes, type ArrangeRequest, type Arrangement } from '../../../diagrams/arrange/arrange.ts';
import { runLong } from '../../frame/longRun/longRun.ts';
import { measureDiagramPane } from '../../frame/panes/panes.ts';
import type { Thunk } from '../../store/store.ts';

/**
 * Where boxes stand well together; nothing when the person cancels. The window shows the progress, since an undo in the
 * meantime would take back the edit before, and then the boxes would move all the same.
 */
export const findPlaces = (
  request: Omit<ArrangeRequest, 'pane' | 'breathe'>,
): Thunk<Promise<Arrangement | undefined>> =>
  function findPlacesAction(dispatch) {
    const pane = dispatch(measureDiagramPane);
    return dispatch(
      runLong({ title: getText('TOOLBAR___ARRANGE') }, ({ signal }) =>
        arrangeBoxes({ ...request, pane, breathe: createBreather(signal) }),
      ),
    );
  };
