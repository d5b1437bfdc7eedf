import { mapValues } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isRecord, listRows, omit, pick } from '../../model/objects.ts';
import { referenceOnlyKeys } from '../../model/propertyRoles.ts';
import { checkAllNames } from '../../modelling/checks/checkAllNames.ts';
import { addReferencePathToDefinition, removeReferencePathFromDefinition } from '../../modelling/edits/referenceUse.ts';
import { followNamesakes, nameLostContent } from '../../modelling/edits/followNamesakes.ts';
import { repairLinks } from '../../modelling/edits/repairLinks.ts';
import { insertFields } from '../../modelling/edits/fieldTree.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { moveField } from '../../modelling/edits/moveField.ts';
import { withoutField } from '../../modelling/edits/withoutField.ts';
import { isMultipleStructureField, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isSamePath } from '../../modelling/itemPaths.ts';
import { getEmptyDefinitions } from '../../modelling/items/newEntities.ts';
import { getCompositeKeywords } from '../../modelling/keys/fieldKeys.ts';
import { markKeyFields } from '../../modelling/keys/markKeyFields.ts';
import { renameInReferences } from '../../modelling/names/renameInReferences.ts';
import { getItemByPath, isReference } from '../../modelling/navigation.ts';
import { findAllReferences } from '../../modelling/references/allReferences.ts';
import { generateReferenceDiff } from '../../modelling/references/generateDiff.ts';
import { describeLostUses } from '../../modelling/references/lostUses.ts';
import { resolveEntityReferenceDiff } from '../../modelling/references/polyglot.ts';
import { isAlike } from './copyIds.ts';
import { type JsonSchema, mapJsonSchema } from './jsonSchema.ts';
import { choiceKeywords } from './keywords.ts';
import { convertJsonSchemaToEntity, type EntitySource, type UnknownKey } from './readSchema.ts';

export interface SchemaEdit {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly collectionId: Id;
  /** The entity's schema as the person saw it, but with ids. */
  readonly before: JsonSchema;
  /** With the ids that `copyIds` finds. */
  readonly edited: JsonSchema;
  readonly warn?: (text: string) => void;
  /** Takes the names of fields that aren't there, but that the person has typed into a key. Then nothing changes. */
  readonly onUnknownKey?: (unknown: UnknownKey) => void;
}

/**
 * The model after a person has edited the schema of an entity. No schema says all that the entity has: relationships,
 * a target's own types, deactivated fields. So both schemas are read, and the entity gets only what differs.
 */
