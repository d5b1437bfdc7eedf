/*
 * Assembles the data that a plugin's methods receive for an entity, a view, a container, a whole
 * model, a validation or a run against an instance. The collectors combine a part shared by the
 * whole job with schema texts, samples, tab records and whatever the chosen items refer to. Items
 * are found through indexes by id, and references that lead nowhere are mostly dropped instead of
 * raising an error. Shared data, edges and schema texts are memoized, so a job and its model must
 * not change while they are in use, and the results must not be altered by those who get them.
 */
import { gatherCustomProperties } from '../../../modelling/relationships/customProperties.ts';
import { printMarkedJson } from '../../../common/bson/longNumbers.ts';
import { memoize } from '../../../common/memoize.ts';
import type { LevelConfig } from '../../../config/descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import { checkFeature } from '../../../config/features/features.ts';
import { getContainerLevel, getEntityLevel, getViewLevel } from '../../../config/levels/levelConfigs.ts';
import type { Container } from '../../../model/container.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Definitions, Field, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { withSourceDigests } from '../../../model/sourceDigest.ts';
import { withWorkbookNotes } from '../../../model/workbookNotes.ts';
import { definitionBlocks, itemLists } from '../../../model/modelParts.ts';
import { isRecord, omit, pick } from '../../../model/objects.ts';
import type { GraphConnection, RelationshipRecord } from '../../../model/relationship.ts';
import type { View } from '../../../model/view.ts';
import { getName } from '../../../modelling/items/idToNames.ts';
import { joinEdges } from '../../../modelling/relationships/edges.ts';
import { getDefinitionByReference } from '../../../modelling/navigation.ts';
import { withResolvedDefinitions } from '../../../modelling/references/resolveDefinitions.ts';
import { mapJsonSchema } from '../../jsonSchema/jsonSchema.ts';
import { convertEntityToJsonSchema, convertDefinitionsToJsonSchema } from '../../jsonSchema/writeSchema.ts';
import { includesSamples } from '../../writing/activeSamples.ts';
import { isItemActivated } from '../../writing/deactivated.ts';
import { printJson } from '../../writing/jsonTexts.ts';
import { createDocument, createDocuments } from '../../writing/sampleWriters.ts';
import type { ChosenContainer, ScriptJob } from '../../writing/writer.ts';
import { cleanUpStructuresReferences } from './structureReferences.ts';
import { addSwitchedOn } from './switchedOn.ts';

// The data for the methods of a plugin. Schemas are texts; an item's properties are records, one for each tab.

export const collectEntityData = async (job: ScriptJob, entity: Entity) => {
  // These are the relationships in which the entity is the child. Those in which it is the parent
  // are not included.
  const relationships = forPlugin(job, getRelationshipsOf(job.model, entity.id));

  return {
    ...getSharedData(job),
    entityId: entity.id,
    jsonSchema: getSchemaText(job, entity),
    jsonData: await getSampleText(job, entity),
    entityData: getEntityData(job, entity),
    containerData: getContainerData(job, findContainer(job, entity)),
    internalDefinitions: getDefinitionsText(job, entity.definitions),
    relationships,
    ...getRelatedData(job, getRelatedEntityIds(job, entity)),
  };
};

export const collectViewData = (job: ScriptJob, view: View) => {
  // If viewOn matches no entity, the view is still described, with an empty list as its
  // entityData.
  const base = indexById(job.model.collections).get(view.viewOn ?? '');

  return {
    ...getSharedData(job),
    jsonSchema: getSchemaText(job, view),
    viewData: getViewData(job, view),
    entityData: base ? getEntityData(job, base) : [],
    containerData: getContainerData(job, findContainer(job, view)),
    collectionRefsDefinitionsMap: getCollectionRefsDefinitionsMap(job, [view]),
    ...getRelatedData(job, getShownEntityIds(job, view)),
  };
};

export const collectContainerData = async (job: ScriptJob, chosen: ChosenContainer) => {
  // Both ends of these relationships are passed on, so that an entity outside the container still
  // arrives with its schema when a relationship leads to it.
  const relationships = getRelationshipsAround(job.model, chosen);
  return {
    ...getSharedData(job),
    ...(await getContainerRecord(job, chosen, relationships.flatMap(getEnds))),
    relationships: forPlugin(job, relationships),
  };
};

