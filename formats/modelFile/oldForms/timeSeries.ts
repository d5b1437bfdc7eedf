import { isRecord } from '../../../model/objects.ts';
import type { Model } from '../../../model/model.ts';
import { mapEntities } from './eachEntity.ts';

/** Imports from servers used to store the only row of a time series outside of its list. */
export const listTimeSeriesOptions = (model: Model): Model =>
  mapEntities(model, (entity) => {
    const { timeseriesOptions } = entity;
    return isRecord(timeseriesOptions) ? { ...entity, timeseriesOptions: [timeseriesOptions] } : entity;
  });
