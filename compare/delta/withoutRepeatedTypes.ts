import type { TargetConfigs } from '../../config/target.ts';
import { listWrittenDialects } from '../../config/writtenDialect.ts';
import type { Versions } from '../../formats/delta/delta.ts';
import { nameTypes } from '../../formats/sql/writing/repeatedTypes.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapList, without } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { convertReferenceToAttribute } from '../../modelling/convert/references.ts';

/**
 * Both models with plain columns where the type of a table has the name of another table's. Only the whole models tell
 * that: a delta may have one of these tables, which would take or drop the type of the other.
 */
export const withoutRepeatedTypes = (target: TargetConfigs, models: Versions<Model>): Versions<Model> => {
  if (listWrittenDialects(target).length === 0) return models;
  const before = nameTypes(models.old);
  const now = nameTypes(models.new, before.owners);
  const dissolve = (model: Model, repeated: ReadonlySet<Id>): Model => {
    if (repeated.size === 0) return model;
    const replace = (field: Field): Field =>
      repeated.has(field.ref ?? '') ? convertReferenceToAttribute(target, field, model) : field;
    const change = (entity: Entity): Entity => {
      const { definitions, ...plain } = mapFieldsBelow(entity, replace);
      const properties = definitions?.properties && without(definitions.properties, ({ id }) => repeated.has(id));
      return { ...plain, ...(definitions && { definitions: { ...definitions, properties } }) } as Entity;
    };
    return { ...model, collections: mapList(model.collections ?? [], change) };
  };
  return { old: dissolve(models.old, before.repeated), new: dissolve(models.new, now.repeated) };
};
