/*
 * Turns what a plugin hands back into model parts and a list of warnings. Statements are parsed
 * first, because the containers and definitions found in them go into a provisional model, against
 * which schemas and documents are then read. Each package can describe its entity by a statement,
 * a schema and documents; these are merged into one entity, kept in a map under the package object
 * itself. Relationships and views come last, since they look up finished entities by name. All
 * steps share one warning list, so a refused part is reported while the rest is still read.
 */
import { toExtendedJson } from '../../common/bson/extendedJson.ts';
import { isSecretName } from '../../common/log/hidePassword.ts';
import { memoize } from '../../common/memoize.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getFirstRow, listRows, omit, textOf } from '../../model/objects.ts';
import { findFieldById, indexFields } from '../../modelling/fieldIndex.ts';
import { isComplexType, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getNewContainer, getEmptyDefinitions } from '../../modelling/items/newEntities.ts';
import { type KeyRow, mapKeyRows } from '../../modelling/keys/keyLinks.ts';
import { markKeyFields } from '../../modelling/keys/markKeyFields.ts';
import { findFieldByName } from '../../modelling/names/nameLookups.ts';
import { orderLike } from '../../modelling/names/orderLike.ts';
import { hasEdges } from '../../modelling/relationships/edges.ts';
import { sampleEntities } from '../databases/sampleEntities.ts';
import type { DatabaseProgress } from '../databases/service.ts';
import { buildParts } from '../drafts/buildParts.ts';
import { asDefinitions } from '../importing/asDefinitions.ts';
import { mapJsonSchema, type JsonSchema } from '../jsonSchema/jsonSchema.ts';
import { convertJsonSchemaToEntity } from '../jsonSchema/readSchema.ts';
import type { PartsRequest, ReadResult, ReadWarning } from '../reading/reader.ts';
import { withSpelledDefault } from '../sql/spellDefault.ts';
import { type FindFieldId, fitValues, getDescriptors } from '../sql/toModel/fitValues.ts';
import { findContainerKeys } from './containerKeys.ts';
import { describeMissingTable } from '../sql/toModel/namedTables.ts';
import { findNamedEntities, nestByNames } from './entityNames.ts';
import { listPackages, parseDocumentJson, type EntityPackage, type Values } from './packages.ts';
import { readRelationships } from './readRelationships.ts';
import { readStatements } from './readStatements.ts';
import { readViews } from './readViews.ts';

/** The arguments of a plugin's callback. */
export interface PluginAnswer {
  readonly packages: unknown;
  /** Properties of the model. */
  readonly info?: unknown;
  readonly relationships?: unknown;
  /**
   * Decides only about entities that a statement or schema already describes. Those without either
   * are sampled from their documents in any case.
   */
  readonly usesDocuments: boolean;
}

