import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getOptionValue, listOptionValues } from '../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { isEqual, mapValues, pickBy } from '../../common/records.ts';
import { readColor, toColorParts, toColorText } from '../../model/color.ts';
import type { TreeItem } from '../../model/field.ts';
import { getNewGuid } from '../../model/ids.ts';
import { hasSoundShapes } from '../../model/repairShapes.ts';
import { itemShapes } from '../../model/shapes.ts';
import { deepPickBy, isBlank, isRecord, listOrEmpty, omit, recordOrEmpty } from '../../model/objects.ts';
import { getParentType, isExistingType, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { describeShape } from '../reading/soundParts.ts';
import { withSpelledDefault } from '../sql/spellDefault.ts';
import { readList, readRecord } from './cellText.ts';
import { getChoiceValue, type Column } from './columns.ts';
import { getValue } from './rows.ts';
import type { Cell } from './sheet.ts';

export interface PropertyCell {
  readonly target: TargetConfigs;
  readonly column: Column;
  readonly cell: Cell;
  /** For fields: decides which of several inputs for the property applies. */
  readonly item: TreeItem;
  readonly isField: boolean;
  /** Whether the object comes from another model. Then the cell has the value's own type. */
  readonly isBrought?: boolean;
}

/** A fault in a cell, as the end of a sentence: `"abc" is no number`. */
export class WrongCell extends Error {}

/** A value that can't be chosen or entered. Models may contain such values from a script or an older target. */
export class UnknownChoice extends WrongCell {
  /** The value as the property stores it. */
  readonly value: unknown;

  constructor(message: string, value: unknown) {
    super(message);
    this.value = value;
  }
}

/** The value of a property by its cell. Nothing if the cell is empty. */
export const readPropertyCell = (given: PropertyCell): unknown => {
  const { target, cell, column, item, isField } = given;
  const typed = readCell(given);
  const isDefault = isField && column.keyword === 'default' && !column.parentObject;
  const value = isDefault ? withSpelledDefault(target, { ...item, default: typed }).default : typed;
  const shape = column.parentObject ? undefined : itemShapes.get(column.keyword);
  if (!shape || hasSoundShapes({ definitions: { [column.keyword]: value } })) return value;
  throw new WrongCell(`"${String(cell)}" isn’t ${describeShape(shape)}`);
};

const readCell = (given: PropertyCell): unknown => {
  const { target, cell, item, isField } = given;
  if (cell === null || cell === '') return undefined;
  if (typeof cell === 'object') throw new WrongCell(`its formula gives ${cell.error}`);

  const readSystemCell = systemCells[given.column.keyword];
  if (given.column.descriptors.length === 0 && readSystemCell) return readSystemCell(cell);

  const descriptors = findDescriptors(given);
  let first: unknown;
  // In some versions of JSON Schema, an exclusive limit is a mark on the limit, in others a number of its own.
  const inOrder = typeof cell === 'number' ? descriptors.toSorted(byNumeric) : descriptors;
  for (const descriptor of inOrder) {
    try {
      return readAs(descriptor, cell, given);
    } catch (error) {
      if (!(error instanceof WrongCell)) throw error;
      first ??= error;
    }
  }
  // If the target doesn't have the type, its valid values aren't known.
  if (first && (!isField || isExistingType(target, typeOf(item)))) throw first;
  return cell;
};

const byNumeric = (one: PropertyDescriptor, other: PropertyDescriptor): number =>
  Number(other.fieldType === 'numeric') - Number(one.fieldType === 'numeric');

/** Columns of fields that only workbooks have. All others are texts. */
const systemCells: Readonly<Record<string, (cell: GivenCell) => unknown>> = {
  isPatternField: (cell) => readBoolean(cell),
  primaryKey: (cell) => readBoolean(cell),
  multipleTypes: (cell) => readList(String(cell)),
  refIdPath: (cell) => readList(String(cell)).map(String),
};

const findDescriptors = ({ target, column, item, isField }: PropertyCell): readonly PropertyDescriptor[] => {
  if (!isField) return column.descriptors;
  const ofType = getConfigStructureByItemAndCategory({ target, item, category: 'field' });
  const own = column.descriptors.filter(({ fieldKeyword, parentObject }) =>
    ofType.some((each) => each.fieldKeyword === fieldKeyword && each.parentObject === parentObject),
  );
  const exact = ofType.filter(
    (each) => each.fieldKeyword === column.keyword && each.parentObject === column.parentObject,
  );
  return exact.length > 0 ? exact : own.length > 0 ? own : column.descriptors;
};

type GivenCell = string | number | boolean;

const readAs = (descriptor: PropertyDescriptor, cell: GivenCell, given: PropertyCell): unknown => {
  const { fieldType, excelConfigType = fieldType, multi, number } = descriptor;
  if (multi) return readWords(cell, given);

  switch (excelConfigType.toLowerCase()) {
    case 'checkbox':
      return readBoolean(cell);
    case 'numeric':
      return readNumber(descriptor, cell);
    case 'select':
      return readChoice(descriptor, cell);
    case 'dynamicfield':
      return readDynamicValue(cell, given);
    case 'detailshashed':
      return readList(String(cell));
    case 'multiselect':
    case 'multiplecheckboxselect':
      return readChoices(descriptor, cell, given);
    case 'fontstyleselect':
      return readChoices({ options: ['bold', 'italic', 'underline'] }, cell, given);
    case 'group':
    case 'fieldlist':
    case 'taginput':
    case 'buckettaginput':
    case 'groupsourceinput':
    case 'primarykeysetter':
      return readRows(cell);
    case 'block':
    case 'shardingblock':
      return readBlock(descriptor, String(cell));
    case 'colorpicker':
      return readColorCell(descriptor, String(cell));
    case 'text':
      if (number && typeof cell !== 'boolean' && isNumeric(cell)) return Number(cell);
      return given.isBrought ? cell : String(cell);
    default:
      return String(cell);
  }
};

const isNumeric = (cell: string | number): boolean => String(cell).trim() !== '' && Number.isFinite(Number(cell));

const readNumber = ({ minValue, maxValue, allowNegative }: PropertyDescriptor, cell: GivenCell): number => {
  if (typeof cell === 'boolean' || !isNumeric(cell)) throw new WrongCell(`"${cell}" is no number`);
  const number = Number(cell);
  const lowest = minValue ?? (allowNegative === false ? 0 : -Infinity);
  if (number < lowest) throw new UnknownChoice(`"${cell}" is less than ${lowest}`, number);
  if (maxValue !== undefined && number > maxValue)
    throw new UnknownChoice(`"${cell}" is more than ${maxValue}`, number);
  return number;
};

const readBoolean = (cell: GivenCell): boolean => {
  const text = String(cell).trim().toLowerCase();
  if (text === 'true' || text === '1') return true;
  if (text === 'false' || text === '0') return false;
  throw new WrongCell(`"${cell}" is neither TRUE nor FALSE`);
};

const readChoice = ({ options = [] }: PropertyDescriptor, cell: GivenCell): unknown => {
  if (options.length === 0) return cell;
  const found = findChoice(options, cell);
  if (found !== undefined) return found;
  throw new UnknownChoice(`"${cell}" is none of its choices: ${listOptionValues({ options }).join(', ')}`, cell);
};

/** A value that was chosen before stays, even if it is no longer offered. */
const readChoices = (
  { options = [] }: Pick<PropertyDescriptor, 'options'>,
  cell: GivenCell,
  { item, column }: PropertyCell,
): readonly unknown[] => {
  const words = readList(String(cell));
  if (options.length === 0) return words;
  const present = new Set(listOrEmpty(getValue(item, column)));
  return words.map((word) => {
    if (present.has(word)) return word;
    const found = findChoice(options, word);
    // Plugins may offer numbers, which the properties pane stores as texts.
    if (found !== undefined) return String(found) === String(word) ? word : found;
    // The message shows the separator, since many people would type a comma.
    throw new UnknownChoice(
      `"${String(word)}" is none of its choices: ${listOptionValues({ options }).join(' | ')}`,
      words,
    );
  });
};

type Options = NonNullable<PropertyDescriptor['options']>;

/** Finds a choice by its value, or else by its label. */
const findChoice = (options: Options, typed: unknown): unknown => {
  const text = String(typed).trim().toLowerCase();
  const found =
    options.find((option) => getChoiceValue(option).toLowerCase() === text) ??
    options.find((option) => isRecord(option) && String(option.name).toLowerCase() === text);
  return found === undefined ? undefined : getOptionValue(found);
};

/** Containers store the parts of a colour, and their cells show them. A person may also type one in the usual form. */
const readColorCell = ({ fieldKeyword }: PropertyDescriptor, cell: string): unknown => {
  const isOfParts = fieldKeyword === 'backgroundColor';
  const value = /^\w+: /.test(cell) ? readRecord(cell) : cell.trim();
  const color = readColor(value);
  if (!color) throw new UnknownChoice(`"${cell}" is no color like #2196f3`, value);
  return isOfParts ? toColorParts(color) : toColorText(color);
};

/** Texts stay texts, even if a number was typed. Many people type commas between them. */
const readWords = (cell: GivenCell, { target, item, isBrought }: PropertyCell): readonly unknown[] => {
  const isOfTexts = getParentType(target, typeOf(item)) === 'string';
  const text = String(cell);
  return readList(text, isBrought || text.includes('|') ? '|' : ',').map((word) =>
    isOfTexts && typeof word === 'number' ? String(word) : word,
  );
};

/** A default, a constant or a sample, which has the type of the field's own values. */
const readDynamicValue = (cell: GivenCell, { target, item, isBrought }: PropertyCell): unknown => {
  if (isBrought && typeof cell !== 'string') return cell;
  switch (getParentType(target, typeOf(item))) {
    case 'numeric':
    case 'number':
    case 'integer':
      return isNumeric(String(cell)) ? Number(cell) : cell;
    case 'string':
      return String(cell);
    case 'null':
      return String(cell) === 'null' ? null : '';
    case 'boolean':
      return /^(?:true|false)$/i.test(String(cell)) ? String(cell).toLowerCase() : cell;
    case 'any':
    case 'multiple':
      return /^[^\s:;{[]+: /.test(String(cell)) ? readRecord(String(cell)) : cell;
    default:
      return cell;
  }
};

const readRows = (cell: GivenCell): readonly unknown[] => {
  const rows = readList(String(cell));
  const wrong = rows.find((row) => !isRecord(row));
  if (wrong !== undefined) throw new WrongCell(`${JSON.stringify(wrong)} isn't written like {"name":"…"}`);
  return rows.map((row) => withId(recordOrEmpty(row)));
};

const readBlock = ({ structure = [] }: PropertyDescriptor, cell: string): unknown => {
  const record = readRecord(cell);
  const key = structure.find(({ fieldKeyword }) => fieldKeyword)?.fieldKeyword ?? 'name';
  if (Object.keys(record).length === 0 && cell.trim() !== '{}')
    throw new WrongCell(`"${cell}" isn't written like ${key}: …`);
  return record;
};

const withId = (row: Readonly<Record<string, unknown>>) =>
  'id' in row || 'keyId' in row ? row : { id: getNewGuid(), ...row };

const withoutBlanks = (value: unknown): unknown => deepPickBy(value, (member) => !isBlank(member));

/**
 * Merges the value of a cell into the present one. Cells don't show empty values and unimportant ids, so those stay,
 * and so does everything that hasn't changed.
 */
export const mergeReadValue = (present: unknown, read: unknown): unknown => {
  if (isEqual(withoutBlanks(present), withoutBlanks(read))) return present;
  if (Array.isArray(present) && Array.isArray(read) && read.every(isRecord)) {
    const known = new Map(present.filter(isRecord).map((row) => [row['id'] ?? row['keyId'], row]));
    return read.map((row) => mergeReadValue(known.get(row['id'] ?? row['keyId']), row));
  }
  if (!isRecord(present) || !isRecord(read)) return read;

  const lasting = Object.entries(present).filter(([key, value]) => key in read || key === 'id' || isBlank(value));
  const merged: Record<string, unknown> = Object.fromEntries(lasting);
  for (const [key, value] of Object.entries(read))
    if (key !== 'id' || !('id' in present)) merged[key] = mergeReadValue(present[key], value);
  return merged;
};

/**
 * The rows of a list need their own ids. Those from another cell belong to that one, even if the same workbook is
 * imported again.
 */
export const withOwnIds = (present: unknown, read: unknown): unknown => {
  if (Array.isArray(read)) {
    const known = new Map(listOrEmpty(present).map((row) => [recordOrEmpty(row)['id'], row]));
    const readIds = new Set(read.map((row) => recordOrEmpty(row)['id']));
    const others = [...known.values()].filter((row) => !readIds.has(recordOrEmpty(row)['id']));
    return read.map((row) => {
      const own = known.get(recordOrEmpty(row)['id']);
      const alike = own ? -1 : others.findIndex((each) => isEqual(pickWords(each), pickWords(row)));
      return withOwnIds(own ?? others.splice(alike, alike < 0 ? 0 : 1)[0], row);
    });
  }
  if (!isRecord(read)) return read;
  const old = recordOrEmpty(present);
  const values = mapValues(read, (value, key) => (typeof value === 'object' ? withOwnIds(old[key], value) : value));
  return 'id' in read ? { ...values, id: old['id'] ?? getNewGuid() } : values;
};

/** The values of a row without its id and its nested rows. */
const pickWords = (row: unknown): unknown =>
  omit(
    pickBy(recordOrEmpty(row), (value) => typeof value !== 'object' && !isBlank(value)),
    ['id'],
  );
