import { getFileName } from '../../common/fileName.ts';
import { checkFeature } from '../../config/features/features.ts';
import { polyglotTargetKey } from '../../config/polyglotTargetKey.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Definition, DefinitionEntityType, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model, PolyglotModelPath } from '../../model/model.ts';
import { pointingKeys } from '../../model/propertyRoles.ts';
import { getLinkKind } from '../external/links.ts';
import { getCheckedName } from '../names/uniqueNames.ts';

// A derived model lists its polyglot models. It keeps what it took from them as polyglot definitions, as they were
// then, and each object that came from there names its definition in `ref`.

export const isPolyglotTarget = ({ target }: TargetConfigs): boolean => target.link === polyglotTargetKey;

export const canDerive = (target: TargetConfigs): boolean =>
  !checkFeature(target, 'vodaravo.disableDeriveFromVodaravoModel');

export const canConvertToPolyglot = (target: TargetConfigs): boolean =>
  !checkFeature(target, 'vodaravo.disableConvertToVodaravoModel');

export type PolyglotLink = PolyglotModelPath & { readonly vodaravoModelPath: string };

export const getLinks = ({ vodaravoModelPaths = [] }: Model): readonly PolyglotLink[] =>
  vodaravoModelPaths.filter((row): row is PolyglotLink => typeof row.vodaravoModelPath === 'string');

/** A new link, named after the file. */
export const createLink = (model: Model, path: string, normalization = false): PolyglotLink => {
  const name = getFileName(path).replace(/\.json$/, '');
  const siblings = getLinks(model).map((row) => ({ ...row, id: row.id ?? '' }));

  return {
    id: getNewGuid(),
    vodaravoModelName: getCheckedName({ name, fieldKeyword: 'vodaravoModelName', siblings }),
    vodaravoModelPath: path,
    normalization,
  };
};

/** Replaces the row of the same path, or adds a new one. */
export const withRow = (model: Model, link: PolyglotLink): Model => {
  const { vodaravoModelPaths: rows = [] } = model;
  const place = rows.findIndex(({ vodaravoModelPath }) => vodaravoModelPath === link.vodaravoModelPath);

  return { ...model, vodaravoModelPaths: place < 0 ? [...rows, link] : rows.with(place, link) };
};

export type ObjectKind = Exclude<DefinitionEntityType, 'field'>;

/** The definition of an object, with the properties that say where it stands. */
export type ObjectDefinition = Definition &
  Pick<TreeItem, 'bucketId' | 'viewOn' | 'parentCollection'> & {
    readonly childCollection?: unknown;
    readonly definitionEntityType: ObjectKind;
  };

export const isDefinitionOf = (link: PolyglotLink, definition: Definition): definition is ObjectDefinition =>
  definition.link === link.vodaravoModelPath && Object.hasOwn(objectLists, definition.definitionEntityType ?? '');

export const getDefinitionsOf = (model: Model, link: PolyglotLink): readonly ObjectDefinition[] =>
  (model.vodaravoDefinitions?.properties ?? []).filter((definition) => isDefinitionOf(link, definition));

const objectLists = {
  bucket: 'buckets',
  collection: 'collections',
  view: 'views',
  decorativeSymbol: 'decorativeSymbols',
  modelDefinition: 'definitions',
  relationship: 'relationships',
} as const satisfies Record<ObjectKind, keyof Model>;

export const objectKinds = Object.keys(objectLists) as readonly ObjectKind[];

export const getObjects = (model: Model, kind: ObjectKind): readonly TreeItem[] =>
  (kind === 'modelDefinition' ? model.definitions?.properties : model[objectLists[kind]]) ?? [];

export const listObjectIds = (model: Model): readonly Id[] =>
  objectKinds.flatMap((kind) => getObjects(model, kind).map(({ id }) => id));

/** Changes the objects of each kind. */
export const changeObjects = (
  model: Model,
  change: (objects: readonly TreeItem[], kind: ObjectKind) => readonly TreeItem[],
): Model =>
  objectKinds.reduce((changed, kind) => {
    const objects = change(getObjects(model, kind), kind);
    if (objects === getObjects(model, kind)) return changed;
    const value = kind === 'modelDefinition' ? { ...model.definitions, properties: objects } : objects;
    return { ...changed, [objectLists[kind]]: value };
  }, model);

/** The polyglot definition that an object was derived from. */
export const getOriginId = ({ refType, ref }: TreeItem): Id | undefined => (refType === 'vodaravo' ? ref : undefined);

export const originKeys = [...pointingKeys, 'refNamePath'];

/**
 * The objects that were derived from each definition, and the containers joined with it. An object comes before its
 * duplicates.
 */
export const findDerivedObjects = (model: Model): ReadonlyMap<Id | undefined, readonly TreeItem[]> => {
  const derivedObjects = Map.groupBy(
    objectKinds.flatMap((kind) => getObjects(model, kind).filter(getOriginId)),
    getOriginId,
  );
  for (const { id, bucketId } of getLinks(model).flatMap(({ joinedContainers = [] }) => joinedContainers)) {
    const container = indexById(model.buckets).get(bucketId);
    if (container) derivedObjects.set(id, [container]);
  }
  return derivedObjects;
};

/** Updates a link after the polyglot model was moved to another file. */
export const moveLink = (model: Model, link: PolyglotLink, path: string): Model => {
  const { vodaravoDefinitions: block, vodaravoModelPaths = [] } = model;
  const move = (definition: Definition): Definition =>
    definition.link === link.vodaravoModelPath ? { ...definition, link: path, kind: getLinkKind(path) } : definition;

  return {
    ...model,
    vodaravoModelPaths: mapList(vodaravoModelPaths, (row) =>
      row.vodaravoModelPath === link.vodaravoModelPath ? { ...row, vodaravoModelPath: path } : row,
    ),
    ...(block && { vodaravoDefinitions: { ...block, properties: mapList(block.properties ?? [], move) } }),
  };
};
