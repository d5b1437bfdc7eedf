import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { indexFields } from '../fieldIndex.ts';
import { type KeyRow, mapKeyRows } from '../keys/keyLinks.ts';
import { getDefinitionByReferenceWithoutReferenceDiffResolving, isReference } from '../navigation.ts';
import { getOriginId } from './links.ts';
import { findDefinition, type FindPlace, indexPlaces, type Place } from './places.ts';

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

/** Keys name fields by their ids alone, also those that a reference shows. Definitions may refer to each other in circles. */
const findPathById = (model: Model, root: Place, id: Id): IdPath | undefined => {
  // Fields that were added here aren't in any.
  if (!indexPlaces(model).has(id)) return undefined;

  const places = [root];
  const passed = new Set<Id>();
  for (const { item, path } of places) {
    const fields = indexFields(item);
    const found = fields.get(id);
    if (found) return [...path, ...found.path.slice(1)];

    for (const { field, path: below } of fields.values()) {
      const shown = isReference(field) && getDefinitionByReferenceWithoutReferenceDiffResolving(field, model);
      if (!shown || passed.has(shown.id)) continue;
      passed.add(shown.id);
      places.push({ item: shown, path: [...path, ...below.slice(1), shown.id] });
    }
  }
  return undefined;
};
