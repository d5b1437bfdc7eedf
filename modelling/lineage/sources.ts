import { withoutDate } from '../../common/fileName.ts';
import { lineageSourceFormats } from '../../config/levels/shared/modelSources.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { changeById } from '../../model/lists.ts';
import { isRecord, pick } from '../../model/objects.ts';
import { mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { getName } from '../items/idToNames.ts';
import { sourceKinds, type SourceKind } from './sourceKinds.ts';

/** A file or a database that data of a model came from, or the model itself. */
export interface ModelSource {
  readonly id: Id;
  readonly sourceName?: string;
  readonly lineageSourceFormat?: string;
  readonly lineageSourceType?: string;
  readonly lineageFilePathName?: string;
  readonly lineageSourceConnectionName?: string;
  readonly lineageTimestamp?: string;
}

/** The name of a field in one of the model's sources. */
export interface FieldSource {
  readonly id: Id;
  readonly lineageSourceGUID?: Id;
  readonly lineageSourceContainerBusName?: string;
  readonly lineageSourceContainerTechName?: string;
  readonly lineageSrcEntityBusName?: string;
  readonly lineageSrcEntityTechName?: string;
  readonly lineageSourceAttrBusName?: string;
  readonly lineageSourceAttrTechName?: string;
  /** The foreign key that was replaced by an embedded entity, and the field that it led to. */
  readonly lineageForeignKeys?: Readonly<Record<string, unknown>>;
}

export const getModelSources = (model: Model): readonly ModelSource[] => (model.sources ?? []) as ModelSource[];

export const getFieldSources = (field: Pick<TreeItem, 'sources'>): readonly FieldSource[] =>
  // An imported schema may use this keyword for something else.
  Array.isArray(field.sources) ? (field.sources.filter(isRecord) as never) : [];

/** @param path the file, or the name of the connection. A model without a file is called "Current model" */
export const createModelSource = (kind: SourceKind, path?: string): ModelSource => {
  const { name, type, format } = sourceKinds[kind];

  return {
    id: getNewGuid(),
    sourceName: getText(name),
    lineageSourceFormat: lineageSourceFormats[format],
    lineageSourceType: getText(type),
    ...(format === 'instance'
      ? { lineageSourceConnectionName: path }
      : { lineageFilePathName: path || getText('LINEAGE___CURRENT_MODEL') }),
    lineageTimestamp: new Date().toISOString(),
  };
};

export const withModelSource = (model: Model, source: ModelSource): Model =>
  getModelSources(model).some(({ id }) => id === source.id)
    ? model
    : { ...model, sources: [...getModelSources(model), source] };

/**
 * The source of something that was read. If it was read before, the source keeps its id and gets a new time: otherwise
 * a model would get another source each time that its database is read.
 */
export const renewSource = (model: Model, created: ModelSource): ModelSource => {
  const placeOf = (source: ModelSource): string =>
    JSON.stringify(placeOfSource.map((key) => withoutDate(source[key] ?? '')));
  const known = getModelSources(model).findLast((source) => placeOf(source) === placeOf(created));
  return known ? { ...known, ...pick(created, ['lineageTimestamp', ...placeOfSource]) } : created;
};

const placeOfSource = [
  'lineageSourceFormat',
  'lineageSourceType',
  'lineageFilePathName',
  'lineageSourceConnectionName',
] as const;

/** Adds a source to the model, or updates it. */
export const withRenewedSource = (model: Model, source: ModelSource): Model => {
  const known = withModelSource(model, source);
  return { ...known, sources: changeById(getModelSources(known), source.id, () => source) };
};

/** The items that contained a field in its source. */
export interface Origin {
  readonly sourceId: Id;
  readonly container?: TreeItem | undefined;
  readonly entity?: TreeItem | undefined;
}

export const createFieldSource = ({ sourceId, container, entity }: Origin, field: TreeItem): FieldSource => ({
  id: getNewGuid(),
  lineageSourceGUID: sourceId,
  lineageSourceContainerBusName: container?.name ?? '',
  lineageSourceContainerTechName: container?.code ?? '',
  lineageSrcEntityBusName: entity ? getName(entity) : '',
  lineageSrcEntityTechName: entity?.code ?? '',
  lineageSourceAttrBusName: field.name ?? '',
  lineageSourceAttrTechName: field.code ?? '',
});

/** Adds a source to a field, unless it equals the newest one. */
export const withFieldSource = <Item extends TreeItem>(field: Item, source: FieldSource): Item => {
  const sources = getFieldSources(field);
  const last = sources.at(-1);
  return last && isSameOrigin(last, source) ? field : { ...field, sources: [...sources, source] };
};

/** The sources that a field doesn't have yet. */
export const listNewSources = (field: TreeItem, sources: readonly FieldSource[]): readonly FieldSource[] =>
  sources.filter((source) => !getFieldSources(field).some((own) => isSameOrigin(own, source)));

const isSameOrigin = (own: FieldSource, source: FieldSource): boolean =>
  Object.entries(source).every(([key, value]) => key === 'id' || Reflect.get(own, key) === value);

/** Adds the origin to every field below the item, also in its own definitions. */
export const extendEntityWithSource = <Item extends TreeItem>(item: Item, origin: Origin): Item =>
  mapPropertiesWithDefinitions(item, (below) =>
    below.id === item.id ? below : withFieldSource(below, createFieldSource(origin, below)),
  );

/** Adds the origin to a field and everything below it. */
export const extendFieldWithSource = (field: Field, origin: Origin): Field =>
  withFieldSource(extendEntityWithSource(field, origin), createFieldSource(origin, field));

/**
 * The same for an entity whose documents and arrays become tables of their own: each field has the way to it in the
 * entity, as `billing.city` and `shipping.city`.
 */
export const extendEntityWithPlaces = <Item extends TreeItem>(entity: Item, origin: Origin): Item => {
  const trace = (field: Field, above: readonly TreeItem[]): Field => {
    // The items of arrays have no names.
    const way = field.name ? [...above, field] : above;
    const code = way.some((each) => each.code) ? way.map((each) => each.code || each.name).join('.') : '';
    const place = { name: way.map(({ name }) => name).join('.'), code };
    return withFieldSource(traceBelow(field, way), createFieldSource(origin, { ...place, id: field.id }));
  };
  const traceBelow = <Holder extends TreeItem>(item: Holder, way: readonly TreeItem[]): Holder => ({
    ...item,
    ...(item.properties && { properties: item.properties.map((field) => trace(field, way)) }),
    ...(item.definitions && { definitions: traceBelow(item.definitions, way) }),
  });
  return traceBelow(entity, []);
};

/** Completes the places that were noted before the source had an id. */
export const nameSource = (field: Field, sourceId: Id): Field =>
  getFieldSources(field).length > 0
    ? {
        ...field,
        sources: getFieldSources(field).map((each) => ({
          ...each,
          lineageSourceGUID: each.lineageSourceGUID || sourceId,
        })),
      }
    : field;
