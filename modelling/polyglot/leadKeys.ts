import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { indexFields } from '../fieldIndex.ts';
import { type KeyRow, mapKeyRows } from '../keys/keyLinks.ts';
import { getDefinitionByReferenceWithoutReferenceDiffResolving, isReference } from '../navigation.ts';
import { getOriginId } from './links.ts';
import { findDefinition, type FindPlace, type Place } from './places.ts';

interface Leading {
  readonly target: TargetConfigs;
  /** The model before its source changed. */
  readonly former: Model;
  readonly find: FindPlace;
}

/** Keys and indexes that a derived entity has of its own name the fields that the source has now. */
export const leadKeys = ({ target, former, find }: Leading, object: TreeItem): TreeItem => {
  const definition = findDefinition(former, getOriginId(object));
  if (definition?.definitionEntityType !== 'collection' || !object.referenceDiff) return object;

  const change = (row: KeyRow): KeyRow => {
    const path = findPathById(former, { item: definition, path: [definition.id] }, row.keyId ?? '');
    const keyId = path && find(path)?.item.id;
    return keyId && keyId !== row.keyId ? { ...row, keyId } : row;
  };
  const item = { ...object.referenceDiff, id: object.id } as TreeItem;
  const led = mapKeyRows({ target, item, category: 'collection', change });
  return led === item ? object : { ...object, referenceDiff: omit(led, ['id']) };
};

/** Keys name fields by their ids alone, also those that a reference shows. */
const findPathById = (model: Model, { item, path }: Place, id: Id): IdPath | undefined => {
  const found = indexFields(item).get(id);
  if (found) return [...path, ...found.path.slice(1)];

  for (const { field, path: below } of indexFields(item).values()) {
    const shown = isReference(field) && getDefinitionByReferenceWithoutReferenceDiffResolving(field, model);
    if (!shown || path.includes(shown.id)) continue;
    const inside = findPathById(model, { item: shown, path: [...path, ...below.slice(1), shown.id] }, id);
    if (inside) return inside;
  }
  return undefined;
};
