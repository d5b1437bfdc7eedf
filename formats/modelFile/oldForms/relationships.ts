import type { RelationshipRecord } from '../../../model/relationship.ts';
import type { Extended } from '../../../model/field.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { isBlank, omit, pick, withChanges } from '../../../model/objects.ts';
import { mapRelationships } from '../../../modelling/relationships/mapRelationships.ts';

/**
 * Removes outdated lines from relationships between whole entities. Only the first versions stored such lines, later
 * ones have those that people draw.
 */
export const removeOldLines = (model: Model): Model =>
  mapRelationships(model, (relationship) =>
    relationship.level === 'entity' ? omit(relationship, ['quorvelanStyles']) : relationship,
  );

/** Relationships between whole entities had no container and no lists, and had outdated ends. */
export const fixRelationshipProperties = (model: Model): Model => {
  const entities = indexById(model.collections);

  return mapRelationships(model, (relationship) => {
    if (relationship.level !== 'entity') return relationship;

    const [parent, child] = [relationship.parentCollection, relationship.childCollection].map((id = '') =>
      entities.get(id),
    );
    const isInContainer = indexById(model.buckets).has(relationship.bucketId ?? '');
    const bucketId = parent?.bucketId || child?.bucketId || (isInContainer ? relationship.bucketId : undefined);
    const placed: Extended<RelationshipRecord> = bucketId ? relationship : omit(relationship, ['bucketId']);
    return withChanges(placed, {
      parentCollection: parent?.id ?? '',
      childCollection: child?.id ?? '',
      ...(bucketId && { bucketId }),
      parentField: relationship.parentField ?? [],
      childField: relationship.childField ?? [],
    });
  });
};

/** Properties in a block or a group of a relationship were once directly among its custom properties. */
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
