import { memoize } from '../../common/memoize.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { isSamePath } from '../../modelling/itemPaths.ts';
import { isCalledByRole } from '../../modelling/names/ownNames.ts';
import { getReferenceChain } from '../../modelling/references/chains.ts';

/** What an entity's box shows of its fields: a list of rows, folded where the person folded it. */

export interface FieldRow {
  readonly field: Field;
  /** The ids from the entity down to the field. Below a reference the definition's id stands in between. */
  readonly path: IdPath;
  /** Of a reference: what it refers to. */
  readonly definitionId: Id | undefined;
  /** The field belongs to a definition, which shows here by reference. */
  readonly isInReference: boolean;
  readonly depth: number;
  /** Missing where there is nothing to unfold. */
  readonly isExpanded: boolean | undefined;
  /** The field's place among its siblings. */
  readonly serialNumber: number;
}

interface RowTexts {
  readonly name: string;
  readonly type: string;
  /** The marks of the keys that the field is part of. */
  readonly keys: string;
  /** The field's places in indexes, and a sign for what is defined elsewhere. */
  readonly marks: string;
}

export interface FieldRows {
  readonly rows: readonly FieldRow[];
  /** The last row of the block of primary keys, below which a line is drawn; -1 without such a block. */
  readonly lastKeyRow: number;
  /** The rows of the entity's own fields, by their ids. */
  readonly ownRows: ReadonlyMap<Id, number>;
  /** Read when a row is first painted or measured: of a large diagram most rows never are. */
  readonly getTexts: (index: number) => RowTexts;
  /** The same for callers that look at each row once: nothing is kept. */
  readonly readTexts: (index: number) => RowTexts;
  /** The error that kept fields of a damaged entity from being read; the diagram shows the rest. */
  readonly getFailure: () => unknown;
}

/** How a model's fields read under its target. */
export interface FieldReader {
  readonly getName: (row: RowQuestion) => string;
  readonly getType: (row: RowQuestion) => string;
  /** The marks of the keys that a field is part of: "PK", "FK". */
  readonly getKeys: (row: RowQuestion) => string;
  readonly getMarks: (row: RowQuestion) => string;
  /** The fields that a box shows of those that something holds, in the order in which it shows them. */
  readonly getFields: (holder: Pick<Field, 'properties'>) => readonly Field[];
  /** @param entity may have definitions of its own */
  readonly getDefinition: (reference: Holder, entity: Holder) => Pick<Field, 'id' | 'properties'> | undefined;
  readonly isPrimaryKey: (field: Field) => boolean;
}

export interface RowQuestion {
  readonly field: Field;
  readonly path: IdPath;
  /** The field's place among its siblings. */
  readonly serialNumber: number;
  readonly entity: Holder;
  /** The relationships that begin or end at the entity. */
  readonly relationships: readonly RelationshipRecord[];
}

/** Entities, views, graph connections and definitions alike. */
export type Holder = Pick<Entity, 'id' | 'type' | 'ref' | 'properties'>;

interface RowsRequest {
  readonly reader: FieldReader;
  readonly relationships: readonly RelationshipRecord[];
  /** Keys of folded rows, as `getRowKey` makes them. */
  readonly collapsed: ReadonlySet<string>;
}

/**
 * Thirty definitions that each refer twice to the next would unfold into billions of rows. Past this many, references
 * show no content, until a person folds some of those above.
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

/** Most readers don't look at the path, which costs more than all else that they do. */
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
 * Definitions that refer to each other unfold to a great depth: the paths of thousands of rows in hundreds of boxes would
 * fill the memory, so each is made when it is asked for.
 */
class UnfoldedRow implements FieldRow {
  readonly #holder: UnfoldedRow | undefined;
  /** The ids that lead from a reference to what holds the fields that it shows. */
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
      // Most rows hold no reference, and a list for each would cost more than all else here.
      if (row.#definitionIds.length > 0) path.push(...row.#definitionIds.toReversed());
      path.push(row.field.id);
    }
    path.push(...this.#start.toReversed());
    return path.reverse();
  }

