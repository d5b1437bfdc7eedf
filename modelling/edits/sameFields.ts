import { memoize } from '../../common/memoize.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id, type IdPath } from '../../model/ids.ts';
import { listFields } from '../../model/treeWalks.ts';
import type { Model } from '../../model/model.ts';
import { getNameInDatabase } from '../items/idToNames.ts';
import { isSamePath } from '../itemPaths.ts';
import { isMember } from '../keys/documentPaths.ts';
import { getItemByPath, isReference } from '../navigation.ts';
import { getChildren, insertFields } from './fieldTree.ts';
import { moveField } from './moveField.ts';
import { withoutFields } from './withoutField.ts';

// A document has a field once, though its schema may name it several times: in the object itself, and in the
// alternatives and conditions there, which may only say that it is required.

/**
 * The paths of all fields that mean the same one in a document, the given one among them. Two fields of one list never
 * do, whatever their names: while a new field has a name that is taken, the alternatives go with neither.
 */
export const listSameFields = (model: Model, path: IdPath): readonly IdPath[] => {
  const { root, steps } = describePlace(model, path);
  const rootItem = getItemByPath(model, root);
  if (steps.length === 0 || !rootItem || !hasAlternatives(rootItem)) return [path];
  if (path.some((_, place) => place >= root.length && hasNamesake(model, path.slice(0, place + 1)))) return [path];

  const find = (holder: TreeItem, above: IdPath, [step, ...below]: readonly string[]): readonly IdPath[] => {
    const fields = holder.properties ?? [];
    const own = fields.find((field) => getStep(field, holder) === step);
    const inAlternatives = fields
      .filter((field) => getStep(field, holder) === undefined)
      .flatMap((field) => find(field, [...above, field.id], [step ?? '', ...below]));
    if (!own) return inAlternatives;
    const place = [...above, own.id];
    return [...(below.length > 0 ? find(own, place, below) : [place]), ...inAlternatives];
  };
  const found = find(rootItem, root, steps);
  return found.some((each) => isSamePath(each, path)) ? found : [path];
};

/** Whether another field beside it has its name. */
const hasNamesake = (model: Model, path: IdPath): boolean => {
  const holder = getItemByPath(model, path.slice(0, -1));
  const field = getItemByPath(model, path);
  if (!holder || !field) return false;
  const step = getStep(field, holder);
  return step !== undefined && holder.properties?.filter((each) => getStep(each, holder) === step).length !== 1;
};

/** Kept because thousands of fields may be renamed at once. */
const hasAlternatives = memoize((item: TreeItem): boolean => listFields(item).some(isTransparent));

/** Those that go with a field when it is deleted. What is deleted in an alternative is only gone there. */
export const listInAlternatives = (model: Model, path: IdPath): readonly IdPath[] =>
  isInAlternative(model, path) ? [] : listSameFields(model, path).filter((each) => !isSamePath(each, path));

/**
 * These fields of alternatives, or instead of them the whole alternatives and conditions that would say nothing any more.
 * An empty one accepts every document, so that "oneOf" would refuse what the others accept.
 */
export const withEmptied = (model: Model, paths: readonly IdPath[]): readonly IdPath[] => {
  const siblings = Map.groupBy(paths, (path) => path.slice(0, -1).join());
  const emptied = [...siblings.values()].flatMap((fields) => {
    const parentPath = fields[0]?.slice(0, -1) ?? [];
    const gone = new Set(fields.map((path) => path.at(-1)));
    return isEmptied(getItemByPath(model, parentPath), gone) ? [parentPath] : [];
  });
  if (emptied.length === 0) return paths;
  const others = paths.filter((path) => !emptied.some((each) => isSamePath(each, path.slice(0, -1))));
  return withEmptied(model, [...others, ...emptied]);
};

/** Nothing follows from a condition that is gone. */
const isEmptied = (item: TreeItem | undefined, gone: ReadonlySet<Id | undefined>): boolean => {
  const children = item?.properties ?? [];
  const isGone = ({ id }: Field): boolean => gone.has(id);
  return (
    isTransparent(item) &&
    (children.every(isGone) || children.some((each) => each.conditional === 'if' && isGone(each)))
  );
};

const isInAlternative = (model: Model, path: IdPath): boolean =>
  path.some((_, place) => isTransparent(getItemByPath(model, path.slice(0, place + 1))));

/** Moves the fields of alternatives after the one that they mean has moved, or removes them if it has left the object. */
export const moveSameFields = (
  placing: Parameters<typeof moveField>[0],
  sameFields: readonly IdPath[],
  path: IdPath,
): Model =>
  sameFields.reduce((model, each) => {
    const edited = { ...placing, model };
    const field = getItemByPath(model, each);
    if (!field) return model;
    const branchLength = each.findIndex((_, place) => getItemByPath(model, each.slice(0, place + 1))?.subschema) + 1;
    const branch = each.slice(0, branchLength);
    const from = describePlace(model, branch);
    const to = describePlace(model, path.slice(0, -1));
    const isInside = from.steps.every((step, place) => step === to.steps[place]) && isSamePath(from.root, to.root);
    const documents = to.steps.slice(from.steps.length);
    if (branchLength === 0 || !isInside || documents.some((step) => !step.startsWith('.')))
      return withoutFields(edited, withEmptied(model, [each]));

    const place = documents.reduce<Place>(
      (above, step) => enterDocument(above, { name: step.slice(1), isRequired: field.required === true }),
      { model, parentPath: branch },
    );
    return moveField({ ...edited, model: place.model }, each, { parentPath: place.parentPath }).model;
  }, placing.model);

interface Place {
  readonly model: Model;
  readonly parentPath: IdPath;
}

const enterDocument = (
  { model, parentPath }: Place,
  { name, isRequired }: { readonly name: string; readonly isRequired: boolean },
): Place => {
  const present = getChildren(model, parentPath).find((field) => getNameInDatabase(field) === name);
  if (present) return { model, parentPath: [...parentPath, present.id] };

  const id = getAssociatedId(name, parentPath.at(-1) ?? '');
  const { type = 'object' } = getItemByPath(model, parentPath) ?? {};
  const document: Field = { id, name, type, ...(isRequired && { required: true }), properties: [] };
  return { model: insertFields(model, { parentPath }, [document]), parentPath: [...parentPath, id] };
};

/** The entity or definition that a field belongs to, and the names and places in lists on the way to it. */
const describePlace = (model: Model, path: IdPath): { readonly root: IdPath; readonly steps: readonly string[] } => {
  const items = path.map((_, place) => getItemByPath(model, path.slice(0, place + 1)));
  const lastReference = items.slice(0, -1).findLastIndex((item) => item && isReference(item));
  const length = lastReference >= 0 ? lastReference + 2 : path[0] === model.id ? 3 : 1;
  const steps = items.slice(length).flatMap((item, place) => {
    const holder = items[length + place - 1];
    return (item && holder && getStep(item, holder)) ?? [];
  });
  return { root: path.slice(0, length), steps };
};

const getStep = (field: TreeItem, holder: TreeItem): string | undefined => {
  if (field.arrayItem) return `[${(holder.properties ?? []).findIndex(({ id }) => id === field.id)}]`;
  return isMember(field) ? `.${getNameInDatabase(field)}` : undefined;
};

/** Whether the fields in it are those of the object around it. */
const isTransparent = (item: TreeItem | undefined): boolean =>
  item !== undefined && !item.arrayItem && !('collectionName' in item) && !isMember(item);