/** Converts what a plugin has read from a server or a file to parts of a model. */
export const readPackages = async (
  answer: PluginAnswer,
  request: PartsRequest,
  report: (progress: DatabaseProgress) => void,
): Promise<ReadResult> => {
  const { target } = request;
  const warnings: ReadWarning[] = [];
  const warn = (warning: ReadWarning) => void warnings.push(warning);
  // Serves both the entities and the edges, so that refusals in either end up in the same
  // warnings.
  const list = (given: unknown) =>
    listPackages(given, {
      refuse: (refused) =>
        warn({ message: getTargetText(target, 'DATABASE_SESSION___SCHEMA_REFUSED', refused), skipped: 'schema' }),
      leaveOut: ({ name, message }) => warn({ message, skipped: 'entity', unreadName: name }),
    });
  const packages = list(answer.packages);
  const statements = await readStatements(packages, request);
  statements.warnings.forEach(warn);

  // Containers from the statements are passed in, so that one with the same name keeps its id and
  // the references to it stay valid.
  const containers = buildContainers(request, packages, statements.parts.buckets ?? []);
  const definitions = [...(statements.parts.definitions ?? []), ...readDefinitions(request, packages)];
  const block = { ...getEmptyDefinitions(request.model.definitions?.id), properties: definitions };
  // The entities are read against this model, so that their references can find definitions that
  // were read a moment ago.
  const known: Model = { ...request.model, buckets: [...containers.values()], definitions: block };

  // Flattening by two levels accepts a single row, a list of rows and a list of such lists.
  const rows = listRows([answer.relationships].flat(2));
  // An edge has fields, and is described like an entity.
  const edges = hasEdges(target)
    ? list(rows.map((row) => ({ ...row, collectionName: String(row['relationshipName']) })))
    : [];
  const entities = await readEntities([...packages, ...edges], {
    request: { ...request, model: known },
    tables: statements.tables,
    usesDocuments: answer.usesDocuments,
    report,
    warn,
  });
  // Goes over the packages without the edges, so edges never become collections. A package for
  // which no entity was read adds nothing, and an entity whose package names no container gets no
  // bucketId.
  const found = packages.flatMap((each) => {
    const entity = entities.get(each);
    const spelled = entity && mapFieldsBelow(entity, (field) => withSpelledDefault(target, field));
    return spelled ? [{ ...spelled, bucketId: containers.get(each.container)?.id }] : [];
  });
  const onMissing = (name: string) => warn({ message: describeMissingTable(name) });
  const named = { collections: found, buckets: [...containers.values()], onMissing };
  // Names are resolved only now, when all entities exist, because one may refer to another that
  // comes later in the list.
  const collections = nestByNames(found.map((entity) => findNamedEntities(target, entity, named)));

  const model = { ...known, collections };
  // Needs the model with its collections, since both ends of a row are looked up there by
  // container and name.
  const ofRows = readRelationships(rows, { target, model }, warn);
  const graphConnections = edges.flatMap((edge, index) =>
    (ofRows[index] ?? [])
      .filter(({ level }) => level === 'entity')
      .map(({ id, name }) => ({ id, name, properties: entities.get(edge)?.properties ?? [] })),
  );
  // For the model's properties, the plugin's own information is spread last and so wins over what
  // the statements say.
  const parts = {
    buckets: known.buckets?.map((container) => {
      const own = collections.filter(({ bucketId }) => bucketId === container.id);
      return findContainerKeys(target, container, own);
    }),
    collections,
    definitions,
    relationships: [...(statements.parts.relationships ?? []), ...ofRows.flat()],
    views: await readViews({ target, model, packages, containers, warn }),
    modelProperties: { ...statements.parts.modelProperties, ...readInfo(target, getFirstRow(answer.info)) },
    ...(hasEdges(target) && { graphConnections }),
    // The ids of views stay the same.
    hasLastingIds: true as const,
  };
  return { parts, warnings };
};

interface EntityReading {
  readonly request: PartsRequest;
  /**
   * The entities from statements. The keys are compared by identity, so the package objects must
   * be passed on without copying.
   */
  readonly tables: ReadonlyMap<EntityPackage, Entity>;
  readonly usesDocuments: boolean;
  readonly report: (progress: DatabaseProgress) => void;
  readonly warn: (warning: ReadWarning) => void;
}

const readEntities = async (
  packages: readonly EntityPackage[],
  { request, tables, usesDocuments, report, warn }: EntityReading,
): Promise<ReadonlyMap<EntityPackage, Entity>> => {
  const { target, model } = request;
  const sources = packages.flatMap((given) => {
    const { container, name } = given;
    // Either description is enough. It decides both whether documents may be skipped and whether
    // they go through parseDocumentJson first.
    const isDescribed = Boolean(given.ddl ?? given.schema);
    // A generator, so a document is converted only when the sampling asks for it.
    const documents = function* () {
      if (!usesDocuments && isDescribed) return;
      for (const document of given.documents)
        yield toExtendedJson(isDescribed ? parseDocumentJson(document) : document);
    };
    // A package without a name describes no entity, but it still counts when the containers are
    // built.
    return name === undefined ? [] : [{ given, container, name, documents }];
  });
  const sampled = await sampleEntities({ sources, request, report });
  sampled.warnings.forEach(warn);

  const entities = new Map<EntityPackage, Entity>();
  for (const {
    source: { given, name },
    draft,
  } of sampled.entities) {
    // Each draft is built on its own, so the first collection of the result is the one for this
    // package.
    const built = buildParts(request, { entities: [draft] });
    built.warnings?.forEach(warn);
    const described = given.schema && readSchema({ target, model, schema: given.schema, warn });
    // The order sets the precedence: statement, schema, documents. The first one present supplies
    // the id and the other properties of the entity, while the later ones only contribute fields.
    const [first, ...others] = [tables.get(given), described?.entity, built.parts.collections?.[0]].filter(
      (each) => each !== undefined,
    );
    if (!first) continue;

    // The fields gathered so far count as declared in each round. With all three descriptions, the
    // schema completes the table, and the documents then complete that result.
    const fields = others.reduce((all, { properties }) => mergeFields(target, all, properties), first.properties ?? []);
    const entity = { ...first, collectionName: name, properties: orderLike(given.template, fields) };
    // Values such as keys may refer to a field by name or by the plugin's own id. The name is
    // tried first; an id can be resolved only if there is a schema that contains it.
    const findFieldId = (called: string) =>
      (findFieldByName(entity.properties, called) ?? described?.findField(called, entity))?.id;
    entities.set(given, withValues(target, entity, { values: given.values, findFieldId }));
  }
  return entities;
};

