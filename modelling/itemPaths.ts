import type { TreeItem } from '../model/field.ts';
import type { IdPath } from '../model/ids.ts';
import { mapItemsByPath } from '../model/itemsOnPath.ts';
import type { Model } from '../model/model.ts';
import { getDefinitionByReference } from './navigation.ts';

/** The names along the path of a field, below its entity. Below a reference, the path goes on in the definition. */
export const getAllNamesOfFieldsFromPath = ({
  properties,
  path,
  model,
  isTechnical = false,
}: {
  readonly properties: readonly TreeItem[] | undefined;
  readonly path: IdPath;
  readonly model: Model;
  /** Uses technical names where there are any. */
  readonly isTechnical?: boolean;
}): readonly string[] =>
  mapItemsByPath({
    properties,
    path,
    visit: ({ name = '', code }) => (isTechnical && code ? code : name),
    findDefinition: (reference) => getDefinitionByReference(reference, model, 'shown'),
  });

export const beginsWith = (path: IdPath, beginning: IdPath): boolean =>
  beginning.every((id, index) => id === path[index]);

export const isSamePath = (one: IdPath, other: IdPath): boolean =>
  one.length === other.length && one.every((id, index) => id === other[index]);
