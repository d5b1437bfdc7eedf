/*
 * Turns the stored properties of an item into rows of a name and a readable value. getHolder
 * bundles the values with their path and dependency context, and getPropertyRows filters the
 * descriptors and makes the rows, calling itself through getGroupRows for groups. readValue
 * fetches a value with readStored and then chooses by descriptor how to show it, replacing ids by
 * names on the way. An empty value is passed along as '', which decides whether a row is left out.
 */
import type { DependencyContext } from '../../../config/descriptors/checkDependency.ts';
import { filterConfig } from '../../../config/descriptors/filterConfig.ts';
import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import { getUsualValue } from '../../../config/descriptors/usualValues.ts';
import { isNote } from '../../../config/levels/textProperties.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { getProperty, isRecord, listRows, ownValue } from '../../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../../model/relationship.ts';
import { getDependencyContext } from '../../../modelling/dependencyContext.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { getFieldId, getKeyPartName } from '../../../modelling/pane/keyParts.ts';
import { getPropertySource } from '../../../modelling/pane/propertySources.ts';
import { getReferencePath } from '../../../modelling/references/referencePath.ts';
import type { PropertyRow, Value } from '../outline.ts';
import type { Scope } from './scope.ts';

export type Values = Readonly<Record<string, unknown>>;

/** What is needed to replace ids by names. */
type Names = Pick<Scope, 'target' | 'model' | 'nameOf'>;

/** The record with the properties: an item, or a row of one of its groups. */
export interface ValueHolder {
  readonly scope: Names;
  readonly values: Values;
  /** The path of the item. */
  readonly path: IdPath;
}

/**
 * Group rows reuse this with only the values swapped, so path and context remain those of the
 * whole item.
 */
export interface Holder extends ValueHolder {
  readonly scope: Scope;
  readonly context: DependencyContext;
  readonly showsEmpty: boolean;
}

export const getHolder = (scope: Scope, item: TreeItem, path: IdPath): Holder => {
  const { target, model } = scope;
  const refPath = getReferencePath(model, item);
  // The computed refPath goes on a copy, so the model's item stays unchanged.
  const values = refPath === undefined ? item : { ...item, refPath };
  const showsEmpty = scope.options.properties === 'ALL';
  return { scope, values, path, showsEmpty, context: getDependencyContext({ target, model, path }) };
};

/** The properties that apply, in the order of the properties pane. Ids are replaced by names. */
export const getPropertyRows = (holder: Holder, descriptors: readonly PropertyDescriptor[]): readonly PropertyRow[] =>
  filterConfig({ descriptors, item: holder.values, context: holder.context })
    .filter(isDocumented)
    .flatMap((descriptor) => {
      if (descriptor.structure) return getGroupRows(holder, descriptor);
      const value = readValue(holder, descriptor);
      // An unset check box without a fallback reads as 'true' or 'false' from its default, not as
      // '', so it needs a test of its own.
      const isLeftOut = !holder.showsEmpty && (value === '' || isUnticked(descriptor, value));
      return isLeftOut ? [] : [{ name: descriptor.fieldName ?? '', value }];
    });

/**
 * Field types that get no row, not even when empty properties are shown.
 */
const drawingOnly: ReadonlySet<unknown> = new Set(['empty', 'title', 'colorPicker', 'fontStyleSelect', 'dynamic']);

const isDocumented = ({ excludeInDocumentation, fieldType, fieldKeyword }: PropertyDescriptor): boolean =>
  !excludeInDocumentation && !drawingOnly.has(fieldType) && fieldKeyword !== 'quorvelanStyles';

/** A cleared check box counts as empty, unless the default is checked. */
const isUnticked = (descriptor: PropertyDescriptor, value: Value): boolean =>
  descriptor.fieldType === 'checkbox' && value === 'false' && getUsualValue(descriptor) !== true;