const buildContainers = (
  { target, model }: PartsRequest,
  packages: readonly EntityPackage[],
  ofStatements: readonly Container[],
): ReadonlyMap<string, Container> => {
  const descriptors = getDescriptors(target, 'bucket');
  // Packages with an empty container name are dropped here, so no container is made for them and
  // their entities stay outside any.
  const groups = [...Map.groupBy(packages, ({ container }) => container)].filter(([name]) => name !== '');

  return new Map(
    groups.map(([name, members]) => {
      // If several packages of a container set the same property, the last one wins.
      const values = fitValues(
        Object.assign({}, ...members.map(({ containerValues }) => containerValues)),
        descriptors,
      );
      const container =
        ofStatements.find((each) => each.name === name) ??
        getNewContainer({ target, data: { ...values, name }, model });
      // The packages' values override those from the statements, except for id and name, which
      // stay as they are because entities are linked by them.
      return [name, { ...container, ...omit(values, ['id', 'name']) }];
    }),
  );
};

const readDefinitions = (
  { target, model }: PartsRequest,
  packages: readonly EntityPackage[],
): readonly Definition[] => {
  // Definitions are collected by name over all packages. If two share a name, the later one
  // replaces the earlier one.
  const definitions: Values = Object.assign({}, ...packages.map((each) => each.definitions));
  // All definitions now sit in one schema, so references to the model have to point into it:
  // "#model/definitions/address" becomes "#/definitions/address". Other references stay unchanged.
  const schema = mapJsonSchema({ type: 'object', definitions }, (node) =>
    withReference(node, ($ref) => $ref.replace(/^#model\//, '#/')),
  );
  const holder = convertJsonSchemaToEntity({ target, model, schema });

  // The object around the definitions exists only to have them converted, so the first entry,
  // which stands for it, is not passed on.
  return asDefinitions(target, model, { collections: [holder] }).definitions?.slice(1) ?? [];
};

const withReference = (node: JsonSchema, change: ($ref: string) => string): JsonSchema => {
  const { $ref } = node;
  return typeof $ref === 'string' ? { ...node, $ref: change($ref) } : node;
};

interface SchemaInModel {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly schema: JsonSchema;
  readonly warn: (warning: ReadWarning) => void;
}

interface DescribedEntity {
  readonly entity: Entity;
  /** Finds a field by the id from the plugin: the one with the same name in the merged entity. */
  readonly findField: (givenId: string, whole: Entity) => Field | undefined;
}

/**
 * Reads the schema of an entity. Definitions that it lacks belong to the model. Ids are created anew, since plugins may
 * return the same ones again.
 */
const readSchema = ({ target, model, schema, warn }: SchemaInModel): DescribedEntity => {
  // Maps each id from the plugin to its new one. It is filled while the schema is mapped, so it
  // can be used only after the conversion below.
  const ids = new Map<unknown, Id>();
  const renewId = ({ GUID, ...node }: JsonSchema): JsonSchema => {
    // When an id occurs a second time, that node loses it, so that two fields can't end up with
    // the same one. The map keeps pointing to the first.
    if (GUID === undefined || ids.has(GUID)) return node;
    ids.set(GUID, getNewGuid());
    return { ...node, GUID: ids.get(GUID) };
  };
  const own = getFirstRow(schema['definitions']);
  // If the schema lacks "address" but the model has it, "#/definitions/address" becomes
  // "#model/definitions/address". A name that is in neither place is left alone, as is one that
  // the schema defines itself.
  const toModelReference = ($ref: string) => {
    const [, name] = /^#\/definitions\/([^/]+)/.exec($ref) ?? [];
    return name && !Object.hasOwn(own, name) && listDefinitionNames(model).has(name) ? `#model${$ref.slice(1)}` : $ref;
  };

  const read = convertJsonSchemaToEntity({
    target,
    model,
    schema: mapJsonSchema(schema, (node) => withReference(renewId(node), toModelReference)),
    warn: (message, $ref) => warn({ message, $ref, skipped: 'schema part' }),
  });
  // The keys still contain the plugin's ids and must follow the fields to their new ones. Ids that
  // aren't in the map are kept.
  const change = (row: KeyRow): KeyRow => ({ ...row, keyId: ids.get(row.keyId) ?? row.keyId });
  const entity = mapKeyRows({ target, item: read, category: 'collection', change });

  return {
    entity,
    // The merged entity may have taken a field from another description, with a different id. So
    // the id is turned into a path within this schema, the path into names without the entity at
    // its start, and the names are looked up in the merged entity. An unknown id leaves no names
    // and finds nothing.
    findField: (givenId, whole) => {
      const { path = [] } = indexFields(entity).get(ids.get(givenId) ?? '') ?? {};
      const names = path.slice(1).map((id) => findFieldById(entity, id)?.name ?? '');
      return names.length > 0 ? findFieldByName(whole.properties, names) : undefined;
    },
  };
};

const listDefinitionNames = memoize(
  ({ definitions }: Model) => new Set(definitions?.properties?.map(({ name }) => name)),
);

/**
 * Merges the fields of all descriptions. Declared ones win. Documents add missing fields, and the content of fields
 * that can have some.
 */
const mergeFields = (
  target: TargetConfigs,
  declared: readonly Field[],
  seen: readonly Field[] = [],
): readonly Field[] => {
  // Without declared fields there is nothing to protect, so the seen ones are taken whole,
  // including those without names.
  if (declared.length === 0) return seen;

  const seenByName = new Map(seen.map((field) => [field.name, field]));
  const names = new Set(declared.map(({ name }) => name));
  // Completes a declared field from the seen one of the same name, level by level. A field
  // "address" declared without content gets "city" if the documents have it there.
  const complete = (field: Field): Field => {
    const other = field.name === undefined ? undefined : seenByName.get(field.name);
    // A reference never gets content of its own. Otherwise the types must agree, or the declared
    // type must be one that can have fields.
    const canHold = !field.$ref && (field.type === other?.type || isComplexType(target, typeOf(field)));
    if (!other?.properties?.length || !canHold) return field;

    // The subtype is taken over only together with the whole content. Once a field declares
    // content itself, its own subtype stands.
    const subtype = !field.properties?.length && field.type === other.type && other.subtype;
    return {
      ...field,
      ...(subtype && { subtype }),
      properties: mergeFields(target, field.properties ?? [], other.properties),
    };
  };
  // Declared [id, address] and seen [address, note] give [id, address, note]: the declared order
  // comes first, then what only the documents have. Seen fields without a name can't be matched
  // and are left out.
  return [...declared.map(complete), ...seen.filter(({ name }) => name !== undefined && !names.has(name))];
};

const withValues = (
  target: TargetConfigs,
  entity: Entity,
  { values, findFieldId }: { readonly values: Values; readonly findFieldId: FindFieldId },
): Entity => {
  // Keys are marked after the values have been added, since the marks depend on them. The id,
  // container and name of the entity can't be overridden by the plugin.
  const fitted = fitValues(values, getDescriptors(target, 'collection'), findFieldId);
  return markKeyFields({ target, entity: { ...entity, ...omit(fitted, ['id', 'bucketId', 'collectionName']) } });
};

/** Some plugins return the connection settings together with information about the server. */
const readInfo = (target: TargetConfigs, info: Values): Values => {
  // Secrets are removed by the names of their properties before anything is fitted, so they don't
  // reach the model. A dbVersion given by the plugin replaces the one taken from version.
  const open = omit(info, ['id', ...Object.keys(info).filter(isSecretName)]);
  return fitValues({ dbVersion: textOf(info['version']), ...open }, getDescriptors(target, 'model'));
};
