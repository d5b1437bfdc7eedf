import { isEqual, mapValues } from '../../common/records.ts';
import type { Field, ReferenceDiff, ReferenceDiffEntry, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, isRecord, omit } from '../../model/objects.ts';
import { contentKeys } from '../../model/propertyRoles.ts';
import { isAddedInReference, resolveDiff, resolveDiffOfTree } from '../../model/referenceDiff.ts';
import { type ChangeItem, mapProperties, mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { findFieldById } from '../fieldIndex.ts';
import { getDefinitionByReference, getModelDefinitionReferenceDiff, isReference } from '../navigation.ts';
import { getRootExternalReferenceData } from '../owners.ts';
import { filterRedundantReferenceDiff, updateReferenceDiffByPath } from '../references/editDiff.ts';
import { getNotDuplicatedValues } from '../references/differentValues.ts';
import { isForeignReference, marksShownFields } from '../references/referenceKinds.ts';

/** A reference to a definition of another model or file. An edit inside of it is stored in the reference. */
export interface ChangedReference {
  readonly rootPath: IdPath;
  /** The ids from below the definition down to the item whose children change. */
  readonly fieldPath: IdPath;
}

/**
 * @param path of the item that holds the children, as it is stored: for a reference, this leads through its definition
 */
export const findChangedReference = (model: Model, path: IdPath): ChangedReference | undefined => {
  // The search begins above the last id, and the item at the path may be the reference itself.
  const { entity, rootPath } = getRootExternalReferenceData(model, [...path, '']);

  return isForeignReference(entity, model) ? { rootPath, fieldPath: path.slice(rootPath.length + 1) } : undefined;
};

/**
 * Changes the children of an item that such a reference shows, and stores in the reference how they differ from the
 * definition. The change also gets the definitions on the way to the item, since one may refer to another.
 */
export const changeInReference = <Reference extends TreeItem>(
  model: Model,
  { reference, fieldPath }: { readonly reference: Reference; readonly fieldPath: IdPath },
  changeParent: (parent: TreeItem, through: readonly TreeItem[]) => TreeItem,
  passed: readonly TreeItem[] = [],
): Reference => {
  const definition = getDefinitionByReference(reference, model, 'stored');
  // Definitions of a damaged file may lead back to themselves.
  if (!definition || passed.includes(definition)) return reference;

  const through = [...passed, definition];
  const parentId = fieldPath.at(-1) ?? '';
  const findParent = (root: TreeItem): TreeItem | undefined =>
    fieldPath.length === 0
      ? root
      : root.definitions?.id === parentId
        ? root.definitions
        : findFieldById(root, parentId);
  // The model's own differences for a definition hold only as long as the reference has none itself.
  const isModelDefinition = indexById(model.definitions?.properties).has(reference.id);
  const shared = isModelDefinition ? undefined : getModelDefinitionReferenceDiff(model, definition);
  const difference = reference.referenceDiff ?? shared ?? {};
  if (isReference(definition)) {
    // A definition that refers to another one is shown here with its own differences.
    const shown = resolveDiff(definition, difference);
    const changed = changeInReference(model, { reference: shown, fieldPath }, changeParent, through);
    const { referenceDiff: inside } = changed;
    const referenceDiff = { ...omit(difference, ['referenceDiff']), ...(inside && { referenceDiff: inside }) };
    return changed === shown ? reference : filterRedundantReferenceDiff({ ...reference, referenceDiff });
  }
  const parent = findParent(resolveDiffOfTree(definition, difference));
  const changed = parent && changeParent(parent, through);
  if (!changed || changed === parent) return reference;

  // A field that was moved here is stored as a whole. In its old place, the definition's field is marked as deleted.
  const original = findAtPath(definition, fieldPath);
  const properties = compareChildren(changed.properties, original?.properties);
  const update = <Entry extends ReferenceDiff>(entry: Entry): Entry => ({ ...entry, properties });
  const referenceDiff = updateReferenceDiffByPath({ difference, path: fieldPath, definition, update });
  const result = filterRedundantReferenceDiff({ ...reference, referenceDiff });
  return shared && isEqual(result.referenceDiff, shared) ? omit<Reference>(result, ['referenceDiff']) : result;
};

const findAtPath = (root: TreeItem, path: IdPath): TreeItem | undefined =>
  path.reduce<TreeItem | undefined>(
    (item, id) => (item?.definitions?.id === id ? item.definitions : indexById(item?.properties).get(id)),
    root,
  );

/** Changes the fields of a tree that can carry marks: its own, and those that it shows of a definition. */
export const mapMarkableFields = <Owner extends TreeItem>(model: Model, owner: Owner, change: ChangeItem): Owner =>
  mapPropertiesWithDefinitions(owner, (item, place) => {
    const reference = item.id === owner.id ? item : change(item, place);
    if (!marksShownFields(reference, model)) return reference;

    const { definitions } = getDefinitionByReference(reference, model, 'stored') ?? {};
    return (definitions?.properties?.length ? [[], [definitions.id]] : [[]]).reduce(
      (changed, fieldPath) =>
        changeInReference(model, { reference: changed, fieldPath }, (content, through) => {
          const path = [...place.path, ...through.map(({ id }) => id), ...fieldPath];
          const properties = mapProperties(content.properties, change, { path });
          return properties === content.properties ? content : { ...content, properties };
        }),
      reference,
    );
  });

/** Where fields differ from those of a definition, in whatever respect. */
export const compareChildren = (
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
  const passedOver = leadsToSame(item, original) ? [...treeKeys, 'refIdPath'] : treeKeys;
  const becomesReference = isReference(item) && !isReference(original);
  const different = getNotDuplicatedValues(omit(item, passedOver), omit(original, passedOver));
  // A reference says nothing of what it doesn't state itself: that is as in its own definition.
  const values = becomesReference
    ? mapValues(different, (value, key) => (key in item || isRecord(value) ? value : ''))
    : different;
  // A reference has no children to compare. Any other field without them has lost those of the original.
  const properties = isReference(item) ? [] : compareChildren(item.properties, original.properties);

  // The search for a definition's users reads only the differences, and must recognise a reference in them.
  const leadsElsewhere = isReference(item) && 'refIdPath' in values;

  return {
    ...values,
    ...(leadsElsewhere && { type: item.type }),
    id: item.id,
    ...(!isBlank(properties) && { properties }),
  };
};

/** The path to an internal definition may begin at the entity that shows it, or at the definition of that entity. */
const leadsToSame = ({ refIdPath: one = [] }: Field, { refIdPath: other = [] }: Field): boolean =>
  one.length > 0 && one.at(-1) === other.at(-1);

const treeKeys = ['id', ...contentKeys];

/** A field that the definition doesn't have is stored in the reference as a whole, with everything below it. */
const markAsAdded = (field: Field): ReferenceDiffEntry => {
  const marked = isAddedInReference(field)
    ? field
    : { ...field, quorvelanMeta: { ...field.quorvelanMeta, referenceDiffField: true } };
  const properties = field.properties?.map(markAsAdded);

  return { ...(marked as ReferenceDiff), id: field.id, ...(properties && { properties }) };
};
