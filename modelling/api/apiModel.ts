import type { Field, TreeItem } from '../../model/field.ts';
import { getNewGuid } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { repairLinks } from '../edits/repairLinks.ts';
import { copyExternalItem } from '../external/copyItem.ts';
import type { ExternalModel } from '../external/externalModel.ts';
import { getOriginMark, getRelativePathInFile } from '../external/findModelItem.ts';
import type { FileLink } from '../external/links.ts';
import { getNameInDatabase } from '../items/idToNames.ts';
import { getEmptyDefinitions } from '../items/newEntities.ts';
import { getReference } from '../items/newFields.ts';
import { createNameChecker } from '../names/uniqueNames.ts';
import { createRefText, getNonStructureDefinitionsWithPath } from '../references/definitions.ts';
import { insertDefinitionToSource } from '../references/definitionSources.ts';
import { withRelationships } from '../relationships/fieldLinks.ts';
import { fillTemplate } from './fillTemplate.ts';
import { joinSchemas } from './schemaRelationships.ts';

export interface ApiSource {
  readonly file: ExternalModel;
  /** The entities of the model, and also its views and the edges of a graph. */
  readonly entities: readonly TreeItem[];
  /** The relationships of these entities, which the schemas get as well. */
  readonly relationships?: readonly RelationshipRecord[] | undefined;
  /**
   * The path by which the API refers to the model, when its schemas are to be references. Without it, they are copies.
   */
  readonly link?: FileLink | undefined;
}

/**
 * An API model with a schema for each entity, made from an empty model or from a template. Whatever the template has
 * for "entity" and "entities" is repeated for each of them.
 */
export const createApiModel = ({ target, model: template }: ModelOfTarget, source: ApiSource): Model => {
  const { model, schemas } = addSchemas({ target, model: template }, source);
  const { id: blockId = '', properties } = model.definitions ?? {};
  const paths = new Map(
    getNonStructureDefinitionsWithPath(properties).map(({ item, path }) => [item.id, [model.id, blockId, ...path]]),
  );
  const placed = schemas.map(({ entityId, schema: { id, name = '', ref }, content }) => {
    const path = paths.get(id) ?? [];
    return { entityId, name, path, shown: { id, content, path: ref ? [...path, ref] : path } };
  });
  const filled = repairLinks({ target, model: fillTemplate({ target, model, template }, placed) }, template);

  const joining = { source: source.file.jsonData, schemas: new Map(placed.map((each) => [each.entityId, each.shown])) };
  const joined = (source.relationships ?? []).flatMap((each) => joinSchemas(each, joining) ?? []);
  return joined.length > 0 ? withRelationships(filled, [...(filled.relationships ?? []), ...joined]) : filled;
};

const addSchemas = ({ target, model }: ModelOfTarget, { file, entities, link }: ApiSource) => {
  const { definitions = getEmptyDefinitions(), externalDefinitions = getEmptyDefinitions() } = model;
  const known = getNonStructureDefinitionsWithPath(definitions.properties).map(({ item }) => item);
  const makeUnique = createNameChecker({ fieldKeyword: 'name', siblings: known });
  const files = { models: new Map(), failures: new Map() };
  const toReference = ({ id, name = '' }: Field): Field =>
    getReference({
      name,
      $ref: createRefText('external', [name]),
      refType: 'external',
      refIdPath: [model.id, externalDefinitions.id, id],
    });
  const schemas = entities.map((item) => {
    const { field } = copyExternalItem({ target, files, file, item, id: getNewGuid() });
    const place = link && {
      ...link,
      ...getOriginMark(file, item),
      fileType: file.typeOfJson,
      fieldRelativePath: getRelativePathInFile(file, [item.id]),
    };
    const content: Field = { ...field, name: makeUnique(getNameInDatabase(item)), ...place };
    return { entityId: item.id, content, schema: link ? toReference(content) : content };
  });

  const added = schemas.map(({ schema }) => schema);
  const properties = insertDefinitionToSource(target, definitions.properties ?? [], added);
  const external = [...(externalDefinitions.properties ?? []), ...(link ? schemas.map(({ content }) => content) : [])];
  return {
    schemas,
    model: {
      ...model,
      definitions: { ...definitions, properties },
      externalDefinitions: { ...externalDefinitions, properties: external },
    },
  };
};
