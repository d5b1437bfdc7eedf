import type { Document } from '../../model/document.ts';
import type { Field, ReferenceDiff, TreeItem } from '../../model/field.ts';
import type { Id, IdMap } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, omit, ownValue, withChanges } from '../../model/objects.ts';
import { isAddedInReference, listAdded, withoutAddedMark } from '../../model/referenceDiff.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { copyNotesOfFields } from '../../model/sourceDigest.ts';
import { withNote } from '../../model/systemData.ts';
import { listFields, mapPropertiesWithDefinitions, withDifferences } from '../../model/treeWalks.ts';
import { changeInReference } from '../../modelling/edits/referenceDifferences.ts';
import { isThere } from '../../modelling/navigation.ts';
import { rewriteIds } from '../../modelling/paths/rewritePaths.ts';
import { changeObjects, getObjects, objectKinds } from '../../modelling/polyglot/links.ts';
import { findFieldById } from '../../modelling/fieldIndex.ts';
import { mapIdPaths } from '../../modelling/polyglot/mapIdPaths.ts';
import { getCopyId } from '../../modelling/polyglot/separateObjects.ts';
import { isReferenceToPolyglot } from '../../modelling/references/referenceKinds.ts';
import { getShownIds } from '../../modelling/references/shownIds.ts';
import { updateAllDefinitionRefs } from '../../modelling/references/updateAllDefinitionRefs.ts';
import { openReference } from './shownItems.ts';

// A field of a polyglot model stays in its definition: whoever moves it elsewhere deletes it there, and has a copy that
// notes which field it was.

/**
 * The version with the id of the original for each copy, as long as the original isn't there as well: for whoever
 * compares, it is one field, which somebody has moved.
 */
export const withOriginalIds = <Version extends Document>(version: Version): Version => {
  const { model } = version;
  const objects = listObjects(model);
  const copies = objects.flatMap(listOwnItems).filter((item) => (getOriginalId(item) ?? item.id) !== item.id);
  if (copies.length === 0) return version;

  const shown = objects.map((object) => openReference(object, model).item);
  const present = new Set([...shown, ...shown.flatMap(listFields)].map(({ id }) => id));
  const idMap: Record<Id, Id> = {};
  for (const copy of copies) {
    const originalId = getOriginalId(copy) ?? '';
    if (!present.has(originalId)) idMap[copy.id] = originalId;
    present.add(originalId);
  }
  return withIds(version, idMap);
};

/** What each object shows has these ids then, also where a field stands in its polyglot definition again. */
const withIds = <Version extends Document>(version: Version, idMap: IdMap): Version => {
  if (isBlank(idMap)) return version;
  const { model } = version;
  const rename = (content: TreeItem): TreeItem => {
    const renamed = replaceIdsByMap(idMap, content);
    return renamed === content ? content : mapFieldsBelow(renamed, withoutAddedMark);
  };
  const changed = changeObjects(model, (objects) =>
    mapList(objects, (object) =>
      object.referenceDiff && isReferenceToPolyglot(object)
        ? changeInReference(model, { reference: object, fieldPath: [] }, rename)
        : object,
    ),
  );
  return replaceIdsByMap<Version>(idMap, { ...version, model: changed });
};

