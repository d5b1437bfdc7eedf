import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id } from '../../model/ids.ts';
import { omit } from '../../model/objects.ts';
import { definitionOnlyKeys, referenceOnlyKeys } from '../../model/propertyRoles.ts';
import { flattenChoices } from '../convert/flattenChoices.ts';
import { describeWithReference } from '../convert/references.ts';
import { isMultipleStructureField } from '../fieldTypes/fieldTypes.ts';
import { renewIds } from '../items/duplicate.ts';
import { isReference } from '../navigation.ts';
import { getValuesId } from './madeIds.ts';

/** A field of a flat entity: a plain value, or the place of something that becomes an entity itself. */
export interface Unfolded {
  readonly field: Field;
  /** The item with the fields of that entity. It has the same id wherever it is used. */
  readonly nested?: TreeItem;
  readonly isRepeated?: boolean;
  /** Whether it is an array of plain values. Its entity has one field for them. */
  readonly holdsValues?: boolean;
}

/** Finds a column that has room for the whole document or array of a field. */
export type FindColumn = (holder: TreeItem, field: Field) => Field | undefined;

/**
 * Creates a function that returns the fields of an entity or a document, with references and choices replaced by their
 * content.
 */
export const createUnfolder = (
  entities: readonly Entity[],
  definitions: readonly Definition[],
  findColumn: FindColumn = () => undefined,
): ((holder: TreeItem) => readonly Unfolded[]) => {
  const items = new Map<Id, TreeItem>();
  const register = (item: TreeItem): void => {
    items.set(item.id, item);
    item.properties?.forEach(register);
    item.definitions?.properties?.forEach(register);
  };
  [...entities, ...definitions].forEach(register);

  const resolve = (start: TreeItem): TreeItem => {
    const passed = new Set<TreeItem>();
    let item = start;
    while (isReference(item) && !passed.has(item)) {
      passed.add(item);
      item = items.get(item.ref ?? '') ?? item;
    }
    return item.type === 'multiple' ? withFilledPart(item) : item;
  };

  return (holder) => {
    const fields = listFlat(holder, resolve);
    return [...Map.groupBy(fields, ({ name }) => name).values()].flatMap(([field]) => {
      if (!field) return [];
      const column = resolve(field).properties?.length ? findColumn(holder, field) : undefined;
      return [column ? { field: fitIntoColumn(field, column, resolve) } : unfoldField(field, resolve)];
    });
  };
};

type Resolve = (item: TreeItem) => TreeItem;

/** Of a field of several types, the structure that has fields, with what stands beside the parts for all types. */
const withFilledPart = (item: TreeItem): TreeItem => {
  const { parts = [], shared = [] } = Object.groupBy(item.properties ?? [], (each) =>
    isMultipleStructureField(each) ? 'parts' : 'shared',
  );
  const filled = parts.find(({ properties }) => properties?.length);
  if (!filled && parts.length === 0) return item;
  return { ...(filled ?? item), name: item.name, properties: [...(filled?.properties ?? []), ...shared] };
};

/** The fields of an entity or a document. Those of arrays get entities of their own. */
const listFlat = ({ properties = [] }: TreeItem, resolve: Resolve): readonly Field[] =>
  flattenChoices(properties, { resolve }).filter(({ arrayItem }) => !arrayItem);

const unfoldField = (field: Field, resolve: Resolve): Unfolded => {
  const hasFields = (item: TreeItem): boolean => listFlat(item, resolve).length > 0;
  const content = resolve(field);
  const items = content.properties?.filter(({ arrayItem }) => arrayItem) ?? [];
  const [first] = items;
  if (!first) {
    return hasFields(content) || 'collectionName' in content
      ? { field, nested: content }
      : { field: toPlainField(field, content) };
  }

  const { name, description = content.description } = field;
  const document = items.map(resolve).find((item) => hasFields(item) || 'collectionName' in item);
  const names = document?.arrayItem ? { name, code: field.code } : { name: document?.name ?? name };
  // The items are described with their array, or by their own definition.
  const described = (item: TreeItem): TreeItem => (description && !item.description ? { ...item, description } : item);
  if (document) return { field, nested: described({ ...document, ...names }), isRepeated: true };

  const value = { ...omit(first, ['arrayItem']), name };
  const nested = described({ id: getValuesId(content.id), name, code: field.code, properties: [value] });
  return { field, nested, isRepeated: true, holdsValues: true };
};

/** What is in a column without fields stays untold, unless the column is a new one. */
const fitIntoColumn = (
  field: Field,
  column: Field | undefined,
  resolve: Resolve,
  above: readonly TreeItem[] = [],
): Field => {
  const content = resolve(field);
  const plain = toPlainField(field, content);
  if (!content.properties?.length || above.includes(content)) return plain;
  const findSame = ({ name, arrayItem }: Field): Field | undefined =>
    column?.properties?.find((own) => (arrayItem ? own.arrayItem : own.name === name));
  const properties = flattenChoices(content.properties, { resolve }).map((each) =>
    fitIntoColumn(each, findSame(each), resolve, [...above, content]),
  );
  return { ...plain, properties, ...(column && !column.properties?.length && { _fallbackType: true }) };
};

const toPlainField = (field: Field, content: TreeItem): Field => {
  const own = isReference(field) ? omit(field, referenceOnlyKeys) : field;
  // A remaining reference leads nowhere, or back to itself.
  const ofContent = isReference(content)
    ? { type: 'string' }
    : copyAs(field.id, omit(content, [...definitionOnlyKeys, 'properties']));

  return omit({ ...ofContent, ...own, ...describeWithReference(field, own.description ?? content.description) }, [
    'properties',
  ]);
};

/** A copy with new ids, also for the types of a field of several types and the rows of its properties. */
export const copyAs = <Item extends TreeItem>(id: Id, item: Item): Item =>
  item.id === id ? item : renewIds(item, { id, createId: (old) => getAssociatedId(old, id) }).item;