export const collectModelData = async (job: ScriptJob, chosen: readonly ChosenContainer[]) => {
  // The definitions and options are repeated in each container record, besides standing at the top
  // of the payload.
  const shared = pick(getSharedData(job), ['modelDefinitions', 'externalDefinitions', 'options']);
  const containers = [];
  // The containers are awaited one after another, which keeps the reports of progress in the order
  // of the items.
  for (const each of chosen) containers.push({ ...shared, ...(await getContainerRecord(job, each)) });

  return {
    ...getSharedData(job),
    level: 'model',
    modelData: getWholeModelData(job),
    containers,
  };
};

export const collectValidationData = (job: ScriptJob, script: string) => {
  const shared = getSharedData(job);
  // The spread has to come first: the model data with relationships then replaces the shared one,
  // and the script options gain the model directory without losing the format.
  return {
    ...shared,
    modelData: getWholeModelData(job),
    isNativeTarget: false,
    targetScriptOptions: { ...shared.targetScriptOptions, modelDirectory: job.options.modelDirectory },
    script,
  };
};

/** The data for `applyToInstance`, in addition to the script and the connection. */
export const collectApplyData = async (job: ScriptJob, chosen: readonly ChosenContainer[]) => {
  const entitiesData: Record<Id, Readonly<Record<string, unknown>> & { readonly documents: readonly string[] }> = {};
  // A delta model has no data.
  const hasData = includesSamples(job) && !job.model.compMode;
  if (hasData) {
    // Deactivated entities get no entry. The documents of the others are all held in memory as
    // texts, so the size of the samples counts here.
    for (const entity of chosen.flatMap(({ entities }) => entities).filter(isItemActivated)) {
      const documents = [];
      for await (const document of createDocuments(job, entity)) documents.push(printSample(document));
      entitiesData[entity.id] = {
        name: entity.collectionName,
        code: entity.code,
        jsonSchema: getSchemaText(job, entity),
        documents,
      };
    }
  }

  // Container data is given for exactly one chosen container; with none or several the list is
  // empty. A delta model for which samples are asked still gets entitiesData, as an empty record,
  // while without samples the key is absent.
  return {
    ...pick(getSharedData(job), ['modelData', 'isUpdateScript', 'targetScriptOptions', 'options']),
    containerData: getContainerData(job, chosen.length === 1 ? chosen[0]?.container : undefined),
    ...(includesSamples(job) && { entitiesData }),
  };
};

/** The data for all methods. */
const getSharedData = memoize((job: ScriptJob) => {
  const { target, model, kind, format, options } = job;
  // The only script of a delta model is the one that alters.
  const isUpdate = options.isUpdate === true || Boolean(model.compMode);

  // The same facts appear under several names, at the top and within options, so a change to one
  // has to be made in the others too. Without a format, the outer targetScriptOptions is a record
  // with undefined values, but the one in options is undefined itself.
  return {
    pluginPath: target.target.pluginPath,
    modelData: getModelData(model),
    modelDefinitions: getDefinitionsText(job, model.definitions),
    externalDefinitions: getDefinitionsText(job, model.externalDefinitions),
    isUpdateScript: isUpdate,
    targetScriptOptions: { ...format, id: format?.keyword, format: format?.keyword },
    options: {
      ...options,
      isUpdate,
      isUpdateScript: isUpdate,
      isCalledFromFETab: options.origin === 'ui',
      dropDescription: options.scriptGenerationOptions?.['comments'] === 'ignore',
      targetScriptOptions: format && { ...format, id: format.keyword },
      scriptGenerationOptions: { feActiveOptions: options.scriptGenerationOptions },
      additionalOptions: (kind.additionalOptions ?? []).map((option) => ({
        ...option,
        value: options.additionalOptions?.[option.id],
      })),
    },
  };
});

/** The model without its origin and its layout, which don't matter for scripts. */
const getModelData = (model: Model): object =>
  omit(withWorkbookNotes(withSourceDigests(model)), [
    ...itemLists,
    ...definitionBlocks,
    'settings',
    'idToNameHashTable',
    'sources',
    'modelSourceMeta',
    'modelChanged',
    'modelAutoSaved',
  ]);

