import { mapBreathing, type Breathe } from '../../common/breathe.ts';
import { checkFeature } from '../../config/features/features.ts';
import { getSnippet } from '../../config/registry/snippets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import { listRows, textOrEmpty } from '../../model/objects.ts';
import { digestStatement, findEntry } from '../../model/sourceDigest.ts';
import { adaptModelByCurrentModelAdapters } from '../../modelling/adapters/propertyAdapters.ts';
import { withNamedKey } from '../../modelling/convert/containerKeys.ts';
import { flattenChoices } from '../../modelling/convert/flattenChoices.ts';
import { withContainerKeys } from '../../modelling/edits/containerKeyFields.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { getIdOfNewContainer } from './idFromName.ts';
import { getNewContainer } from '../../modelling/items/newEntities.ts';
import { nameInSmallLetters } from '../../modelling/items/idToNames.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { getNameValidationError } from '../../modelling/names/nameErrors.ts';
import { replaceFieldPaths, type PathChange } from '../../modelling/paths/rewritePaths.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import { findSourcePath } from '../../modelling/references/definitionSources.ts';
import type { ModelParts } from '../reading/reader.ts';
import { foldName, sqlDialects } from '../sql/dialectNames.ts';
import type { Joining } from './joining.ts';
import { createNotedSearch, listNames } from './namesOfModel.ts';
import { asModel } from './openReferences.ts';
import { placeOf, readNotes } from '../reading/objectNotes.ts';
import { describeName, listPlaces } from './statements.ts';

/** Puts everything into one container: the first of the file, under this name, or a new one. */
export const gatherInContainer = (target: TargetConfigs, parts: ModelParts, name: string): ModelParts => {
  const [first] = parts.buckets ?? [];
  const container = { ...(first ?? getNewContainer({ target, data: { name } })), name, code: name };

  const { relationships } = parts;
  return {
    ...moveToContainers(parts, () => container.id),
    ...(relationships && {
      relationships: relationships.map((each) => (each.bucketId ? { ...each, bucketId: container.id } : each)),
    }),
    buckets: [container],
  };
};

/**
 * Tables that people draw need no schema: their script has none either, and creates them in the database's own. A dump
 * says that one, and means the same tables. This only holds as long as the model has no such schema, under any name.
 */
export const leaveOutsideSchemas = (
  model: Model,
  parts: ModelParts,
  isKnown: (schema: Container) => boolean,
): PlacedParts => {
  const own = parts.buckets?.find(isOwnSchema);
  const namesOutside = new Set(
    listEntitiesAndViews(model).flatMap((item) =>
      indexById(model.buckets).has(item.bucketId ?? '') ? [] : nameInSmallLetters(item),
    ),
  );
  const members = listEntitiesAndViews(parts).filter(({ bucketId }) => bucketId === own?.id);
  const isMeant = members.some((item) => namesOutside.has(nameInSmallLetters(item)));
  if (!own || !isMeant || isKnown(own) || model.buckets?.some(isOwnSchema)) return { parts, outsideIds: new Set() };

  const placed = moveToContainers(parts, (id) => (id === own.id ? undefined : id));
  return {
    parts: { ...placed, buckets: parts.buckets?.filter((container) => container !== own || hasLists(own)) },
    outsideIds: new Set(members.map(({ id }) => id)),
  };
};

/**
 * A database's own schema is `public` in PostgreSQL and `dbo` in SQL Server, and others have none. Since a script may be
 * read in another dialect than last time, its tables stay in the schema in which the model knows most of them. Those that
 * a migration adds go to the ones that it names.
 */