  /** Whether the way to this row leads through a definition. */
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

/** What a reference shows in the end, and the ids that lead there. */
interface Shown {
  readonly definition?: Holder;
  readonly definitionIds: IdPath;
}

const showsNothing: Shown = { definitionIds: [] };

/** Boxes show the same references again and again, where definitions refer to each other. */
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
    // Copies of a derived entity share their fields, but not the definitions of their own.
    (chain.some(({ refType }) => refType === 'internal') ? ownKnown : known).set(reference, found);
    return found;
  };
  // The fields of a derived entity are its definition's, and are edited like its own.
  const content = entity.type === 'reference' ? getDefinition(entity) : undefined;
  const start = content ? [entity.id, content.id] : [entity.id];

  const addRows = (fields: readonly Field[], holder?: UnfoldedRow): void => {
    for (const [serialNumber, field] of fields.entries()) {
      const { definition, definitionIds } = field.type === 'reference' ? findShown(field) : showsNothing;
      const row = new UnfoldedRow({ field, serialNumber, holder, definitionIds, start });
      // A definition that refers to itself would go on for ever.
      const isEndless = definition !== undefined && row.isBelow(definition.id);
      const isTooMuch = definition !== undefined && rowsOfDefinitions >= mostRowsOfDefinitions;
      if (row.isInReference) rowsOfDefinitions += 1;
      const children = isEndless || isTooMuch ? [] : reader.getFields(definition ?? field);
      if (children.length > 0) row.isExpanded = collapsed.size === 0 || !collapsed.has(getRowKey(row.path));
      if (!row.isInReference) ownRows.set(field.id, rows.length);
      rows.push(row);
      if (row.isExpanded) addRows(children, row);
      // The line that closes the keys stands below everything that belongs to the last one.
      if (!holder && reader.isPrimaryKey(field)) lastKeyRow = rows.length - 1;
    }
  };
  addRows(reader.getFields(content ?? entity));
  return { rows, ownRows, lastKeyRow };
};

const noTexts: RowTexts = { name: '', type: '', keys: '', marks: '' };

export const isDimmed = ({ field }: FieldRow): boolean => field.isActivated === false;

/** Items of arrays and alternatives are called by their role, and what a reference shows is named in its definition. */
export const hasOwnName = ({ field, isInReference }: FieldRow): boolean => !isInReference && !isCalledByRole(field);

export const hasError = ({ field }: FieldRow): boolean => Object.values(field.error ?? {}).some(Boolean);

/** The row of a field, or of the folded one that hides it. */
export const findRow = ({ ownRows, rows }: FieldRows, fieldPath: IdPath): number | undefined => {
  // Most fields are the entity's own, and a path is dear as a key.
  const own = ownRows.get(fieldPath.at(-1) ?? '');
  if (own !== undefined && rows[own]?.path.length === fieldPath.length) return own;

  const indexes = indexRows(rows);
  for (let length = fieldPath.length; length > 0; length -= 1) {
    const path = fieldPath.slice(0, length);
    const index = indexes.get(path.at(-1) ?? '');
    if (index === undefined) continue;
    // A definition may be shown several times in one box: its fields are told apart by their paths.
    return findInReferences(rows, path) ?? index;
  }

  return undefined;
};

/**
 * The row of each field in sight, by the field's id. Of one that several references show, the first. Made when it is first
 * needed, like the next one.
 */
export const indexRows = memoize((rows: readonly FieldRow[]): ReadonlyMap<Id, number> => {
  const indexes = new Map<Id, number>();
  for (const [index, { field, isInReference }] of rows.entries())
    if (!isInReference || !indexes.has(field.id)) indexes.set(field.id, index);
  return indexes;
});

/**
 * Where definitions refer to each other, the path of a row may have a thousand ids, and there are thousands of rows. So
 * only rows of the same field are looked at, and of those only the ones that don't lie too deep.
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
