import { memoize } from '../../common/memoize.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { isSamePath } from '../../modelling/itemPaths.ts';
import { isCalledByRole } from '../../modelling/names/ownNames.ts';
import { getReferenceChain } from '../../modelling/references/chains.ts';

/** The visible fields of an entity as a list of rows, without the children of collapsed ones. */

export interface FieldRow {
  readonly field: Field;
  /** The ids from the entity to the field. For fields inside of a reference, they include the id of the definition. */
  readonly path: IdPath;
  /** For a reference, the id of its definition. */
  readonly definitionId: Id | undefined;
  /** Whether the field belongs to a definition to which the entity refers. */
  readonly isInReference: boolean;
  readonly depth: number;
  /** Undefined if there is nothing to expand. */
  readonly isExpanded: boolean | undefined;
  /** The field's position among its siblings. */
  readonly serialNumber: number;
}

interface RowTexts {
  readonly name: string;
  readonly type: string;
  /** The marks of the keys that the field is part of. */
  readonly keys: string;
  /** The field's positions in indexes, and a mark for definitions from elsewhere. */
  readonly marks: string;
}

export interface FieldRows {
  readonly rows: readonly FieldRow[];
  /** The index of the last row with a primary key, below which a line is drawn, or -1 without any at the beginning. */
  readonly lastKeyRow: number;
  /** The indexes of the rows with the entity's own fields, by id. */
  readonly ownRows: ReadonlyMap<Id, number>;
  /**
   * Returns the texts of a row. They are only created when needed, since most rows of a large diagram are never shown.
   */
  readonly getTexts: (index: number) => RowTexts;
  /** The same for callers that need each row only once: nothing is cached. */
  readonly readTexts: (index: number) => RowTexts;
  /** Returns the error if the fields of a damaged entity couldn't be read. The rest of the diagram is shown. */
  readonly getFailure: () => unknown;
}

/** Reads the fields of a model for a target. */
export interface FieldReader {
  readonly getName: (row: RowQuestion) => string;
  readonly getType: (row: RowQuestion) => string;
  /** Returns the marks of the keys that contain a field: "PK", "FK". */
  readonly getKeys: (row: RowQuestion) => string;
  readonly getMarks: (row: RowQuestion) => string;
  /** Returns the visible fields of an item, in the order in which a box shows them. */
  readonly getFields: (holder: Pick<Field, 'properties'>) => readonly Field[];
  /**
   * Returns the definition of a reference.
   * @param entity the entity around it, which may have its own definitions
   */
  readonly getDefinition: (reference: Holder, entity: Holder) => Pick<Field, 'id' | 'properties'> | undefined;
  readonly isPrimaryKey: (field: Field) => boolean;
}

export interface RowQuestion {
  readonly field: Field;
  readonly path: IdPath;
  /** The field's position among its siblings. */
  readonly serialNumber: number;
  readonly entity: Holder;
  /** The relationships that begin or end at the entity. */
  readonly relationships: readonly RelationshipRecord[];
}

/** An item with fields: an entity, a view, a graph connection or a definition. */
export type Holder = Pick<Entity, 'id' | 'type' | 'ref' | 'properties' | 'quorvelanMeta'>;

interface RowsRequest {
  readonly reader: FieldReader;
  readonly relationships: readonly RelationshipRecord[];
  /** The keys of collapsed rows, as `getRowKey` creates them. */
  readonly collapsed: ReadonlySet<string>;
}

/**
 * The largest number of rows inside of references. Thirty definitions with two references each to the next one would
 * give billions of rows. Beyond this number, references are empty until a person collapses others above them.
 */
const mostRowsOfDefinitions = 1000;

export const getRowKey = (path: IdPath): string => path.join('.');

export const getExpandedList = (entity: Holder, request: RowsRequest): FieldRows => {
  let unfolded: Unfolded = { rows: [], ownRows: new Map(), lastKeyRow: -1 };
  let failure: unknown;
  try {
    unfolded = unfold(entity, request);
  } catch (error) {
    failure = error;
  }

  const { reader, relationships } = request;
  const texts: RowTexts[] = [];
  const readTexts = (index: number): RowTexts => {
    const row = unfolded.rows[index];
    if (!row) return noTexts;

    const question = new QuestionOfRow(row, entity, relationships);
    try {
      return {
        name: reader.getName(question),
        type: reader.getType(question),
        keys: reader.getKeys(question),
        marks: reader.getMarks(question),
      };
    } catch (error) {
      failure ??= error;
      return noTexts;
    }
  };

  return {
    ...unfolded,
    getTexts: (index) => (texts[index] ??= readTexts(index)),
    readTexts,
    getFailure: () => failure,
  };
};