/** What a merged model has outside of its definition, as one of its sides does, is a copy again, with an id of its own. */
export const separateCopies = (model: Model, sides: readonly Model[]): Model => {
  const ofSides = sides.flatMap(listObjects).flatMap(listOwnItems);
  const copiedIds = new Set(ofSides.flatMap((item) => (getOriginalId(item) === item.id ? item.id : [])));
  if (copiedIds.size === 0) return model;

  const takenIds = new Set(listObjects(model).flatMap((object) => listOwnItems(object).map(({ id }) => id)));
  const { vodaravoDefinitions: block = { id: '' } } = model;
  // Only one side may have got what the source has added to a field that the other one has moved.
  const isCopy = ({ id }: TreeItem): boolean => copiedIds.has(id) || findFieldById(block, id) !== undefined;
  const idMaps = new Map<Id, IdMap>();
  for (const object of listObjects(model)) {
    const copied = listOwnItems(object).filter(isCopy);
    // Whoever takes both places of a field has two copies.
    const pairs = copied.map(({ id }) => [id, getCopyId(id, takenIds.has(getCopyId(id)) ? object.id : '')] as const);
    for (const [, copyId] of pairs) takenIds.add(copyId);
    if (pairs.length > 0) idMaps.set(object.id, Object.fromEntries(pairs));
  }
  const definitionIds = new Set(getObjects(model, 'modelDefinition').map(({ id }) => id));
  const rename = (each: Model, findMap: (object: TreeItem) => IdMap): Model =>
    changeObjects(each, (objects) =>
      mapList(objects, (object) => renameCopies(object, findMap(object), definitionIds)),
    );
  const separated = rename(model, ({ id }) => idMaps.get(id) ?? {});
  // Keys name what is in a definition of the model wherever it is shown, unless the original is still shown somewhere.
  const inDefinitions = joinIdMaps([...definitionIds].flatMap<IdMap>((id) => idMaps.get(id) ?? []));
  const showing = isBlank(inDefinitions) ? [] : listObjects(separated);
  const shownIds = showing.flatMap((object) => [...getShownIds(separated, object)]);
  const settled = omit(inDefinitions, shownIds);
  const named = rename(separated, () => settled);
  const linked = mapIdPaths(named, (path) => {
    const found = path.flatMap<IdMap>((id) => idMaps.get(id) ?? []);
    return found.length > 0 && !isThere(named, path) ? rewriteIds(path, joinIdMaps(found)) : path;
  });
  const ownerIds = Object.keys(model.quorvelanMeta?.sourceDigests ?? {});
  return updateAllDefinitionRefs(copyNotesOfFields(linked, ownerIds, joinIdMaps([...idMaps.values()])));
};

const joinIdMaps = (idMaps: readonly IdMap[]): IdMap => Object.assign({}, ...idMaps) as IdMap;

/** What a reference to a polyglot definition says of the originals is still about these. */
const renameCopies = (object: TreeItem, idMap: IdMap, definitionIds: ReadonlySet<Id>): TreeItem => {
  const renamed = isBlank(idMap) ? object : replaceIdsByMap(idMap, object);
  if (renamed === object) return object;

  const originalIds = Object.fromEntries(Object.entries(idMap).map(([id, copyId]) => [copyId, id]));
  const restore = (id: Id): Id => ownValue(originalIds, id) ?? id;
  const restoreEntries = <Entry extends ReferenceDiff>(entry: Entry): Entry =>
    withChanges<ReferenceDiff>(entry, {
      ...(entry.id !== undefined && { id: restore(entry.id) }),
      ...(entry.properties && {
        properties: mapList(entry.properties, (each) => (isAddedInReference(each) ? each : restoreEntries(each))),
      }),
    }) as Entry;
  const restoreOriginals = <Item extends TreeItem>(item: Item): Item => {
    const { id, ref = '', referenceDiff } = item;
    const originalId = restore(getOriginalId(item) ?? id);
    const noted = originalId === id ? item : withNote(item, 'movedFrom', originalId);
    return referenceDiff && !definitionIds.has(restore(ref))
      ? { ...noted, referenceDiff: restoreEntries(referenceDiff) }
      : noted;
  };
  return mapPropertiesWithDefinitions(renamed, withDifferences(restoreOriginals));
};

const getOriginalId = ({ quorvelanMeta }: TreeItem): Id | undefined => quorvelanMeta?.movedFrom;

const listObjects = (model: Model): readonly TreeItem[] =>
  model.vodaravoDefinitions ? objectKinds.flatMap((kind) => getObjects(model, kind)) : [];

/** The item and the fields below it that don't stand in a definition of another model. */
export const listOwnItems = (item: TreeItem): readonly TreeItem[] => [
  item,
  ...[...(item.properties ?? []), ...(listAdded(item.referenceDiff) as readonly Field[])].flatMap(listOwnItems),
];
