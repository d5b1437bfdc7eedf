import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { type KeyRow, mapKeyRows } from '../keys/keyLinks.ts';
import { getOriginId } from './links.ts';
import { findDefinition, type FindPlace, findInside } from './places.ts';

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
    // Keys name fields by their ids alone, also those that a reference shows.
    const place = findInside(former, { item: definition, path: [definition.id] }, row.keyId ?? '');
    const keyId = place && find(place.path)?.item.id;
    return keyId && keyId !== row.keyId ? { ...row, keyId } : row;
  };
  const item = { ...object.referenceDiff, id: object.id } as TreeItem;
  const led = mapKeyRows({ target, item, category: 'collection', change });
  return led === item ? object : { ...object, referenceDiff: omit(led, ['id']) };
};
