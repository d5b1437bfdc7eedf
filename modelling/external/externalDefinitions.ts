import { isEqual } from '../../common/records.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Definitions, Field } from '../../model/field.ts';
import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, omit, pick, withChanges } from '../../model/objects.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { withNote } from '../../model/systemData.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { getEntityModelConfig } from '../items/defaults.ts';
import { getEmptyDefinitions } from '../items/newEntities.ts';
import { getKeyLinksOf } from '../keys/keyLinks.ts';
import { listRestingKeyIds, withPartsBack } from '../keys/lostParts.ts';
import { traceExternalDefinition } from '../lineage/traceEdits.ts';
import { isJsonType } from '../fieldTypes/jsonTypes.ts';
import { getHeldType } from '../typeMapping/findType.ts';
import { getCheckedName } from '../names/uniqueNames.ts';
import { getItemByPathWithoutResolvedReferenceDiff } from '../navigation.ts';
import { getShownIds } from '../references/shownIds.ts';
import { relationshipsOf } from '../relationships/relationshipsOf.ts';
import { listRestingRelationships, restRelationships } from '../relationships/restingRelationships.ts';
import { copyExternalItem } from './copyItem.ts';
import { describeLostDifferences, fitUsers, type FittedModel } from './fitUsers.ts';
import type { ExternalFiles, ExternalModel } from './externalModel.ts';
import { getOriginMark, locateInFile } from './findModelItem.ts';
import { getPathToFile, toLink, type ModelFolders } from './links.ts';
import { listLinkedDefinitions } from './readModels.ts';
import { findMissingFields, restoreIds } from './relativeIds.ts';
import { restoreUnreadFields } from './unreadFields.ts';

/** A model, and the files that were read for it. */
export interface ModelWithFiles extends ModelOfTarget {
  readonly files: ExternalFiles;
  readonly folders: ModelFolders;
}

/** Where a definition comes from. */
export interface ExternalPlace {
  readonly link: string;
  readonly kind: string;
  readonly fieldRelativePath: string;
  /** In a model: the id of what was picked, since several may have the same place. */
  readonly externalItemId?: Id | undefined;
}

export interface AddedDefinition {
  readonly model: Model;
  readonly refIdPath: IdPath;
  readonly isCut: boolean;
  /** The files that contain parts of the definition and couldn't be read. */
  readonly missed: readonly string[];
  /** What was said here of fields that the place doesn't have any more. */
  readonly lost: readonly string[];
}

/**
 * Adds a copy of the item at a place in another file. If the model has such a copy already, that one is updated. The
 * columns of a table have other types than the parts of a column, so tables have copies of their own.
 */
export const addExternalDefinition = (
  reading: ModelWithFiles,
  place: ExternalPlace,
  { isForEntity = false } = {},
): AddedDefinition | undefined => {
  const { target, model, folders } = reading;
  const block = model.externalDefinitions ?? getEmptyDefinitions();
  const { properties: siblings = [] } = block;
  const filePath = getPathToFile(place, folders);
  const isSame = ({ externalItemId, fieldRelativePath }: Definition): boolean =>
    externalItemId && place.externalItemId
      ? externalItemId === place.externalItemId
      : fieldRelativePath === place.fieldRelativePath;
  const isOfKind = (each: Definition): boolean =>
    isForEntity === isOfEntities(each) ||
    !each.definitionRefs?.length ||
    !isJsonType(target, getHeldType(target, each));
  const same = siblings.find((each) => isSame(each) && getPathToFile(each, folders) === filePath && isOfKind(each));
  const known: Definition = same ? omit(same, ['externalItemId']) : { id: getNewGuid(), type: '' };
  const read = readAgain(reading, { ...known, ...place }, isForEntity);
  if (!read) return undefined;

  const wanted = read.definition.name || String(getEntityModelConfig(target, 'field')?.['name'] ?? '');
  const name = same?.name ?? getCheckedName({ name: wanted, fieldKeyword: 'name', siblings });
  const named = { ...read.definition, name };
  const { model: traced, field } = same ? { model, field: named } : traceExternalDefinition(model, named, read.file);
  const properties = same ? siblings.map((each) => (each === same ? field : each)) : [...siblings, field];
  const missed = read.hasGaps ? (read.file.missedFilePaths ?? []) : [];
  const others = (block.missedFilePaths ?? []).filter((path) => path !== place.link);
  const added = withMissed({ ...block, properties }, [...others, ...toLinks(missed, folders)]);
  const fitted = fitUsers({ ...traced, externalDefinitions: added }, field);
  return {
    model: same ? withLinksBack(fitted.model) : fitted.model,
    lost: describeLostDifferences({ target, model }, fitted.lost),
    refIdPath: [model.id, block.id, field.id],
    isCut: read.isCut,
    missed,
  };
};

