import type { Container } from '../../../../../model/container.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { omit } from '../../../../../model/objects.ts';
import { getNameInDatabase } from '../../../../../modelling/items/idToNames.ts';
import { type Delta, mapObjects } from '../../../../delta/delta.ts';

/**
 * Restores the old spelling of schemas that differ only in case. For databases that can't rename a schema: otherwise
 * all objects in it would move and lose their rights.
 */
export const restoreSchemaSpelling = (delta: Delta): Delta => {
  const before = indexById(delta.old.buckets);
  const restoreSpelling = (bucket: Container): Container => {
    const old = getNameInDatabase(before.get(bucket.id) ?? {});
    const name = getNameInDatabase(bucket);
    return old !== name && old.toLowerCase() === name.toLowerCase() ? { ...omit(bucket, ['code']), name: old } : bucket;
  };
  return mapObjects(delta, 'new', { containers: restoreSpelling });
};
