import { orderLike } from '../../../modelling/names/orderLike.ts';
import type { DdlProperties, ParsedView } from '../parsedDdl.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Field } from '../../../model/field.ts';
import { getAssociatedId, getNewGuid, type Id } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { recordOrEmpty, textOf } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { getView } from '../../../modelling/items/newEntities.ts';
import { convertJsonSchemaToEntity } from '../../jsonSchema/readSchema.ts';
import { foldCommands } from '../commands/foldCommands.ts';
import { isSameName } from '../commands/namedObjects.ts';
import { createReadFailure } from '../../reading/readFailure.ts';
import { findDialect } from '../dialectNames.ts';
import { parseDdl } from '../parseDdl.ts';
import { beginConversion, type Conversion, type KnownObjects } from '../toModel/conversion.ts';
import { findField, findOwner, loadQueries } from '../toModel/selectColumns.ts';
import { showColumn } from '../toModel/showColumn.ts';
import { fitViewValues, generateView } from '../toModel/views.ts';

/** A view as a plugin describes it: by its statement, by a schema, or by both. */
export interface ViewPackage {
  readonly id?: Id;
  readonly name?: string;
  readonly ddl?: { readonly type: string; readonly script: string; readonly takeAllDdlProperties?: boolean };
  /** The view's query alone, instead of `ddl`, in any dialect. */
  readonly query?: string;
  readonly jsonSchema?: DdlProperties | string;
  /** Whether the schema adds to the statement. Otherwise it is only used if the statement gives no columns. */
  readonly mergeSchemas?: boolean;
  /** A document with its keys in the order of the columns. */
  readonly documentTemplate?: DdlProperties;
  readonly data?: DdlProperties;
  readonly entityLevel?: DdlProperties;
}

interface ViewInModel {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly viewData: ViewPackage;
  readonly bucketId?: Id | undefined;
  /**
   * Passed by callers that read many views into one model, since indexing all its objects for each would take too long.
   */
  readonly known?: KnownObjects;
}

/** Creates a view from all its descriptions. Its references get the same ids each time. */
export const reverseView = async ({ target, model, viewData, bucketId, known }: ViewInModel): Promise<View> => {
  const { id = getNewGuid(), name = '', mergeSchemas, documentTemplate } = viewData;
  const container = model.buckets?.find((bucket) => bucket.id === bucketId);
  const schemaName = container && (container.code || container.name);
  const views = await parseViews(viewData, schemaName);
  const conversion = beginConversion(
    {
      parsed: { ...foldCommands([]), views },
      dialect: findDialect(viewData.ddl?.type ?? '') ?? { key: '', title: '', reader: 'clauses', sizes: {} },
      target,
      model: { ...model, views: model.views?.filter((view) => view.id !== id) },
      earlier: [],
    },
    known,
  );

  const { selectColumns } = await loadQueries(conversion);
  const fromDdl = views[0] && generateView(conversion, { view: views[0], bucketId, selectColumns });
  const columns = fromDdl?.properties ?? [];
  const isDescribed = mergeSchemas || columns.length === 0;
  const { described, givenIds } = readSchema(conversion, isDescribed ? viewData : {}, schemaName);
  const fields = mergeFields(columns, described);
  const ordered = described.length > 0 ? orderLike(documentTemplate, fields) : fields;

  return {
    ...getView({ target, data: { name }, model }),
    ...fitViewValues(conversion, { data: { ...viewData.entityLevel, ...viewData.data }, schemaName }),
    ...(viewData.ddl?.takeAllDdlProperties && fromDdl),
    id,
    name: name || (fromDdl?.name ?? ''),
    ...(bucketId && { bucketId }),
    viewOn: fromDdl?.viewOn || (fields.find(isShown)?.refIdPath?.[0] ?? ''),
    properties: withLastingIds(ordered, { viewId: id, givenIds }),
  };
};

const parseViews = async (
  { ddl, query, name = '' }: ViewPackage,
  schemaName: string | undefined,
): Promise<readonly ParsedView[]> => {
  if (!ddl) return query === undefined ? [] : [{ schemaName, name, asSelect: query, aliases: [], data: {} }];
  const typeOfDb = findDialect(ddl.type)?.key ?? ddl.type;
  const { views, warnings } = await parseDdl({ ddl: ddl.script, typeOfDb, defaultSchemaName: schemaName });
  // A view without columns would look as if it had been read.
  if (views.length === 0 && warnings[0]) throw createReadFailure(warnings[0].message);
  return views;
};

const isShown = ({ refType }: Field): boolean => refType === 'collectionReference';

/** A property that refers to a column which isn't in the model becomes the view's own field. */
const readSchema = (conversion: Conversion, { jsonSchema = {} }: ViewPackage, ownSchema: string | undefined) => {
  const { target, model } = conversion;
  const schema: DdlProperties = typeof jsonSchema === 'string' ? JSON.parse(jsonSchema) : jsonSchema;
  const shown = new Map<string | undefined, Field>();
  const givenIds = new Set<unknown>();

  const properties = Object.entries(recordOrEmpty(schema['properties'])).map(([name, node]) => {
    const { $ref, bucketName, GUID } = recordOrEmpty(node);
    givenIds.add(GUID);
    const [prefix, , table = '', column = ''] = textOf($ref)?.split('/') ?? [];
    if (prefix !== '#collection') return [name, node];
    const owner = findOwner(conversion, { table, schemaName: textOf(bucketName) }, ownSchema);
    const field = owner && findField(owner, column);
    shown.set(name, showColumn(conversion, { name, ...(field && { source: { owner, field } }) }));
    return [name, { GUID }];
  });
  const own = convertJsonSchemaToEntity({
    target,
    model,
    schema: { ...schema, properties: Object.fromEntries(properties) },
  });
  const described = (own.properties ?? []).map((field) => ({ ...(shown.get(field.name) ?? field), id: field.id }));
  return { described, givenIds };
};

/** The statement has the source of each column, and the schema the types of computed ones. */
const mergeFields = (columns: readonly Field[], described: readonly Field[]): readonly Field[] => [
  ...columns.map((column) =>
    isShown(column) ? column : (described.find(({ name }) => isSameName(name, column.name)) ?? column),
  ),
  ...described.filter((field) => !columns.some(({ name }) => isSameName(name, field.name))),
];

interface IdsOfView {
  readonly viewId: Id;
  /** The ids that the schema has for its references, which stay. */
  readonly givenIds: ReadonlySet<unknown>;
}

const withLastingIds = (fields: readonly Field[], { viewId, givenIds }: IdsOfView): readonly Field[] => {
  let count = 0;
  return fields.map((field) => {
    if (!field.$ref) return field;
    count += 1;
    return givenIds.has(field.id) ? field : { ...field, id: getAssociatedId(`${field.$ref}${count}`, viewId) };
  });
};
