/*
 * Replaces the names in a container's key settings by paths of field ids. The properties of type
 * `bucketTagInput` are handled one after another, each on the container that the previous step
 * returned. Their parts are looked up in the given entities, whose order decides which field is
 * taken when several have the name.
 */
import {
  getPropertyConfig,
  getStructurePathsByFieldType,
  mapPropertyByStructurePaths,
} from '../../config/descriptors/search.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import { getNewGuid } from '../../model/ids.ts';
import { isRecord, textOf } from '../../model/objects.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { findFieldByName } from '../../modelling/names/nameLookups.ts';
import { getDescriptors } from '../sql/toModel/fitValues.ts';

/** Finds the fields of a container's keys, which a plugin only names. A key without such a field stays as it is. */
export const findContainerKeys = (
  target: TargetConfigs,
  container: Container,
  entities: readonly Entity[],
): Container => {
  const descriptors = getDescriptors(target, 'bucket');
  const findKeys = (part: unknown, isForEach: boolean): readonly object[] => {
    const { name, entityName, ...details }: Readonly<Record<string, unknown>> = isRecord(part) ? part : { name: part };
    // A part with a path needs no lookup. Its own id, if it has one, replaces the new one, because
    // `details` is spread last.
    if (details['path']) return [{ id: getNewGuid(), ...details }];

    // Without an `entityName` every entity is searched, and each gives one path at most.
    const paths = entities.flatMap((entity) => {
      const isMeant = !entityName || entityName === entity.collectionName || entityName === entity.code;
      const field = isMeant ? findFieldByName(entity.properties, textOf(name) ?? '') : undefined;
      return field ? [indexFields(entity).get(field.id)?.path] : [];
    });
    // With `byCollection`, a name found in two entities becomes two keys, otherwise one for the
    // first entity.
    const keys = (isForEach ? paths : paths.slice(0, 1)).map((path) => ({ ...details, id: getNewGuid(), path }));
    return keys.length > 0 ? keys : [{ ...details, id: getNewGuid(), name }];
  };

  return getStructurePathsByFieldType(descriptors, ['bucketTagInput']).reduce((changed, path) => {
    const isForEach = getPropertyConfig(descriptors, path)?.templateOptions?.countStrategy === 'byCollection';
    return mapPropertyByStructurePaths(changed, path, (parts) =>
      [parts ?? []].flat().flatMap((part: unknown) => findKeys(part, isForEach)),
    );
  }, container);
};
