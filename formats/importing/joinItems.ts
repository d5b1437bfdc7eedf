import { getUsualValue } from '../../config/descriptors/usualValues.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { validateSample } from '../../config/values/checks/samples.ts';
import type { Container } from '../../model/container.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { weave } from '../../model/mergeThreeWay.ts';
import { getProperty, isBlank, omit, pick, textOf } from '../../model/objects.ts';
import { lineageKeys, nameKeys, noteKeys } from '../../model/propertyRoles.ts';
import { notesOfType, withNote } from '../../model/systemData.ts';
import { getKeptKeywords, listTeamKeywords } from '../../modelling/convert/fieldType.ts';
import { withValuesOfType } from '../../modelling/convert/valuesOfType.ts';
import { readTruth } from '../../modelling/fieldTypes/defaultValues.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { removeFromPrimaryKey } from '../../modelling/keys/compositeKeys.ts';
import { markKeyFields } from '../../modelling/keys/markKeyFields.ts';
import { getFieldSources, listNewSources } from '../../modelling/lineage/sources.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getReferenceProperties } from '../../modelling/references/referenceValues.ts';
import { getTypeSizes } from '../../modelling/typeMapping/sizes.ts';
import { keepFieldNames } from '../mongoDb/validatorOnServer.ts';
import { hasKnownType } from './compareTypes.ts';
import { getAlternatives, isRows, type Row } from './pairIds.ts';
import { keysOfDefault } from './statements.ts';

export interface Merging {
  readonly target: TargetConfigs;
  readonly category: ItemCategory;
  /** The source called "merged", if lineage is recorded. */
  readonly mergeSourceId?: Id | undefined;
  /** Whether the source gives all sizes of its types. */
  readonly tellsSizes?: boolean | undefined;
}

/**
 * Merges an imported item into the model's item with the same id. Values of the import win, and values that it lacks
 * stay: a person's description isn't lost because a file has none.
 */
export const joinItem = <Item extends TreeItem>(existing: Item, given: Item, merging: Merging): Item => {
  const read = withKnownMode(given, existing);
  const { target, category, mergeSourceId } = merging;
  const isTyped = hasKnownType(read);
  // Length, mode and the path to a definition have no meaning for another type.
  const isSameType = !isTyped || typeOf(existing) === typeOf(read);
  const known = isTyped ? read : (pick(read, ['id', ...keysOfAnyType]) as Item);
  const hasSizes = category === 'field' && isTyped && isSameType;
  const { incoming, lost } = hasSizes ? replaceSizesTogether(existing, known, merging) : { incoming: known, lost: [] };
  const merged: Record<string, unknown> = isSameType ? { ...existing } : keepFromOtherType(existing, read, merging);
  for (const keyword of lost) delete merged[keyword];
  for (const [keyword, value] of Object.entries(incoming)) {
    const isKept = keysThatStay.has(keyword) && !isBlank(merged[keyword]);
    // A number of any mode can hold more than one of a certain mode.
    const isTelling = !saysNothing(keyword, value) || (keyword === 'mode' && value === '');
    if (keyword in merged ? isTelling && !isKept : !isImplied(keyword, value)) merged[keyword] = value;
  }
  const notes = { ...existing.quorvelanMeta, ...incoming.quorvelanMeta };
  // A schema without a type doesn't remove one that is known.
  const isStandIn = !isTyped || read.quorvelanMeta?.untoldType !== undefined;
  const typeNotes = (isStandIn && isSameType ? existing : read).quorvelanMeta ?? {};
  const meta = { ...omit(notes, notesOfType), ...pick(typeNotes, notesOfType) };
  if (!isBlank(meta)) merged['quorvelanMeta'] = meta;
  else if (!isBlank(notes)) delete merged['quorvelanMeta'];
  // Keys that a person has chosen stay required, whatever the schema says.
  if (merged['primaryKey'] && existing.required) merged['required'] = true;

  const descriptors = getConfigStructureByItemAndCategory({ target, item: read as object, category });
  for (const { fieldType, fieldKeyword = '', limit } of descriptors) {
    const own = getProperty(existing, fieldKeyword);
    const rows = getProperty(incoming, fieldKeyword);
    if (fieldType === 'group' && isRows(own) && isRows(rows)) merged[fieldKeyword] = mergeRows(own, rows, limit);
  }

  const below = { ...merging, category: 'field' } as const;
  if (existing.properties && incoming.properties) {
    // Fields that have left a key are unmarked before the file's fields are merged.
    const rekeyed = { ...merged, id: existing.id, properties: existing.properties };
    const own = category === 'collection' ? markKeyFields({ target, entity: rekeyed, before: existing }) : rekeyed;
    merged['properties'] = mergeFields(own.properties, incoming.properties, below);
  }
  const alternatives = getAlternatives(incoming)?.map((each) => {
    const own = indexById(getAlternatives(existing)).get(each.id);
    return own ? joinItem(own, each, below) : each;
  });
  if (alternatives) merged['multipleTypes'] = alternatives;
  if (existing.definitions && incoming.definitions) {
    const properties = mergeFields(existing.definitions.properties ?? [], incoming.definitions.properties ?? [], below);
    merged['definitions'] = { ...existing.definitions, properties };
  }
  if (getFieldSources(incoming).length > 0) {
    const sources = listNewSources(existing, getFieldSources(incoming));
    const notes = sources.map((source) => ({ ...source, id: getNewGuid(), lineageSourceGUID: mergeSourceId }));
    merged['sources'] = [
      ...getFieldSources(existing),
      ...sources,
      ...(mergeSourceId ? listNewSources(existing, notes) : []),
    ];
  }
  // Keys that a person has added aren't in the file, so their fields are marked again.
  return category === 'collection'
    ? keepFieldNames(markKeyFields({ target, entity: merged as Item }), existing)
    : (merged as Item);
};

