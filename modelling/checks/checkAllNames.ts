import { atOnce, mapSliced, type Sliced } from '../../common/breathe.ts';
import { memoize, memoizeWith } from '../../common/memoize.ts';
import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, ReferenceDiff, TreeItem } from '../../model/field.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks, itemLists } from '../../model/modelParts.ts';
import { omit, textOf, withChanges } from '../../model/objects.ts';
import { resolveDiffOfTree } from '../../model/referenceDiff.ts';
import { mapBlockInSlices, mapPropertiesWithDefinitions, type ChangeItem } from '../../model/treeWalks.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { findFieldById, indexFields } from '../fieldIndex.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { filterRedundantReferenceDiff, updateReferenceDiffByPath } from '../references/editDiff.ts';
import { isReferenceToPolyglot } from '../references/referenceKinds.ts';
import { checkNames } from './checkNames.ts';
import { hasGivenNames, ignoresCase } from './namesInDatabase.ts';

/** Marks wrong names in a whole model: its file may have been edited by hand, or under other rules. */
export const checkAllNames = (target: TargetConfigs, model: Model): Model => atOnce(checkNamesInSlices(target, model));

export function* checkNamesInSlices(target: TargetConfigs, model: Model): Sliced<Model> {
  function* checkFields<Owner extends TreeItem>(owners: readonly Owner[] = []): Sliced<readonly Owner[]> {
    const checked = yield* mapSliced(owners, (owner) => checkNamesBelow(target, model, owner));
    return checked.every((owner, index) => owner === owners[index]) ? owners : checked;
  }
  const { collections, views } = model;
  const checked = withChanges(model, {
    ...(collections && { collections: yield* checkFields(collections) }),
    ...(views && { views: yield* checkFields(views) }),
  });
  return yield* checkNamesOfObjectsInSlices(target, checked);
}

/** Checks all names but those of the fields of entities and views, which take most of the time. */
export const checkNamesOfObjects = (target: TargetConfigs, model: Model): Model =>
  atOnce(checkNamesOfObjectsInSlices(target, model));

export function* checkNamesOfObjectsInSlices(target: TargetConfigs, model: Model): Sliced<Model> {
  const check = { target, model };
  const { buckets, collections, views, graphConnections, definitions } = model;

  return withChanges(model, {
    ...(buckets && { buckets: checkNames({ ...check, category: 'bucket', siblings: buckets }) }),
    ...(collections && {
      collections: checkNames({ ...check, category: 'collection', siblings: collections, groupOf: getContainerId }),
    }),
    ...(views && { views: checkNames({ ...check, category: 'view', siblings: views, groupOf: getContainerId }) }),
    ...(graphConnections && {
      graphConnections: mapList(graphConnections, (edge) => checkNamesBelow(target, model, edge)),
    }),
    ...(definitions && {
      definitions: yield* mapBlockInSlices(definitions, createChildCheck(createListChecks(target, model))),
    }),
  });
}

/** Names must differ within a container. Items outside of containers have an empty id, or none at all. */
export const getContainerId = ({ bucketId }: Readonly<Record<string, unknown>>): string => textOf(bucketId) ?? '';

export const checkNamesBelow = <Owner extends TreeItem>(target: TargetConfigs, model: Model, owner: Owner): Owner => {
  const checks = createListChecks(target, model);
  if (isReferenceToPolyglot(owner)) return checks.checkReference(owner);
  return (checkOwnNames(owner, target, getSurroundings(model)) as Owner | undefined) ?? checkLists(checks, owner);
};

/**
 * Versions of a model share most of their entities, so each is walked through once. Undefined if the entity shows
 * definitions of the model, which may differ between versions.
 */
const checkOwnNames = memoizeWith((owner: TreeItem, target: TargetConfigs, model: Model): TreeItem | undefined => {
  let showsOthers = false;
  const checkReference: ListChecks['checkReference'] = (item) => {
    showsOthers = true;
    return item;
  };
  const checked = checkLists({ target, model, checkReference }, owner);
  return showsOthers ? undefined : checked;
});

const createListChecks = (target: TargetConfigs, model: Model): ListChecks => ({
  target,
  model,
  checkReference: (item) => checkShownNames(target, model, item),
});

interface ListChecks extends ModelOfTarget {
  /** Checks fields that show what another model defines, with differences. */
  readonly checkReference: <Item extends TreeItem>(item: Item) => Item;
}

const checkLists = <Owner extends TreeItem>(checks: ListChecks, owner: Owner): Owner =>
  mapPropertiesWithDefinitions(owner, createChildCheck(checks));

const createChildCheck = ({ target, model, checkReference }: ListChecks): ChangeItem => {
  const checkChildren = <Item extends TreeItem>(item: Item): Item => {
    const { properties, definitions, refType, referenceDiff } = item;
    if (refType === 'external' && referenceDiff) return checkReference(item);
    if (!properties && !definitions) return item;

    const siblings = hasGivenNames(item) ? undefined : properties;
    return withChanges<TreeItem>(item, {
      ...(siblings && {
        properties: checkFieldNames(siblings, target, getSurroundings(model), ignoresCase(target, item)),
      }),
      ...(definitions && { definitions: checkChildren(definitions) }),
    }) as Item;
  };
  return checkChildren;
};

/** Versions of a model share most of their fields, so each list of fields is checked once. */
const checkFieldNames = memoizeWith(
  (siblings: readonly Field[], target: TargetConfigs, model: Model, isWithoutCase: boolean) =>
    checkNames({ target, model, category: 'field', siblings, isWithoutCase }),
);

/**
 * The model's own properties, which rules may ask for. Versions of the model with the same properties share one object.
 */
const getSurroundings = memoize((model: Model): Model => {
  const own = omit(model, [...itemLists, ...definitionBlocks]);
  if (!isEqual(own, lastSurroundings)) lastSurroundings = own;
  return lastSurroundings;
});

let lastSurroundings = {} as Model;

/**
 * Checks the fields that a reference shows. A field that was added here may have the name of one that the definition
 * has, or gets later. The marks are stored as differences.
 */
const checkShownNames = <Owner extends TreeItem>(target: TargetConfigs, model: Model, reference: Owner): Owner => {
  const definition = getDefinitionByReference(reference, model, 'stored');
  if (!definition || isReference(definition)) return reference;

  let { referenceDiff: difference = {} } = reference;
  const shown = resolveDiffOfTree(definition, difference);
  // References inside of the definition have their own differences, and aren't checked here. They may also lead to each
  // other in circles.
  const checked = checkLists({ target, model, checkReference: (item) => item }, shown);
  if (checked === shown) return reference;

  for (const { field, path } of indexFields(checked).values()) {
    const { error } = field;
    // A field that was made a reference here hides the children that it has in the definition.
    const isHidden = (): boolean => path.slice(1, -1).some((id) => isReference(findFieldById(shown, id)));
    if (error === findFieldById(shown, field.id)?.error || isHidden()) continue;
    const update = <Entry extends ReferenceDiff>(entry: Entry): Entry =>
      error ? { ...entry, error } : omit(entry, ['error']);
    difference = updateReferenceDiffByPath({ difference, path: path.slice(1), definition, update });
  }
  return filterRedundantReferenceDiff({ ...reference, referenceDiff: difference });
};
