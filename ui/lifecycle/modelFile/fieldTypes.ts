import type { TargetConfigs } from '../../../config/target.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import { getParentType } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { mapFields, mapFieldsBelow } from './mapFields.ts';

/**
 * In memory a field names the family of its type ("document") and the type itself ("object"). Files of the targets that
 * model JSON hold the type in both places, as other tools read it there.
 */
const plainTypes: Readonly<Record<string, (field: Field) => string | undefined>> = {
  JSON: ({ type, childType }) => {
    if (type === 'document') return 'object';
    if (type === 'numeric') return childType === 'integer' ? 'integer' : 'number';
    return undefined;
  },
  COUCHBASE: ({ type }) => (type === 'document' ? 'object' : undefined),
};

/** An entity, a view or a block of definitions as a file of its target has it. */
export const adaptItemOnSave = <Item extends TreeItem>(item: Item, appTarget: string): Item => {
  const getPlainType = plainTypes[appTarget];
  return getPlainType ? mapFieldsBelow(item, (field) => withType(field, getPlainType(field))) : item;
};

/** The other way. A field that only says what type it is stays so: that is what an older file may hold. */
export const adaptModelOnOpen = (model: Model, target: TargetConfigs): Model =>
  Object.hasOwn(plainTypes, model.appTarget)
    ? mapFields(model, (field) =>
        field.childType && plainNames.has(field.type) ? withType(field, getParentType(target, field.childType)) : field,
      )
    : model;

const plainNames: ReadonlySet<string> = new Set(['object', 'number', 'integer']);

const withType = (field: Field, type: string | undefined): Field =>
  type === undefined || type === field.type ? field : { ...field, type };
