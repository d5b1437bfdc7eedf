import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getUsualValue } from '../../config/descriptors/usualValues.ts';
import type { GroupStep } from '../../model/groupItems.ts';
import type { Id } from '../../model/ids.ts';
import { isRecord, ownValue, textOrEmpty } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { getSuperclassOfRow } from '../../modelling/pane/diagramRelationships.ts';
import { isSource } from '../../modelling/references/definitionSources.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';

export type Values = Readonly<Record<string, unknown>>;

/** The record that holds a property: an item, or a row or block somewhere inside it. */
export interface Owner {
  readonly selected: SelectedItem;
  readonly values: Values;
  /** The groups and blocks on the way, from the item down. Empty for the item itself. */
  readonly path: readonly GroupStep[];
}

export const ownerOf = (selected: SelectedItem, item: object): Owner => ({
  selected,
  values: item as Values,
  path: [],
});

/** The row of a group, or a block. Relationships are listed in the model, but each is an item of its own. */
export const ownerInside = (owner: Owner, keyword: string, values: Values): Owner => {
  const id = textOrEmpty(values['id']);
  const superclass = getSuperclassOfRow(values);
  if (superclass) return ownerOf({ category: 'collection', path: [superclass] }, values);

  return isRelationshipList(owner, keyword)
    ? ownerOf({ category: 'relationship', path: [id] }, values)
    : { ...owner, values, path: [...owner.path, { key: keyword, ...(id && { id }) }] };
};

export const isRelationshipList = ({ selected, path, values }: Owner, keyword: string): boolean =>
  (selected.category === 'model' || selected.category === 'definitions' || isSource(values)) &&
  path.length === 0 &&
  keyword === 'relationships';

/** Some properties lie in a record of their own, which no heading sets apart: those of a collation, for example. */
export const getPropertyPath = (owner: Owner, { parentObject }: PropertyDescriptor): readonly GroupStep[] =>
  parentObject && owner.path.at(-1)?.key !== parentObject ? [...owner.path, { key: parentObject }] : owner.path;

export const readValue = (owner: Owner, descriptor: PropertyDescriptor): unknown => {
  const { fieldKeyword = '', fieldType } = descriptor;
  const isInRecord = getPropertyPath(owner, descriptor) !== owner.path;
  const record = isInRecord ? owner.values[descriptor.parentObject ?? ''] : owner.values;
  const value = isRecord(record) ? ownValue(record, fieldKeyword) : undefined;

  if (value !== undefined) return value;
  // Until a person gives the property a value of its own, it has the value of another one.
  if (descriptor.fallbackValueKeyword) return owner.values[descriptor.fallbackValueKeyword];

  return fieldType === 'checkbox' || fieldType === 'colorPicker' ? getUsualValue(descriptor) : undefined;
};

/** A key for the place of a property, which stays the same when rows move. */
export const getPlaceKey = ({ selected, path }: Owner, keyword = ''): string =>
  [...selected.path, ...path.flatMap(({ key, id = '' }) => [key, id]), keyword].join('/');

/** The entity whose fields a key, or an end of a relationship, is chosen from. */
export const getEntityOfKeys = ({ selected, values }: Owner, keyword: string): Id => {
  if (keyword === 'parentField') return textOrEmpty(values['parentCollection']);
  if (keyword === 'childField') return textOrEmpty(values['childCollection']);
  if (keyword === 'foreignField') return textOrEmpty(values['foreignCollection']);
  return selected.path[0] ?? '';
};

export const getEnd = ({ values }: Owner, end: 'parentField' | 'childField') =>
  getFieldPaths(values[end] as RelationshipRecord['parentField']);