const getWholeModelData = (job: ScriptJob): object => ({
  ...getModelData(job.model),
  relationships: forPlugin(job, job.model.relationships ?? []),
});

const getContainerRecord = async (
  job: ScriptJob,
  { container, entities, views }: ChosenContainer,
  ends: readonly Id[] = [],
) => {
  const jsonData: Record<Id, string | undefined> = {};
  const jsonSchema: Record<Id, string> = {};
  // Entities and views share one record of schemas. Its keys serve below as the set of chosen ids,
  // so this loop has to finish before the related ids are filtered.
  for (const item of [...entities, ...views]) {
    await job.progress(getName(item));
    jsonSchema[item.id] = getSchemaText(job, item);
    // The property collectionName tells an entity from a view; only entities have samples.
    if ('collectionName' in item) jsonData[item.id] = await getSampleText(job, item as Entity);
  }
  // Whatever has a schema of its own above isn't repeated as related. If orders is chosen and its
  // parent customers isn't, just customers is left. Object.hasOwn keeps an id that equals an
  // inherited property name from being taken for a chosen one.
  const relatedIds = [
    ...entities.flatMap((entity) => getRelatedEntityIds(job, entity)),
    ...views.flatMap((view) => getShownEntityIds(job, view)),
    ...ends,
  ].filter((id) => !Object.hasOwn(jsonSchema, id));

  return {
    id: container?.id,
    containerData: getContainerData(job, container),
    entities: entities.map(({ id }) => id),
    views: views.map(({ id }) => id),
    jsonSchema,
    jsonData,
    entityData: byId(entities, (entity) => getEntityData(job, entity)),
    viewData: byId(views, (view) => getViewData(job, view)),
    internalDefinitions: byId(entities, ({ definitions }) => getDefinitionsText(job, definitions)),
    collectionRefsDefinitionsMap: getCollectionRefsDefinitionsMap(job, views),
    ...getRelatedData(job, relatedIds),
  };
};

const getRelatedData = (job: ScriptJob, ids: readonly Id[]) => {
  // Several items may refer to the same entity, so ids are made unique first. An id without an
  // entity yields an empty list and vanishes in flatMap.
  const entities = [...new Set(ids)].flatMap((id) => indexById(job.model.collections).get(id) ?? []);
  // The set keeps one copy of a container in which several related entities lie; entities without
  // a container add nothing.
  const containers = new Set(entities.flatMap((entity) => findContainer(job, entity) ?? []));

  return {
    relatedEntities: entities.map(({ id }) => id),
    relatedSchemas: byId(entities, (entity) => getSchemaText(job, entity)),
    relatedContainers: byId([...containers], (container) => getContainerData(job, container)),
  };
};

/** The entities that its properties refer to, and its parents. For an edge, those at its ends. */
const getRelatedEntityIds = ({ target, model }: ScriptJob, entity: Entity): readonly Id[] => [
  ...getEntityLevel(target).flatMap(({ structure }) => findNamedEntities(entity, structure)),
  ...getRelationshipsOf(model, entity.id).flatMap((each) =>
    each.id === entity.id ? getEnds(each) : (each.parentCollection ?? []),
  ),
];

/**
 * Walks the descriptors of the tabs beside the values of the item and collects the ids held by
 * fields that select an entity.
 */
const findNamedEntities = (item: unknown, descriptors: readonly PropertyDescriptor[]): readonly Id[] =>
  descriptors.flatMap(({ fieldKeyword = '', fieldType, template, structure }) => {
    const value = isRecord(item) ? item[fieldKeyword] : undefined;
    if (!value) return [];
    // A nested group may hold one record or a list of them; wrapping and flattening treats both
    // alike. Rows that aren't records give nothing.
    if (structure) return [value].flat().flatMap((row) => findNamedEntities(row, structure));

    return fieldType === 'selecthashed' && template === 'entities' ? [String(value)] : [];
  });

/**
 * Gathers ids from three places: the entity that the view stands on, the entity fields in its
 * tabs, and the first step of the path of each shown field. The same id can occur more than once,
 * which getRelatedData sorts out.
 */
