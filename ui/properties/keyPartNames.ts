import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getItemById } from '../../modelling/fieldIndex.ts';
import { isArray, isDocument, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getFieldNameHelper } from '../../modelling/keys/keyFieldNames.ts';
import { resolveEntityReferenceDiff } from '../../modelling/references/polyglot.ts';
import type { KeyPart } from './keyLists.ts';
import { getEntityOfKeys, textOf, type Owner } from './owner.ts';

/** Whose fields a key is chosen from. A container's key is made of fields of all that is in it. */
export const getEntitiesOfKeys = (model: Model, owner: Owner, descriptor: PropertyDescriptor): readonly Id[] => {
  const { fieldKeyword: keyword = '', dataToLoad } = descriptor;
  const [id = ''] = owner.selected.path;
  if (dataToLoad === 'viewOn') return [indexById(model.views).get(id)?.viewOn ?? ''].filter(Boolean);

  return owner.selected.category === 'bucket'
    ? (model.collections ?? []).filter(({ bucketId }) => bucketId === id).map((entity) => entity.id)
    : [getEntityOfKeys(owner, keyword)].filter(Boolean);
};

/** How many fields the key can have. Some containers take as many from each of their entities. */
export const getMostParts = ({ templateOptions = {} }: PropertyDescriptor, entityCount: number): number => {
  const { maxFields, maxField = 0, countStrategy } = templateOptions;
  if (maxFields !== undefined) return maxFields;
  return maxField > 0 ? maxField * (countStrategy === 'byCollection' ? entityCount : 1) : Infinity;
};

/** No field stands for it: it was typed. */
export const isTyped = ({ id, values }: KeyPart): boolean => id === '' && typeof values['name'] === 'string';

interface NamedPart {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly entityIds: readonly Id[];
  readonly part: KeyPart;
  readonly descriptor: PropertyDescriptor;
  readonly nameOf: (item: TreeItem) => string;
}

/** A part of a key as the target writes it: "address.city", or "address.$**" in an index of all that is in there. */
export const getKeyPartName = ({ target, model, entityIds, part, descriptor, nameOf }: NamedPart): string => {
  if (isTyped(part)) return textOf(part.values['name']);

  const { divider = '.', front, ending, rootTemplate, entityName = true } = descriptor.templateOptions ?? {};
  const { path } = part.values;
  const entityId = (Array.isArray(path) ? textOf(path[0]) : '') || (entityIds[0] ?? '');
  const entity = getItemById(model, entityId);
  if (entity?.id === part.id) return rootTemplate ?? nameOf(entity);

  const getEnding = (field: TreeItem): string => {
    const type = typeOf(field);
    if (isDocument(target, type)) return ending?.document ?? '';
    return (isArray(target, type) ? ending?.array : ending?.default) ?? '';
  };
  const name = getFieldNameHelper({
    fields: entity && resolveEntityReferenceDiff({ model, reference: entity })?.properties,
    keyId: part.id,
    model,
    nameOf,
    divider,
    ...(ending && { ending: getEnding }),
  });
  if (!name) return '';
  const isWithEntity = descriptor.fieldType === 'bucketTagInput' && entityName && entity;
  return `${front ? divider : ''}${isWithEntity ? `${nameOf(entity)}${divider}` : ''}${name}`;
};
