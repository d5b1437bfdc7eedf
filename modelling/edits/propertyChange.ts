import { getNewGuid, type Id } from '../../model/ids.ts';
import type { GroupStep } from '../../model/groupItems.ts';
import { changeById, move } from '../../model/lists.ts';
import { isRecord, omit } from '../../model/objects.ts';
import { nameRowApart } from '../names/constraintNames.ts';
import { setOrFilterProperty } from '../items/setOrFilterProperty.ts';
import type { AnyItem } from '../../model/field.ts';

/**
 * Where a property stands in its item: at the top, in a row of a group, in a block, or in one of those inside another.
 */
export interface PropertyPlace {
  /** The groups and blocks that lead to the property, from the item down. */
  readonly propertyPath?: readonly GroupStep[] | undefined;
  /** Short form for a property one level down: the group or block, and the row of the group. */
  readonly parentObject?: string | undefined;
  readonly objectId?: Id | undefined;
}

export interface PropertyValue extends PropertyPlace {
  readonly fieldKeyword: string;
  readonly value: unknown;
}

type Row = Readonly<Record<string, unknown>>;

/**
 * Sets one property of an item. At the top, a property without a value is dropped, except the name, which much code
 * reads.
 */
export const setProperty = (item: AnyItem, { fieldKeyword, value, ...place }: PropertyValue): AnyItem => {
  const steps = getSteps(place);
  if (steps.length === 0) return setOrFilterProperty({ item, fieldKeyword, value, alsoKeep: ['name'] });

  // Each of a field's several types has a default of its own. An empty one would be a text.
  const isCleared = value === '' && fieldKeyword === 'default';
  return changeRow(item, steps, (row) => {
    if (isCleared) return omit(row, [fieldKeyword]);
    return row[fieldKeyword] === value ? row : { ...row, [fieldKeyword]: value };
  });
};

/** Adds a row to a group. If another one has its name, it gets a number. */
export const addGroupItem = (item: AnyItem, keyword: string, row: Row, place: PropertyPlace = {}): AnyItem =>
  changeList(item, keyword, place, (rows) => [...rows, nameRowApart(row, rows.filter(isRecord))]);

/** Removes a row of a group, or a whole block. */
export const removeGroupItem = (item: AnyItem, keyword: string, id: Id, place: PropertyPlace = {}): AnyItem =>
  changeRow(item, getSteps(place), (owner) => {
    const value = owner[keyword];
    if (Array.isArray(value)) return { ...owner, [keyword]: value.filter((row: Row) => row['id'] !== id) };

    return Object.fromEntries(Object.entries(owner).filter(([key]) => key !== keyword));
  });

interface GroupMove extends PropertyPlace {
  readonly fieldKeyword: string;
  readonly itemIndex: number;
  readonly newIndex: number;
}

/** Moves an entry of a list. The first can't go up, nor the last down. */
export const moveGroupItem = (item: AnyItem, { fieldKeyword, itemIndex, newIndex, ...place }: GroupMove): AnyItem =>
  changeList(item, fieldKeyword, place, (rows) => (newIndex in rows ? move(rows, itemIndex, newIndex) : rows));

const changeList = (
  item: AnyItem,
  keyword: string,
  place: PropertyPlace,
  change: (rows: readonly unknown[]) => readonly unknown[],
): AnyItem =>
  changeRow(item, getSteps(place), (owner) => {
    const rows: readonly unknown[] = Array.isArray(owner[keyword]) ? owner[keyword] : [];
    const changed = change(rows);
    return changed === rows ? owner : { ...owner, [keyword]: changed };
  });

const getSteps = ({ propertyPath, parentObject, objectId }: PropertyPlace): readonly GroupStep[] => {
  if (propertyPath?.length) return propertyPath;

  return parentObject ? [{ key: parentObject, ...(objectId && { id: objectId }) }] : [];
};

const changeRow = <Owner extends Row>(
  owner: Owner,
  [step, ...rest]: readonly GroupStep[],
  change: (row: Row) => Row,
): Owner => {
  if (!step) return change(owner) as Owner;

  const value = owner[step.key];
  const changed = Array.isArray(value)
    ? changeById<Row & { readonly id: Id }>(value, step.id ?? '', (row) => changeRow(row, rest, change))
    : // A block is there as soon as one of its properties has a value.
      changeRow(isRecord(value) ? value : { id: step.id ?? getNewGuid() }, rest, change);

  return changed === value ? owner : { ...owner, [step.key]: changed };
};
