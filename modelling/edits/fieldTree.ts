import type { Field, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getDefinitionByReference, getItemByPath, isReference } from '../navigation.ts';
import { getReferenceRootPath } from '../owners.ts';
import { changeItemAt } from './changeItemAt.ts';
import { changeInReference, findChangedReference } from './referenceDifferences.ts';

/** Where a new or moved field goes: below an item, before the child at the index. Last without one. */
export interface FieldPlace {
  readonly parentPath: IdPath;
  readonly index?: number | undefined;
}

/** As a child of the named item, in its place, or as its last sibling. */
export type Placing = 'add' | 'insert' | 'append';

export const findPlace = (model: Model, path: IdPath, placing: Placing): FieldPlace => {
  // An entity has no siblings that are fields.
  if (placing === 'add' || path.length === 1) return { parentPath: path };

  const ownPath = getReferenceRootPath(model, path);
  const parentPath = ownPath.slice(0, -1);
  const index = getChildren(model, parentPath).findIndex(({ id }) => id === ownPath.at(-1));
  return { parentPath, ...(placing === 'insert' && { index: Math.max(0, index) }) };
};

/** What holds the children that are shown at a path: for a reference, its definition. */
export const getParent = (model: Model, path: IdPath): TreeItem | undefined => {
  const item = getItemByPath(model, path);

  return item && isReference(item) ? getDefinitionByReference(item, model) : item;
};

export const getChildren = (model: Model, path: IdPath): readonly Field[] =>
  getParent(model, path)?.properties ?? noFields;

const noFields: readonly Field[] = [];

export const findChild = (model: Model, path: IdPath): Field | undefined =>
  indexById(getChildren(model, path.slice(0, -1))).get(path.at(-1) ?? '');

/** Changes the field at a path; whoever names a definition below a reference means the reference. */
export const changeField = (model: Model, path: IdPath, change: (field: Field) => Field): Model => {
  const ownPath = getReferenceRootPath(model, path);

  return changeChildren(model, ownPath.slice(0, -1), (children) => changeById(children, ownPath.at(-1) ?? '', change));
};

/**
 * Changes the children of the item at a path, wherever they are kept: in the item, in the definition that a reference
 * shows, or, when that belongs to another model or file, in what the reference has otherwise.
 */
export const changeChildren = (
  model: Model,
  path: IdPath,
  change: (children: readonly Field[]) => readonly Field[],
): Model => {
  const changeParent = <Item extends TreeItem>(parent: Item): Item => {
    const children = parent.properties ?? noFields;
    const changed = change(children);
    return changed === children ? parent : { ...parent, properties: changed };
  };
  const changedReference = findChangedReference(model, path);
  if (changedReference) return changeInReference(model, changedReference, changeParent);

  return changeItemAt(model, getHolderPath(model, path), changeParent);
};

/** A definition, named below a reference or by the reference itself, has its children where it is defined. */
const getHolderPath = (model: Model, path: IdPath): IdPath => {
  let holder = path;
  // Definitions of a damaged file may lead back to themselves.
  for (const passed = new Set<string>(); !passed.has(holder.join());) {
    passed.add(holder.join());
    const reference = [holder.slice(0, -1), holder].map((each) => getItemByPath(model, each)).find(isReference);
    holder = reference?.refIdPath ?? holder;
  }
  return holder;
};

export const insertFields = (model: Model, { parentPath, index }: FieldPlace, fields: readonly Field[]): Model =>
  changeChildren(model, parentPath, (children) => children.toSpliced(index ?? children.length, 0, ...fields));
