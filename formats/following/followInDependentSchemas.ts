import { memoize } from '../../common/memoize.ts';
import { parseMarkedJson, printLongNumbers } from '../../common/bson/longNumbers.ts';
import { isEqual, mapValues } from '../../common/records.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, isRecord, withChanges } from '../../model/objects.ts';
import { mapPropertiesWithDefinitions, withDifferences } from '../../model/treeWalks.ts';
import { isTransparent } from '../../modelling/edits/sameFields.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { isMember } from '../../modelling/keys/documentPaths.ts';
import { getFieldHolder } from '../../modelling/references/chains.ts';

/** A version that rules come from, and the model that they stand in now, each with the tree that has them. */
interface Origin {
  readonly before: Model;
  readonly model: Model;
  readonly old: TreeItem;
  readonly now: TreeItem;
}

/** Whether any object in a tree says what follows from a field, which is a text that names fields. */
export const hasDependentSchemas: (tree: TreeItem) => boolean = memoize(
  ({ dependentSchemas, referenceDiff, definitions, properties }: TreeItem): boolean =>
    !isBlank(dependentSchemas) ||
    [referenceDiff as TreeItem | undefined, definitions, ...(properties ?? [])].some(
      (each) => each !== undefined && hasDependentSchemas(each),
    ),
);

/** The tree with the names of the model in these texts. Each comes from a version in which its object has the same. */
export const followInDependentSchemas = <Tree extends TreeItem>(tree: Tree, origins: readonly Origin[]): Tree =>
  origins.length === 0
    ? tree
    : mapDependentSchemas(tree, (text, id) => {
        const isSame = ({ old }: Origin): boolean =>
          isEqual(parseMarkedJson(findObjects(old, id)[0]?.dependentSchemas), parseMarkedJson(text));
        const followed = new Set(origins.filter(isSame).map((origin) => renameInDependentSchemas(text, id, origin)));
        const [renamed = text, ...others] = followed;
        return others.length === 0 ? renamed : text;
      });

/** Changes what the objects of a tree, and its differences from others, say of documents that have a certain field. */
export const mapDependentSchemas = <Tree extends TreeItem>(
  tree: Tree,
  change: (text: unknown, id: Id) => unknown,
): Tree => {
  if (!hasDependentSchemas(tree)) return tree;

  const changeIn = <Item extends TreeItem>(item: Item, { id }: TreeItem): Item =>
    isBlank(item.dependentSchemas)
      ? item
      : (withChanges<TreeItem>(item, { dependentSchemas: change(item.dependentSchemas, id) }) as Item);
  const changeBoth = <Item extends TreeItem>(item: Item): Item => {
    const { referenceDiff } = item;
    return withChanges<TreeItem>(changeIn(item, item), {
      ...(referenceDiff && { referenceDiff: changeIn(referenceDiff as TreeItem, item) }),
    }) as Item;
  };
  return mapPropertiesWithDefinitions(tree, withDifferences(changeBoth));
};

/** The text of the object with this id, with today's names. */
export const renameInDependentSchemas = (text: unknown, id: Id, { before, model, old, now }: Origin): unknown => {
  const schemas = parseMarkedJson(text);
  const [former = [], present = []] = [old, now].map((tree) => findObjects(tree, id).map((item) => [item]));
  const names = compareNames({ model: before, objects: former }, { model, objects: present });
  const renamed = renameKeys(schemas, names, (needed) => renameInNeeded(needed, names));
  return isEqual(renamed, schemas) ? text : printLongNumbers(JSON.stringify(renamed, undefined, 4));
};

/** The item with this id, and those around it whose fields stand in the same documents, from the inside out. */
const findObjects = (tree: TreeItem, id: Id): readonly TreeItem[] => {
  const path = id === tree.id ? [id] : indexFields(tree).get(id)?.path;
  if (!path) return [];

  let objects: readonly TreeItem[] = [tree];
  for (const step of path.slice(1)) {
    const [{ definitions, properties } = tree] = objects;
    const item = definitions?.id === step ? definitions : indexById(properties).get(step);
    if (item) objects = [item, ...(isTransparent(item) ? objects : [])];
  }
  return objects;
};

/** Items whose fields stand in the same documents. Where several groups have a name, the first one counts. */
interface Place {
  readonly model: Model;
  readonly objects: readonly (readonly TreeItem[])[];
}

type Fields = readonly Field[];

