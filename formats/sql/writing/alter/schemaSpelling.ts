import type { Container } from '../../../../model/container.ts';
import { indexById } from '../../../../model/indexById.ts';
import { mapList } from '../../../../model/lists.ts';
import { omit } from '../../../../model/objects.ts';
import { getNameInDatabase } from '../../../../modelling/items/idToNames.ts';
import type { Delta } from '../../../delta/delta.ts';

/** For databases that can't rename a schema. A name in another case isn't worth that all in it moves and loses its rights. */
export const keepSchemaSpelling = (delta: Delta): Delta => {
  const before = indexById(delta.old.buckets);
  const keep = (bucket: Container): Container => {
    const old = getNameInDatabase(before.get(bucket.id) ?? {});
    const name = getNameInDatabase(bucket);
    return old !== name && old.toLowerCase() === name.toLowerCase() ? { ...omit(bucket, ['code']), name: old } : bucket;
  };
  return {
    ...delta,
    new: { ...delta.new, buckets: mapList(delta.new.buckets ?? [], keep) },
    containers: { ...delta.containers, new: mapList(delta.containers.new, keep) },
  };
};
