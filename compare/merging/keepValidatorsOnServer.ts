import { isEqual } from '../../common/records.ts';
import type { Entity } from '../../model/entity.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { withNote } from '../../model/systemData.ts';
import type { Comparison } from '../visual/comparison.ts';

/**
 * What the validator on a server says comes from the side that has read it since the common version. With an older
 * reading, the merged model's script would undo what was changed there.
 */
export const keepValidatorsOnServer = (
  model: Model,
  { left, right, base }: Pick<Comparison, 'left' | 'right' | 'base'>,
): Model => {
  const keepLatest = (entity: Entity): Entity => {
    const [own, other, before] = [left, right, base].map(
      (side) => indexById(side?.model.collections).get(entity.id)?.quorvelanMeta?.validatorOnServer,
    );
    const validatorOnServer = own && (!other || isEqual(other, before)) ? own : other;
    return !validatorOnServer || isEqual(entity.quorvelanMeta?.validatorOnServer, validatorOnServer)
      ? entity
      : withNote(entity, 'validatorOnServer', validatorOnServer);
  };
  return withChanges(model, { ...(model.collections && { collections: mapList(model.collections, keepLatest) }) });
};