const getShownEntityIds = ({ target }: ScriptJob, view: View): readonly Id[] => [
  ...(view.viewOn ? [view.viewOn] : []),
  ...getViewLevel(target).flatMap(({ structure }) => findNamedEntities(view, structure)),
  ...listShownFields(view).flatMap(({ refIdPath }) => refIdPath?.[0] ?? []),
];

/**
 * Stops at a field that refers to an entity and doesn't look below it. Other fields are searched
 * to any depth.
 */
const listShownFields = ({ properties = [] }: TreeItem): readonly Field[] =>
  properties.flatMap((field) => (field.refType === 'collectionReference' ? [field] : listShownFields(field)));

/** For the fields of views, the fields of entities that they show, by id. */
const getCollectionRefsDefinitionsMap = (job: ScriptJob, views: readonly View[]) =>
  byId(views.flatMap(listShownFields), (reference) => {
    // The path begins with the id of the entity; the field itself is resolved from the whole
    // reference.
    const entity = indexById(job.model.collections).get(reference.refIdPath?.[0] ?? '');
    const definition = getDefinitionByReference(reference, job.model, 'shown');
    // The code is preferred to the name when it is filled in. Nested properties are taken out, so
    // the definition describes the one field and not the tree under it.
    return {
      name: definition && (definition.code || definition.name),
      definitionId: definition?.id,
      definition: definition && omit(definition, ['properties', 'definitionRefs']),
      collection: entity ? getEntityData(job, entity) : [],
      bucket: getContainerData(job, entity && findContainer(job, entity)),
    };
  });

/** Edges have their fields with them. */
const forPlugin = (job: ScriptJob, relationships: readonly RelationshipRecord[]) =>
  joinEdges({ graphConnections: getEdges(job) }, relationships).map((each) => gatherCustomProperties(job.target, each));

/**
 * Resolves the references in edges only for kinds of script that want resolved definitions. This
 * is memoized because forPlugin needs the edges again for each entity.
 */
const getEdges = memoize(({ target, model, kind }: ScriptJob): Model['graphConnections'] =>
  kind.resolvedDefinitions
    ? model.graphConnections?.map((edge) => withResolvedDefinitions(edge, model, target) as GraphConnection)
    : model.graphConnections,
);

/** Those that end at an entity. For an edge, which is written like an entity, itself. */
const getRelationshipsOf = ({ relationships, graphConnections }: Model, id: Id): readonly RelationshipRecord[] => {
  // An edge and its relationship share an id. If the edge has no such record, flattening turns the
  // fallback into an empty list.
  if (indexById(graphConnections).has(id)) return [indexById(relationships).get(id) ?? []].flat();
  return (relationships && groupByChild(relationships).get(id)) ?? [];
};

/** Those that begin or end at the chosen entities. An edge can also lie in a container that has none of its nodes. */
const getRelationshipsAround = (
  { relationships = [], collections }: Model,
  { container, entities }: ChosenContainer,
): readonly RelationshipRecord[] => {
  const chosen = new Set(entities.map(({ id }) => id));
  // The check for a container is needed: without it, undefined would equal undefined, and each
  // item that lies in no container would count as being here.
  const isHere = (item: TreeItem | undefined): boolean => Boolean(container) && item?.bucketId === container?.id;
  return relationships.filter((each) => {
    const ends = getEnds(each);
    // Say an edge lies in container A and joins nodes of B and C: A gets it here, and B gets it if
    // its node is chosen. If A holds one of the nodes itself, that node has to be chosen for the
    // edge to come along.
    const isOnlyHere = isHere(each) && !ends.some((id) => isHere(indexById(collections).get(id)));
    return isOnlyHere || ends.some((id) => chosen.has(id));
  });
};

/**
 * A missing end is left out, so the list can have fewer than two ids. A relationship of an entity
 * with itself gives the same id twice.
 */
const getEnds = ({ parentCollection, childCollection }: RelationshipRecord): readonly Id[] =>
  [parentCollection, childCollection].filter((end) => end !== undefined);

/**
 * One pass over the relationships serves the lookups for all entities, instead of a search through
 * the list for each.
 */
const groupByChild = memoize((relationships: readonly RelationshipRecord[]) =>
  Map.groupBy(relationships, ({ childCollection }) => childCollection),
);

/**
 * A missing bucketId becomes the text "undefined", which finds nothing unless a container has
 * exactly that id.
 */