/**
 * A row for a `FieldReader`. The path is only created when needed, since this takes longer than everything else, and
 * most readers don't use it.
 */
class QuestionOfRow implements RowQuestion {
  readonly #row: FieldRow;
  readonly field: Field;
  readonly serialNumber: number;
  readonly entity: Holder;
  readonly relationships: readonly RelationshipRecord[];

  constructor(row: FieldRow, entity: Holder, relationships: readonly RelationshipRecord[]) {
    this.#row = row;
    this.field = row.field;
    this.serialNumber = row.serialNumber;
    this.entity = entity;
    this.relationships = relationships;
  }

  get path(): IdPath {
    return this.#row.path;
  }
}

type Unfolded = Pick<FieldRows, 'rows' | 'ownRows' | 'lastKeyRow'>;

/**
 * A row. Its path is only created when needed: definitions that refer to each other can be nested deeply, and the paths
 * of thousands of rows in hundreds of boxes would fill the memory.
 */
class UnfoldedRow implements FieldRow {
  readonly #holder: UnfoldedRow | undefined;
  /** The ids from a reference to the item that contains its fields. */
  readonly #definitionIds: IdPath;
  /** The ids above the first rows. */
  readonly #start: IdPath;
  readonly field: Field;
  readonly serialNumber: number;
  readonly depth: number;
  readonly isInReference: boolean;
  isExpanded: boolean | undefined;