/** Whether an item that lacks the value means it anyway. */
const isImplied = (keyword: string, value: unknown): boolean =>
  value !== undefined && value === (keyword === 'required' ? false : getUsualValue({ fieldKeyword: keyword }));

/** A source that only says "a whole number" doesn't change how the model's one is stored. */
const withKnownMode = <Item extends TreeItem>(read: Item, { mode, quorvelanMeta }: TreeItem): Item =>
  read.quorvelanMeta?.untoldMode && textOf(mode)?.startsWith('integer')
    ? withNote({ ...read, mode }, 'untoldMode', quorvelanMeta?.untoldMode)
    : read;

/** What a person's change of the type would keep, too. The sizes come with the new type. */
const keepFromOtherType = (existing: TreeItem, read: TreeItem, { target }: Merging): Record<string, unknown> => {
  const type = typeOf(read);
  const field = withValuesOfType(target, existing as Field, type);
  const kept = isReference(read) ? listKeywordsOfReference(target, field) : getKeptKeywords({ target, field, type });
  const unfit = [...keysThatStay].filter((keyword) =>
    [getProperty(field, keyword)].flat().some((value) => !isBlank(value) && !isOfType(target, read, value)),
  );
  return omit(pick(field, [...keysOfAnyType, ...kept]), [...Object.keys(getTypeSizes(target, type)), ...unfit]);
};

const isOfType = (target: TargetConfigs, field: TreeItem, value: unknown): boolean =>
  !validateSample({ target, field, value }) && (field.type !== 'boolean' || readTruth(value) !== undefined);

const listKeywordsOfReference = (target: TargetConfigs, field: Field): readonly string[] => [
  ...Object.keys(getReferenceProperties(target, typeOf(field), field)),
  ...listTeamKeywords(target, field),
];

/**
 * The sizes of a type are replaced together: `VARCHAR(200)` isn't `VARCHAR(MAX)` any more. If the file gives one of
 * them, the model's others are removed. If it gives none, as a diagram that only says "string", the model's stay: such
 * a field has the sizes of any new one.
 */
export const replaceSizesTogether = <Item extends TreeItem>(
  existing: TreeItem,
  read: Item,
  { target, tellsSizes }: Pick<Merging, 'target' | 'tellsSizes'>,
): { readonly incoming: Item; readonly lost: readonly string[] } => {
  const ofNewField = getTypeSizes(target, typeOf(read));
  const keywords = Object.keys(ofNewField);
  const saysSize = (item: TreeItem, keyword: string): boolean =>
    !isBlank(getProperty(item, keyword)) && getProperty(item, keyword) !== false;
  const givesSizes =
    tellsSizes ||
    (!read._hasNoSize &&
      keywords.some((keyword) => saysSize(read, keyword) && getProperty(read, keyword) !== ofNewField[keyword]));
  if (!givesSizes) return { incoming: omit(read, keywords) as Item, lost: [] };
  return {
    incoming: read,
    lost: keywords.filter((keyword) => saysSize(existing, keyword) && !saysSize(read, keyword)),
  };
};

/** A table has one primary key. If the file names its fields, the others are removed from the key. */
export const removeOtherKeyFields = <Item extends TreeItem>(
  target: TargetConfigs,
  existing: Item,
  read: TreeItem,
): Item => {
  const keys = new Set(read.properties?.flatMap(({ id, primaryKey }) => (primaryKey ? id : [])));
  const isLeaving = ({ id, primaryKey }: Field): boolean => Boolean(primaryKey) && !keys.has(id);
  const leaving = existing.properties?.filter(isLeaving) ?? [];
  if (keys.size === 0 || leaving.length === 0) return existing;

  const properties = existing.properties?.map((field) =>
    leaving.includes(field) ? { ...field, primaryKey: false } : field,
  );
  const rekeyed = removeFromPrimaryKey(target, existing, new Set(leaving.map(({ id }) => id)));
  return markKeyFields({ target, before: existing, entity: { ...rekeyed, properties } });
};

