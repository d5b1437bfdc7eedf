import type { TargetConfigs } from '../../../config/target.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { getCollectionsIdsThatModelDefinitionCanAffect } from '../../../modelling/references/usage.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { autoExpandEntities } from '../diagramViews/fitBoxes.ts';

/** Lets the boxes take the size of their content that show what stands at these paths. */
export const fitShowingEntities = (paths: readonly IdPath[]): Thunk =>
  function fitShowingEntitiesAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const target = getTarget(getState());
    dispatch(autoExpandEntities([...new Set(paths.flatMap((path) => getShowingEntities(target, model, path)))]));
  };

/** A definition is shown in every entity that refers to it. */
const getShowingEntities = (target: TargetConfigs, model: Model, path: IdPath): readonly Id[] =>
  path[0] === model.id ? getCollectionsIdsThatModelDefinitionCanAffect(target, model, path) : path.slice(0, 1);
