/*
 * Turns a parsed script into the buckets, collections, views, relationships and definitions of a
 * target, with warnings about losses. The steps share one conversion object, which collects
 * warnings and left out objects until they are read at the very end. Schemas and user types come
 * first, then tables without a query, then filled tables and views in the order of their queries,
 * and at last foreign keys and links between tables. A table that the model already has is altered
 * instead of converted, and ends up either among the altered entities or, if tables take each
 * other's places, among the new collections.
 */
import { indexById } from '../../../model/indexById.ts';
import type { DdlProperties, ParsedTable, ParsedView } from '../parsedDdl.ts';
import {
  alterTable,
  findReplaced,
  listFormerNames,
  listRenamed,
  renewTables,
  withNamesOfSource,
} from './alteredTables.ts';
import { checkFeature } from '../../../config/features/features.ts';
import type { Entity } from '../../../model/entity.ts';
import { textOf } from '../../../model/objects.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import type { View } from '../../../model/view.ts';
import type { ReadResult, Renamed } from '../../reading/reader.ts';
import { getFullName, isSameName, type ObjectName } from '../commands/namedObjects.ts';
import { listQueries } from '../commands/queryColumns.ts';
import { nameOf } from '../commands/script.ts';
import { dialectTable } from '../scanned/dialects/dialectTable.ts';
import { convertSchemas, getModelProperties } from './containers.ts';
import {
  beginConversion,
  type Conversion,
  type ConversionRequest,
  findEntity,
  getWarnings,
  leaveOut,
} from './conversion.ts';
import { withSequencesOfCounters } from './counters.ts';
import { convertTable } from './entities.ts';
import { convertUserTypes } from './fields.ts';
import { fitToScripts, nameForeignKeys } from './fitToScripts.ts';
import { describeMissingTable, linkNamedTables } from './namedTables.ts';
import { convertForeignKeys } from './relationships.ts';
import { loadQueries } from './selectColumns.ts';
import { orderByQueries } from './queryOrder.ts';
import { withQuotedNames } from './quotedNames.ts';
import { generateView } from './views.ts';

/**
 * Converts everything that a script defines into items of a target. Each kind comes after those that it can refer to.
 */