export const applySchemaEdit = (edit: SchemaEdit): Model => {
  const { target, model: given, collectionId, before, edited, warn } = edit;
  const change = (model: Model, make: (entity: Entity) => Entity): Model => ({
    ...model,
    collections: changeById(model.collections ?? [], collectionId, make),
  });
  const listReferences = ({ collections }: Model): readonly IdPath[] =>
    findAllReferences(indexById(collections).get(collectionId) ?? { id: '' }).map(({ path }) => path);

  const model = change(given, (entity) =>
    entity.definitions ? entity : { ...entity, definitions: getEmptyDefinitions() },
  );
  // Typed text isn't complete as the written schema was: a new field, or a new type, needs its defaults.
  const readTyped = (schema: JsonSchema, others?: Partial<EntitySource>): Entity =>
    convertJsonSchemaToEntity({ target, model, collectionId, schema: omit(schema, ['quorvelanMeta']), ...others });
  const known = new Set<string>();
  const base = readTyped(withoutPlaces(before, edited), { onUnknownKey: ({ field }) => void known.add(field) });
  const unknown: UnknownKey[] = [];
  const onUnknownKey = (key: UnknownKey) => void (known.has(key.field) || unknown.push(key));
  const read = readTyped(withoutPlaces(edited, before), { warn, former: base, onUnknownKey });
  if (unknown.length > 0) {
    for (const key of unknown) edit.onUnknownKey?.(key);
    return given;
  }
  // Keys name their fields. A key that nobody edited mustn't lose a field that was renamed.
  const untouched = Object.keys(before).filter((key) => !childKeys.includes(key) && isAlike(before[key], edited[key]));
  // A pasted schema may have no name. That is no wish for another one.
  const isNamed = ['title', 'collectionName', 'code'].some((key) => key in edited);
  const wanted = { ...read, ...pick(base, untouched), ...(!isNamed && pick(base, ['collectionName', 'code'])) };
  if (isAlike(base, wanted)) return given;

  const unused = listReferences(model).reduce(removeReferencePathFromDefinition, model);
  const placed = withMovedFields({ target, model: unused }, base, wanted);
  const parted = listParted(base, wanted);
  const asWanted = change(placed, () => wanted);
  const moved = parted.reduce((changed, path) => followNamesakes({ target, model: changed }, asWanted, path), placed);
  const removed = listRemoved(indexById(moved.collections).get(collectionId) ?? base, base, wanted);
  const reduced = removed.reduce((changed, path) => withoutField({ target, model: changed }, path), moved);
  const merged = change(reduced, (entity) => {
    const own = mergeItem(wanted, { target, model, warn, olds: indexItems(entity), bases: indexItems(base) });
    const changed = markKeyFields({ target, entity: updateReferencePaths(own), before: entity });
    const alone = {
      ...pick(model, ['dbVersion']),
      id: model.id,
      appTarget: model.appTarget,
      modelName: model.modelName,
    };
    return checkAllNames(target, { ...alone, collections: [changed] }).collections?.[0] ?? changed;
  });

  const linked = listReferences(merged).reduce(addReferencePathToDefinition, merged);
  const applied = renameInReferences(repairLinks({ target, model: linked }, given), new Set([collectionId]));
  if (parted.length > 0) {
    const lost = parted.flatMap((path) => nameLostContent({ target, model: given }, applied, path));
    const names = [...lost, ...describeLostUses({ target, model: given }, applied)];
    const field = parted.map((path) => getItemByPath(applied, path)?.name ?? '').join(', ');
    if (names.length > 0) warn?.(getText('MODAL_WINDOW___LOST_WITH_TYPE', { field, names: names.join(', ') }));
  }
  return applied;
};

/** The fields that show the content of a definition from now on, or have a copy of it. */
const listParted = (base: Entity, wanted: Entity): readonly IdPath[] => {
  const shown = indexItems(base);
  return [...indexItems(wanted).values()].flatMap(({ item, path }) => {
    const former = shown.get(item.id)?.item;
    return former && former.ref !== item.ref ? [path] : [];
  });
};

/**
 * Removes the places of choices that nobody has moved. A choice says how many fields stand before it, and a new field
 * among those shouldn't move it.
 */
const withoutPlaces = (schema: JsonSchema, other: JsonSchema): JsonSchema => {
  const places = new Map<unknown, unknown>();
  const mapChoices = (given: JsonSchema, change: (id: unknown, meta: JsonSchema) => JsonSchema): JsonSchema =>
    mapJsonSchema(given, (node) => {
      const metas = choiceKeywords.flatMap((keyword) => {
        const meta = node[`${keyword}_meta`];
        return isRecord(meta) ? [[`${keyword}_meta`, change(node[`${keyword}GUID`], meta)] as const] : [];
      });
      return metas.length > 0 ? { ...node, ...Object.fromEntries(metas) } : node;
    });
  mapChoices(other, (id, meta) => {
    places.set(id, meta['index']);
    return meta;
  });
  return mapChoices(schema, (id, meta) => (places.get(id) === meta['index'] ? omit(meta, ['index']) : meta));
};

const childKeys = ['properties', 'definitions'];

/** Whether the entity has content that no schema can point to. An edit of that content would have no item to go to. */
export const showsForeignContent = (entity: TreeItem): boolean =>
  isReference(entity) ||
  findAllReferences(entity).some(
    ({ reference: { refType } }) => refType === 'vodaravo' || refType === 'collectionReference',
  );

