import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { isRecord } from '../../model/objects.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getObjectName, type NameKind } from '../../modelling/labels/objectName.ts';

export type Row = Readonly<Record<string, unknown>> & { readonly id: Id };

export interface Pairing {
  /** From imported ids to those of the model. It is written to. */
  readonly idMap: Record<Id, Id>;
  readonly displayName: NameKind;
}

/**
 * Notes that an imported item is one of the model, and so is all in it that has the same name there: fields,
 * definitions, indexes. Once it has their ids, whatever led to the old ones leads to the new, and merging goes by id.
 */
export const pairIds = (existing: TreeItem, incoming: TreeItem, pairing: Pairing): void => {
  pairing.idMap[incoming.id] = existing.id;
  pairRowIds(existing, incoming, pairing);
  if (existing.definitions && incoming.definitions) pairIds(existing.definitions, incoming.definitions, pairing);
  if (!existing.properties || !incoming.properties) return;

  const keyOf = (field: Field): string => getFieldKey(field, pairing.displayName);
  for (const [own, field] of pair(existing.properties, incoming.properties, keyOf)) pairIds(own, field, pairing);
};

/** The same for the rows of its lists alone. */
export const pairRowIds = (
  existing: Readonly<Record<string, unknown>>,
  incoming: Readonly<Record<string, unknown>>,
  { idMap }: Pick<Pairing, 'idMap'>,
): void => {
  for (const [keyword, rows] of Object.entries(incoming)) {
    const own = existing[keyword];
    if (keyword === 'properties' || keyword === 'sources' || !isRows(rows) || !isRows(own)) continue;
    for (const [ownRow, row] of pair(own, rows, (each) => getRowName(each) ?? each.id)) idMap[row.id] = ownRow.id;
  }
};

export const isRows = (value: unknown): value is readonly Row[] =>
  Array.isArray(value) && value.length > 0 && value.every((row) => isRecord(row) && typeof row['id'] === 'string');

/** Those of one key are paired in their order: routines may share a name, and alternatives have none. */
const pair = <Item>(
  existing: readonly Item[],
  incoming: readonly Item[],
  keyOf: (item: Item) => string,
): readonly (readonly [Item, Item])[] => {
  const free = Map.groupBy(existing, keyOf);

  return incoming.flatMap((item) => {
    const own = free.get(keyOf(item))?.shift();
    return own ? [[own, item] as const] : [];
  });
};

const getFieldKey = (field: Field, displayName: NameKind): string => {
  if (field.choice) return `choice ${field.choice}`;
  if (field.conditional) return `condition ${field.conditional}`;
  if (field['multipleParentType']) return `alternative ${String(field['multipleParentType'])}`;
  if (field.arrayItem || field.subschema) return `item ${field.properties ? typeOf(field) : ''}`;

  return `${field.isPatternField ? 'pattern' : 'field'} ${getObjectName(field, displayName)}`;
};

/** Each target has its own keyword for it: `name`, `indxName`, `constraintName`, `sequenceName`. */
const getRowName = (row: Row): string | undefined => {
  const keyword = 'name' in row ? 'name' : Object.keys(row).find((key) => key.endsWith('Name') && !ownerKeys.has(key));
  const name = row[keyword ?? ''];

  return typeof name === 'string' && name !== '' ? name : undefined;
};

const ownerKeys: ReadonlySet<string> = new Set(['schemaName', 'tableName', 'dbName', 'bucketName']);
