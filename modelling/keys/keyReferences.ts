import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, omit, pick } from '../../model/objects.ts';
import { mapProperties } from '../../model/treeWalks.ts';
import { getPropertyKeyDefaultData, getTypesForPropertyKey } from '../entities/indexes.ts';
import { findFieldById } from '../fieldIndex.ts';
import { findEntityIdByNames, findFieldByName } from '../names/nameLookups.ts';
import { setCompositeField } from './fieldKeys.ts';
import type { KeyRow } from './keyLinks.ts';

/** A part of a key as a script or a database names it: the field's dotted name alone, or more about it. */
export type KeyReference =
  | string
  | {
      readonly name?: string;
      readonly keyId?: Id;
      /** The field may be another entity's. */
      readonly entityName?: string;
      readonly containerName?: string;
      readonly [property: string]: unknown;
    };

export interface ResolvedKey {
  /** For the list of the key's parts. */
  readonly key: KeyRow;
  /** The entity that has the field, which knows now that it is part of the key. */
  readonly entity: Entity;
}

/** Finds the field that a part of a key names, and says so on the field. Nothing when there is no such field. */
export const handleReferenceItem = ({
  target,
  model,
  entity,
  reference,
  fieldKeyword,
  parentFieldKeyword,
  isCompositeKey = false,
  setPrimaryKey = true,
}: {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly entity: Entity;
  readonly reference: KeyReference;
  /** The list that the part is in, and the group that the list is in. */
  readonly fieldKeyword: string;
  readonly parentFieldKeyword?: string;
  readonly isCompositeKey?: boolean;
  /** A field of a composite key counts as a primary key, unless this says otherwise. */
  readonly setPrimaryKey?: boolean;
}): ResolvedKey | undefined => {
  const found = findField(model, entity, reference, fieldKeyword);
  if (!found) return undefined;

  const { owner, field } = found;
  const types = getTypesForPropertyKey({ target, fieldKeyword, parentFieldKeyword });
  const allowed = isRecord(types) ? Object.keys(types) : ['type'];
  const given = typeof reference === 'string' ? {} : pick(omit(reference, ['name']), allowed);
  const key = { ...getPropertyKeyDefaultData(field.id, types), ...given };
  if (!isCompositeKey) return { key, entity: owner };

  const marked = markField(target, field, { fieldKeyword, setPrimaryKey });
  const properties = mapProperties(owner.properties, (each) => (each === field ? marked : each));
  return { key, entity: { ...owner, properties } };
};

const findField = (
  model: Model,
  entity: Entity,
  reference: KeyReference,
  fieldKeyword: string,
): { readonly owner: Entity; readonly field: Field } | undefined => {
  const { name, keyId, entityName, containerName, ...others } =
    typeof reference === 'string' ? { name: reference } : reference;
  const path = name ?? String(Reflect.get(others, fieldKeyword) ?? '');
  const own = findFieldByName(entity.properties, path) ?? (keyId && findFieldById(entity, keyId));
  if (own) return { owner: entity, field: own };

  const otherId = entityName && findEntityIdByNames(model, containerName ? [containerName, entityName] : [entityName]);
  const owner = otherId ? indexById(model.collections).get(otherId) : undefined;
  const field = findFieldByName(owner?.properties, path);
  return owner && field && { owner, field };
};

const markField = (
  target: TargetConfigs,
  field: Field,
  { fieldKeyword, setPrimaryKey }: { readonly fieldKeyword: string; readonly setPrimaryKey: boolean },
): Field => {
  const marked = setCompositeField({ target, field, fieldKeyword, value: true });
  if (!setPrimaryKey) return marked;

  const properties = getConfigStructureByItemAndCategory({ target, item: field, category: 'field' });
  const canBeRequired = properties.some((property) => property.fieldKeyword === 'required');
  return { ...marked, primaryKey: true, ...(canBeRequired && { required: true }) };
};