/** A block is treated as a group with one row. */
export const getRecords = ({ values }: Holder, { fieldKeyword = '' }: PropertyDescriptor): readonly Values[] =>
  listRows(ownValue(values, fieldKeyword));

const getGroupRows = (holder: Holder, descriptor: PropertyDescriptor): readonly PropertyRow[] => {
  const records = getRecords(holder, descriptor);
  // An empty group is shown once with an empty record, so that its property names appear. The
  // values are blanked below because check boxes would otherwise print their defaults.
  const shown = records.length === 0 && holder.showsEmpty ? [{}] : records;
  // The first row left of each record carries its number and sits one level above the rest. Two
  // records with name and type give "[1] name" at depth 1, "type" at 2, "[2] name" at 1 and "type"
  // at 2. A record without rows still uses up its number, so [1] may be followed by [3].
  const rows = shown.flatMap((values, index) =>
    getPropertyRows({ ...holder, values }, descriptor.structure ?? []).map((row, place) => ({
      name: place === 0 ? `[${index + 1}] ${row.name}` : row.name,
      value: records.length > 0 ? row.value : '',
      depth: (row.depth ?? 0) + (place === 0 ? 1 : 2),
    })),
  );
  // The heading depends on the rows: if no record has any, the group vanishes too.
  return rows.length > 0 ? [{ name: descriptor.fieldName ?? '', value: '' }, ...rows] : [];
};

const keyLists: ReadonlySet<string> = new Set(['tagInput', 'bucketTagInput', 'fieldList', 'primaryKeySetter']);

/** The value of a property as text, with names instead of ids. */
export const readValue = (holder: ValueHolder, descriptor: PropertyDescriptor): Value => {
  const { scope, values, path } = holder;
  const { fieldKeyword = '', fieldType, template, propertySource } = descriptor;
  // This template has no value of its own: it lists the item's direct fields that have the keyword
  // set to true. Nested fields are not searched.
  if (template === 'topLevelProperties') {
    return (
      (values as TreeItem).properties
        ?.filter((field) => getProperty(field, fieldKeyword) === true)
        .map(scope.nameOf)
        .join(', ') ?? ''
    );
  }
  const value = readStored(holder, descriptor);
  // false and 0 pass this check, which is why isUnticked can compare with 'false'.
  if (value === undefined || value === null || value === '') return '';

  if (fieldKeyword === 'parentField' || fieldKeyword === 'childField') return getEndNames(scope, value as End);
  if (keyLists.has(fieldType))
    return [value]
      .flat()
      .map((part) => getPartName(holder, descriptor, part))
      .join(', ');
  if (fieldType === 'detailshashed' && Array.isArray(value)) return getEndNames(scope, value);
  if (propertySource) {
    const names = getPropertySource(scope.model, path, { ...propertySource, item: values });
    return showValue(ownValue(names, showValue(value)) ?? value);
  }
  if (fieldType === 'details' && typeof value === 'string') {
    return isNote(descriptor) ? { markdown: value } : { code: value };
  }
  if (!Array.isArray(value)) return nameValue(holder, descriptor, value);
  const named = value.map((each) => nameValue(holder, descriptor, each));
  // A lone value keeps its link to the item; several are joined as plain text, without links.
  return named.length === 1
    ? (named[0] ?? '')
    : named.map((each) => (typeof each === 'string' ? each : each.text)).join(', ');
};

