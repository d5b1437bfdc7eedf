import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';

/** What an entity's box shows of its fields: a list of rows, folded where the person folded it. */

export interface FieldRow {
  readonly field: Field;
  /** The ids from the entity down to the field. */
  readonly path: IdPath;
  readonly depth: number;
  /** Missing where there is nothing to unfold. */
  readonly isExpanded: boolean | undefined;
  /** Its place among its siblings. */
  readonly serialNumber: number;
}

export interface RowTexts {
  readonly name: string;
  readonly type: string;
  /** The marks of the keys that the field is part of. */
  readonly keys: string;
}

export interface FieldRows {
  readonly rows: readonly FieldRow[];
  /** The last row of the block of primary keys, below which a line is drawn; -1 without such a block. */
  readonly lastKeyRow: number;
  /** The row of each field in sight, by the field's id. */
  readonly indexes: ReadonlyMap<Id, number>;
  /** Read when a row is first painted or measured: of a large diagram most rows never are. */
  readonly getTexts: (index: number) => RowTexts;
}

/** How a model's fields read under its target. */
export interface FieldReader {
  readonly getName: (field: Field, serialNumber: number) => string;
  readonly getType: (field: Field, path: IdPath) => string;
  /** The marks of the keys that a field is part of: "PK", "FK". */
  readonly getKeys: (question: KeyQuestion) => string;
  /** What stands below a field: its own fields, or those of the definition that it refers to. */
  readonly getChildren: (field: Field) => readonly Field[];
  readonly isPrimaryKey: (field: Field) => boolean;
}

export interface KeyQuestion {
  readonly field: Field;
  readonly path: IdPath;
  readonly entity: Holder;
  /** Those that begin or end at the entity. */
  readonly relationships: readonly RelationshipRecord[];
}

/** Entities, views, graph connections and definitions alike. */
export type Holder = Pick<Entity, 'id' | 'properties'>;

interface RowsRequest {
  readonly reader: FieldReader;
  readonly relationships: readonly RelationshipRecord[];
  /** Keys of folded rows, as `getRowKey` makes them. */
  readonly collapsed: ReadonlySet<string>;
}

export const getRowKey = (path: IdPath): string => path.join('.');

export const getExpandedList = (entity: Holder, { reader, relationships, collapsed }: RowsRequest): FieldRows => {
  const rows: FieldRow[] = [];
  const indexes = new Map<Id, number>();
  let lastKeyRow = -1;

  const addRows = (fields: readonly Field[], parentPath: IdPath, definitions: readonly Id[]): void => {
    for (const [serialNumber, field] of fields.entries()) {
      const path = [...parentPath, field.id];
      const children = field.ref && definitions.includes(field.ref) ? [] : reader.getChildren(field);
      const isExpanded = children.length > 0 ? !collapsed.has(getRowKey(path)) : undefined;
      const depth = path.length - 2;
      indexes.set(field.id, rows.length);
      rows.push({ field, path, depth, isExpanded, serialNumber });
      if (isExpanded) addRows(children, path, field.ref ? [...definitions, field.ref] : definitions);
      // The line that closes the keys stands below everything that belongs to the last one.
      if (depth === 0 && reader.isPrimaryKey(field)) lastKeyRow = rows.length - 1;
    }
  };
  addRows(entity.properties ?? [], [entity.id], []);

  const texts: RowTexts[] = [];
  const getTexts = (index: number): RowTexts => {
    const row = rows[index];
    if (!row) return noTexts;

    return (texts[index] ??= {
      name: reader.getName(row.field, row.serialNumber),
      type: reader.getType(row.field, row.path),
      keys: reader.getKeys({ field: row.field, path: row.path, entity, relationships }),
    });
  };

  return { rows, lastKeyRow, indexes, getTexts };
};

const noTexts: RowTexts = { name: '', type: '', keys: '' };

export const isDimmed = ({ field }: FieldRow): boolean => field.isActivated === false;

export const hasError = ({ field }: FieldRow): boolean => Object.values(field.error ?? {}).some(Boolean);

/** The row of a field, or of the folded one that hides it. */
export const findRow = ({ indexes }: FieldRows, fieldPath: IdPath): number | undefined => {
  for (const id of fieldPath.toReversed()) {
    const index = indexes.get(id);
    if (index !== undefined) return index;
  }

  return undefined;
};
