import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { mapFields, mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getParentType } from '../../modelling/fieldTypes/fieldTypes.ts';

/**
 * In memory a field has the family of its type ("document") and the type itself ("object"). Files of the targets that
 * model JSON have the type in both places, where other programs read it.
 */
const adaptFieldOnSave: Readonly<Record<string, (field: Field) => Field>> = {
  JSON: (field) => {
    const { type, childType } = field;
    if (type === 'document') return withType(field, 'object');
    return type === 'numeric' ? withType(field, childType === 'integer' ? 'integer' : 'number') : field;
  },
  COUCHBASE: (field) => (field.type === 'document' ? withType(field, 'object') : field),
  // In this target, only the type for strings has the name of its family, and may be left out in memory.
  DYNAMODB: (field) => (field.type === 'string' && !field.childType ? { ...field, childType: 'string' } : field),
};

/** An entity, a view or a block of definitions in the form of its target's files. */
export const adaptItemOnSave = <Item extends TreeItem>(item: Item, appTarget: string): Item => {
  const adapt = adaptFieldOnSave[appTarget];
  return adapt ? mapFieldsBelow(item, adapt) : item;
};

/**
 * The model with its types as in memory. A field that only has a type stays as it is, since an older file may have such
 * fields.
 */
export const adaptModelOnOpen = (model: Model, target: TargetConfigs): Model =>
  Object.hasOwn(adaptFieldOnSave, model.appTarget)
    ? mapFields(model, (field) =>
        field.childType && plainNames.has(field.type) ? withType(field, getParentType(target, field.childType)) : field,
      )
    : model;

const plainNames: ReadonlySet<string> = new Set(['object', 'number', 'integer']);

const withType = (field: Field, type: string): Field => (type === field.type ? field : { ...field, type });