export interface UpdatedDefinitions {
  readonly model: Model;
  readonly changedIds: readonly Id[];
  /** What was said here of fields that the files don't have any more: `orders.buyer.city: Description "ours"`. */
  readonly lost: readonly string[];
  /** Files that aren't there, and places that their files no longer have: "people.json#/definitions/address". */
  readonly missed: readonly string[];
  readonly isCut: boolean;
}

/**
 * Updates a model from the files that its definitions come from. Definitions that aren't found, or haven't changed,
 * stay as they are, and the same model is returned when nothing is new. Links to fields that are gone are removed by
 * `repairLinks`.
 * @param places new places of definitions, by their ids. Only these definitions are updated; all of them when left out
 */
export const updateExternalAndCrossTargetDefinitions = (
  reading: ModelWithFiles,
  places?: ReadonlyMap<Id, Partial<ExternalPlace>>,
): UpdatedDefinitions => {
  const { model, files, folders } = reading;
  const changed = new Map<Id, Definition>();
  // Definitions that haven't changed, but come from earlier versions and don't have the marks of their original yet.
  const marked = new Map<Id, Definition>();
  const missed = new Set(files.failures.keys());
  const lost = new Set<string>();
  const seen = new Set<string>();
  let isCut = false;
  let hasGaps = false;
  for (const old of listLinkedDefinitions(model).filter(({ id }) => !places || places.has(id))) {
    const moved = { ...old, ...places?.get(old.id) };
    const read = readAgain(reading, moved);
    for (const { link = '', fieldRelativePath = '' } of [old, moved]) seen.add(link).add(link + fieldRelativePath);
    isCut ||= read?.isCut ?? false;
    hasGaps ||= read?.hasGaps ?? false;
    if (read && !isEqual(getContent(read.definition), getContent(old))) changed.set(old.id, read.definition);
    else if (read) marked.set(old.id, withMarks(old, read.definition));
    if (read) continue;

    const filePath = getPathToFile(moved, folders);
    const inside = files.models.has(filePath) ? (moved.fieldRelativePath ?? '') : '';
    missed.add(filePath + inside);
    lost.add(moved.link + inside);
  }
  const nested = hasGaps ? listNestedMissed(files) : [];
  for (const path of nested) missed.add(path);
  for (const link of toLinks(nested, folders)) lost.add(link);

  const replace = (block: Definitions | undefined) =>
    block?.properties
      ? withChanges(block, {
          properties: mapList(block.properties, (each) => changed.get(each.id) ?? marked.get(each.id) ?? each),
        })
      : block;
  const others = places ? (model.externalDefinitions?.missedFilePaths ?? []).filter((path) => !seen.has(path)) : [];
  const replaced = withChanges(model, {
    externalDefinitions: withMissed(replace(model.externalDefinitions), [...others, ...lost]),
    vodaravoDefinitions: replace(model.vodaravoDefinitions),
  });
  const fitted = [...changed.values()].reduce<FittedModel>(
    (before, definition) => {
      const { model: after, lost: gone } = fitUsers(before.model, definition);
      return { model: after, lost: [...before.lost, ...gone] };
    },
    { model: replaced, lost: [] },
  );
  return {
    model: changed.size > 0 ? withLinksBack(fitted.model) : fitted.model,
    lost: describeLostDifferences({ target: reading.target, model }, fitted.lost),
    changedIds: [...changed.keys()],
    missed: [...missed].toSorted((one, other) => Number(one.includes('#')) - Number(other.includes('#'))),
    isCut,
  };
};

/** What names fields of other files rests while these are missing, and is back with them. */
const withLinksBack = (model: Model): Model => {
  const returnParts = (entity: Entity): Entity => withPartsBack(entity, (id) => getShownIds(model, entity).has(id));
  const { collections } = model;
  return restRelationships(withChanges(model, collections && { collections: mapList(collections, returnParts) }));
};

/** Notes for these definitions whether a person has left them as they are. */
export const markLeftOut = (model: Model, ids: ReadonlySet<Id>, leftOut: ReadonlySet<Id>): Model => {
  const mark = (definition: Definition): Definition => {
    if (!ids.has(definition.id) || leftOut.has(definition.id) === (definition.isLeftOut ?? false)) return definition;
    return leftOut.has(definition.id) ? { ...definition, isLeftOut: true } : omit(definition, ['isLeftOut']);
  };
  const markAll = (block: Definitions | undefined) =>
    block?.properties ? withChanges(block, { properties: mapList(block.properties, mark) }) : block;
  return withChanges(model, {
    externalDefinitions: markAll(model.externalDefinitions),
    vodaravoDefinitions: markAll(model.vodaravoDefinitions),
  });
};