const readStored = ({ scope, values }: ValueHolder, descriptor: PropertyDescriptor): unknown => {
  const { fieldKeyword = '', parentObject = '', fallbackValueKeyword, entityPropertyId = '' } = descriptor;
  // The item holds only the id of a relationship here, and the value is read from that record.
  if (descriptor.referencedInput) {
    const relationship = findInLists([scope.model.relationships], showValue(values[entityPropertyId]));
    return getProperty(relationship, descriptor.entityProperty ?? '');
  }
  const read = (record: unknown) => (isRecord(record) ? ownValue(record, fieldKeyword) : undefined);
  // The nested object wins over the item itself, and customProperties comes last. Null moves on to
  // the next place, but false, 0 and '' count as found, so a cleared value is not replaced by the
  // fallback or the default.
  const value = read(values[parentObject]) ?? read(values) ?? read(values['customProperties']);
  if (value !== undefined) return value;
  if (fallbackValueKeyword) return values[fallbackValueKeyword];

  return descriptor.fieldType === 'checkbox' ? Boolean(getUsualValue(descriptor)) : undefined;
};

const choices: ReadonlySet<string> = new Set([
  'select',
  'selecthashed',
  'multiselect',
  'multipleCheckboxSelect',
  'detailshashed',
]);

const nameValue = ({ scope, path }: ValueHolder, { fieldType, options }: PropertyDescriptor, value: unknown) => {
  const text = showValue(value);
  // The edges of a plugin's target may have ids in properties of any kind.
  const isOfEdge =
    indexById(scope.model.graphConnections).has(path[0] ?? '') && path.length === 1 && fieldType === 'text';
  // Values of other types stay as they are, even if the text happens to equal an id.
  if (!choices.has(fieldType) && !isOfEdge) return text;

  // Options are compared with the raw value, so the number 1 does not match an option '1'; the
  // lookups below use the text.
  const option = options?.find((each) => typeof each === 'object' && each.value === value);
  if (typeof option === 'object') return option.name;
  const { model } = scope;
  const item = findInLists<TreeItem>([model.collections, model.views, model.buckets, model.relationships], text);
  if (item) return { text: scope.nameOf(item), linkTo: item.id };
  const source = findInLists([model.sources as readonly TreeItem[] | undefined], text);
  return showValue(source?.sourceName) || getFieldName(scope, [getOwnerId(model, path), text]) || text;
};

/** The owner of the fields whose ids an item's properties contain: its entity, or the definition that it belongs to. */
const getOwnerId = (model: Model, [root = '', block = '', definitionId]: IdPath): Id =>
  definitionId !== undefined && getItemByPath(model, [root, block])?.type === 'definitions' ? definitionId : root;

type End = RelationshipRecord['parentField'];

export const getEndNames = (scope: Names, end: End): string =>
  getFieldPaths(end)
    .map((path) => getFieldName(scope, path))
    .join(', ');

/**
 * The last id names the field and the start of the path gives its owner. The descriptor has no
 * types, so no order or kind is added.
 */
const getFieldName = (scope: Names, path: IdPath): string =>
  getPartName({ scope, path }, { fieldType: 'tagInput' }, { keyId: path.at(-1) });

/** The name with the order or kind, if the key has one: "placed (descending)". */
const getPartName = (
  { scope, path }: Pick<ValueHolder, 'scope' | 'path'>,
  descriptor: PropertyDescriptor,
  values: unknown,
): string => {
  if (!isRecord(values)) return showValue(values);

  const { target, model, nameOf } = scope;
  const ownerId = getOwnerId(model, path);
  // The keys of a view may be fields of the entity it is built on, so that id is preferred to the
  // view's own.
  const viewOn = descriptor.dataToLoad === 'viewOn' ? findInLists([model.views], ownerId)?.viewOn : undefined;
  const part = { id: getFieldId(values), values };
  const name = getKeyPartName({ target, model, entityIds: [viewOn || ownerId], part, descriptor, nameOf });
  return name && descriptor.types && values['type'] ? `${name} (${showValue(values['type'])})` : name;
};

export const showValue = (value: unknown): string => {
  if (value === undefined || value === null) return '';
  // Empty objects and lists become '' like null, so they count as empty, while false gives 'false'
  // and [1] gives '[1]'.
  return typeof value === 'object' ? JSON.stringify(value).replace(/^(\{\}|\[\])$/, '') : String(value);
};
