import { isEqual } from '../../common/records.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id, type IdMap, type IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit, withChanges } from '../../model/objects.ts';
import { mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { changeField, changeFields } from '../edits/fieldTree.ts';
import { findFieldById } from '../fieldIndex.ts';
import type { SourceKind } from './sourceKinds.ts';
import {
  createFieldSource,
  createModelSource,
  extendEntityWithSource,
  extendFieldWithSource,
  getFieldSources,
  getModelSources,
  withFieldSource,
  renewSource,
  withModelSource,
  withRenewedSource,
  type ModelSource,
  type Origin,
} from './sources.ts';

// These functions add the traces of edits to the lineage of a model. Without lineage, each returns the same model.

export interface Renamed {
  readonly category: keyof typeof renameKinds;
  /** The paths of fields; for all other items, only their ids. */
  readonly paths: readonly IdPath[];
}

const renameKinds = {
  field: 'renamedField',
  collection: 'renamedEntity',
  view: 'renamedView',
  bucket: 'renamedContainer',
  relationship: 'renamedRelationship',
} as const satisfies Record<string, SourceKind>;

/** After items were renamed: adds their new names to the lineage of every field in them. */
export const traceRename = (model: Model, { category, paths }: Renamed, modelPath: string | undefined): Model => {
  if (!model.isLineageEnabled) return model;

  const source = findOrCreateSource(model, createModelSource(renameKinds[category], modelPath));
  const ids = new Set<unknown>(paths.map(([id]) => id));
  const traced =
    category === 'field'
      ? changeFields(
          model,
          paths.map((path) => ({
            path,
            change: (field) => extendFieldWithSource(field as Field, findOrigin(model, path, source.id)),
          })),
        )
      : traceOwners(model, (item) =>
          ids.has(item.id) || ids.has(item.bucketId) ? findOrigin(model, [item.id], source.id) : undefined,
        );

  return traced === model ? model : withModelSource(traced, source);
};

/** Adds an origin to all fields of the entities, views and edges that `find` returns one for. */
const traceOwners = (model: Model, find: (owner: TreeItem) => Origin | undefined): Model => {
  const trace = <Item extends TreeItem>(items: readonly Item[] | undefined): readonly Item[] | undefined =>
    items &&
    mapList(items, (item) => {
      const origin = find(item);
      return origin ? extendEntityWithSource(item, origin) : item;
    });
  const { collections, views, graphConnections } = model;

  return withChanges(model, {
    collections: trace(collections),
    views: trace(views),
    graphConnections: trace(graphConnections),
  });
};

export interface Pasted {
  /** What has copied them, if that wasn't a paste. */
  readonly kind?: SourceKind;
  /** The paths of the copied fields and of their originals. */
  readonly copies?: readonly { readonly path: IdPath; readonly originalPath: IdPath; readonly original: Field }[];
  /** For whole entities, views and edges: from the originals to the copies. */
  readonly idMap?: IdMap;
  /** The model that has the originals. */
  readonly from: Model;
  /** The path of that model, or the text that replaces it. */
  readonly fromPath: string | undefined;
}

/** After a paste, or another copy: adds to each new field where it was copied from. */
export const tracePaste = (model: Model, { kind = 'copy', copies = [], idMap = {}, from, fromPath }: Pasted): Model => {
  if (!model.isLineageEnabled) return model;

  const created = createModelSource(kind, fromPath);
  const source = findOrCreateSource(model, created, ['lineageSourceType', 'lineageFilePathName']);
  const originals = new Map(Object.entries(idMap).map(([original, copy]) => [copy, original]));
  let traced = traceOwners(model, ({ id }) => {
    const original = originals.get(id);
    return original ? findOrigin(from, [original], source.id) : undefined;
  });
  for (const { path, originalPath, original } of copies) {
    const origin = findOrigin(from, originalPath, source.id);
    // The original's name is stored, since the copy may have another one.
    const originalSource = createFieldSource(origin, original);
    traced = changeField(traced, path, (field) =>
      withFieldSource(extendEntityWithSource(field, origin), originalSource),
    );
  }
  return traced === model ? model : withModelSource(traced, source);
};

/** After a file was read into a model: adds this file to every field that is new or has changed. */
export const traceFile = (model: Model, before: Model, created: ModelSource): Model => {
  if (!model.isLineageEnabled) return model;
  const source = renewSource(model, created);

  const trace = <Owner extends TreeItem>(owner: Owner, old: TreeItem | undefined): Owner => {
    if (owner === old) return owner;
    const origin = findOrigin(model, [owner.id], source.id);
    const isSame = (field: TreeItem): boolean => {
      const own = old && findFieldById(old, field.id);
      return own !== undefined && isEqual(omit(own, notOwn), omit(field, notOwn));
    };
    return mapPropertiesWithDefinitions(owner, (field) =>
      field.id === owner.id || isSame(field) ? field : withFieldSource(field, createFieldSource(origin, field)),
    );
  };
  const traceAll = <Owner extends TreeItem>(owners: readonly Owner[] = [], old: readonly TreeItem[] = []) =>
    mapList(owners, (owner) => trace(owner, indexById(old).get(owner.id)));
  const { collections, views, graphConnections, definitions } = model;
  const traced = withChanges(model, {
    ...(collections && { collections: traceAll(collections, before.collections) }),
    ...(views && { views: traceAll(views, before.views) }),
    ...(graphConnections && { graphConnections: traceAll(graphConnections, before.graphConnections) }),
    ...(definitions && { definitions: trace(definitions, before.definitions) }),
  });

  return traced === model ? model : withRenewedSource(traced, source);
};

/** These hold other fields, which have sources themselves, or the sources. */
const notOwn = ['properties', 'definitions', 'sources'] as const;

/** Gives a new reference the sources of its definition. */
export const copyDefinitionSource = (model: Model, reference: Field, definition: TreeItem): Field => {
  const sources = model.isLineageEnabled ? getFieldSources(definition) : [];

  return sources.length > 0
    ? { ...reference, sources: sources.map((source) => ({ ...source, id: getNewGuid() })) }
    : reference;
};

/** Adds its file to a new external definition. References to it get the same source. */
export const traceExternalDefinition = (
  model: Model,
  field: Field,
  { filePath, typeOfJson }: { readonly filePath: string; readonly typeOfJson: string },
): { readonly model: Model; readonly field: Field } => {
  if (!model.isLineageEnabled) return { model, field };

  const created = createModelSource(typeOfJson === 'quorvelanSchema' ? 'externalModel' : 'externalSchema', filePath);
  const source = findOrCreateSource(model, created, ['lineageSourceType', 'lineageFilePathName']);
  const originalSource = createFieldSource({ sourceId: source.id }, field);
  return { model: withModelSource(model, source), field: withFieldSource(field, originalSource) };
};

/** All edits of one kind share a source. */
const findOrCreateSource = (
  model: Model,
  created: ModelSource,
  sameBy: readonly (keyof ModelSource)[] = ['lineageSourceType'],
): ModelSource =>
  getModelSources(model).find((source) => sameBy.every((key) => source[key] === created[key])) ?? created;

const findOrigin = (model: Model, [ownerId = '']: IdPath, sourceId: Id): Origin => {
  const entity: TreeItem | undefined = [model.collections, model.views, model.relationships]
    .map((list: readonly TreeItem[] | undefined) => indexById(list).get(ownerId))
    .find(Boolean);

  return { sourceId, entity, container: indexById(model.buckets).get(String(entity?.bucketId)) };
};