const findContainer = ({ model }: ScriptJob, { bucketId }: TreeItem): Container | undefined =>
  indexById(model.buckets).get(String(bucketId));

const getEntityData = ({ target }: ScriptJob, entity: Entity) => splitIntoTabs(entity, getEntityLevel(target));
const getViewData = ({ target }: ScriptJob, view: View) => splitIntoTabs(view, getViewLevel(target));
const getContainerData = ({ target }: ScriptJob, container: Container | undefined) =>
  container ? splitIntoTabs(container, getContainerLevel(target)) : [];

/**
 * System tabs are removed before the index is counted, so the identifying keywords go to the first
 * tab that remains. With a system tab followed by two others, the result has two records, and the
 * first of them carries the GUID. The value true for isActivated is a default that the item's own
 * value replaces.
 */
const splitIntoTabs = (item: TreeItem, level: LevelConfig): readonly object[] =>
  level
    .filter(({ system }) => !system)
    .map(({ structure }, index) => ({
      ...(index === 0 && { GUID: item.id, isActivated: true, ...pick(item, identifyingKeywords) }),
      ...pick(
        item,
        structure.flatMap(({ fieldKeyword }) => fieldKeyword ?? []),
      ),
    }));

/**
 * Used both for the first tab and for the top of each schema text, so a keyword added here shows
 * up in both.
 */
const identifyingKeywords = ['name', 'collectionName', 'code', 'bucketId', 'viewOn', 'isActivated'];

/** Created once in a run, since an entity may be the parent of many. */
const getSchemaText = (job: ScriptJob, item: TreeItem): string => schemaTextsOf(job)(item);

/**
 * The outer cache is for the job and the inner one for the item, so texts made with the settings
 * of one job don't turn up in another.
 */
const schemaTextsOf = memoize((job: ScriptJob) =>
  memoize((collection: TreeItem): string => {
    // In a delta model, the items switched on are added before the conversion, so that they pass
    // through the same steps as the rest; references are cleaned up on the finished schema.
    const schema = cleanUpStructuresReferences(
      job.target,
      convertEntityToJsonSchema({
        ...getSchemaRequest(job),
        collection: job.model.compMode ? addSwitchedOn(collection) : collection,
      }),
    );
    // With this feature, a node that has a code shows it as its name too; nodes without one stay
    // as they are.
    const named = checkFeature(job.target, 'enableArrayItemName')
      ? mapJsonSchema(schema, (node) => (node['code'] ? { ...node, name: node['code'] } : node))
      : schema;
    const bucketName = findContainer(job, collection)?.name;

    const own = { ...pick(collection, identifyingKeywords), GUID: collection.id, bucketName };

    // The item's own keywords are spread last and win over properties of the same name in the
    // converted schema.
    return printMarkedJson({ ...named, ...own });
  }),
);

const getDefinitionsText = (job: ScriptJob, definitions: Definitions | undefined): string =>
  printMarkedJson(
    cleanUpStructuresReferences(job.target, convertDefinitionsToJsonSchema({ ...getSchemaRequest(job), definitions })),
  );

/**
 * Entities and definitions are converted with the same settings. If these differed, a schema could
 * hold references where the definitions were written for resolved ones, or the reverse.
 */
const getSchemaRequest = ({ target, model, kind }: ScriptJob) =>
  ({
    target,
    model,
    forScripts: true,
    definitionsRender: kind.resolvedDefinitions ? 'resolved' : 'referenced',
  }) as const;

/**
 * Kinds that skip sample data don't create the document at all, and the result is undefined
 * instead of an empty text.
 */
const getSampleText = async (job: ScriptJob, entity: Entity): Promise<string | undefined> =>
  job.kind.skipJSONDataGeneration ? undefined : printSample(await createDocument(job, entity));

const printSample = (document: unknown): string => printJson(document, { isMinified: true, hasLiterals: false });

/**
 * Turns a list into a record by id. If an id occurs twice, as when two views share one, the later
 * value stays.
 */
const byId = <Item extends { readonly id: Id }, Value>(items: readonly Item[], getValue: (item: Item) => Value) =>
  Object.fromEntries(items.map((item) => [item.id, getValue(item)]));