  constructor({ field, serialNumber, holder, definitionIds, start }: NewRow) {
    this.#holder = holder;
    this.#definitionIds = definitionIds;
    this.#start = start;
    this.field = field;
    this.serialNumber = serialNumber;
    this.depth = holder ? holder.depth + 1 : 0;
    this.isInReference = holder !== undefined && (holder.isInReference || holder.#definitionIds.length > 0);
    this.isExpanded = undefined;
  }

  get definitionId(): Id | undefined {
    return this.#definitionIds[0];
  }

  get path(): IdPath {
    const path = [this.field.id];
    for (let row = this.#holder; row; row = row.#holder) {
      // Most rows are no references, and an empty list for each would take more time than everything else here.
      if (row.#definitionIds.length > 0) path.push(...row.#definitionIds.toReversed());
      path.push(row.field.id);
    }
    path.push(...this.#start.toReversed());
    return path.reverse();
  }

  /** Whether the row is inside of a definition. */
  isBelow(definitionId: Id): boolean {
    let row = this.#holder;
    while (row && row.#definitionIds.at(-1) !== definitionId) row = row.#holder;
    return row !== undefined;
  }
}

interface NewRow extends Pick<FieldRow, 'field' | 'serialNumber'> {
  readonly holder: UnfoldedRow | undefined;
  readonly definitionIds: IdPath;
  readonly start: IdPath;
}

/** The final content of a reference, with the ids that lead to it. */
interface Shown {
  readonly definition?: Holder;
  readonly definitionIds: IdPath;
}

const showsNothing: Shown = { definitionIds: [] };

/** The content of references is cached, since boxes often show the same ones when definitions refer to each other. */
const getKnownReferences = memoize((_reader: FieldReader) => new WeakMap<Field, Shown>());

const unfold = (entity: Holder, { reader, collapsed }: RowsRequest): Unfolded => {
  const rows: FieldRow[] = [];
  const ownRows = new Map<Id, number>();
  let lastKeyRow = -1;
  let rowsOfDefinitions = 0;
  const getDefinition = (reference: Holder) => reader.getDefinition(reference, entity);
  const known = getKnownReferences(reader);
  const ownKnown = new Map<Field, Shown>();
  const findShown = (reference: Field): Shown => {
    const shown = known.get(reference) ?? ownKnown.get(reference);
    if (shown) return shown;

    const chain = getReferenceChain(reference, getDefinition);
    const definitions = chain.slice(1);
    const found = { definition: definitions.at(-1), definitionIds: definitions.map(({ id }) => id) };
    // Copies of a derived entity have the same fields, but may have different definitions.
    (chain.some(({ refType }) => refType === 'internal') ? ownKnown : known).set(reference, found);
    return found;
  };
  // The fields of a derived entity come from its definition, but are edited like its own.
  const content = entity.type === 'reference' ? getDefinition(entity) : undefined;
  const start = content ? [entity.id, content.id] : [entity.id];

  const addRows = (fields: readonly Field[], holder?: UnfoldedRow): void => {
    for (const [serialNumber, field] of fields.entries()) {
      const { definition, definitionIds } = field.type === 'reference' ? findShown(field) : showsNothing;
      const row = new UnfoldedRow({ field, serialNumber, holder, definitionIds, start });
      // A definition that contains itself would never end.
      const isEndless = definition !== undefined && row.isBelow(definition.id);
      const isTooMuch = definition !== undefined && rowsOfDefinitions >= mostRowsOfDefinitions;
      if (row.isInReference) rowsOfDefinitions += 1;
      const children = isEndless || isTooMuch ? [] : reader.getFields(definition ?? field);
      if (children.length > 0) row.isExpanded = collapsed.size === 0 || !collapsed.has(getRowKey(row.path));
      if (!row.isInReference) ownRows.set(field.id, rows.length);
      rows.push(row);
      if (row.isExpanded) addRows(children, row);
      // The line below the keys comes after all children of the last one.
      if (!holder && reader.isPrimaryKey(field)) lastKeyRow = rows.length - 1;
    }
  };
  addRows(reader.getFields(content ?? entity));
  return { rows, ownRows, lastKeyRow };
};

const noTexts: RowTexts = { name: '', type: '', keys: '', marks: '' };

export const isDimmed = ({ field }: FieldRow): boolean => field.isActivated === false;

/**
 * Whether the field has a name of its own. Items of arrays and alternatives are named by their role, and fields inside
 * of a reference are named in its definition.
 */
export const hasOwnName = ({ field, isInReference }: FieldRow): boolean => !isInReference && !isCalledByRole(field);

export const hasError = ({ field }: FieldRow): boolean => Object.values(field.error ?? {}).some(Boolean);

/** Returns the index of the row with a field, or with the collapsed field that contains it. */
export const findRow = ({ ownRows, rows }: FieldRows, fieldPath: IdPath): number | undefined => {
  // Most fields belong to the entity itself, where the id is enough. Comparing paths would be slower.
  const own = ownRows.get(fieldPath.at(-1) ?? '');
  if (own !== undefined && rows[own]?.path.length === fieldPath.length) return own;

  const indexes = indexRows(rows);
  for (let length = fieldPath.length; length > 0; length -= 1) {
    const path = fieldPath.slice(0, length);
    const index = indexes.get(path.at(-1) ?? '');
    if (index === undefined) continue;
    // A box may show a definition several times, so its fields are distinguished by their paths.
    return findInReferences(rows, path) ?? index;
  }

  return undefined;
};

/**
 * Returns the index of the row for each visible field, by its id. If several references show it, the first one is used.
 * The index is only created when needed, like the next one.
 */
export const indexRows = memoize((rows: readonly FieldRow[]): ReadonlyMap<Id, number> => {
  const indexes = new Map<Id, number>();
  for (const [index, { field, isInReference }] of rows.entries())
    if (!isInReference || !indexes.has(field.id)) indexes.set(field.id, index);
  return indexes;
});

/**
 * Finds a row inside of references. If definitions refer to each other, a path may have a thousand ids, and there are
 * thousands of rows. So only rows of the same field are compared, and only those that aren't nested too deeply.
 */
const findInReferences = (rows: readonly FieldRow[], path: IdPath): number | undefined =>
  groupInReferences(rows)
    .get(path.at(-1) ?? '')
    ?.find((index) => {
      const row = rows[index];
      return row !== undefined && row.depth < path.length && isSamePath(row.path, path);
    });

const groupInReferences = memoize((rows: readonly FieldRow[]): ReadonlyMap<Id, readonly number[]> => {
  const indexes = new Map<Id, number[]>();
  for (const [index, { field, isInReference }] of rows.entries()) {
    if (!isInReference) continue;
    const same = indexes.get(field.id);
    if (same) same.push(index);
    else indexes.set(field.id, [index]);
  }
  return indexes;
});
