import { memoize } from '../../common/memoize.ts';
import type { Definitions } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { recordOrEmpty } from '../../model/objects.ts';

/** The ids of the fields that other files lack for now, and that something in the model has named. */
export const listMissingIds = ({ externalDefinitions }: Model): ReadonlySet<unknown> | undefined =>
  externalDefinitions && listMissing(externalDefinitions);

const listMissing = memoize(
  ({ properties = [] }: Definitions): ReadonlySet<unknown> =>
    new Set(properties.flatMap(({ quorvelanMeta }) => Object.values(recordOrEmpty(quorvelanMeta?.missingFields)))),
);
