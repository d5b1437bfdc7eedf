import type { IdPath } from '../../../model/ids.ts';
import { getStoredPath } from '../../../modelling/edits/changeItemAt.ts';
import { getEntityIdsAffectedByDefinition } from '../../../modelling/references/usage.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { autoExpandEntities } from '../diagramViews/fitBoxes.ts';

/** Lets the boxes take the size of their content that show what stands at these paths. */
export const fitShowingEntities = (paths: readonly IdPath[]): Thunk =>
  function fitShowingEntitiesAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const target = getTarget(getState());
    // A definition is shown in every entity that refers to it, and can be edited in each of them.
    const definitions = paths
      .map((path) => getStoredPath(model, [...path, '']))
      .filter(([first]) => first === model.id);
    const entities = paths.flatMap(([first = '']) => (first === model.id ? [] : first));
    const showing = getEntityIdsAffectedByDefinition(target, model, ...definitions);
    dispatch(autoExpandEntities([...new Set([...entities, ...showing])]));
  };