export const keepOwnSchema = (
  { target, model }: ModelOfTarget,
  parts: ModelParts,
  countKnown: (parts: ModelParts) => number,
): ModelParts => {
  const { buckets = [] } = parts;
  const nameOf = (container: Container): string => getObjectName(container, 'technical');
  const own = buckets.filter(isOwnSchema);
  const isNameless = listEntitiesAndViews(parts).some(({ bucketId }) => !bucketId);
  if (own.length + Number(isNameless) !== 1) return parts;

  const [schema] = own;
  const others = buckets.filter((container) => container !== schema);
  const moveTo = (name: string | undefined): ModelParts => {
    const container = name ? { ...(schema ?? getNewContainer({ target })), name, code: name } : undefined;
    const placed = moveToContainers(parts, (id) => (id === schema?.id ? container?.id : id));
    const left = schema && hasLists(schema) ? buckets : others;
    return { ...placed, buckets: container ? [...others, container] : left };
  };
  const names = [undefined, ...new Set(sqlDialects.flatMap(({ defaultSchemaName }) => defaultSchemaName ?? []))];
  const choices = [parts, ...names.filter((name) => name !== (schema && nameOf(schema))).map(moveTo)];
  const counts = choices.map(countKnown);
  const most = Math.max(...counts);
  const isThere = model.buckets?.some((each) => schema && nameInSmallLetters(each) === nameInSmallLetters(schema));
  const named = most === 0 && schema && !isThere ? findOwnSchema(model, parts) : undefined;
  return named ? moveTo(nameOf(named)) : (choices[counts.indexOf(most)] ?? parts);
};

/**
 * Two databases may have a schema of one name, and the model tells them apart by another name for one of them. The script
 * of a single database means its own.
 */
export const keepInDatabase = (model: Model, parts: ModelParts): ModelParts => {
  const nameOf = (schema: Container): string => getObjectName(schema, 'technical');
  const databaseOf = (schema: Container): string => textOrEmpty(schema.databaseName).toLowerCase();
  const rename = (schema: Container): Container => {
    const namesakes = model.buckets?.filter((each) => nameOf(each) === nameOf(schema)) ?? [];
    const own = namesakes.find((each) => databaseOf(each) === databaseOf(schema));
    return own && namesakes.length > 1 && databaseOf(schema) ? { ...schema, name: own.name, code: own.code } : schema;
  };
  return parts.buckets ? { ...parts, buckets: parts.buckets.map(rename) } : parts;
};

/** The own schema of the model's tables that a script changes or refers to. */
const findOwnSchema = (model: Model, { altered = [], relationships = [] }: ModelParts): Container | undefined => {
  const ids = [...altered.map(({ id }) => id), ...relationships.map(({ parentCollection }) => parentCollection ?? '')];
  const tables = ids.flatMap((id) => indexById(model.collections).get(id) ?? []);
  const [only, ...others] = new Set(tables.map(({ bucketId }) => bucketId));
  const container = indexById(model.buckets).get(only ?? '');
  return container && isOwnSchema(container) && others.length === 0 ? container : undefined;
};

/** The parts with their objects in the containers in which the file has them. */
export const placeAsInFile = (parts: ModelParts, file: ModelParts): ModelParts => {
  const places = new Map(listEntitiesAndViews(file).map(({ id, bucketId }) => [id, bucketId]));
  return { ...moveToContainers(parts, (_, { id }) => places.get(id)), buckets: file.buckets };
};

/** Whether it has sequences, functions or the like. */
const hasLists = (container: Container): boolean =>
  Object.values(container).some((value) => listRows(value).length > 0);

/** The schemas of objects that scripts name without one. */
const ownSchemas: ReadonlySet<string> = new Set(
  sqlDialects.flatMap(({ defaultSchemaName }) => defaultSchemaName?.toLowerCase() ?? []),
);
const isOwnSchema = (container: Container): boolean => ownSchemas.has(nameInSmallLetters(container));

/** The parts of a file, and the ids of the objects that stay outside of all containers. */
export interface PlacedParts {
  readonly parts: ModelParts;
  readonly outsideIds: ReadonlySet<Id>;
}

/**
 * If the file names no container for an entity, the entity goes where the model has one of the same name, even if that
 * is outside of containers. Otherwise it would be there twice after the next import. Since many schemas have something
 * called `item`, it must also have most fields in common. A view goes where the model has what it shows.
 */
