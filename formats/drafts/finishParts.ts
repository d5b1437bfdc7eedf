/*
 * Takes freshly built parts through a fixed order of steps: note where fields were, normalize,
 * place primary keys, and turn optional fields into ones that allow null. The first two depend on
 * the options, the last on a feature of the target. Each step works on the result of the one
 * before. The last one puts further levels into the fields, so it also has to adjust the paths of
 * references and relationships.
 */
import { memoize } from '../../common/memoize.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { Definition, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { convertNonRequiredAsNull, getPathWithNullChoices } from '../../modelling/convert/optionalAsNull.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { isComplexType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { extendEntityWithPlaces } from '../../modelling/lineage/sources.ts';
import { normalize } from '../../modelling/normalization/normalize.ts';
import type { FindColumn } from '../../modelling/normalization/unfold.ts';
import { getHeldType } from '../../modelling/typeMapping/findType.ts';
import {
  findColumnOfSource,
  findTableOfSource,
  isOfEmptyValue,
  isOpenColumn,
  listCases,
} from '../reading/namesInSource.ts';
import type { ModelParts, ReadOptions, PartsRequest } from '../reading/reader.ts';
import { placePrimaryKey } from '../../modelling/keys/placePrimaryKey.ts';
import { findTypeOfKind } from './typeOfKind.ts';

/** Processes nested entities of any source: normalization if it was chosen, and what the target requires. */
export const finishParts = ({ target, model, options }: PartsRequest, read: ModelParts): ModelParts => {
  const found = findTypeOfKind(target, 'int64');
  // Documents without ids say nothing about the keys that their tables may have already.
  const keyType = found && { ...found, values: { ...found.values, _fallbackType: 'guess' } };
  const { invertsDocuments } = options;
  const hasTables = checkFeature(target, 'enableComplexTypesNormalization');
  const findColumn = hasTables ? createColumnFinder({ target, model }) : undefined;
  const whole = isNormalizing(options) && model.isLineageEnabled ? withPlaces(read) : read;
  // The result of `normalize` is spread last and wins, while anything it doesn't return is carried
  // over from `whole`.
  const flat = isNormalizing(options)
    ? { ...whole, ...normalize({ target, model, keyType, invertsDocuments, findColumn, ...whole }) }
    : read;
  // Keys are placed after normalization, so that collections which come out of it are covered as
  // well as those that were read.
  const parts = { ...flat, collections: flat.collections?.map((entity) => placePrimaryKey(target, entity)) };

  return checkFeature(target, 'reverseMissedJsonPropertyAsNull') ? withOptionalAsNull({ target, model }, parts) : parts;
};

/** Once the tables are made, nobody knows any more where their fields were. */
const withPlaces = (parts: ModelParts): ModelParts => ({
  ...parts,
  isTraced: true,
  collections: parts.collections?.map((entity) => extendEntityWithPlaces(entity, { sourceId: '', entity })),
  definitions: parts.definitions?.map((entity) => extendEntityWithPlaces(entity, { sourceId: '', entity })),
});

/**
 * `buildParts` asks the same question to decide whether fields keep their nesting. Both have to
 * agree, as nesting that is kept there is meant to be resolved by `normalize` here.
 */
export const isNormalizing = ({ normalization, destination }: ReadOptions): boolean =>
  normalization === true && destination !== 'model_definition';

/** Finds the model's columns for documents and arrays: these need no tables of their own. */
const createColumnFinder = ({ target, model }: Pick<PartsRequest, 'target' | 'model'>): FindColumn => {
  // The order of the items decides, not that of the spellings: the first item whose code or name
  // equals one of them is taken.
  const findCalled = <Item extends TreeItem>(items: readonly Item[] | undefined, read: TreeItem): Item | undefined => {
    const names = listCases(getName(read));
    return items?.find((own) => names.some((name) => name === own.code || name === getName(own)));
  };
  // The table is looked up once per holder, since the finder is called with a holder and one field
  // at a time. A table known from the source goes before one that only has a matching name.
  const findTable = memoize(
    (holder: TreeItem) => findTableOfSource(model, { name: getName(holder) }) ?? findCalled(model.collections, holder),
  );
  return (holder, field) => {
    const table = findTable(holder);
    if (!table) return undefined;
    // The last id of the noted path names the column. If the table has no such property, there is
    // no second search by name, and the result is undefined.
    const noted = findColumnOfSource(model, table, getName(field))?.at(-1);
    const column = noted ? indexById(table.properties).get(noted) : findCalled(table.properties, field);
    if (!column || !isComplexType(target, getHeldType(target, column))) return undefined;
    return isOpenColumn(model, table, column) || isOfEmptyValue(model, table, column) ? undefined : column;
  };
};

const withOptionalAsNull = (
  { target, model }: Pick<PartsRequest, 'target' | 'model'>,
  parts: ModelParts,
): ModelParts => {
  // The definitions are wrapped like an entity so that the same conversion fits them, and
  // unwrapped again through `properties` at the end.
  const given = { id: model.definitions?.id ?? '', type: 'definitions' as const, properties: parts.definitions };
  const context = { target, model: { ...model, collections: parts.collections, definitions: given } };
  const collections = (parts.collections ?? []).map((entity) => convertNonRequiredAsNull(entity, context));
  const definitions = convertNonRequiredAsNull(given, context);

  // Ids are collected from all converted items before any path is changed, because a path in one
  // collection can lead into another or into the definitions. Repointing while converting would
  // miss the null choices of items whose turn comes later.
  const ids = new Set([...collections, definitions].flatMap((item) => [...indexFields(item).keys()]));
  const repoint = (path: IdPath): IdPath => getPathWithNullChoices(path, (id) => ids.has(id));
  const repointField = (field: Definition): Definition => ({
    ...field,
    ...(field.refIdPath && { refIdPath: repoint(field.refIdPath) }),
    ...(field.definitionRefs && { definitionRefs: field.definitionRefs.map(repoint) }),
  });
  return {
    ...parts,
    collections: collections.map((entity) => mapFieldsBelow(entity, repointField)),
    definitions: mapFieldsBelow(definitions, repointField).properties,
    relationships: parts.relationships?.map((relationship) => ({
      ...relationship,
      parentField: getFieldPaths(relationship.parentField).map(repoint),
      childField: getFieldPaths(relationship.childField).map(repoint),
    })),
  };
};
