import type { TargetConfigs } from '../../../config/target.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { isBlank, omit, pick, withChanges } from '../../../model/objects.ts';
import { mapRelationships } from '../../../modelling/relationships/mapRelationships.ts';

/** The first relationships between whole entities kept lines that were long gone. Later ones have those that people draw. */
export const forgetOldLines = (model: Model): Model =>
  mapRelationships(model, (relationship) =>
    relationship.level === 'entity' ? omit(relationship, ['quorvelanStyles']) : relationship,
  );

/** Relationships between whole entities had no container and no lists, and kept ends that were long gone. */
export const fixRelationshipProperties = (model: Model): Model => {
  const entities = indexById(model.collections);

  return mapRelationships(model, (relationship) => {
    if (relationship.level !== 'entity') return relationship;

    const [parent, child] = [relationship.parentCollection, relationship.childCollection].map((id = '') =>
      entities.get(id),
    );
    const isInContainer = indexById(model.buckets).has(relationship.bucketId ?? '');
    const bucketId = parent?.bucketId || child?.bucketId || (isInContainer ? relationship.bucketId : undefined);
    return withChanges(bucketId ? relationship : omit(relationship, ['bucketId']), {
      parentCollection: parent?.id ?? '',
      childCollection: child?.id ?? '',
      ...(bucketId && { bucketId }),
      parentField: relationship.parentField ?? [],
      childField: relationship.childField ?? [],
      properties: relationship['properties'] ?? [],
    });
  });
};

/** What stands in a block or a group of a relationship once stood flat among its custom properties. */
export const adaptRelationshipComplexCustomProperties = (model: Model, target: TargetConfigs): Model => {
  const holders = (target.dbLevelConfigJSON[1]?.structure[0]?.structure ?? []).filter(
    ({ fieldType }) => fieldType === 'block' || fieldType === 'group',
  );

  return mapRelationships(model, (original) =>
    holders.reduce((relationship, { fieldKeyword = '', fieldType, structure = [] }) => {
      const { customProperties = {} } = relationship;
      const keywords = structure.flatMap((descriptor) => descriptor.fieldKeyword ?? []);
      const values = pick(customProperties, keywords);
      if (isBlank(values)) return relationship;

      const row = { id: getNewGuid(), ...values };
      return {
        [fieldKeyword]: fieldType === 'group' ? [row] : row,
        ...relationship,
        customProperties: omit(customProperties, keywords),
      };
    }, original),
  );
};
