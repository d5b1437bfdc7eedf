import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { jsonTextTypeNames } from '../../config/types/jsonText/jsonTextTypes.ts';
import type { Container } from '../../model/container.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { isBlank, omit, pick } from '../../model/objects.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { removeFromPrimaryKey } from '../../modelling/keys/compositeKeys.ts';
import { markKeyFields } from '../../modelling/keys/markKeyFields.ts';
import { getFieldSources, listNewSources } from '../../modelling/lineage/sources.ts';
import { getTypeSizes } from '../../modelling/typeMapping/sizes.ts';
import { getAlternatives, isRows, type Row } from './pairIds.ts';

export interface Merging {
  readonly target: TargetConfigs;
  readonly category: ItemCategory;
  /** The source of the model that says "merged", where lineage is on. */
  readonly mergeSourceId?: Id | undefined;
  readonly isOfDatabase?: boolean | undefined;
}

/**
 * An item of the model with what the imported one of the same id brings. What that says wins; what it is silent about
 * stays, so a description that a person wrote outlasts a file that has none.
 */
export const mergeItem = <Item extends TreeItem>(existing: Item, read: Item, merging: Merging): Item => {
  const { target, category, mergeSourceId } = merging;
  const isTold = tellsType(read);
  // Length, mode and the way to a definition mean nothing for another type.
  const isSameType = !isTold || typeOf(existing) === typeOf(read);
  const known = isTold ? read : (pick(read, ['id', ...keysOfAnyType]) as Item);
  const hasSizes = category === 'field' && isTold && isSameType;
  const { incoming, lost } = hasSizes ? settleSizes(existing, known, merging) : { incoming: known, lost: [] };
  const merged: Record<string, unknown> = isSameType ? { ...existing } : pick(existing, keysOfAnyType);
  for (const keyword of lost) delete merged[keyword];
  for (const [keyword, value] of Object.entries(incoming)) {
    const isKept = keysThatStay.has(keyword) && !isBlank(merged[keyword]);
    // Numbers of any mode are wider than those of one.
    const isTelling = !saysNothing(keyword, value) || (keyword === 'mode' && value === '');
    if (!(keyword in merged) || (isTelling && !isKept)) merged[keyword] = value;
  }
  const notes = { ...existing.quorvelanMeta, ...incoming.quorvelanMeta };
  // A schema that tells no type takes back none that somebody has told.
  const isStandIn = !isTold || read.quorvelanMeta?.untoldType !== undefined;
  const told = (isStandIn && isSameType ? existing : read).quorvelanMeta ?? {};
  const settled = { ...omit(notes, notesOfType), ...pick(told, notesOfType) };
  if (!isBlank(settled)) merged['quorvelanMeta'] = settled;
  else if (!isBlank(notes)) delete merged['quorvelanMeta'];
  // Schemas don't know of keys that somebody has chosen.
  if (merged['primaryKey'] && existing['required']) merged['required'] = true;

  const descriptors = getConfigStructureByItemAndCategory({ target, item: read as object, category });
  for (const { fieldType, fieldKeyword = '', limit } of descriptors) {
    const own = existing[fieldKeyword];
    const rows = incoming[fieldKeyword];
    if (fieldType === 'group' && isRows(own) && isRows(rows)) merged[fieldKeyword] = mergeRows(own, rows, limit);
  }

  const below = { ...merging, category: 'field' } as const;
  if (existing.properties && incoming.properties) {
    // A field that has left a key says so before the file speaks of it.
    const rekeyed = { ...merged, id: existing.id, properties: existing.properties };
    const own = category === 'collection' ? markKeyFields({ target, entity: rekeyed, before: existing }) : rekeyed;
    merged['properties'] = mergeFields(own.properties, incoming.properties, below);
  }
  const alternatives = getAlternatives(incoming)?.map((each) => {
    const own = indexById(getAlternatives(existing)).get(each.id);
    return own ? mergeItem(own, each, below) : each;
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
  // A file knows nothing of the keys that somebody has added.
  return category === 'collection' ? markKeyFields({ target, entity: merged as Item }) : (merged as Item);
};

/**
 * The sizes of a type belong together: `VARCHAR(200)` isn't `VARCHAR(MAX)` any more. Who tells one of them tells all,
 * and those are lost that the model has beside them. A diagram that only says "string" tells none: what it has is the
 * size that any new field gets.
 */
export const settleSizes = <Item extends TreeItem>(
  existing: TreeItem,
  read: Item,
  { target, isOfDatabase }: Pick<Merging, 'target' | 'isOfDatabase'>,
): { readonly incoming: Item; readonly lost: readonly string[] } => {
  const ofNewField = getTypeSizes(target, typeOf(read));
  const keywords = Object.keys(ofNewField);
  const saysSize = (item: TreeItem, keyword: string): boolean => !isBlank(item[keyword]) && item[keyword] !== false;
  const isTold =
    isOfDatabase || keywords.some((keyword) => saysSize(read, keyword) && read[keyword] !== ofNewField[keyword]);
  if (!isTold) return { incoming: omit(read, keywords) as Item, lost: [] };
  return {
    incoming: read,
    lost: keywords.filter((keyword) => saysSize(existing, keyword) && !saysSize(read, keyword)),
  };
};

/** A table has one primary key. The fields that it has in the model alone leave it, if the file names others. */
export const leavePrimaryKey = <Item extends TreeItem>(target: TargetConfigs, existing: Item, read: TreeItem): Item => {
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

/** Of two that were merged, only what both require is required: what one lacks may be missing. */
export const loosen = <Item extends TreeItem>(merged: Item, sides: readonly TreeItem[]): Item => {
  // Where one is null, or had no fields yet, it says nothing of them.
  if (!sides.every(({ properties }) => properties?.some(({ primaryKey }) => !primaryKey))) return merged;
  const properties = merged.properties?.map((field) => {
    const own = sides.flatMap((side) => indexById(side.properties).get(field.id) ?? []);
    const isShared = own.length === sides.length;
    const isLoose = field.required && !field.primaryKey && !(isShared && own.every(({ required }) => required));
    return { ...(isShared ? loosen(field, own) : field), ...(isLoose && { required: false }) };
  });
  return { ...merged, properties };
};

/** Other samples tell no more, and would be a change in every field each time that documents are read. */
const keysThatStay: ReadonlySet<string> = new Set(['sample', 'examples']);

export const saysNothing = (keyword: string, value: unknown): boolean =>
  isBlank(value) || (value === true && keysOfDefault.has(keyword));

/** Whatever is read is activated and open, unless a file says otherwise. */
const keysOfDefault: ReadonlySet<string> = new Set(['isActivated', 'additionalProperties']);

/** Documents in which a field happens to be null don't tell what else it can be. */
export const tellsType = ({ type = '', _fallbackType }: TreeItem): boolean =>
  !_fallbackType && type !== 'null' && type !== jsonTextTypeNames.null;

/** They tell what the source of a type has left open. */
const notesOfType = ['untoldType', 'untoldMode', 'mayBeNull'];

/** What a field says whatever its type is. */
export const keysOfAnyType = [
  'name',
  'collectionName',
  'code',
  'description',
  'comments',
  'isActivated',
  'quorvelanMeta',
  'bucketId',
  'sources',
  'lineageDescription',
  'lineageTransformation',
  'required',
  'primaryKey',
  'compositeKey',
];

/** What a field has by its place, whatever stands there. */
export const keysOfPlace = ['id', 'arrayItem', 'isPatternField', 'sampleName', ...keysOfAnyType];

/** A new field goes in front of the first one that follows it in the file and that the model has; else to the end. */
const mergeFields = (existing: readonly Field[], incoming: readonly Field[], merging: Merging): readonly Field[] => {
  const own = indexById(existing);
  const brought = indexById(incoming);
  const newBefore = new Map<Id, readonly Field[]>();
  let waiting: Field[] = [];
  for (const field of incoming) {
    if (own.has(field.id)) {
      newBefore.set(field.id, waiting);
      waiting = [];
    } else waiting.push(field);
  }

  const merged = existing.flatMap((field) => {
    const partner = brought.get(field.id);
    return [...(newBefore.get(field.id) ?? []), partner ? mergeItem(field, partner, merging) : field];
  });
  return [...merged, ...waiting];
};

/**
 * An imported row takes the place of the one with its id. Where there are more than the list may hold, those that only
 * the model has go first.
 */
const mergeRows = (existing: readonly Row[], incoming: readonly Row[], limit = -1): readonly Row[] => {
  const own = indexById(existing);
  const brought = indexById(incoming);
  // Without this, each import of the same file would double the rows that have no name.
  const contents = new Set(existing.map(printWithoutIds));
  const added = incoming.filter((row) => !own.has(row.id) && !contents.has(printWithoutIds(row)));
  const rows = [...existing.map((row) => brought.get(row.id) ?? row), ...added];
  if (limit < 0 || rows.length <= limit) return rows;

  const byRank = [...rows.filter(({ id }) => brought.has(id)), ...rows.filter(({ id }) => !brought.has(id))];
  const kept = new Set(byRank.slice(0, limit));
  return rows.filter((row) => kept.has(row));
};

const printWithoutIds = (row: Row): string => JSON.stringify(row, (key, value) => (key === 'id' ? undefined : value));

/** A container takes in the objects that the imported one holds. What it says about itself stays. */
export const mergeContainer = (existing: Container, incoming: Container): Container =>
  mergeValues(existing, pick(incoming, ['UDFs', 'Procedures', 'fileFormats', 'sequences', 'indexes', 'assetUrl']));

/** Lists are merged, other values taken. */
export const mergeValues = <Item extends Readonly<Record<string, unknown>>>(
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