interface Placed {
  readonly item: TreeItem;
  readonly path: IdPath;
  /** Nothing for the parts of a field of several types: no schema has them, so they get new ids at each reading. */
  readonly parentId?: Id;
}

const indexItems = (entity: TreeItem): ReadonlyMap<Id, Placed> => {
  const index = new Map<Id, Placed>();
  const add = (item: TreeItem, above: IdPath, parentId?: Id): void => {
    const path = [...above, item.id];
    const isPart = isMultipleStructureField(item);
    if (!isPart) index.set(item.id, { item, path, parentId });
    for (const child of item.properties ?? []) add(child, path, isPart ? parentId : item.id);
    if (item.definitions) add(item.definitions, path, item.id);
  };
  add(entity, []);

  return index;
};

/**
 * Moves the fields that stand in another object now, as in the tree: with their relationships, keys and notes. Their
 * places among the others follow later.
 */
const withMovedFields = ({ target, model }: ModelOfTarget, base: Entity, wanted: Entity): Model => {
  const shown = indexItems(base);
  const kept = indexItems(wanted);
  const blocks = new Set([base, wanted].map(({ definitions }) => definitions?.id));
  const isDefined = (placed: Placed | undefined): boolean => placed?.path.some((id) => blocks.has(id)) === true;

  return [...kept.values()].reduce((moved, { item, path, parentId }) => {
    const former = shown.get(item.id);
    if (!former || former.parentId === parentId || isDefined(former) || isDefined(kept.get(item.id))) return moved;

    const places = indexItems(indexById(moved.collections).get(base.id) ?? base);
    const from = places.get(item.id)?.path;
    const added = path.slice(1, -1).filter((id) => !places.has(id));
    // An object inside of a reference, or of a field of several types, isn't there under its id.
    if (!from || added.some((id) => shown.has(id) || !kept.has(id))) return moved;
    const withParents = added.reduce((changed, id) => {
      const parent = kept.get(id);
      const empty = { ...omit(parent?.item as Field, ['definitions']), properties: [] };
      return insertFields(changed, { parentPath: findPath(changed, base.id, parent?.parentId) }, [empty]);
    }, moved);
    return moveField({ target, model: withParents }, from, { parentPath: findPath(withParents, base.id, parentId) })
      .model;
  }, model);
};

const findPath = ({ collections }: Model, entityId: Id, id = entityId): IdPath =>
  indexItems(indexById(collections).get(entityId) ?? { id: entityId }).get(id)?.path ?? [entityId];

/** The fields that were removed from the schema, or moved within it. */
const listRemoved = (entity: Entity, base: Entity, wanted: Entity): readonly IdPath[] => {
  const shown = indexItems(base);
  const kept = indexItems(wanted);

  const isUntouched = (id: Id): boolean => isAlike(shown.get(id)?.item, kept.get(id)?.item ?? null);

  return [...indexItems(entity).values()]
    .filter(({ item: { id }, parentId }) => shown.has(id) && (!kept.has(id) || kept.get(id)?.parentId !== parentId))
    .flatMap(({ path }) => (path.slice(1, -1).some(isUntouched) ? [] : [path]));
};

/**
 * References to the entity's own definitions get their paths anew. A part on the way may have kept the id that it had
 * in the model.
 */
const updateReferencePaths = (entity: Entity): Entity => {
  const places = indexItems(entity);

  return mapFieldsBelow(entity, (field) => {
    const path = field.refType === 'internal' ? places.get(field.ref ?? '')?.path : undefined;
    return path && !isSamePath(path, field.refIdPath ?? []) ? { ...field, refIdPath: path } : field;
  });
};

interface Merging extends Pick<SchemaEdit, 'target' | 'model' | 'warn'> {
  readonly olds: ReadonlyMap<Id, Placed>;
  readonly bases: ReadonlyMap<Id, Placed>;
}

