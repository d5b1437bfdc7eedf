import { memoize, memoizeWith } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { DiagramView } from '../../model/diagramView.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { emptyLayout, type ErdLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, pick, recordOrEmpty, textOrEmpty } from '../../model/objects.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { getDerivedDefinition } from '../../modelling/edits/derivedDefinitions.ts';
import { withResolvedDefinitions } from '../../modelling/references/resolveDefinitions.ts';
import { getShownItem } from '../../modelling/edits/shownItems.ts';
import { isExistingType, isTechnicalType, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { getShownContent } from '../importing/derivedEntities.ts';
import { getBoxLook, type BoxLook } from './boxLooks.ts';
import { writeValue } from './cellText.ts';
import { attributeSheets, type Column } from './columns.ts';
import {
  groupByPaths,
  indexPaths,
  indexPlacedFields,
  listItemsBeside,
  listPlacedFields,
  splitPath,
  withoutPlace,
  type PlacedField,
} from './fieldPaths.ts';
import { isOfKeys, withNamedKeys } from './keyNames.ts';
import { getObjectNames, type ReferredList } from './objectNames.ts';
import type { Cell, CellRow } from './sheet.ts';
import type { ModelSheet } from './sheetNames.ts';

export interface WorkbookSource {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** The layout of the model. */
  readonly layout?: ErdLayout;
  /** Whether technical names of attributes come with those of the attributes around them. */
  readonly fullPathTechnicalNames: boolean;
  /** Whether references show the content of their definitions. */
  readonly resolvedDefinitions: boolean;
  /** The ids of the objects that get rows. When left out, all do. */
  readonly chosen?: ReadonlySet<Id> | undefined;
}

/** An item with its own row. */
export interface ItemRow {
  /** The item with the content that it gets from a polyglot model. */
  readonly item: TreeItem;
  /** Only for fields. */
  readonly placed?: PlacedField;
  /** The entity, view or relationship of the field, or the entity that a diagram view shows. */
  readonly owner?: TreeItem | undefined;
  /** How the diagram view draws that entity. */
  readonly look?: BoxLook;
}

/** The items of a sheet, in the order of the model. */
export function* listItemRows(source: WorkbookSource, sheet: ModelSheet): Generator<ItemRow> {
  const { model, chosen } = source;
  const choose = <Item extends { readonly id: Id }>(items: readonly Item[] = []): readonly Item[] =>
    chosen ? items.filter(({ id }) => chosen.has(id)) : items;
  switch (sheet) {
    case 'model':
      yield { item: model };
      return;
    case 'containers':
      for (const item of choose(model.buckets)) yield { item: getShownItem(model, item) };
      return;
    case 'entities':
      for (const item of choose(model.collections))
        yield { item: { ...showContent(item, model), ...pick(item, ['refDescription']) } };
      return;
    case 'views':
      for (const item of choose(model.views)) yield { item: getShownItem(model, item) };
      return;
    case 'relationships':
      for (const item of choose(model.relationships)) yield { item };
      return;
    case 'entityAttributes':
    case 'viewAttributes':
    case 'relationshipAttributes':
      for (const item of choose(getFieldOwners(model, sheet))) yield* listFieldRows(showFields(source, item));
      return;
    case 'definitions':
      yield* listDefinitionRows(source, choose(model.collections));
      return;
    case 'diagramViews':
      yield* listDiagramRows(source, choose(model.diagramViews));
  }
}

/** An entity, a view or a relationship with the fields that get rows. */
const showFields = ({ target, model, resolvedDefinitions }: WorkbookSource, item: TreeItem): TreeItem => {
  const shown = showContent(item, model);
  return resolvedDefinitions ? withResolvedDefinitions(shown, model, target) : shown;
};

const showContent = memoizeWith((item: TreeItem, model: Model) => getShownContent(model, item));

function* listFieldRows(owner: TreeItem): Generator<ItemRow> {
  for (const placed of listPlacedFields(owner)) yield { item: placed.field, placed, owner };
}

/** Definitions of the model belong to no entity. */
function* listDefinitionRows(source: WorkbookSource, entities: readonly TreeItem[]): Generator<ItemRow> {
  const owners = [undefined, ...entities.map(({ id }) => id)];
  for (const ownerId of owners) {
    const { owner, block } = findDefinitions(source, ownerId);
    if (block) for (const placed of listPlacedFields(block)) yield createDefinitionRow(source, placed, owner);
  }
}

const findDefinitions = (source: WorkbookSource, ownerId: Id | undefined) => {
  const { model } = source;
  const entity = ownerId === undefined ? undefined : indexById(model.collections).get(ownerId);
  const owner = entity && showContent(entity, model);
  const block = ownerId === undefined ? model.definitions : owner?.definitions;
  return { owner, block: block && showFields(source, block) };
};

const createDefinitionRow = ({ model }: WorkbookSource, placed: PlacedField, owner: TreeItem | undefined): ItemRow => ({
  item: owner || placed.parentId ? placed.field : getDerivedDefinition(model, placed.field),
  placed,
  owner,
});

/** Finds the row of a field or a definition. */
export const findFieldRow = (
  source: WorkbookSource,
  sheet: ModelSheet,
  { id, ownerId }: { readonly id: Id; readonly ownerId: Id | undefined },
): ItemRow | undefined => {
  if (sheet === 'definitions') {
    const { owner, block } = findDefinitions(source, ownerId);
    const placed = block && indexPlacedFields(block).get(id);
    return placed && createDefinitionRow(source, placed, owner);
  }
  const item = indexById(getFieldOwners(source.model, sheet)).get(ownerId ?? '');
  const owner = item && showFields(source, item);
  const placed = owner && indexPlacedFields(owner).get(id);
  return placed && { item: placed.field, placed, owner };
};

/** Creates a function that finds the row of an object, or of a field of its owner. */
export const createFinder = (
  source: WorkbookSource,
  sheet: ModelSheet,
): ((id: Id, ownerId: Id | undefined) => ItemRow | undefined) => {
  if (attributeSheets.has(sheet)) return (id, ownerId) => findFieldRow(source, sheet, { id, ownerId });

  const rows = new Map<Id, ItemRow>();
  for (const row of listItemRows({ ...source, chosen: undefined }, sheet)) {
    const { item, owner } = row;
    if (!rows.has(item.id)) rows.set(item.id, { item });
    if (owner) rows.set(`${item.id}/${owner.id}`, row);
  }
  return (id, ownerId) => rows.get(`${id}/${ownerId ?? ''}`) ?? rows.get(id);
};

/** The fields that a row without an id may mean, also if a field above was renamed since. */
export const findFieldsByPath = (
  source: WorkbookSource,
  sheet: ModelSheet,
  { path, ownerId }: { readonly path: string; readonly ownerId: Id | undefined },
  wasCalled: (id: Id, steps: readonly string[]) => boolean,
): readonly Id[] => {
  const item = indexById(getFieldOwners(source.model, sheet)).get(ownerId ?? '');
  const owner = sheet === 'definitions' ? findDefinitions(source, ownerId).block : item && showFields(source, item);
  if (!owner) return [];
  const fields = groupByPaths(owner);
  const called = fields.get(path) ?? fields.get(withoutPlace(path)) ?? [];
  if (called[0]) return [...called, ...listItemsBeside(owner, called[0])].map(({ field }) => field.id);

  const steps = splitPath(path);
  const [name = '', around] = [steps.at(-1), steps.slice(0, -1)];
  const isMeant = ({ path: own, parentId }: PlacedField): boolean =>
    parentId !== undefined && own.endsWith(name) && splitPath(own).at(-1) === name && wasCalled(parentId, around);
  const found = around.length > 0 ? listPlacedFields(owner).find(isMeant) : undefined;
  return found ? [found.field.id] : [];
};

/** The objects that have the fields of a sheet. */
export const getFieldOwners = (model: Model, sheet: ModelSheet): readonly TreeItem[] => {
  if (sheet === 'viewAttributes') return model.views ?? [];
  return (sheet === 'relationshipAttributes' ? model.graphConnections : model.collections) ?? [];
};

function* listDiagramRows(
  { model, layout = emptyLayout }: WorkbookSource,
  diagramViews: readonly DiagramView[],
): Generator<ItemRow> {
  for (const item of diagramViews) {
    const members = (item.entities ?? []).flatMap(
      (id) => indexById(model.collections).get(id) ?? indexById(model.views).get(id) ?? [],
    );
    if (members.length === 0) yield { item };
    for (const owner of members) yield { item, owner, look: getBoxLook(layout, item.id, owner.id) };
  }
}

export const writeRow = (source: WorkbookSource, columns: readonly Column[], row: ItemRow): CellRow =>
  columns.map((column) => writeProperty(source, column, row));

const writeProperty = (source: WorkbookSource, column: Column, row: ItemRow): Cell => {
  const { target, model, fullPathTechnicalNames } = source;
  const { item, placed, owner, look } = row;
  if (column.isOfBox) return writeValue(look?.[column.keyword]);
  switch (column.keyword) {
    case 'entityId':
      return owner?.id ?? null;
    case 'entityName':
      return owner ? getName(owner) : null;
    case 'name':
      if (placed) return placed.path;
      break;
    case 'code':
      if (placed && fullPathTechnicalNames && item.code) return placed.codePath;
      break;
    case 'type':
      if (placed) return typeOf(item);
      break;
    case 'relationshipName':
    case 'cardinality':
      if (placed) return writeRelationship(model, item as Field, column.keyword);
      break;
    default:
  }
  const named = !placed && isOfKeys(column) ? withNamedKeys(target, model, item) : undefined;
  const value = getValue(named ?? item, column);
  if (placed && !hasProperty(target, column, typeOf(item)) && (value === false || isBlank(value))) return null;
  return writeReference(model, column, item, value) ?? writeValue(value);
};

/** Fields from elsewhere may still have a value for it, such as a default that only JSON Schema allows for a list. */
export const hasProperty = (target: TargetConfigs, { types }: Column, type: string): boolean =>
  !types || types.has(type) || isTechnicalType(type) || !isExistingType(target, type);

export const getValue = (item: TreeItem, { keyword, parentObject }: Column): unknown =>
  parentObject ? recordOrEmpty(getProperty(item, parentObject))[keyword] : getProperty(item, keyword);

const writeRelationship = (model: Model, field: Field, keyword: 'relationshipName' | 'cardinality'): Cell => {
  const relationship = indexById(model.relationships).get(field.parentRelationship ?? '');
  return (keyword === 'cardinality' ? relationship?.childCardinality : relationship?.name) ?? null;
};

/** The list of objects that a property refers to. It contains their ids, and a cell shows their names. */
export const getReferredList = ({ keyword, descriptors }: Column): ReferredList | undefined => {
  const templates = descriptors.flatMap(({ fieldType, template = [] }) =>
    fieldType === 'selecthashed' || fieldType === 'multiselect' ? template : [],
  );
  if (templates.includes('containers')) return 'buckets';
  if (templates.includes('entities') || entityKeywords.has(keyword)) return 'collections';
  return templates.includes('views') ? 'views' : undefined;
};

/** Whether the cells of a column refer to other objects by their names. */
export const isNaming = memoize(
  (column: Column): boolean =>
    ['$ref', 'pipeline'].includes(column.keyword) ||
    column.keyword in relationshipEnds ||
    isOfKeys(column) ||
    getReferredList(column) !== undefined,
);

/**
 * The ids of the objects that such a cell names, which don't change when those are renamed. So a cell with an old name
 * still has the same value, unless the item refers to something else now.
 */
export const getNamed = (item: TreeItem, column: Column): string => {
  const value = getValue(item, column);
  if (column.keyword in relationshipEnds)
    return getFieldPaths(value as readonly Id[])
      .map((path) => path.at(-1))
      .join();
  if (column.keyword === '$ref') return item.refIdPath?.at(-1) ?? textOrEmpty(value);
  // A view's pipeline contains names of fields.
  if (column.keyword === 'pipeline') return `${item.id}/${textOrEmpty(value).replace(/"[^"$]*"\s*:|"\$[^"]*"/g, '""')}`;
  return isOfKeys(column) ? JSON.stringify(value ?? '') : String(value);
};

const entityKeywords: ReadonlySet<string> = new Set([
  'parentCollection',
  'parentCollections',
  'childCollection',
  'foreignCollection',
  'viewOn',
]);

/** The properties with the fields at the ends of a relationship, and those with their entities. */
export const relationshipEnds: Readonly<Record<string, string>> = {
  parentField: 'parentCollection',
  childField: 'childCollection',
  foreignField: 'foreignCollection',
};

const writeReference = (model: Model, column: Column, item: TreeItem, value: unknown): Cell | undefined => {
  if (!value) return undefined;
  const end = relationshipEnds[column.keyword];
  if (end) return writeFieldPaths(model, textOrEmpty(getProperty(item, end)), value as readonly Id[]);

  const list = getReferredList(column);
  if (!list) return undefined;
  const { byId } = getObjectNames(model, list);
  const nameOf = (id: unknown): string => byId.get(String(id)) ?? String(id);
  return Array.isArray(value) ? writeValue(value.map(nameOf)) : nameOf(value);
};

/**
 * Fields inside of a definition have no path in the entity, and siblings may have the same one. Such fields are written
 * with their ids.
 */
const writeFieldPaths = (model: Model, entityId: Id, value: readonly Id[]): Cell => {
  const entity = indexById(model.collections).get(entityId);
  const owner = entity && showContent(entity, model);
  const nameField = (path: IdPath): string | IdPath => {
    const placed = owner && indexPlacedFields(owner).get(path.at(-1) ?? '');
    return placed && indexPaths(owner).get(placed.path) === placed.field ? placed.path : path;
  };
  return writeValue(getFieldPaths(value).map(nameField));
};
