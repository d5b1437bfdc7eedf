/*
 * Turns names that were read from a file into the ids that the model stores. Lookups from name to
 * id are built once per model, and the returned function then converts one field at a time, guided
 * by the property descriptors of its type. Containers are replaced first, among the field's own
 * properties, then definitions, also inside nested blocks and groups. Fields are copied, not
 * changed in place.
 */
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isRecord, omit } from '../../model/objects.ts';
import { isReference } from '../navigation.ts';

/**
 * Replaces names by ids in properties that store the id of a container or of a model definition, since a file can only
 * contain the name. The name of an unknown container is removed, that of an unknown definition stays.
 */
export const handleSelectHashedPropertyOnField = (target: TargetConfigs, model: Model): ((field: Field) => Field) => {
  const definitions = model.definitions?.properties;
  // If two containers have the same name, the last one's id wins.
  const containerIds = new Map<unknown, Id>(model.buckets?.map(({ name, id }) => [name, id]));
  const definitionIds = new Map<unknown, Id>(definitions?.map(({ name, id }) => [name, id]));

  return (field) => {
    // A reference gets the descriptors of the definition it points to, or its own if that isn't
    // found. Of these, only the ones enabled for references remain.
    const item = (isReference(field) && indexById(definitions).get(field.ref ?? '')) || field;
    const descriptors = getConfigStructureByItemAndCategory({
      target,
      item,
      category: 'field',
      includeSystemTabs: false,
    }).filter(({ enableForReference }) => enableForReference || !isReference(field));

    const withContainers = descriptors.reduce((changed, { fieldType, template, fieldKeyword = '' }) => {
      if (fieldType !== 'selecthashed' || template !== 'containers' || !getProperty(field, fieldKeyword))
        return changed;
      // The name is read from the original field, not from the copy, so a second descriptor with
      // the same keyword doesn't take the new id for an unknown name and remove it. With a bucket
      // { id: 'b1', name: 'shop' }, "shop" becomes "b1", and "gone" is omitted.
      const id = containerIds.get(getProperty(field, fieldKeyword));
      return id ? { ...changed, [fieldKeyword]: id } : omit(changed, [fieldKeyword]);
    }, field);
    return withDefinitionIds(withContainers, descriptors, definitionIds);
  };
};

const withDefinitionIds = <Values extends Readonly<Record<string, unknown>>>(
  values: Values,
  descriptors: readonly PropertyDescriptor[],
  ids: ReadonlyMap<unknown, Id>,
): Values =>
  descriptors.reduce((changed, { fieldType, template, fieldKeyword = '', structure = [] }) => {
    const value = changed[fieldKeyword];
    // Rows that aren't objects are returned as they are, so malformed blocks and groups pass
    // through.
    const below = (row: unknown): unknown => (isRecord(row) ? withDefinitionIds(row, structure, ids) : row);
    if (!value) return changed;
    if (fieldType === 'block') return { ...changed, [fieldKeyword]: below(value) };
    if (fieldType === 'group' && Array.isArray(value)) return { ...changed, [fieldKeyword]: value.map(below) };

    const id = fieldType === 'selecthashed' && template === 'definitions' ? ids.get(value) : undefined;
    return id ? { ...changed, [fieldKeyword]: id } : changed;
  }, values);