/** The fields of some items, then those of their alternatives and conditions, and so on. */
const listLevels = (
  model: Model,
  items: readonly TreeItem[],
  passed: ReadonlySet<Id> = new Set(),
): readonly Fields[] => {
  const holders = items.map((item) => getFieldHolder(model, item).holder).filter(({ id }) => !passed.has(id));
  if (holders.length === 0) return [];

  const fields = holders.flatMap(({ properties = [] }) => properties);
  const members = fields.filter((field) => isMember(field) && !field.isPatternField);
  return [members, ...listLevels(model, fields.filter(isTransparent), new Set([...passed, ...holders.map(getId)]))];
};

const getId = ({ id }: TreeItem): Id => id;

interface Names {
  /** The present name of a field. It stays where the field is gone, or where several are meant and differ. */
  readonly rename: (name: string) => string;
  /** The names in the object that a field is. */
  readonly enter: (name: string) => Names;
  /** The names in the items of the list that a field is. */
  readonly enterItems: () => Names;
}

const compareNames = (old: Place, now: Place): Names => {
  const listFields = ({ model, objects }: Place) => objects.flatMap((items) => listLevels(model, items));
  const former = listFields(old);
  const present = new Map(listFields(now).flatMap((fields) => fields.map((field) => [field.id, field])));
  const find = (name: string): Fields =>
    former.map((fields) => fields.filter((field) => getNameInDatabase(field) === name)).find(isFilled) ?? [];
  const findPresent = (name: string): Fields => find(name).flatMap(({ id }) => present.get(id) ?? []);

  return {
    rename: (name) => {
      const [renamed = name, ...others] = new Set(findPresent(name).map(getNameInDatabase));
      return others.length === 0 ? renamed : name;
    },
    enter: (name) => compareNames({ ...old, objects: [find(name)] }, { ...now, objects: [findPresent(name)] }),
    enterItems: () => compareNames(enterItems(old), enterItems(now)),
  };
};

const isFilled = ({ length }: Fields): boolean => length > 0;

const enterItems = ({ model, objects }: Place): Place => {
  const fields = objects.flat().flatMap((item) => getFieldHolder(model, item).holder.properties ?? []);
  return { model, objects: [fields.filter(({ arrayItem }) => arrayItem)] };
};

const renameInSchema = (schema: unknown, names: Names): unknown =>
  isRecord(schema) ? mapValues(schema, (value, keyword) => renameInKeyword(keyword, value, names)) : schema;

const renameInKeyword = (keyword: string, value: unknown, names: Names): unknown => {
  const renameInEach = (inside: Names): unknown =>
    Array.isArray(value) ? value.map((each) => renameInSchema(each, inside)) : renameInSchema(value, inside);
  switch (keyword) {
    case 'required':
      return renameInNeeded(value, names);
    case 'properties':
      return renameKeys(value, names, (schema, name) => renameInSchema(schema, names.enter(name)));
    case 'dependencies':
    case 'dependentRequired':
    case 'dependentSchemas':
      return renameKeys(value, names, (needed) => renameInNeeded(needed, names));
    case 'allOf':
    case 'anyOf':
    case 'oneOf':
    case 'not':
    case 'if':
    case 'then':
    case 'else':
      return renameInEach(names);
    case 'items':
    case 'prefixItems':
    case 'additionalItems':
    case 'contains':
      return renameInEach(names.enterItems());
    default:
      return value;
  }
};

/** What a field needs: a list of others, or a schema. */
const renameInNeeded = (needed: unknown, names: Names): unknown =>
  Array.isArray(needed)
    ? [...new Set(needed.map((name) => (typeof name === 'string' ? names.rename(name) : name)))]
    : renameInSchema(needed, names);

/** Where a field has got a name that was no field's before, what is said of either holds for it. */
const renameKeys = (value: unknown, names: Names, change: (each: unknown, name: string) => unknown): unknown => {
  if (!isRecord(value)) return value;
  const renamed = new Map<string, unknown>();
  for (const [name, each] of Object.entries(value)) {
    const key = names.rename(name);
    const changed = change(each, name);
    renamed.set(key, renamed.has(key) ? joinNeeded(renamed.get(key), changed) : changed);
  }
  return Object.fromEntries(renamed);
};

const joinNeeded = (one: unknown, other: unknown): unknown =>
  Array.isArray(one) && Array.isArray(other)
    ? [...new Set([...one, ...other])]
    : { allOf: [one, other].map((each) => (Array.isArray(each) ? { required: each } : each)) };
