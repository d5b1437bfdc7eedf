import { checkFeature } from '../../../config/features/features.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import type { View } from '../../../model/view.ts';
import { type FromItem, isColumn, type SelectItem } from '../../statements/select/selectStatement.ts';
import { isSameName } from '../commands/namedObjects.ts';
import { findColumn } from '../commands/relationships.ts';
import { type Conversion, findEntity, findView } from './conversion.ts';

export interface SelectedColumn {
  readonly name: string;
  /** Nothing for an expression, and for a column of a table that nobody knows. */
  readonly source?: { readonly owner: Entity | View; readonly field: Field };
}

export interface Selected {
  readonly columns: readonly SelectedColumn[];
  /** The first table that the query reads. */
  readonly mainTable: Entity | undefined;
}

export type SelectColumns = (query: string, schemaName: string | undefined) => Selected;

/** The parser of queries takes a while to load: scripts without any don't wait for it. */
export const loadSelectColumns = async (conversion: Conversion): Promise<SelectColumns> => {
  const { tableList, views } = conversion.parsed;
  const nothing = { columns: [], mainTable: undefined };
  const readsViews = checkFeature(conversion.target, 'views.enabled') && views.length > 0;
  if (!readsViews && !tableList.some(({ asSelect }) => asSelect)) return () => nothing;

  const { parseSelectStatement } = await import('../../statements/select/parseSelectStatement.ts');
  return (query, schemaName) => {
    // What the parser doesn't understand is mostly a clause of a dialect, and costs no column.
    const { from, selectItems } = parseSelectStatement(query.replace(/^SEL\b/i, 'SELECT'), () => {});
    const sources = from.map((item) => ({ ...item, owner: findOwner(conversion, item, schemaName) }));
    return {
      columns: selectItems.flatMap((item, place) => resolveItem(item, place, sources)),
      mainTable: sources.map(({ owner }) => owner).find(isEntity),
    };
  };
};

export const isEntity = (owner: Entity | View | undefined): owner is Entity => owner?.['collectionName'] !== undefined;

interface Source extends FromItem {
  readonly owner: Entity | View | undefined;
}

/** A name without a schema means the query's own, or else any. */
export const findOwner = (
  conversion: Conversion,
  item: FromItem,
  ownSchema: string | undefined,
): Entity | View | undefined => {
  const find = (schemaName: string | undefined) =>
    findEntity(conversion, { schemaName, name: item.table }) ?? findView(conversion, { schemaName, name: item.table });
  return item.schemaName ? find(item.schemaName) : (find(ownSchema) ?? find(undefined));
};

const resolveItem = (item: SelectItem, place: number, sources: readonly Source[]): readonly SelectedColumn[] => {
  if (!isColumn(item)) return [{ name: item.alias ?? `column_${place + 1}` }];

  const { tableName, name } = item;
  const aliased = sources.filter(({ alias }) => tableName && isSameName(alias, tableName));
  const meant =
    aliased.length > 0 ? aliased : sources.filter(({ table }) => !tableName || isSameName(table, tableName));
  const owners = meant.flatMap(({ owner }) => owner ?? []);
  if (name === '*') {
    return owners.flatMap((owner) =>
      (owner.properties ?? []).map((field) => ({ name: field.code || (field.name ?? ''), source: { owner, field } })),
    );
  }
  for (const owner of owners) {
    const field = findField(owner, name);
    if (field) return [{ name: item.alias ?? name, source: { owner, field } }];
  }
  return [{ name: item.alias ?? name }];
};

/** In the open model, a column's name may be the technical one of its field. */
export const findField = ({ properties = [] }: Entity | View, name: string): Field | undefined =>
  findColumn(properties, name) ?? properties.find(({ code }) => isSameName(code, name));
