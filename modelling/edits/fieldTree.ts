import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getItemByPath, isReference } from '../navigation.ts';
import { getReferenceRootPath } from '../owners.ts';
import { type ChangeAt, changeItemAt, changeItemsAt, getStoredPath } from './changeItemAt.ts';
import { withOwnDefinitionsOf } from '../references/polyglot.ts';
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
  if (placing === 'add' || path.length === 1) return { parentPath: getParentPath(model, path) };

  const ownPath = getReferenceRootPath(model, path);
  const parentPath = ownPath.slice(0, -1);
  const index = getChildren(model, parentPath).findIndex(({ id }) => id === ownPath.at(-1));
  return { parentPath, ...(placing === 'insert' && { index: Math.max(0, index) }) };
};

/** The item that holds the children shown at a path: for a reference, that is its definition. */
export const getParent = (model: Model, path: IdPath): TreeItem | undefined =>
  getItemByPath(model, getParentPath(model, path));

export const getChildren = (model: Model, path: IdPath): readonly Field[] =>
  getParent(model, path)?.properties ?? noFields;

const noFields: readonly Field[] = [];

export const findChild = (model: Model, path: IdPath): Field | undefined =>
  indexById(getChildren(model, path.slice(0, -1))).get(path.at(-1) ?? '');

/** Changes the field at a path. A path to a definition below a reference means the reference. */
export const changeField = (model: Model, path: IdPath, change: (field: Field) => Field): Model => {
  const ownPath = getReferenceRootPath(model, path);

  return changeChildren(model, ownPath.slice(0, -1), (children) => changeById(children, ownPath.at(-1) ?? '', change));
};

/** Changes many fields at once. One by one, each change would copy every list on the way to its field. */
export const changeFields = (model: Model, changes: readonly ChangeAt[]): Model => {
  const own = changes.map(({ path, change }) => ({ path: getReferenceRootPath(model, path), change }));
  const isAlone = ({ path }: ChangeAt): boolean => changes.length === 1 || isInForeignContent(model, path.slice(0, -1));
  const together = changeItemsAt(
    model,
    own.filter((each) => !isAlone(each)),
  );

  return own
    .filter(isAlone)
    .reduce((changed, { path, change }) => changeField(changed, path, (field) => change(field) as Field), together);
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
  const holderPath = getHolderPath(model, path);
  const changedReference = findChangedReference(model, holderPath);
  if (!changedReference) return changeItemAt(model, holderPath, changeParent);

  const { fieldPath } = changedReference;
  const rootPath = getFirstReferencePath(model, changedReference.rootPath);
  const entity = indexById(model.collections).get(rootPath[0] ?? '');
  const changeReference = <Item extends TreeItem>(reference: Item): Item =>
    changeInReference(withOwnDefinitionsOf(model, reference, entity), { reference, fieldPath }, changeParent);
  return (rootPath.length === 1 ? changeItemAt : changeField)(model, rootPath, changeReference);
};

/** The path of the first of several references that lead to each other. The others store no differences for it. */
const getFirstReferencePath = (model: Model, path: IdPath): IdPath => {
  const above = getReferenceRootPath(model, path);
  return above === path ? path : getFirstReferencePath(model, above);
};

/** The beginning of the paths of an item's children. The children of a reference are shown below its definition. */
export const getParentPath = (model: Model, path: IdPath): IdPath => {
  let holder = path;
  // Definitions of a damaged file may lead back to themselves.
  for (const passed = new Set<Id>(); ;) {
    const item = getItemByPath(model, holder);
    if (!item || !isReference(item) || passed.has(item.id)) return holder;

    passed.add(item.id);
    holder = [...holder, item.ref ?? ''];
  }
};

/** Where the children are kept that are shown at a path. */
const getHolderPath = (model: Model, path: IdPath): IdPath =>
  getStoredPath(model, [...getParentPath(model, path), '']).slice(0, -1);

/** Whether the children at a path belong to another model or file, and changes to them are stored in the reference. */
export const isInForeignContent = (model: Model, parentPath: IdPath): boolean =>
  findChangedReference(model, getHolderPath(model, parentPath)) !== undefined;

export const insertFields = (model: Model, { parentPath, index }: FieldPlace, fields: readonly Field[]): Model =>
  changeChildren(model, parentPath, (children) => children.toSpliced(index ?? children.length, 0, ...fields));
