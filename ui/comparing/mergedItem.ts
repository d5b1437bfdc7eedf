import type { ComparedRow, Comparison, Decisions } from '../../compare/visual/comparison.ts';
import { getDifferenceResolution, getMoveResolution } from '../../compare/visual/decisions.ts';
import { openReference } from '../../compare/visual/shownItems.ts';
import { mergeValues } from '../../compare/merging/mergeValues.ts';
import { createRow, getFieldCategory, getRowsBelow } from '../../compare/visual/rows.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { listAdded } from '../../model/referenceDiff.ts';
import { getCopyId } from '../../modelling/polyglot/separateObjects.ts';
import { isWithoutFields } from './dependents.ts';
import { isField } from './rowLabels.ts';
import type { ShownRow } from './shownRows.ts';

export interface Merge {
  readonly comparison: Comparison;
  readonly decisions: Decisions;
  /** What the decisions make. Of a large model, that comes a moment after the last one. */
  readonly merged?: Model | undefined;
}

/** The object as the merged model has it. Nothing where it isn't there, or stands elsewhere. */
export const getMergedItem = ({ merged, ...merge }: Merge, shown: ShownRow): TreeItem | undefined =>
  merged ? findItem(merged, merge.decisions, shown) : foreseeItem(merge, shown);

const findItem = (merged: Model, decisions: Decisions, shown: ShownRow): TreeItem | undefined => {
  const found = findStoredItem(merged, decisions, shown);
  return found && shown.row.stored ? openReference(found, merged).item : found;
};

/** The same as the merged model holds it, which may be a reference to what it shows. */
export const findStoredItem = (
  merged: Model,
  decisions: Decisions,
  { row, parent }: ShownRow,
): TreeItem | undefined => {
  const { category, item } = row;
  if (category === 'heading') return item;
  if (category === 'model') return merged as TreeItem;
  if (isShownInOtherRow(decisions, row)) return undefined;

  return parent && findIn(listItems(merged, decisions, { row, parent }), row);
};

/**
 * The rows of fields that the merged model has where neither side has them, by the key of the row that they are in: what
 * one side has added to an object came along to the place that it has on the other one.
 */
export const listBroughtAlong = (
  { root, base }: Comparison,
  decisions: Decisions,
  merged: Model,
): ReadonlyMap<string, readonly ComparedRow[]> => {
  const found = new Map<string, readonly ComparedRow[]>();
  const visit = (shown: ShownRow): void => {
    const { row } = shown;
    const { category, left, right, types, below, key } = row;
    if (left && right && types.length + below.length === 0) return;

    const rows = getRowsBelow(row);
    // What the content of the other side had may have come along into the one that was taken.
    const filled = rows.filter((each) => !isShownInOtherRow(decisions, each));
    const known = new Set(filled.map(({ item }) => item.id));
    const fields = holdFields(row) ? listFields(findItem(merged, decisions, shown)) : [];
    const added = fields.filter(({ id }) => !known.has(id) && !filled.some((each) => findIn([{ id }], each)));
    if (added.length > 0) found.set(key, listRowsOfMerged(added, row));
    if (category !== 'diagramView') for (const child of rows) visit({ row: child, parent: shown, lines: '' });
  };
  if (base) visit({ row: root, lines: '' });
  return found;
};

/** What came along into a reference to another model's definition stands among its differences. */
const listFields = (item: TreeItem | undefined): readonly Field[] => [
  ...(item?.properties ?? []),
  ...(listAdded(item?.referenceDiff) as readonly Field[]),
];

const holdFields = (row: ComparedRow): boolean => row.category === 'collection' || isField(row);

const listRowsOfMerged = (
  fields: readonly Field[],
  { key, path }: Pick<ComparedRow, 'key' | 'path'>,
): readonly ComparedRow[] =>
  fields.map((item) => {
    const place = { key: `${key}/${item.id}`, path: [...path, item.id] };
    const row = createRow({ ...place, category: getFieldCategory(item), item, left: undefined, right: undefined });
    return { ...row, children: listRowsOfMerged(item.properties ?? [], place) };
  });

/** An object that stands in another place on each side has two rows, and so has one that an item has with either type. */
const isShownInOtherRow = (decisions: Decisions, row: ComparedRow): boolean => {
  const { types, movedTo, goesWith, elsewhere } = row;
  if (types.includes('moved')) return getMoveResolution(decisions, row) !== (movedTo === undefined);
  return (
    (goesWith !== undefined || (elsewhere !== undefined && !isField(row))) && !getDifferenceResolution(decisions, row)
  );
};

/** A field that the model has elsewhere, too, is a copy here. */
const findIn = (items: readonly TreeItem[] | undefined, { item, path }: ComparedRow) =>
  [item.id, getCopyId(item.id), getCopyId(item.id, path[0])].flatMap((id) => indexById(items).get(id) ?? [])[0];

/** The list of the merged model that the object of a row would be in. */
const listItems = (
  merged: Model,
  decisions: Decisions,
  { row, parent }: Required<Pick<ShownRow, 'row' | 'parent'>>,
): readonly TreeItem[] | undefined => {
  const { heading } = parent?.row ?? {};
  if (heading === 'definitions' || heading === 'externalDefinitions') return merged[heading]?.properties;
  if (parent?.row.category === 'diagramView') return listMembers(merged, parent.row);
  if (!isField(row)) return merged[listOf[row.category as keyof typeof listOf]];

  const holder = parent?.row.category === 'heading' ? parent.parent : parent;
  if (holder?.row.category === 'graphConnection')
    return indexById(merged.graphConnections).get(holder.row.item.id)?.properties;
  const item = holder && findItem(merged, decisions, holder);
  return heading ? item?.definitions?.properties : listFields(item);
};

const listOf = {
  bucket: 'buckets',
  collection: 'collections',
  view: 'views',
  relationship: 'relationships',
  graphConnection: 'relationships',
  diagramView: 'diagramViews',
  decorativeSymbol: 'decorativeSymbols',
} as const;

const listMembers = (merged: Model, { item }: ComparedRow): readonly TreeItem[] => {
  const { entities = [], buckets = [] } = indexById(merged.diagramViews).get(item.id) ?? {};
  const lists = [merged.buckets, merged.collections, merged.views, merged.decorativeSymbols];
  return [...buckets, ...entities].flatMap((id) => lists.flatMap((list) => indexById<TreeItem>(list).get(id) ?? []));
};

/** As the boxes beside the object say, before the merged model is there. */
const foreseeItem = ({ comparison, decisions }: Merge, shown: ShownRow): TreeItem | undefined => {
  const { row } = shown;
  if (!isThere(decisions, shown) || isWithoutFields(comparison, decisions, row)) return undefined;
  const { left, right, item } = row;
  return left && right ? mergeValues(comparison.target, decisions, { ...row, left, right }) : item;
};

/** An object is missing, too, if anything that it lies in is. */
const isThere = (decisions: Decisions, { row, parent }: ShownRow): boolean =>
  isTaken(decisions, row) && (!parent || isThere(decisions, parent));

const isTaken = (decisions: Decisions, row: ComparedRow): boolean => {
  const { left, right, types, movedTo, category } = row;
  if (types.includes('moved')) return getMoveResolution(decisions, row) === (movedTo === undefined);
  if (category === 'heading' || (left && right)) return true;
  return types.length === 0 && !row.goesWith ? true : getDifferenceResolution(decisions, row);
};
