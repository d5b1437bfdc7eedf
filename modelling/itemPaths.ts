import type { TreeItem } from '../model/field.ts';
import type { IdPath } from '../model/ids.ts';
import { mapItemsByPath } from '../model/itemsOnPath.ts';
import type { Model } from '../model/model.ts';
import { getDefinitionByReference } from './navigation.ts';

/** The names on the way to a field, below its entity. Through a reference they go on inside the definition. */
export const getAllNamesOfFieldsFromPath = ({
  properties,
  path,
  model,
  isTechnical = false,
}: {
  readonly properties: readonly TreeItem[] | undefined;
  readonly path: IdPath;
  readonly model: Model;
  /** Prefers technical names. */
  readonly isTechnical?: boolean;
}): readonly string[] =>
  mapItemsByPath({
    properties,
    path,
    visit: ({ name = '', code }) => (isTechnical && code ? code : name),
    findDefinition: (reference) => getDefinitionByReference(reference, model),
  });

export const beginsWith = (path: IdPath, beginning: IdPath): boolean =>
  beginning.every((id, index) => id === path[index]);

export const isSamePath = (one: IdPath, other: IdPath): boolean =>
  one.length === other.length && one.every((id, index) => id === other[index]);
