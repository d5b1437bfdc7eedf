import { getTextKeywords } from '../../config/levels/textProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { foldName } from '../sql/dialectNames.ts';
import type { Field, ReferenceDiff, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { isRecord, ownValue, textOf } from '../../model/objects.ts';
import { isAddedInReference } from '../../model/referenceDiff.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getFieldSources, type FieldSource } from '../../modelling/lineage/sources.ts';
import { toPlainExpression } from './plainExpression.ts';
import { type Naming, pair, pairFields } from './findPartners.ts';

type Values = Readonly<Record<string, unknown>>;

export type Row = Values & { readonly id: Id };

export interface Pairing extends Naming {
  readonly target: TargetConfigs;
  /** The model's ids for imported ones. It is extended on the way. */
  readonly idMap: Record<Id, Id>;
  /** Collects the pairs of references of which one differs from its definition. */
  readonly references?: (readonly [existing: TreeItem, incoming: TreeItem])[];
}

/**
 * Maps the ids of an imported item and everything in it to those of the model's item, where names are the same: fields,
 * definitions, indexes. Links to the old ones then lead to the new ones, and merging can go by id.
 */
export const pairIds = (existing: TreeItem, incoming: TreeItem, pairing: Pairing): void => {
  pairing.idMap[incoming.id] = existing.id;
  // Normalization has made both items of the same field, which gets a new id each time the file is read.
  const [own, brought] = [existing, incoming].map((item) => textOf(item.normalizationSourceFieldId));
  if (own && brought) pairing.idMap[brought] = own;
  for (const [own, field] of pairFields(existing.properties, incoming.properties, pairing))
    pairIds(own, field, pairing);
  pairAlternatives(existing, incoming, pairing);
  pairSources(existing, incoming, pairing);
  if (existing.definitions && incoming.definitions) pairIds(existing.definitions, incoming.definitions, pairing);
  pairAddedInReference(existing.referenceDiff, incoming.referenceDiff, pairing);
  if (existing.referenceDiff ?? incoming.referenceDiff) pairing.references?.push([existing, incoming]);
  // The parts of a key are recognized by their fields, so fields come first.
  pairRowIds(existing, incoming, pairing);
};

const pairAlternatives = (existing: TreeItem, incoming: TreeItem, pairing: Pairing): void => {
  const alternatives = pair(getAlternatives(existing), getAlternatives(incoming), typeOf, pairing.ignoresIds);
  for (const [own, alternative] of alternatives) pairIds(own, alternative, pairing);
};

type Sourced = Pick<TreeItem, 'sources'>;

/** Where the data of an item come from. */
export const pairSources = (existing: Sourced, incoming: Sourced, { idMap, ignoresIds }: Pairing): void => {
  // The source of a field names that of the model, which each side may have under its own id.
  const printOrigin = (source: FieldSource): string =>
    JSON.stringify(
      Object.entries(source)
        .filter(([key]) => key !== 'id' && key !== 'lineageTimestamp')
        .map(([key, value]) => [key, ownValue(idMap, textOf(value) ?? '') ?? value])
        .toSorted(),
    );
  const sources = pair(getFieldSources(existing), getFieldSources(incoming), printOrigin, ignoresIds);
  for (const [own, source] of sources) idMap[source.id] = own.id;
};

/** Fields that a reference has in addition to its definition are in its differences. */
export const pairAddedInReference = (
  existing: ReferenceDiff | undefined,
  incoming: ReferenceDiff | undefined,
  pairing: Pairing,
): void => {
  if (!existing || !incoming) return;

  const listOwn = ({ properties = [] }: ReferenceDiff): readonly TreeItem[] =>
    properties.flatMap((entry) => (isAddedInReference(entry) ? [entry as TreeItem] : []));
  for (const [own, field] of pairFields(listOwn(existing), listOwn(incoming), pairing)) pairIds(own, field, pairing);
  // All other fields have the ids of the definition's fields, which are paired with the definition.
  for (const entry of incoming.properties ?? []) {
    if (isAddedInReference(entry)) continue;
    pairAddedInReference(
      indexById(existing.properties).get(ownValue(pairing.idMap, entry.id) ?? entry.id),
      entry,
      pairing,
    );
  }
  pairAddedInReference(existing.definitions, incoming.definitions, pairing);
  pairAlternatives(existing as TreeItem, incoming as TreeItem, pairing);
  pairRowIds(existing, incoming, pairing);
};

/** Pairs only the item's blocks and the rows of its lists, at any depth. */
export const pairRowIds = (
  existing: Values,
  incoming: Values,
  pairing: Pick<Pairing, 'target' | 'idMap' | 'ignoresIds'>,
): void => {
  const { target, idMap, ignoresIds } = pairing;
  const keyOf = (row: Row): string => {
    const keyId = textOf(row['keyId']);
    if (keyId) return ownValue(idMap, keyId) ?? keyId;
    const name = getRowName(target, row);
    return name === undefined ? printContent(row, idMap) : foldName(target, name);
  };
  for (const [keyword, value] of Object.entries(incoming)) {
    if (typeof value !== 'object' || keysOfNoRows.has(keyword)) continue;

    const own = existing[keyword];
    const rows = isRows(own) && isRows(value) ? pair(own, value, keyOf, ignoresIds) : [];
    for (const [ownRow, row] of isRow(own) && isRow(value) ? [[own, value] as const] : rows) {
      idMap[row.id] = ownRow.id;
      pairRowIds(ownRow, row, pairing);
    }
  }
};

/** A constraint without a name is recognized by its content. */
const printContent = (row: Row, idMap: Readonly<Record<Id, Id>>): string =>
  JSON.stringify(row, (key, value: unknown) => {
    if (key === 'id') return undefined;
    if (typeof value !== 'string') return value;
    return /expression/i.test(key) ? toPlainExpression(value) : (ownValue(idMap, value) ?? value);
  });

const keysOfNoRows: ReadonlySet<string> = new Set(['properties', 'multipleTypes', 'definitions', 'sources']);

/** The alternatives of a field with several types. */
export const getAlternatives = (item: TreeItem): readonly Field[] | undefined => item.multipleTypes;

export const isRow = (value: unknown): value is Row => isRecord(value) && typeof value['id'] === 'string';

export const isRows = (value: unknown): value is readonly Row[] =>
  Array.isArray(value) && value.length > 0 && value.every(isRow);

export const getRowName = (target: TargetConfigs, row: Row): string | undefined => {
  const name = row[findNameKeyword(target, row) ?? ''];

  return typeof name === 'string' && name !== '' ? name : undefined;
};

/** Each target has its own keyword for the name of a row: `name`, `indxName`, `constraintName`, `sequenceName`. */
export const findNameKeyword = (target: TargetConfigs, row: Row): string | undefined =>
  getTextKeywords(target).names.find((keyword) => keyword in row);