/** After a merge, only fields that both sides require are required. */
export const requireOnlyShared = <Item extends TreeItem>(merged: Item, sides: readonly TreeItem[]): Item => {
  // If one side is null, or had no fields yet, it says nothing about them.
  if (!sides.every(({ properties }) => properties?.some(({ primaryKey }) => !primaryKey))) return merged;
  const properties = merged.properties?.map((field) => {
    const own = sides.flatMap((side) => indexById(side.properties).get(field.id) ?? []);
    const isShared = own.length === sides.length;
    const isRequired = field.primaryKey || (isShared && own.every(({ required }) => required));
    const below = isShared ? requireOnlyShared(field, own) : field;
    return { ...below, ...(field.required && !isRequired && { required: false }) };
  });
  return { ...merged, properties };
};

/**
 * These stay as they are: other samples don't say more, and would change every field each time that documents are read.
 * Who refers to a definition is found out after the merge.
 */
const keysThatStay: ReadonlySet<string> = new Set(['sample', 'examples', 'definitionRefs']);

export const saysNothing = (keyword: string, value: unknown): boolean =>
  isBlank(value) || (value === true && keysOfDefault.has(keyword));

/** Keywords that don't depend on the type of a field. */
export const keysOfAnyType = [
  ...nameKeys,
  ...noteKeys,
  'isActivated',
  'quorvelanMeta',
  'bucketId',
  ...lineageKeys,
  'required',
  'primaryKey',
  'compositeKey',
];

/** Keywords that belong to a field's place, whatever its content. */
export const keysOfPlace = ['id', 'arrayItem', 'isPatternField', 'sampleName', ...keysOfAnyType];

/**
 * Merges the fields of two lists. A new field goes in front of the next one in the file that the model has, or to the
 * end.
 */
const mergeFields = (existing: readonly Field[], incoming: readonly Field[], merging: Merging): readonly Field[] => {
  const own = indexById(existing);
  const brought = indexById(incoming);
  // Seen from the end, a new field follows that one.
  const listIds = (fields: readonly Field[]): readonly Id[] => fields.map(({ id }) => id).toReversed();
  const ids = weave(listIds(existing), listIds(incoming)).toReversed();
  return ids.flatMap((id) => {
    const [field, partner] = [own.get(id), brought.get(id)];
    return field && partner ? joinItem(field, partner, merging) : (field ?? partner ?? []);
  });
};

/** Rows with the same id are replaced. If the list gets too long, rows that only the model has are dropped first. */
const mergeRows = (existing: readonly Row[], incoming: readonly Row[], limit = -1): readonly Row[] => {
  const own = indexById(existing);
  const brought = indexById(incoming);
  // Without this, each import of the same file would double the rows that have no name.
  const contents = new Set(existing.map(printWithoutIds));
  const added = incoming.filter((row) => !own.has(row.id) && !contents.has(printWithoutIds(row)));
  const rows = [...existing.map((row) => brought.get(row.id) ?? row), ...added];
  if (limit < 0 || rows.length <= Math.max(limit, existing.length)) return rows;

  const byRank = [...rows.filter(({ id }) => brought.has(id)), ...rows.filter(({ id }) => !brought.has(id))];
  const kept = new Set(byRank.slice(0, limit));
  return rows.filter((row) => kept.has(row));
};

const printWithoutIds = (row: Row): string => JSON.stringify(row, (key, value) => (key === 'id' ? undefined : value));

/** A container gets the objects inside of the imported one, and its comment, and keeps its other values. */
export const joinContainer = (existing: Container, incoming: Container): Container =>
  joinValues(
    existing,
    pick(incoming, ['UDFs', 'Procedures', 'fileFormats', 'sequences', 'indexes', 'assetUrl', ...noteKeys]),
  );

/** Merges lists, and replaces other values. */
export const joinValues = <Item extends Readonly<Record<string, unknown>>>(
  existing: Item,
  values: Readonly<Record<string, unknown>>,
): Item => {
  const changes = Object.entries(values)
    .filter(([, value]) => !isBlank(value))
    .map(([keyword, value]) => {
      const own = existing[keyword];
      return [keyword, isRows(own) && isRows(value) ? mergeRows(own, value) : value];
    });

  return { ...existing, ...Object.fromEntries(changes) };
};