export const placeAsInModel = (
  { target, model }: ModelOfTarget,
  parts: ModelParts,
  {
    containerName,
    openContainerIds,
    source,
    owners,
  }: Pick<Joining, 'openContainerIds' | 'source'> & {
    readonly containerName: string | undefined;
    /** The model's entities for some of the file's, by the ids of these. */
    readonly owners?: ReadonlyMap<Id, Entity>;
  },
): PlacedParts => {
  const listFieldsOf = (whole: Model, { properties = [] }: Entity): readonly Field[] =>
    flattenChoices(properties, { resolve: (item) => getShownDefinition(whole, item) }).filter(
      ({ containerLevelKey }) => !containerLevelKey,
    );
  const file = asModel(model, parts);
  const isSame = (known: Entity, entity: Entity): boolean => {
    const [own, read] = [listFieldsOf(model, known), listFieldsOf(file, entity)];
    const names = new Set(own.flatMap(listNames).map((name) => foldName(target, name)));
    const digest = readNotes(model, known.id, { source });
    // People may have given most of them other names.
    const isKnown = (field: Field): boolean =>
      names.has(foldName(target, getObjectName(field, 'technical'))) ||
      digest.own.findPlaces(listPlaces(entity).get(field.id)).length > 0;
    const shared = read.filter(isKnown);
    const count = Math.min(own.length, read.length);
    return count === 0 || shared.length > count / 2;
  };
  // A person may have given it another name since it was read.
  const findOrigins = createNotedSearch(model, {
    items: model.collections ?? [],
    incoming: parts.collections ?? [],
    place: placeOf('name'),
    source,
    keyOf: (_, notes) => findEntry(notes, placeOf('name')),
    listKeys: (entity) => [digestStatement(describeName(entity))],
  });
  const groupByNames = (spell: (name: string) => string): ReadonlyMap<string, readonly Entity[]> => {
    const named = (model.collections ?? []).flatMap((entity) =>
      [...new Set(listNames(entity).map(spell))].map((name) => ({ name, entity })),
    );
    const groups = [...Map.groupBy(named, ({ name }) => name)];
    return new Map(groups.map(([name, found]) => [name, found.map(({ entity }) => entity)]));
  };
  const known = groupByNames(String);
  const ofServer = groupByNames((name) => foldName(target, name));
  const findNamesakes = (name: string) => known.get(name) ?? ofServer.get(foldName(target, name)) ?? [];
  const addedContainers = new Map<Id, Container>();
  const outsideIds = new Set<Id>();
  const moveTo = <Item extends TreeItem>(own: TreeItem, item: Item): Item => {
    const destination = indexById(model.buckets).get(own.bucketId ?? '');
    if (!destination) outsideIds.add(item.id);
    if (!destination || destination.name === containerName) return item;
    addedContainers.set(destination.id, destination);
    openContainerIds.add(destination.id);
    return { ...item, bucketId: destination.id };
  };
  const collections = parts.collections?.map((entity) => {
    const owner = owners?.get(entity.id);
    if (owner && !entity.bucketId) return moveTo(owner, entity);
    const found = findOrigins(entity);
    const [own, ...others] = found.length === 1 ? found : findNamesakes(getObjectName(entity, 'technical'));
    return entity.bucketId || !own || others.length > 0 || !isSame(own, entity) ? entity : moveTo(own, entity);
  });
  const views = parts.views?.map((view) => {
    const shown = indexById(model.collections).get(view.viewOn ?? '');
    return view.bucketId || !shown ? view : moveTo(shown, view);
  });
  const buckets = [...(parts.buckets ?? []), ...addedContainers.values()];
  return { parts: addedContainers.size > 0 ? { ...parts, collections, views, buckets } : parts, outsideIds };
};

/** Creates a container of this name for the objects that the file puts into none. */
export const addContainer = (
  { parts, outsideIds }: PlacedParts,
  name: string,
  { target, model }: ModelOfTarget,
): ModelParts => {
  const { buckets = [], collections = [], views = [] } = parts;
  if ([...collections, ...views].every(({ id, bucketId }) => bucketId || outsideIds.has(id))) return parts;

  // A person may have renamed the one that was created for them.
  const ofOthers = buckets.filter(({ id }) => indexById(model.buckets).has(id));
  const renamed = ofOthers.length === 1 && !model.buckets?.some((each) => each.name === name) ? ofOthers[0] : undefined;
  const known = buckets.find((each) => each.name === name) ?? renamed;
  const container =
    known ??
    withUsableName(getNewContainer({ target, id: getIdOfNewContainer(model, name), data: { name } }), {
      target,
      model,
    });
  const place = (id: Id | undefined, item: { readonly id: Id }): Id | undefined =>
    id || (outsideIds.has(item.id) ? id : container.id);
  return { ...moveToContainers(parts, place), buckets: known ? buckets : [...buckets, container] };
};

/**
 * The name comes from a file or the title of a schema. If the target refuses it, the container gets a technical name
 * for scripts.
 */
