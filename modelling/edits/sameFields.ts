import { memoize } from '../../common/memoize.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id, type IdPath } from '../../model/ids.ts';
import { listFields } from '../../model/treeWalks.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick } from '../../model/objects.ts';
import { isMultipleStructureField, typeOf } from '../fieldTypes/fieldTypes.ts';
import { getNameInDatabase } from '../items/idToNames.ts';
import { beginsWith, isSamePath } from '../itemPaths.ts';
import { isMember } from '../keys/documentPaths.ts';
import { getNameInTexts } from '../names/namesInTexts.ts';
import { getItemByPath, isReference } from '../navigation.ts';
import { getShownDefinition } from '../references/chains.ts';
import type { ChangeAt } from './changeItemAt.ts';
import { changeChildren, changeField, type FieldPlace, getChildren, getParent, insertFields } from './fieldTree.ts';
import { moveField } from './moveField.ts';
import { withoutFields } from './withoutField.ts';

// A document has a field once, though its schema may name it several times: in the object itself, and in the
// alternatives and conditions there, which may only say that it is required.

/**
 * The paths of all fields that mean the same one in a document, the given one among them. Two fields of one list never
 * do, whatever their names: while a new field has a name that is taken, the alternatives go with neither.
 */
const listSameFields = (model: Model, path: IdPath): readonly IdPath[] => {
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

/** Those that go with a field when it is renamed or deleted. What a person does in an alternative stays in there. */
export const listInAlternatives = (model: Model, path: IdPath): readonly IdPath[] => {
  const alternative = findAlternative(model, path);
  return listSameFields(model, path).filter((each) => !isSamePath(each, path) && beginsWith(each, alternative));
};

/** Whether another field beside it has the same name by now. Alternatives keep the former one then, as texts do. */
export const isNameShared = (model: Model, path: IdPath): boolean => {
  const field = getItemByPath(model, path);
  if (!field || !isMember(field)) return false;
  const name = getNameInDatabase(field);
  const isSame = (each: Field): boolean => isMember(each) && getNameInDatabase(each) === name;
  return getChildren(model, path.slice(0, -1)).filter(isSame).length > 1;
};

/**
 * After an edit of these fields, alternatives follow those beside them that have shared a name with one until now.
 */
export const listReleasedNames = (before: Model, model: Model, paths: readonly IdPath[]): readonly ChangeAt[] => {
  const parentPaths = new Map(paths.map((path) => [path.slice(0, -1).join(), path.slice(0, -1)]));
  return [...parentPaths.values()].flatMap((parentPath) =>
    getChildren(before, parentPath).flatMap(({ id, quorvelanMeta }) => {
      const path = [...parentPath, id];
      const field = quorvelanMeta?.nameInTexts === undefined ? undefined : getItemByPath(model, path);
      if (!field || isNameShared(model, path)) return [];
      const change = <Item extends TreeItem>(item: Item): Item =>
        ({ ...omit<TreeItem>(item, ['code']), ...pick(field, ['name', 'code']) }) as Item;
      return listInAlternatives(before, path).map((each) => ({ path: each, change }));
    }),
  );
};

/**
 * These fields, or instead of them the whole alternatives that would say nothing any more. An empty one accepts every
 * document, so that "oneOf" would refuse what the others accept.
 * @param chosen those that a person has named. The condition or choice that they leave empty may get others
 */
export const withEmptied = (
  model: Model,
  paths: readonly IdPath[],
  chosen: readonly IdPath[] = [],
): readonly IdPath[] => {
  const siblings = Map.groupBy(paths, (path) => path.slice(0, -1).join());
  const emptied = [...siblings.values()].flatMap((fields) => {
    const parentPath = fields[0]?.slice(0, -1) ?? [];
    const gone = new Set(fields.map((path) => path.at(-1)));
    const isLeft = !getItemByPath(model, parentPath)?.subschema && fields.every((path) => chosen.includes(path));
    return !isLeft && isEmptied(model, parentPath, gone) ? [parentPath] : [];
  });
  if (emptied.length === 0) return paths;
  const others = paths.filter((path) => !emptied.some((each) => isSamePath(each, path.slice(0, -1))));
  return withEmptied(model, [...others, ...emptied], chosen);
};

const isEmptied = (model: Model, path: IdPath, gone: ReadonlySet<Id | undefined> = new Set()): boolean => {
  const item = getItemByPath(model, path);
  const holder = getItemByPath(model, path.slice(0, -1));
  const isGone = ({ id }: Field): boolean => gone.has(id);
  // Nothing follows from a condition that is gone. What is empty of the rest says nothing.
  if (item?.type === 'conditional')
    return item.properties?.some((each) => each.conditional === 'if' && isGone(each)) === true;
  if (item?.conditional && item.conditional !== 'if') return false;
  if (!item || !isTransparent(item) || isMultipleStructureField(item) || !item.properties?.every(isGone)) return false;
  // References lead to a definition, whatever it holds.
  if (holder?.type === 'definitions') return false;

  const kindOf = (alternative: Field): string => typeOf(getShownDefinition(model, alternative));
  const others = item.subschema ? (holder?.properties ?? []).filter(({ id }) => id !== item.id) : [];
  // Without its fields, an object is still no text.
  return others.length === 0 || others.some((other) => kindOf(other) === kindOf(item as Field));
};

/** The path of the innermost alternative or condition that a field stands in. Empty if it stands in none. */
const findAlternative = (model: Model, path: IdPath): IdPath =>
  path.slice(0, path.findLastIndex((_, place) => isTransparent(getItemByPath(model, path.slice(0, place + 1)))) + 1);

/** Moves a field, and all that says of the same one that it is required. */
export const moveWithSameFields = (placing: Placing, path: IdPath, place: FieldPlace): MovedField => {
  const { model } = placing;
  const { parentPath } = place;
  const moved = moveField(placing, path, place);
  if (isSamePath(path.slice(0, -1), parentPath)) return moved;

  const edited = { ...placing, model: moved.model };
  const sameFields = listInAlternatives(model, path);
  const alternative = findAlternative(model, path);
  const left =
    alternative.length === 0
      ? moveSameFields(edited, sameFields, moved.path)
      : beginsWith(parentPath, alternative)
        ? moved.model
        : withoutLeft(edited, path, sameFields);
  const fit = (field: Field): Field =>
    asFirstOfAlternative(model, parentPath, fitRequired({ model, field, path, parentPath }));
  return { ...moved, model: changeField(left, moved.path, fit) };
};

/** Removes what an alternative still says of a field that has left it, and the alternative if that was all. */
const withoutLeft = (placing: Placing, path: IdPath, sameFields: readonly IdPath[]): Model => {
  const model = withoutFields(placing, withEmptied(placing.model, sameFields));
  const holder = path.slice(0, -1);
  return getItemByPath(model, holder)?.subschema && isEmptied(model, holder)
    ? withoutFields({ ...placing, model }, withEmptied(model, [holder]))
    : model;
};

/**
 * A field that comes from below another parent of the same entity. What one alternative requires, the documents of the
 * others needn't have.
 */
export const fitRequired = ({
  model,
  field,
  path,
  parentPath,
}: {
  readonly model: Model;
  readonly field: Field;
  readonly path: IdPath;
  readonly parentPath: IdPath;
}): Field =>
  field.required === true && path[0] === parentPath[0] && isOnlyThere(model, path, parentPath)
    ? { ...field, required: false }
    : field;

/**
 * The first field of a new alternative is required. Otherwise the alternatives of "oneOf" would accept each other's
 * documents, and the choice none.
 */
export const asFirstOfAlternative = (model: Model, parentPath: IdPath, field: Field): Field => {
  const alternative = getParent(model, parentPath);
  const isNew = alternative?.subschema === true && !alternative.properties?.length;
  const isOneOf = getItemByPath(model, parentPath.slice(0, -1))?.choice === 'oneOf';
  return isNew && isOneOf && isMember(field) && !field.isPatternField ? { ...field, required: true } : field;
};

/** The fields whose names mean the same in a document as those of an item: of an alternative, also those around it. */
export const listNamesakes = (model: Model, path: IdPath): readonly Field[] => {
  const item = getItemByPath(model, path);
  const own = getChildren(model, path);
  if (!item?.subschema) return own;
  const [choice, owner] = [path.slice(0, -1), path.slice(0, -2)].map((above) => getChildren(model, above));
  return [
    ...own,
    ...(choice ?? []).flatMap(({ id, properties = [] }) => (id === item.id ? [] : properties)),
    ...(owner ?? []),
  ];
};

/** Whether what holds at a path needn't hold at another: documents have only one of several alternatives. */
const isOnlyThere = (model: Model, path: IdPath, otherPath: IdPath): boolean =>
  path.some((_, place) => {
    const above = path.slice(0, place + 1);
    const item = beginsWith(otherPath, above) ? undefined : getItemByPath(model, above);
    const isOfAll = getItemByPath(model, above.slice(0, -1))?.choice === 'allOf';
    return item?.type === 'conditionalItem' || (item?.subschema === true && !isOfAll);
  });

/**
 * Moves the fields of alternatives after the one that they mean has moved, or removes them if it has left the object. Each
 * stays in the innermost alternative or condition that it stands in: outside of that, it would hold for other documents.
 */
const moveSameFields = (placing: Placing, sameFields: readonly IdPath[], path: IdPath): Model =>
  sameFields.reduce((model, each) => {
    const edited = { ...placing, model };
    const field = getItemByPath(model, each);
    if (!field) return model;
    const branch = findAlternative(model, each);
    const from = describePlace(model, branch);
    const to = describePlace(model, path.slice(0, -1));
    const isInside = from.steps.every((step, place) => step === to.steps[place]) && isSamePath(from.root, to.root);
    const documents = to.steps.slice(from.steps.length);
    if (branch.length === 0 || !isInside || documents.some((step) => !step.startsWith('.')))
      return withoutFields(edited, withEmptied(model, [each]));

    const isRequired = field.required === true;
    const objects = listObjects(model, path).slice(-documents.length);
    const place = documents.reduce<Place>(
      (above, step, index) => enterDocument(above, { name: step.slice(1), object: objects[index], isRequired }),
      { model, parentPath: branch },
    );
    const moved = moveField({ ...edited, model: place.model }, each, { parentPath: place.parentPath }).model;
    return withoutEnteredObjects(moved, each.slice(0, -1));
  }, placing.model);

/** Removes what `enterDocument` has added for a field that has moved on, or back. */
const withoutEnteredObjects = (model: Model, path: IdPath): Model => {
  const object = getItemByPath(model, path);
  const above = path.slice(0, -1);
  if (!object || object.properties?.length || object.id !== getEnteredId(getNameInDatabase(object), above))
    return model;
  const changed = changeChildren(model, above, (fields) => fields.filter(({ id }) => id !== object.id));
  return withoutEnteredObjects(changed, above);
};

type Placing = Parameters<typeof moveField>[0];
type MovedField = ReturnType<typeof moveField>;

interface Place {
  readonly model: Model;
  readonly parentPath: IdPath;
}

/** The objects that hold a field in a document, from the outside in. */
const listObjects = (model: Model, path: IdPath): readonly TreeItem[] =>
  path.slice(0, -1).flatMap((_, place) => {
    const item = getItemByPath(model, path.slice(0, place + 1));
    return item && !isTransparent(item) ? [item] : [];
  });

/** Goes into what an alternative says of an object. Of one that it doesn't know yet, it then says only what is in it. */
const enterDocument = ({ model, parentPath }: Place, { name, object, isRequired }: EnteredDocument): Place => {
  const present = getChildren(model, parentPath).find((field) => getNameInDatabase(field) === name);
  if (present) return { model, parentPath: [...parentPath, present.id] };

  const id = getEnteredId(name, parentPath);
  const { type = 'object', childType } = object ?? {};
  const quorvelanMeta = { untoldType: childType ?? type };
  const document: Field = {
    id,
    name,
    type,
    ...(childType && { childType }),
    ...(isRequired && { required: true }),
    quorvelanMeta,
    properties: [],
  };
  return { model: insertFields(model, { parentPath }, [document]), parentPath: [...parentPath, id] };
};

const getEnteredId = (name: string, parentPath: IdPath): Id => getAssociatedId(name, parentPath.at(-1) ?? '');

interface EnteredDocument {
  readonly name: string;
  readonly object: TreeItem | undefined;
  readonly isRequired: boolean;
}

/** The entity or definition that a field belongs to, and the names and places in lists on the way to it. */
const describePlace = (model: Model, path: IdPath): { readonly root: IdPath; readonly steps: readonly string[] } => {
  const items = path.map((_, place) => getItemByPath(model, path.slice(0, place + 1)));
  const lastReference = items.slice(0, -1).findLastIndex((item) => item && isReference(item));
  const isDefinition = path[0] === model.id || items[1]?.type === 'definitions';
  const length = lastReference >= 0 ? lastReference + 2 : isDefinition ? 3 : 1;
  const steps = items.slice(length).flatMap((item, place) => {
    const holder = items[length + place - 1];
    return (item && holder && getStep(item, holder)) ?? [];
  });
  return { root: path.slice(0, length), steps };
};

const getStep = (field: TreeItem, holder: TreeItem): string | undefined => {
  if (field.arrayItem) return `[${(holder.properties ?? []).findIndex(({ id }) => id === field.id)}]`;
  return isMember(field) ? `.${getNameInTexts(field)}` : undefined;
};

/** Whether the fields in it are those of the object around it. */
export const isTransparent = (item: TreeItem | undefined): boolean =>
  item !== undefined && !item.arrayItem && !('collectionName' in item) && !isMember(item);
