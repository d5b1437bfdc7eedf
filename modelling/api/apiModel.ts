import type { Field, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { copyObjects } from '../edits/copyObjects.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { settleLinks } from '../edits/settleLinks.ts';
import { copyExternalItem } from '../external/copyItem.ts';
import type { ExternalModel } from '../external/externalModel.ts';
import { getRelativePathInFile } from '../external/findModelItem.ts';
import type { FileLink } from '../external/links.ts';
import { isStructureType } from '../fieldTypes/fieldTypes.ts';
import { renewIds } from '../items/duplicate.ts';
import { getName } from '../items/idToNames.ts';
import { getEmptyDefinitions } from '../items/newEntities.ts';
import { getReference } from '../items/newFields.ts';
import { createNameChecker } from '../names/uniqueNames.ts';
import { findAllReferences } from '../references/allReferences.ts';
import { createRefText, getNonStructureDefinitionsWithPath } from '../references/definitions.ts';
import { insertDefinitionToSource } from '../references/definitionSources.ts';
import { findAllDefinitionsWithReference, getTemplateData, updateReferences, withEntityName } from './template.ts';

export interface ApiSource {
  readonly file: ExternalModel;
  /** Views, too. */
  readonly entities: readonly TreeItem[];
  /** How the API names the model, where its schemas are to follow that. Without it, they are copies. */
  readonly link?: FileLink | undefined;
}

/**
 * An empty model of an API target, or a template, with a schema for each entity. What the template has for "entity"
 * and "entities" is there once for each of them.
 */
export const createApiModel = ({ target, model: template }: ModelOfTarget, source: ApiSource): Model => {
  const { model, schemas } = addSchemas({ target, model: template }, source);
  const filled = getTemplateData({ target, model: template }).definition
    ? fillTemplate({ target, model, template }, schemas)
    : model;

  return settleLinks({ target, model: filled }, template);
};

const addSchemas = ({ target, model }: ModelOfTarget, { file, entities, link }: ApiSource) => {
  const { definitions = getEmptyDefinitions(), externalDefinitions = getEmptyDefinitions() } = model;
  const known = getNonStructureDefinitionsWithPath(definitions.properties).map(({ item }) => item);
  const makeUnique = createNameChecker({ fieldKeyword: 'name', siblings: known });
  const files = { models: new Map(), failures: new Map() };
  const copies = entities.map((item): Field => {
    const { field } = copyExternalItem({ target, files, file, item, id: getNewGuid() });
    const place = link && {
      ...link,
      fileType: file.typeOfJson,
      fieldRelativePath: getRelativePathInFile(file, [item.id]),
    };
    return { ...field, name: makeUnique(item.code || getName(item)), ...place };
  });
  const toReference = ({ id, name = '' }: Field): Field =>
    getReference({
      name,
      $ref: createRefText('external', [name]),
      refType: 'external',
      refIdPath: [model.id, externalDefinitions.id, id],
    });

  const schemas = link ? copies.map(toReference) : copies;
  const properties = insertDefinitionToSource(target, definitions.properties ?? [], schemas);
  const external = [...(externalDefinitions.properties ?? []), ...(link ? copies : [])];
  return {
    schemas,
    model: {
      ...model,
      definitions: { ...definitions, properties },
      externalDefinitions: { ...externalDefinitions, properties: external },
    },
  };
};

const fillTemplate = (
  { target, model, template }: ModelOfTarget & { readonly template: Model },
  schemas: readonly Field[],
): Model => {
  const { buckets, collections, definition } = getTemplateData({ target, model: template });
  const entityDefinitionId = definition?.id ?? '';
  const users = findAllDefinitionsWithReference(entityDefinitionId, template);
  const blockPath = [model.id, model.definitions?.id ?? ''];
  const places = new Map(
    getNonStructureDefinitionsWithPath(model.definitions?.properties).map(({ item, path }) => [
      item.id,
      [...blockPath, ...path],
    ]),
  );
  /** What takes the place of each definition of the template. */
  const successors = new Map<Id, Field[]>(
    [entityDefinitionId, ...users.map((user) => user.definition.id)].map((id) => [id, []]),
  );

  let filled = model;
  for (const { id, name: entityName = '' } of schemas) {
    const copies = users.map(({ definition: user, path }) => {
      const { item } = renewIds(omit(user, ['definitionRefs']));
      const given = withEntityName(user.name ?? '', entityName);
      const name = given === user.name ? `${entityName}_${given}` : given;
      return {
        entityDefinitionId: user.id,
        targetDefinitionPath: path.with(-1, item.id),
        targetDefinitionName: name,
        item,
      };
    });
    const own = { entityDefinitionId, targetDefinitionPath: places.get(id) ?? [], targetDefinitionName: entityName };
    const redirect = <Item extends TreeItem>(item: Item): Item =>
      [own, ...copies].reduce((changed, each) => updateReferences(changed, { ...each, entityName }), item);
    for (const copy of copies)
      successors.get(copy.entityDefinitionId)?.push({ ...redirect(copy.item), name: copy.targetDefinitionName });

    const { model: grown, idMap } = copyObjects({
      target,
      source: template,
      model: filled,
      ids: buckets.map((each) => each.id),
    });
    const names = new Map([
      ...buckets.map((each) => [idMap[each.id], each.name ?? ''] as const),
      ...collections.map((each) => [idMap[each.id], each.collectionName] as const),
    ]);
    const getOwnName = (item: TreeItem) => withEntityName(names.get(item.id) ?? '', entityName);
    filled = {
      ...grown,
      buckets: mapList(grown.buckets ?? [], (each) =>
        names.has(each.id) ? { ...each, name: getOwnName(each) } : each,
      ),
      collections: mapList(grown.collections ?? [], (each) =>
        names.has(each.id) ? { ...redirect(each), collectionName: getOwnName(each) } : each,
      ),
    };
  }
  return withoutTemplate(filled, { gone: new Set([...buckets, ...collections].map(({ id }) => id)), successors });
};

const withoutTemplate = (
  model: Model,
  {
    gone,
    successors,
  }: { readonly gone: ReadonlySet<Id | undefined>; readonly successors: ReadonlyMap<Id, readonly Field[]> },
): Model => {
  const collections = (model.collections ?? []).filter(({ id }) => !gone.has(id));
  // What has no part in the template may refer to its definitions all the same: those stay.
  const needed = new Set(
    collections.flatMap((entity) => findAllReferences(entity).map(({ reference }) => reference.ref)),
  );
  const isKept = [...successors.keys()].some((id) => needed.has(id));
  const replace = (definitions: readonly Field[] = []): readonly Field[] =>
    definitions.flatMap((each) => {
      const next = successors.get(each.id);
      if (next) return isKept ? [each, ...next] : next;
      return isStructureType(each) ? { ...each, properties: replace(each.properties) } : each;
    });
  const { definitions = getEmptyDefinitions() } = model;

  return {
    ...model,
    collections,
    buckets: (model.buckets ?? []).filter(({ id }) => !gone.has(id)),
    relationships: (model.relationships ?? []).filter(
      (each) => !gone.has(each.parentCollection) && !gone.has(each.childCollection),
    ),
    definitions: { ...definitions, properties: replace(definitions.properties) },
  };
};
