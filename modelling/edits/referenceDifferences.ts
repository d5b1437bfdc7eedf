import type { Field, ReferenceDiff, ReferenceDiffEntry, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, omit } from '../../model/objects.ts';
import { isAddedInReference, resolveDiffOfTree } from '../../model/referenceDiff.ts';
import { findFieldById } from '../fieldIndex.ts';
import { getDefinitionByReferenceWithoutReferenceDiffResolving } from '../navigation.ts';
import { getParentEntityData, getRootExternalReferenceData } from '../owners.ts';
import { filterRedundantReferenceDiff, updateReferenceDiffByPath } from '../references/editDiff.ts';
import { getNotDuplicatedValues } from '../references/generateDiff.ts';
import { isExternalReference } from '../references/referenceKinds.ts';
import { changeItemAt } from './changeItemAt.ts';

/** A reference to a definition that another model or file keeps: an edit inside of it only counts there. */
export interface ChangedReference {
  readonly rootPath: IdPath;
  /** From below the definition down to the item whose children change. */
  readonly fieldPath: IdPath;
}

export const findChangedReference = (model: Model, path: IdPath): ChangedReference | undefined => {
  const { rootPath, fieldPath, isPolyglotReference } = getParentEntityData(model, path);
  if (isPolyglotReference) return { rootPath, fieldPath };

  // The search begins above the last id, and the item at the path may be the reference itself.
  const nearest = getRootExternalReferenceData(model, [...path, '']);
  return isExternalReference(nearest.entity)
    ? { rootPath: nearest.rootPath, fieldPath: path.slice(nearest.rootPath.length + 1) }
    : undefined;
};

/** Changes the children of an item inside of such a reference, and keeps in the reference where they now differ. */
export const changeInReference = (
  model: Model,
  { rootPath, fieldPath }: ChangedReference,
  changeParent: (parent: TreeItem) => TreeItem,
): Model =>
  changeItemAt(model, rootPath, (reference) => {
    const definition = getDefinitionByReferenceWithoutReferenceDiffResolving(reference, model);
    if (!definition) return reference;

    const findParent = (root: TreeItem): TreeItem | undefined =>
      fieldPath.length === 0 ? root : findFieldById(root, fieldPath.at(-1) ?? '');
    const { referenceDiff: difference = {} } = reference;
    const parent = findParent(resolveDiffOfTree(definition, difference));
    const changed = parent && changeParent(parent);
    if (!changed || changed === parent) return reference;

    const properties = compareChildren(changed.properties, findParent(definition)?.properties);
    const update = <Entry extends ReferenceDiff>(entry: Entry): Entry => ({ ...entry, properties });
    const referenceDiff = updateReferenceDiffByPath({ difference, path: fieldPath, definition, update });
    return filterRedundantReferenceDiff({ ...reference, referenceDiff });
  });

const compareChildren = (
  children: readonly Field[] = [],
  ofDefinition: readonly Field[] = [],
): readonly ReferenceDiffEntry[] => {
  const originals = indexById(ofDefinition);
  const kept = indexById(children);

  return [
    ...children.map((child) => {
      const original = originals.get(child.id);
      return original ? compareItems(child, original) : markAsAdded(child);
    }),
    ...ofDefinition.filter(({ id }) => !kept.has(id)).map(({ id }) => ({ id, referenceDiffDeleted: true })),
  ];
};

const compareItems = (item: Field, original: Field): ReferenceDiffEntry => {
  const values = getNotDuplicatedValues(omit(item, structuralKeys), omit(original, structuralKeys));
  const properties = item.properties && compareChildren(item.properties, original.properties);

  return { ...values, id: item.id, ...(!isBlank(properties) && { properties }) };
};

const structuralKeys = ['id', 'properties', 'definitions'];

/** An item that the definition doesn't have stands whole in the reference, and so does all below it. */
const markAsAdded = (field: Field): ReferenceDiffEntry => {
  const marked = isAddedInReference(field)
    ? field
    : { ...field, quorvelanMeta: { ...field.quorvelanMeta, referenceDiffField: true } };
  const properties = field.properties?.map(markAsAdded);

  return { ...(marked as ReferenceDiff), id: field.id, ...(properties && { properties }) };
};
