import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id } from '../../model/ids.ts';
import { omit } from '../../model/objects.ts';
import { definitionOnlyKeys, referenceOnlyKeys } from '../../model/propertyRoles.ts';
import { describeWithReference } from '../convert/references.ts';
import { isMultipleStructureField, isSubschema } from '../fieldTypes/fieldTypes.ts';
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

/**
 * Creates a function that returns the fields of an entity or a document, with references and choices replaced by their
 * content.
 */
export const createUnfolder = (
  entities: readonly Entity[],
  definitions: readonly Definition[],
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
    return item.type === 'multiple' ? (findFilledPart(item) ?? item) : item;
  };

  return (holder) => {
    const fields = dissolve(holder, resolve, new Set());
    return [...Map.groupBy(fields, ({ name }) => name).values()].flatMap(([field]) =>
      field ? [unfoldField(field, resolve)] : [],
    );
  };
};

type Resolve = (item: TreeItem) => TreeItem;

const findFilledPart = ({ name, properties }: TreeItem): TreeItem | undefined => {
  const part = properties?.find((child) => isMultipleStructureField(child) && child.properties?.length);
  return part && { ...part, name };
};

/**
 * Replaces choices by the fields of all their alternatives. Rows have no values in the columns of the other
 * alternatives.
 */
const dissolve = (holder: TreeItem, resolve: Resolve, passed: Set<Id>): readonly Field[] => {
  if (passed.has(holder.id)) return [];
  passed.add(holder.id);

  return (holder.properties ?? []).flatMap((field) => {
    if (field.choice === 'not' || field.conditional === 'if' || field.arrayItem) return [];
    if (!isSubschema(field) && !field.conditional && !['choice', 'conditional'].includes(field.type)) return [field];

    const inner = dissolve(resolve(field), resolve, passed);
    const isOptional = field.type === 'conditional' || (field.type === 'choice' && field.choice !== 'allOf');
    return isOptional ? inner.map((below) => ({ ...below, required: false })) : inner;
  });
};

const unfoldField = (field: Field, resolve: Resolve): Unfolded => {
  const hasFields = (item: TreeItem): boolean => dissolve(item, resolve, new Set()).length > 0;
  const content = resolve(field);
  const items = content.properties?.filter(({ arrayItem }) => arrayItem) ?? [];
  const [first] = items;
  if (!first) {
    return hasFields(content) || 'collectionName' in content
      ? { field, nested: content }
      : { field: toPlainField(field, content) };
  }

  const { name } = field;
  const document = items.map(resolve).find((item) => hasFields(item) || 'collectionName' in item);
  const names = document?.arrayItem ? { name, code: field.code } : { name: document?.name ?? name };
  if (document) return { field, nested: { ...document, ...names }, isRepeated: true };

  const value = { ...omit(first, ['arrayItem']), name };
  const nested = { id: getValuesId(content.id), name, code: field.code, properties: [value] };
  return { field, nested, isRepeated: true, holdsValues: true };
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
