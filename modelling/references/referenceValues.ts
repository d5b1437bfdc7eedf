import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick } from '../../model/objects.ts';
import { getChildType, typeOf } from '../fieldTypes/fieldTypes.ts';
import type { Values } from '../items/defaults.ts';
import { dropPartSortKeys } from '../items/duplicate.ts';
import { getCompositeKeywords } from '../keys/fieldKeys.ts';
import { getDefinitionByReference } from '../navigation.ts';
import { createDefinitionsMap } from './definitions.ts';

/** The values that belong to a reference itself, and not to its definition. */
export const getReferenceProperties = (target: TargetConfigs, type: string, item: TreeItem): Values => {
  // An entity is referred to as the document that it describes.
  const fieldType = 'collectionName' in item ? (getChildType(target, 'document') ?? 'document') : type;
  const keywords = getReferenceDescriptors(target, fieldType).flatMap(({ fieldKeyword }) => fieldKeyword ?? []);

  return pick(item, ['compositeKey', ...getCompositeKeywords(item), ...keywords]);
};

export interface MergedReference {
  readonly mergedItem: Field & { readonly selfId: Id };
  readonly definition: Definition;
}

/** A reference together with what it refers to, as one field. So it is checked, and its keys are shown. */
export const mergeReferenceWithDefinition = ({
  target,
  model,
  reference,
  path,
}: {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly reference: Field;
  /** Where the walk is. A definition that stands on it contains itself, and is entered once only. */
  readonly path: IdPath;
}): MergedReference => {
  const id = reference.ref ?? reference.refIdPath?.at(-1) ?? '';
  const found = getDefinitionByReference(reference, model) ?? createDefinitionsMap(model).get(id) ?? { id, type: '' };
  const definition = dropPartSortKeys(path.includes(id) ? omit(found, ['properties']) : found);
  const { name, code, primaryKey, arrayItem, required = definition.required } = reference;
  const merged = {
    ...reference,
    ...definition,
    ...getReferenceProperties(target, typeOf(definition), reference),
    id: reference.id,
    name,
    code,
    primaryKey,
    arrayItem,
    required,
    selfId: reference.id,
  };

  return { mergedItem: takeCompositeKeysFrom(reference, merged), definition };
};

/** Which keys a field is part of is told by the reference: the definition may be used in several entities. */
const takeCompositeKeysFrom = <Item extends Field>(reference: Field, merged: Item): Item => {
  const keywords = [...new Set([...getCompositeKeywords(reference), ...getCompositeKeywords(merged)])].filter(Boolean);

  return keywords.length === 0
    ? merged
    : { ...omit(merged, keywords), ...pick(reference, keywords), compositeKey: keywords };
};

const getReferenceDescriptors = (target: TargetConfigs, type: string): readonly PropertyDescriptor[] =>
  getConfigStructureByItemAndCategory({ target, item: { type }, category: 'field', includeSystemTabs: false }).filter(
    ({ enableForReference }) => enableForReference,
  );
