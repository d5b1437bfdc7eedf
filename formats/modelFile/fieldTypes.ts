import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { mapFields, mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getParentType } from '../../modelling/fieldTypes/fieldTypes.ts';

/**
 * In memory a field names the family of its type ("document") and the type itself ("object"). Files of the targets that
 * model JSON hold the type in both places, as other tools read it there.
 */
const adaptFieldOnSave: Readonly<Record<string, (field: Field) => Field>> = {
  JSON: (field) => {
    const { type, childType } = field;
    if (type === 'document') return withType(field, 'object');
    return type === 'numeric' ? withType(field, childType === 'integer' ? 'integer' : 'number') : field;
  },
  COUCHBASE: (field) => (field.type === 'document' ? withType(field, 'object') : field),
  // Of this target's types only that of strings has the name of its family, and may be left out in memory.
  DYNAMODB: (field) => (field.type === 'string' && !field.childType ? { ...field, childType: 'string' } : field),
};

/** An entity, a view or a block of definitions as a file of its target has it. */
export const adaptItemOnSave = <Item extends TreeItem>(item: Item, appTarget: string): Item => {
  const adapt = adaptFieldOnSave[appTarget];
  return adapt ? mapFieldsBelow(item, adapt) : item;
};

/** The other way. A field that only says what type it is stays so: that is what an older file may hold. */
export const adaptModelOnOpen = (model: Model, target: TargetConfigs): Model =>
  Object.hasOwn(adaptFieldOnSave, model.appTarget)
    ? mapFields(model, (field) =>
        field.childType && plainNames.has(field.type) ? withType(field, getParentType(target, field.childType)) : field,
      )
    : model;

const plainNames: ReadonlySet<string> = new Set(['object', 'number', 'integer']);

const withType = (field: Field, type: string): Field => (type === field.type ? field : { ...field, type });