/** The files that schemas refer to and that aren't there. */
export const listNestedMissed = ({ models }: ExternalFiles): readonly string[] =>
  [...models.values()].flatMap(({ missedFilePaths = [] }) => missedFilePaths);

/** The same definition where it has all of these already. */
const withMarks = (old: Definition, { externalItemId, quorvelanMeta }: Definition): Definition => {
  const { addressOfFile } = quorvelanMeta ?? {};
  const found = externalItemId && !old.externalItemId ? { ...old, externalItemId } : old;
  return found.quorvelanMeta?.addressOfFile === addressOfFile ? found : withNote(found, 'addressOfFile', addressOfFile);
};

interface ReadDefinition {
  readonly definition: Definition;
  readonly file: ExternalModel;
  readonly isCut: boolean;
  /** Whether parts of the definition are in files that couldn't be read. */
  readonly hasGaps: boolean;
}

/** Whether entities stand for a definition. */
const isOfEntities = ({ definitionRefs = [] }: Definition): boolean => definitionRefs.some((path) => path.length === 1);

const readAgain = (
  { target, model, files, folders }: ModelWithFiles,
  old: Definition,
  isForEntity = isOfEntities(old),
): ReadDefinition | undefined => {
  const file = files.models.get(getPathToFile(old, folders));
  const located = file && locateInFile(file, old);
  if (!located) return undefined;

  const { item, fieldRelativePath } = located;
  const asEntity = isForEntity ? file.readAsEntity?.(fieldRelativePath) : undefined;
  const origin = asEntity?.root ? { file: asEntity, item: asEntity.root } : { file, item };
  const { field, isCut } = copyExternalItem({ target, files, ...origin, id: old.id, isForEntity });
  const { field: whole, hasGaps } = restoreUnreadFields(old, restoreIds(old, field));
  const content: Field = omit(whole, keysOfRole);
  const name = field.name || field.displayName || field.choice;
  const mark = { fieldRelativePath, fileType: file.typeOfJson, ...getOriginMark(file, item) };
  const definition: Definition = { ...content, name, ...pick(old, ownKeys), ...mark };
  const missing = Object.entries(findMissingFields(old, whole));
  const named = missing.length > 0 ? listNamedIds({ target, model }, old) : new Set();
  const noted = missing.filter(([, id]) => named.has(id));
  return { definition: withNote(definition, 'missingFields', Object.fromEntries(noted)), file, isCut, hasGaps };
};

/** The ids of all fields of a definition of which something is said where it is used. */
const listNamedIds = ({ target, model }: ModelOfTarget, { definitionRefs = [] }: Definition): ReadonlySet<Id> => {
  const uses = definitionRefs.map((path) => getItemByPathWithoutResolvedReferenceDiff(model, path));
  const joining = definitionRefs.flatMap(([ownerId = '']) => relationshipsOf(model, ownerId));
  const ends = [...joining, ...listRestingRelationships(model)].flatMap(({ parentField, childField }) =>
    [parentField, childField].flatMap(getFieldPaths).flat(),
  );
  const keys = (model.collections ?? []).flatMap((each) => [
    ...getKeyLinksOf(target, each).keys(),
    ...listRestingKeyIds(each),
  ]);
  return collectIds(uses, new Set([...ends, ...keys]));
};

/** Properties that describe the role of the item below its parent in the other file. */
const keysOfRole = ['arrayItem', 'subschema', 'displayName', 'primaryKey'];

/** Properties that belong to the model's copy. Its name stays, since references contain it. */
const ownKeys = ['name', 'link', 'kind', 'definitionRefs', 'definitionEntityType', 'appTarget', 'sources'];

/**
 * The content that is compared. Rows of a schema's properties get new ids whenever it is read, and marks come from
 * checking.
 */
const getContent = (value: unknown): unknown => {
  if (Array.isArray(value)) return value.map(getContent);
  if (!isRecord(value)) return value;

  const entries = Object.entries(omit(value, ['id', 'externalItemId', 'isLeftOut', 'error', 'quorvelanMeta']));
  return Object.fromEntries(entries.flatMap(([key, each]) => (each === undefined ? [] : [[key, getContent(each)]])));
};

/** Paths as the model names files, so that they mean the same in every copy of its folder. */
const toLinks = (paths: readonly string[], folders: ModelFolders): readonly string[] =>
  paths.map((path) => toLink(path, 'relative', folders).link);

const withMissed = (block: Definitions | undefined, paths: readonly string[]): Definitions | undefined => {
  const missedFilePaths = [...new Set(paths)];
  return !block || isEqual(block.missedFilePaths ?? [], missedFilePaths) ? block : { ...block, missedFilePaths };
};
