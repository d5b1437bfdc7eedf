import type { TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id, type IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { locateInFile } from '../external/findModelItem.ts';
import { getPathToFile } from '../external/links.ts';
import { getNameInDatabase } from '../items/idToNames.ts';
import { getNonStructureDefinitionsWithPath } from '../references/definitions.ts';
import type { ApiSource } from './apiModel.ts';

/** The schema of an entity in an API model. */
export interface Schema {
  readonly id: Id;
  /**
   * The path of the item that holds its fields: the schema itself, or the external definition that it refers to. Empty
   * when people have deleted the schema, and left the external definition.
   */
  readonly path: IdPath;
  readonly content: TreeItem;
}

/** What gets a schema: entities, views, and the edges of a graph that have fields. */
export const listWithSchema = ({ collections = [], views = [], graphConnections = [] }: Model): readonly TreeItem[] =>
  [...collections, ...views, ...graphConnections.filter(({ properties }) => properties?.length)].filter(
    ({ isActivated }: TreeItem) => isActivated !== false,
  );

/** The id of an entity's schema. Whoever makes an API of the same entities has the same schemas. */
export const getSchemaId = (entityId: Id): Id => getAssociatedId('schema', entityId);

export const listDefinitions = ({ id, definitions }: Model) =>
  getNonStructureDefinitionsWithPath(definitions?.properties).map(({ item, path }) => ({
    item,
    path: [id, definitions?.id ?? '', ...path] as IdPath,
  }));

const noFolders = { currentModelPath: '', defaultModelPath: '' };

/** The schemas that an API model has for the entities of a file, by the ids of these. */
export const findSchemas = (
  model: Model,
  { file, entities, folders = noFolders }: ApiSource,
): ReadonlyMap<Id, Schema> => {
  const schemas = new Map<Id, Schema>();
  const definitions = listDefinitions(model);
  const references = new Map(definitions.map((each) => [each.item.ref, each]));
  const filePath = getPathToFile({ link: file.filePath }, folders);
  for (const external of model.externalDefinitions?.properties ?? []) {
    if (!external.link || getPathToFile(external, folders) !== filePath) continue;
    const entityId = locateInFile(file, external)?.item.id;
    const reference = references.get(external.id);
    const path = reference ? [...reference.path, external.id] : [];
    if (entityId) schemas.set(entityId, { id: reference?.item.id ?? external.id, path, content: external });
  }

  const copies = definitions.filter(({ item }) => !item.ref);
  const byId = new Map(copies.map((each) => [each.item.id, each]));
  const add = ({ id }: TreeItem, copy: (typeof copies)[number] | undefined): void => {
    if (copy && !schemas.has(id)) schemas.set(id, { id: copy.item.id, path: copy.path, content: copy.item });
  };
  for (const entity of entities) add(entity, byId.get(getSchemaId(entity.id)));
  if (schemas.size > 0) return schemas;

  // Earlier versions gave other ids to the copies.
  const byName = new Map(copies.map((each) => [each.item.name, each]));
  for (const entity of entities) add(entity, byName.get(getNameInDatabase(entity)));
  return schemas;
};
