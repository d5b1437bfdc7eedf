import { getText } from '../../config/texts/getText.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, getNewGuid, type Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { textOf } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { collectIds } from '../../model/replaceIds.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { repairLinks } from '../edits/repairLinks.ts';
import { copyExternalItem } from '../external/copyItem.ts';
import type { ExternalModel } from '../external/externalModel.ts';
import { getOriginMark, getRelativePathInFile } from '../external/findModelItem.ts';
import type { FileLink, ModelFolders } from '../external/links.ts';
import { getNameInDatabase } from '../items/idToNames.ts';
import { getEmptyDefinitions } from '../items/newEntities.ts';
import { getReference } from '../items/newFields.ts';
import {
  createFieldSource,
  createModelSource,
  extendEntityWithSource,
  type ModelSource,
  renewSource,
  withFieldSource,
  withRenewedSource,
} from '../lineage/sources.ts';
import { copyDefinitionSource } from '../lineage/traceEdits.ts';
import { createNameChecker } from '../names/uniqueNames.ts';
import { createRefText, getNonStructureDefinitionsWithPath } from '../references/definitions.ts';
import { insertDefinitionToSource } from '../references/definitionSources.ts';
import { fillTemplate } from './fillTemplate.ts';
import { getSchemaId, listDefinitions } from './findSchemas.ts';
import { withRelationshipsOfSource } from './schemaRelationships.ts';
import { noteSource } from './sourceItems.ts';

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
  /** Where the paths of the API model start from. */
  readonly folders?: ModelFolders | undefined;
}

/**
 * An API model with a schema for each entity, made from an empty model or from a template. Whatever the template has
 * for "entity" and "entities" is repeated for each of them.
 */
export const createApiModel = ({ target, model: template }: ModelOfTarget, source: ApiSource): Model => {
  const { model, schemaIds } = addSchemas({ target, model: template }, source);
  const placed = listDefinitions(model).flatMap(({ item: { id, name = '' }, path }) =>
    schemaIds.has(id) ? [{ name, path }] : [],
  );
  const filled = repairLinks({ target, model: fillTemplate({ target, model, template }, placed) }, template);
  return noteSource(withRelationshipsOfSource(filled, source), source);
};

/** Adds a schema for each entity to the definitions of an API model. */
export const addSchemas = (
  { target, model }: ModelOfTarget,
  { file, entities, link }: ApiSource,
): { readonly model: Model; readonly schemaIds: ReadonlySet<Id> } => {
  const { definitions = getEmptyDefinitions(), externalDefinitions = getEmptyDefinitions() } = model;
  const known = getNonStructureDefinitionsWithPath(definitions.properties).map(({ item }) => item);
  const makeUnique = createNameChecker({ fieldKeyword: 'name', siblings: known });
  // Another file of the source may have the same ids.
  const taken = collectIds([definitions, externalDefinitions]);
  const findFree = (id: Id): Id => (taken.has(id) ? getNewGuid() : id);
  const origin = model.isLineageEnabled ? renewSource(model, createApiSource(file)) : undefined;
  const schemas = entities.map((item) => {
    const schemaId = findFree(getSchemaId(item.id));
    const id = link ? findFree(getAssociatedId('external', schemaId)) : schemaId;
    const field = copyAsSchema({ target, file, item, id }, origin && { sourceId: origin.id, isWhole: !link });
    const place = link && {
      ...link,
      ...getOriginMark(file, item),
      fileType: file.typeOfJson,
      fieldRelativePath: getRelativePathInFile(file, [item.id]),
    };
    const name = makeUnique(getNameInDatabase(item));
    const content: Field = { ...field, name, ...place };
    const reference = getReference({
      name,
      $ref: createRefText('external', [name]),
      refType: 'external',
      refIdPath: [model.id, externalDefinitions.id, id],
    });
    return { content, schema: link ? copyDefinitionSource(model, { ...reference, id: schemaId }, content) : content };
  });

  const added = schemas.map(({ schema }) => schema);
  const properties = insertDefinitionToSource(target, definitions.properties ?? [], added);
  const external = [...(externalDefinitions.properties ?? []), ...(link ? schemas.map(({ content }) => content) : [])];
  return {
    schemaIds: new Set(added.map(({ id }) => id)),
    model: {
      ...(origin && entities.length > 0 ? withRenewedSource(model, origin) : model),
      definitions: { ...definitions, properties },
      externalDefinitions: { ...externalDefinitions, properties: external },
    },
  };
};

/** Where the schemas of an API model come from, in its lineage. */
export const createApiSource = ({ filePath }: ExternalModel): ModelSource =>
  createModelSource('api', filePath || getText('LINEAGE___ANOTHER_MODEL'));

interface Tracing {
  readonly sourceId: Id;
  /** Whether the fields say where they come from, too. Those of an external definition don't, since its file has them. */
  readonly isWhole: boolean;
}

/** An entity as a schema with this id. The ids of its fields are made from it. */
export const copyAsSchema = (
  copy: Omit<Parameters<typeof copyExternalItem>[0], 'files'>,
  tracing: Tracing | undefined,
): Field => {
  const { field } = copyExternalItem({ ...copy, files: { models: new Map(), failures: new Map() } });
  if (!tracing) return field;

  const { file, item: entity } = copy;
  const container = indexById(file.jsonData.buckets).get(textOf(entity.bucketId) ?? '');
  const origin = { sourceId: tracing.sourceId, container, entity };
  const traced = tracing.isWhole ? extendEntityWithSource(field, origin) : field;
  return withFieldSource(traced, createFieldSource(origin, { id: field.id }));
};
