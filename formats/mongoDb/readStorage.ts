import { getNewGuid } from '../../model/ids.ts';
import { isRecord, pick } from '../../model/objects.ts';
import type { FieldDraft, Values } from '../drafts/draft.ts';
import { bucketOptions } from './writeCollection.ts';

/** Reads from the options of a collection how it is stored: within a limit, or as a time series. */
export const readStorage = (options: Values, fields: readonly FieldDraft[]): Values => ({
  ...(options['capped'] === true && pick(options, ['capped', 'size', 'max'])),
  ...readTimeSeries(options, fields),
});

const readTimeSeries = ({ timeseries, expireAfterSeconds }: Values, fields: readonly FieldDraft[]): Values => {
  if (!isRecord(timeseries)) return {};

  const listKey = (keyword: string) =>
    fields.filter(({ name }) => name === timeseries[keyword]).map(({ id }) => ({ keyId: id }));
  const row = {
    id: getNewGuid(),
    timeField: listKey('timeField'),
    metaField: listKey('metaField'),
    // The pane has no words for buckets of one's own, but without them a script would create others.
    ...pick(timeseries, timeseries['granularity'] === undefined ? bucketOptions : ['granularity']),
    ...(typeof expireAfterSeconds === 'number' && { expireAfterSeconds }),
  };
  return { timeseries: true, timeseriesOptions: [row] };
};