const mergeItem = <Item extends TreeItem>(wanted: Item, merging: Merging): Item => {
  const old = merging.olds.get(wanted.id)?.item;
  const base = merging.bases.get(wanted.id)?.item;
  if (old && base && isAlike(base, wanted)) return old as Item;
  if (isReference(old) && base && !isReference(base) && typeOf(base) === typeOf(wanted)) {
    return (mergeInReference(wanted, old as TreeItem, merging) ?? wanted) as Item;
  }

  const own = old && base ? mergeValues({ old, base, wanted }) : omit<TreeItem>(wanted, listDerivedKeys(wanted));
  const properties = mergeChildren({ old, base, wanted }, merging);
  return {
    ...omit(own, ['properties']),
    ...((wanted.properties || properties.length > 0) && { properties }),
    ...(wanted.definitions && { definitions: mergeItem(wanted.definitions, merging) }),
  } as Item;
};

/**
 * A reference to another file that has changes of its own is shown with its content. An edit of that content is one
 * more of those changes.
 */
const mergeInReference = (wanted: TreeItem, reference: TreeItem, merging: Merging): TreeItem | undefined => {
  const { target, model, warn, olds } = merging;
  const shown = resolveEntityReferenceDiff({ model, reference });
  if (!shown) return undefined;

  const old = { ...shown, ...omit(reference, [...referenceOnlyKeys, ...childKeys]) };
  const content = mergeItem(wanted, { ...merging, olds: new Map([...olds, ...indexItems(old)]) });
  return generateReferenceDiff({ target, model, reference, content, onBlocked: (warning) => warn?.(warning) });
};

/** Keys whose values only repeat what references and keys of the entity say. */
const listDerivedKeys = (item: TreeItem): readonly string[] => [
  'definitionRefs',
  'compositeKey',
  ...getCompositeKeywords(item),
];

interface ThreeWays<Known = TreeItem> {
  readonly old: Known;
  readonly base: Known;
  readonly wanted: TreeItem;
}

const mergeValues = ({ old, base, wanted }: ThreeWays): TreeItem => {
  const others = [...childKeys, 'id', ...listDerivedKeys(base), ...listDerivedKeys(wanted)];
  const keys = [...new Set([...Object.keys(base), ...Object.keys(wanted)])].filter(
    (key) => !others.includes(key) && !isAlike(getProperty(base, key), getProperty(wanted, key)),
  );
  const isRetyped = typeOf(base) !== typeOf(wanted);
  // A reference to another file may have been shown as its content.
  const changed = isRetyped ? [...keys, ...referenceOnlyKeys, 'childType', 'multipleTypes'] : keys;
  const { error } = old;
  const alternatives = !isRetyped && keys.includes('multipleTypes') && mergeAlternatives({ old, base, wanted });

  return {
    ...omit(old, changed),
    ...mapValues(pick(wanted, changed), (value, key) =>
      mergeRows({ old: getProperty(old, key), base: getProperty(base, key), wanted: value }),
    ),
    ...(alternatives && { multipleTypes: alternatives }),
    ...(isRecord(error) && { error: omit(error, changed) }),
  };
};

interface Versions<Value> {
  readonly old: Value;
  readonly base: Value;
  readonly wanted: Value;
}

/** Of keys, indexes and other rows, only what was edited is taken from the text. */
const mergeRows = ({ old, base, wanted }: Versions<unknown>): unknown => {
  if (isAlike(base, wanted)) return old;
  if (isRecord(old) && isRecord(base) && isRecord(wanted)) return mergeRow({ old, base, wanted });
  const [olds, bases, rows] = [old, base, wanted].map(listRows) as [Rows, Rows, Rows];
  if (!Array.isArray(wanted) || rows.length < wanted.length || olds.length !== bases.length) return wanted;

  const left = new Set(bases);
  const take = (found: Row | undefined) => (found && left.delete(found) ? found : undefined);
  const same = rows.map((row) => take([...left].find((each) => isAlike(each, row))));
  const matches = rows.map((row, place) => same[place] ?? take(findLikest([...left], row)));
  return rows.map((row, place) => {
    const match = matches[place];
    if (match) return mergeRow({ old: olds[bases.indexOf(match)] ?? {}, base: match, wanted: row });
    // A copied row has the id of the first one.
    return olds.some(({ id }) => id !== undefined && id === row['id']) ? { ...row, id: getNewGuid() } : row;
  });
};