const withUsableName = (container: Container, { target, model }: ModelOfTarget): Container => {
  const hasError = (item: Container, fieldKeyword: 'name' | 'code'): boolean =>
    Boolean(getNameValidationError({ target, model, item, category: 'bucket', fieldKeyword }));
  if (container.code || !hasError(container, 'name')) return container;

  const code = container.name
    ?.match(/[\p{L}\p{N}_-]+/gu)
    ?.join('_')
    .slice(0, 60);
  const renamed = { ...container, code };
  return hasError(renamed, 'code') ? container : renamed;
};

export const moveToContainers = (
  parts: ModelParts,
  find: (bucketId: Id | undefined, item: { readonly id: Id }) => Id | undefined,
): ModelParts => {
  const move = <Item extends { readonly id: Id; readonly bucketId?: Id }>(item: Item): Item => {
    const bucketId = find(item.bucketId, item);
    return bucketId === item.bucketId ? item : { ...item, bucketId };
  };

  return { ...parts, collections: parts.collections?.map(move), views: parts.views?.map(move) };
};

/** Names the key of new containers. Those of the model have entities that already use the name. */
export const nameContainerKeys = ({ target, model }: ModelOfTarget, parts: ModelParts): ModelParts => ({
  ...parts,
  buckets: parts.buckets?.map((container) =>
    indexById(model.buckets).has(container.id) ? container : withNamedKey(target, container),
  ),
});

/** Gives entities the keys that their containers require, and relationships between whole entities their container. */
export const fitIntoContainers = (target: TargetConfigs, parts: ModelParts, all: readonly Container[]): ModelParts => {
  const entities = indexById(parts.collections);
  const ids = parts.collections?.map(({ id }) => id) ?? [];
  const keyed = changeAsModel(parts, (model) =>
    withContainerKeys({ target, model: { ...model, buckets: all } }, ids, { isRead: true }),
  );
  if (!checkFeature(target, 'relationships.connectOnEntityLevel')) return keyed;

  const getContainerId = (id = ''): Id | undefined => entities.get(id)?.bucketId;
  const relationships = keyed.relationships?.map((each) => ({
    ...each,
    bucketId: getContainerId(each.childCollection),
  }));
  return { ...keyed, relationships };
};

/** Some targets have a folder for new definitions. References from the file get paths through it. */
export const redirectToDefinitionFolder = (target: TargetConfigs, model: Model, parts: ModelParts): ModelParts => {
  const folder = findSourcePath(getSnippet(target, 'definitions').properties ?? [], model.definitions?.properties);
  if (folder.length === 0) return parts;

  const block = [model.id, model.definitions?.id ?? ''];
  const moves = parts.definitions?.map(({ id }) => ({ oldPath: [...block, id], newPath: [...block, ...folder, id] }));
  return withMovedPaths(target, parts, moves ?? []);
};

export const withMovedPaths = (target: TargetConfigs, parts: ModelParts, moves: readonly PathChange[]): ModelParts =>
  changeAsModel(parts, (whole) => replaceFieldPaths(target, whole, moves));

/** Adapts the parts to the settings of the model, such as an older draft of JSON Schema. */
export const adaptToModel = async (
  { target, model }: ModelOfTarget,
  parts: ModelParts,
  breathe: Breathe,
): Promise<ModelParts> => {
  const adapt = (some: ModelParts): ModelParts =>
    changeAsModel(some, (read) => adaptModelByCurrentModelAdapters({ target, model: read }, model));
  const adaptEntity = (entity: Entity): Entity => adapt({ collections: [entity] }).collections?.[0] ?? entity;
  const adaptDefinition = (definition: Field): Field =>
    adapt({ definitions: [definition] }).definitions?.[0] ?? definition;

  return {
    ...adapt({ ...parts, collections: [], definitions: [] }),
    collections: await mapBreathing(parts.collections, adaptEntity, breathe),
    definitions: await mapBreathing(parts.definitions, adaptDefinition, breathe),
  };
};

const changeAsModel = (parts: ModelParts, change: (model: Model) => Model): ModelParts => {
  const block = { id: '', properties: parts.definitions ?? [] };
  const changed = change({ ...parts, id: '', appTarget: '', modelName: '', definitions: block });
  const { collections, views, relationships, definitions } = changed;

  return { ...parts, collections, views, relationships, definitions: definitions?.properties };
};