export const convertTableDataToModel = async (request: ConversionRequest): Promise<ReadResult> => {
  const counted = withSequencesOfCounters(request);
  // The conversion carries this result in place of the request's own parsed script. Its table
  // objects serve as keys further down, so they must not be copied after this point.
  const parsed = dialectTable.get(request.dialect.key)?.quotesKeepCase ? withQuotedNames(counted) : counted;
  const conversion = beginConversion({ ...request, parsed });
  const queries = await loadQueries(conversion);
  const { selectColumns } = queries;
  // The changed tables as they were before the script. A table of the script with the same id is a
  // later state of one of them.
  const known = indexById(request.altered?.map((table) => ({ ...table, id: table.id ?? '' })));
  const findAltered = ({ id = '' }: ParsedTable) => known.get(id);
  const isInSameSchema = (one: ParsedTable, other: ParsedTable | undefined): boolean => {
    // A missing schema counts as the default one: where that is `dbo`, `t` and `dbo.t` are in the
    // same schema.
    const [name, otherName] = [one, other].map(
      (table) => table && (table.schemaName || request.dialect.defaultSchemaName),
    );
    return isSameName(name, otherName);
  };
  // From the id of an older table to the script's table that takes its place.
  const replaced = new Map(
    parsed.tableList.flatMap((table) => {
      const before = findReplaced(table, request.altered ?? [], parsed.tableList);
      return before ? [[before.id, table] as const] : [];
    }),
  );
  const replacing = new Set(replaced.values());
  const wantedViews = getViews(conversion);
  // Each member makes its schema count as used, which gives it a container even without routines.
  // An altered table that stays in its schema must not do so, but one that moves from `a` to `b`
  // asks for `b`.
  const { buckets, findId } = convertSchemas(conversion, [
    ...parsed.tableList.filter((table) => replacing.has(table) || !isInSameSchema(table, findAltered(table))),
    ...wantedViews,
  ]);

  const definitions = convertUserTypes(conversion, findId);
  const waitingIndexes = Map.groupBy(parsed.indexes, ({ schemaName, tableName: name }) =>
    getFullName({ schemaName, name }),
  );
  const place = (name: ObjectName) => {
    const indexes = waitingIndexes.get(getFullName(name))?.map(({ data }) => data) ?? [];
    // Indexes are handed out once: a second call for the same name gets none, and what is still
    // waiting after all tables and views is reported as left out.
    waitingIndexes.delete(getFullName(name));
    return { indexes, bucketId: findId(name.schemaName), selectColumns };
  };
  const entities = new Map<ParsedTable, Entity>();
  const altered: Entity[] = [];
  const renamed: Renamed[] = [];
  const renewed: Entity[] = [];
  const copied: Entity[] = [];
  const alter = (after: ParsedTable, before: ParsedTable): void => {
    const entity = indexById(request.model.collections).get(before.id ?? '');
    const isReplaced = replaced.has(before.id);
    // Two tables with the same columns have exchanged their names.
    if (!entity || (isReplaced && replacing.has(after))) return;
    if (!isReplaced) renamed.push(...listRenamed(before, after));
    const { indexes, ...around } = place(nameOf(after));
    const convertNew = (table: ParsedTable, added: readonly DdlProperties[]) =>
      convertTable(conversion, { table, indexes: added, ...around });
    // Undefined tells that the table stays in its schema, for which there may be no container
    // among the new ones.
    const newBucketId = isInSameSchema(after, before) ? undefined : around.bucketId;
    const successor = alterTable(conversion, { entity, newBucketId, before, after, indexes, convert: convertNew });
    const table = isReplaced ? withNamesOfSource(conversion, successor, { before, after }) : successor;
    // Without a successor under the names of the source, the table appears in no list of the
    // result, only in the warnings.
    if (!table) return leaveOut(conversion, 'table', after.tableName);
    if (replacing.has(after) || isReplaced) {
      // If `t` becomes `t_old` while another table takes the place of `t`, the entity of `t` is
      // copied and `t_old` is a new collection. The entity of a table that itself takes another's
      // place is renewed.
      (isReplaced ? copied : renewed).push(entity);
      // Lookups prefer the code to the name, so an old code would hide the name that the script
      // gives.
      entities.set(after, { ...table, collectionName: after.tableName, code: '', bucketId: around.bucketId });
    } else altered.push(successor);
  };
  const convert = (table: ParsedTable): void => {
    const before = findAltered(table);
    if (before) alter(table, before);
    else {
      renamed.push(...listFormerNames(request, table));
      entities.set(table, convertTable(conversion, { table, ...place(nameOf(table)) }));
    }
  };
  // Tables that are filled by a query have to wait, since it can read from the plain ones.
  const [filled, plain] = [true, false].map((isFilled) =>
    parsed.tableList.filter((table) => isFilled === listQueries(table).length > 0),
  );
  for (const table of plain ?? []) convert(table);
  const generated = new Map<ParsedView, View>();
  // Filled tables and views are ordered together, as either can select from the other.
  for (const made of orderByQueries(conversion, [...(filled ?? []), ...wantedViews], queries)) {
    if ('tableName' in made) convert(made);
    else generated.set(made, generateView(conversion, { view: made, ...place(made) }));
  }
  renamed.push(...conversion.addedColumns);
  // This restores the order of the script. Altered and left out tables have no entry and drop out
  // here.
  const tables = parsed.tableList.flatMap((table) => entities.get(table) ?? []);
  for (const [name, { length: count }] of waitingIndexes) {
    const message = `The indexes of "${name}" are left out: it is no table that the script creates.`;
    conversion.warnings.push({ message, skipped: 'index', count });
  }
  const views = wantedViews.flatMap((view) => generated.get(view) ?? []);
  const relationships = nameForeignKeys(conversion, {
    collections: tables,
    relationships: convertForeignKeys(conversion),
  });
  // Of a list of names, the last is the table and the one before it the schema: `['db', 's', 't']`
  // finds `t` in `s`. Anything else stays a plain text.
  const findTable = (names: unknown) => {
    if (!Array.isArray(names)) return String(names);
    return findEntity(conversion, { schemaName: textOf(names.at(-2)), name: String(names.at(-1)) });
  };
  const onMissing = (name: string) => void conversion.warnings.push({ message: describeMissingTable(name) });
  const collections = fitToScripts(conversion, { collections: tables, relationships }).map((entity) =>
    linkNamedTables(request.target, entity, { findTable, onMissing }),
  );
  // This has to run before the warnings are read, as it also records tablespaces and users that
  // the target has no place for.
  const modelProperties = getModelProperties(conversion);
  // A script may drop a foreign key and create it again, with other options.
  const printEnds = ({ parentField, childField }: RelationshipRecord) => JSON.stringify([parentField, childField]);
  const created = new Set(relationships.map(printEnds));
  // A dropped key with the same ends as a created one is not reported as dropped.
  const droppedIds = (request.droppedKeys ?? []).flatMap((key) => (created.has(printEnds(key)) ? [] : key.id));

  return {
    parts: renewTables(
      request.model,
      { renewed, copied },
      {
        buckets,
        collections,
        views,
        relationships,
        definitions,
        modelProperties,
        ...(altered.length > 0 && { altered }),
        ...(renamed.length > 0 && { renamed }),
        ...(droppedIds.length > 0 && { droppedIds }),
      },
    ),
    warnings: getWarnings(conversion),
  };
};

/**
 * Call this once for a conversion: where the target has no views, each call records all of them as
 * left out again.
 */
const getViews = (conversion: Conversion): readonly ParsedView[] => {
  const { views } = conversion.parsed;
  if (checkFeature(conversion.target, 'views.enabled')) return views;
  for (const { name } of views) leaveOut(conversion, 'view', name);
  return [];
};
