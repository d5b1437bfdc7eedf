import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { textOrEmpty } from '../../model/objects.ts';
import { getItemById } from '../fieldIndex.ts';
import { isArray, isDocument, typeOf } from '../fieldTypes/fieldTypes.ts';
import { getFieldNameHelper } from '../keys/keyFieldNames.ts';
import { resolveEntityReferenceDiff } from '../references/polyglot.ts';

/** One of the fields that make up a key, an index or an end of a relationship. */
export interface KeyPart {
  /** The field. */
  readonly id: string;
  readonly values: Readonly<Record<string, unknown>>;
}

export const getFieldId = ({ keyId, path }: KeyPart['values']): string =>
  textOrEmpty(keyId) || textOrEmpty(Array.isArray(path) ? path.at(-1) : '');

/** Whether the part was typed, and names no field of the model. */
export const isTyped = ({ id, values }: KeyPart): boolean => id === '' && typeof values['name'] === 'string';

interface NamedPart {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly entityIds: readonly Id[];
  readonly part: KeyPart;
  readonly descriptor: PropertyDescriptor;
  readonly nameOf: (item: TreeItem) => string;
}

/**
 * The name of a key's part as the target writes it: "address.city", or "address.$**" in an index of everything in that
 * field.
 */
export const getKeyPartName = ({ target, model, entityIds, part, descriptor, nameOf }: NamedPart): string => {
  if (isTyped(part)) return textOrEmpty(part.values['name']);

  const { divider = '.', front, ending, rootTemplate, entityName = true } = descriptor.templateOptions ?? {};
  const { path } = part.values;
  const entityId = (Array.isArray(path) ? textOrEmpty(path[0]) : '') || (entityIds[0] ?? '');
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
    path: Array.isArray(path) ? path.map(String) : undefined,
    model,
    nameOf,
    divider,
    ...(ending && { ending: getEnding }),
  });
  if (!name) return '';
  const isWithEntity = descriptor.fieldType === 'bucketTagInput' && entityName && entity;
  return `${front ? divider : ''}${isWithEntity ? `${nameOf(entity)}${divider}` : ''}${name}`;
};