type Row = Readonly<Record<string, unknown>>;
type Rows = readonly Row[];

const mergeRow = ({ old, base, wanted }: Versions<Row>): Row => {
  const gone = Object.keys(base).filter((key) => !(key in wanted));
  const merge = (value: unknown, key: string) => mergeRows({ old: old[key], base: base[key], wanted: value });
  return { ...omit(old, gone), ...mapValues(omit(wanted, ['id']), merge) };
};

/** The row that this one was before it was edited. The parts of a key are what they name. */
const findLikest = (rows: Rows, wanted: Row): Row | undefined => {
  const known = rows.find(({ id, keyId }) => ('keyId' in wanted ? keyId === wanted['keyId'] : id === wanted['id']));
  if (known || 'keyId' in wanted) return known;
  const countShared = (row: Row): number => Object.keys(row).filter((key) => isAlike(row[key], wanted[key])).length;
  return rows.filter(countShared).toSorted((one, other) => countShared(other) - countShared(one))[0];
};

const mergeAlternatives = (field: ThreeWays): readonly Field[] => {
  const [olds = [], bases = [], wanteds = []] = [field.old, field.base, field.wanted].map(
    (each) => (each as Field).multipleTypes,
  );

  return wanteds.map((wanted) => {
    const place = olds.length === bases.length ? bases.findIndex((base) => typeOf(base) === typeOf(wanted)) : -1;
    const old = olds[place];
    const base = bases[place];
    return old && base ? (mergeValues({ old, base, wanted }) as Field) : wanted;
  });
};

/**
 * The children in their old order, unless the schema's order has changed. Children that the schema didn't show stay.
 */
const mergeChildren = ({ old, base, wanted }: ThreeWays<TreeItem | undefined>, merging: Merging): readonly Field[] => {
  const findPart = (owner: TreeItem | undefined, part: Field) =>
    owner?.properties?.find((each) => typeOf(each) === typeOf(part));
  const children = (wanted.properties ?? []).map((child): Field => {
    if (!isMultipleStructureField(child)) return mergeItem(child, merging);
    const oldPart = findPart(old, child);
    return {
      ...(oldPart ?? child),
      properties: mergeChildren({ old: oldPart, base: findPart(base, child), wanted: child }, merging),
    };
  });

  const olds = old?.properties ?? [];
  const canHold = wanted.properties !== undefined || typeOf(base) === typeOf(wanted);
  const typed = indexById(wanted.properties);
  const isHidden = ({ id }: Field): boolean => !merging.bases.has(id) && !typed.has(id);
  const hidden = olds.filter((child) => canHold && isHidden(child) && !isMultipleStructureField(child));
  const listCommon = (one?: TreeItem, other?: TreeItem) =>
    one?.properties
      ?.filter(({ id }) => indexById(other?.properties).has(id))
      .map(({ id }) => id)
      .join();
  if (listCommon(base, wanted) !== listCommon(wanted, base)) return [...children, ...hidden];

  const byId = indexById([...children, ...hidden]);
  const isAdded = ({ id }: Field): boolean =>
    !indexById(olds).has(id) || (typed.has(id) && !indexById(base?.properties).has(id));
  const ordered = olds.flatMap((old) => (isAdded(old) ? [] : (byId.get(old.id) ?? [])));
  for (const [place, child] of children.entries()) {
    const neighbour = children[place - 1];
    if (isAdded(child)) ordered.splice(neighbour ? ordered.indexOf(neighbour) + 1 : 0, 0, child);
  }
  return ordered;
};
