import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import type { SystemData } from '../../model/systemData.ts';
import {
  getChildValueTypes,
  getDefaultType,
  getFieldDefaultValuesByParentType,
  isArray,
  typeOf,
} from '../fieldTypes/fieldTypes.ts';
import { getParentEntityData } from '../owners.ts';
import { getHeldType } from '../typeMapping/findType.ts';
import { convertFieldToMatchParentDataType } from './convertRole.ts';
import { getArrayItem, getField, getReference, type NewField, type NewReference } from './newFields.ts';

/** A new child of a field, an entity or a block of definitions, with a type and a role that fit there. */
export const getNewField = ({
  parentField,
  target,
  type,
  data,
  ...field
}: Omit<NewField, 'type' | 'siblings'> & {
  readonly parentField: TreeItem;
  /** Without it, the parent's first choice is used. */
  readonly type?: string;
}): Field => {
  const parentType = typeOf(parentField);
  const subtype = typeof parentField.subtype === 'string' ? parentField.subtype : undefined;
  const fieldType = type ?? getChildValueTypes(target, parentType, subtype)[0] ?? getDefaultType(target);
  const values = { ...getFieldDefaultValuesByParentType(target, parentType, subtype), ...data };
  const request = { ...field, target, type: fieldType, data: values };

  return isArray(target, getHeldType(target, parentField))
    ? getArrayItem(request)
    : getField({ ...request, siblings: parentField.properties });
};

/** A new reference below a parent, in the role that the parent gives to its children. */
export const getNewReference = ({
  target,
  parentField,
  ...reference
}: Omit<NewReference, 'siblings'> & { readonly target: TargetConfigs; readonly parentField: TreeItem }): Field =>
  convertFieldToMatchParentDataType(
    target,
    parentField,
    getReference({ ...reference, siblings: parentField.properties }),
  );

/** The notes that a field needs below another parent. */
export const getNewFieldQuorvelanMeta = ({
  model,
  parentPath,
  field,
}: {
  readonly model: Model;
  readonly parentPath: IdPath;
  readonly field: Field;
}): SystemData => {
  const kept = omit(field.quorvelanMeta ?? {}, ['referenceDiffField', 'removedFromReferenceDiff']);

  return getParentEntityData(model, parentPath).isPolyglotReference ? { ...kept, referenceDiffField: true } : kept;
};
