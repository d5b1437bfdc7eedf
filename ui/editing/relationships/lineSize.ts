import { checkFeature } from '../../../config/features/features.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import type { WindowState } from '../../store/state.ts';
import { getTarget } from '../../store/targets.ts';

/** Between the nodes of a graph, lines begin as thick as the person wants them. */
export const getLineSize = (state: WindowState): Pick<RelationshipRecord, 'lineSize'> => {
  const { defaultLineThickness: lineSize } = state.options.general;
  return checkFeature(getTarget(state), 'graphDB') && lineSize !== undefined ? { lineSize } : {};
};

/** Gives that size to the relationships of a model that the open one doesn't have yet. */
export const withNewLineSizes = (state: WindowState, model: Model): Model => {
  const size = getLineSize(state);
  const known = indexById(state.mainModel.relationships);
  const { relationships } = model;
  if (size.lineSize === undefined || !relationships) return model;
  return {
    ...model,
    relationships: mapList(relationships, (each) => (known.has(each.id) ? each : { ...each, ...size })),
  };
};
