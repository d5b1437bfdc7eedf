import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { listAdded } from '../../model/referenceDiff.ts';
import { getItemById } from '../../modelling/fieldIndex.ts';
import type { ComparedRow } from './comparison.ts';
import { indexItems } from './shownItems.ts';
import { gatherMarks, getRowsBelow } from './rows.ts';

/**
 * An object that the right side has in another place is deleted in one row and added in another. This lets both know of
 * each other: or the merged model would have the object twice, or not at all.
 */
export const findOtherPlaces = (root: ComparedRow, conflicts: ReadonlySet<Id>): ComparedRow =>
  linkPlaces(withRowsOfMoved(root, conflicts));

/**
 * What only one side has comes or goes as a whole. But a field in it that the other side has elsewhere, or has deleted
 * and a person has to decide about, gets a row of its own, as in an object that both have.
 */
const withRowsOfMoved = (root: ComparedRow, conflicts: ReadonlySet<Id>): ComparedRow => {
  const held = { added: new Set<Id>(), deleted: new Set<Id>() };
  const isWhole = ({ types, goesWith, movedTo, left, right }: ComparedRow): boolean =>
    types.length > 0 && !(left && right) && !goesWith && !movedTo;
  const collect = (row: ComparedRow): void => {
    if (holdOthers.has(row.heading)) return;
    const { left, right } = row.stored ?? row;
    // What a new definition was made of is still in its place on the other side.
    const isCounted = (child: ComparedRow): boolean =>
      isChanged(child) && !(row.heading === 'definitions' && isWhole(child));
    if (isWhole(row)) for (const id of listIdsIn(row, right ?? left)) held[row.left ? 'deleted' : 'added'].add(id);
    else row.children?.filter(isCounted).forEach(collect);
  };
  collect(root);
  const isElsewhere = (id: Id): boolean => held.added.has(id) && held.deleted.has(id);
  // What another model defines is there where an entity shows it.
  const isThere = (model: Model, id: Id): boolean =>
    (model.vodaravoDefinitions !== undefined && indexItems(model).has(id)) ||
    getItemById(omit(model, ['vodaravoDefinitions']), id) !== undefined;
  const isLost = (id: Id): boolean =>
    conflicts.has(id) && ![root.left, root.right].every((model) => isThere(model as Model, id));
  const isAsked = (id: Id): boolean => isElsewhere(id) || isLost(id);
  if (conflicts.size === 0 && ![...held.added].some((id) => held.deleted.has(id))) return root;

  const open = (row: ComparedRow, types: ComparedRow['types'], isAskedAround = isAsked): ComparedRow => {
    // What is in a field goes with it.
    const isAskedHere = isElsewhere(row.item.id) ? isLost : isAskedAround;
    if (!listIdsIn(row).slice(1).some(isAskedHere)) return row;
    const children = getRowsBelow(row).map((child) => {
      const opened = open(child, types, isAskedHere);
      return isAskedHere(child.item.id) ? { ...opened, types, isConflict: conflicts.has(child.item.id) } : opened;
    });
    return { ...row, children, below: gatherMarks(children) };
  };
  const mark = (row: ComparedRow): ComparedRow => {
    if (holdOthers.has(row.heading)) return row;
    if (isWhole(row)) return open(row, row.types);
    const children = row.children && mapList(row.children, (child) => (isChanged(child) ? mark(child) : child));
    return children && children !== row.children ? { ...row, children, below: gatherMarks(children) } : row;
  };
  return mark(root);
};

/** Headings of what has its own place elsewhere: in the model, or in another file. */
const holdOthers: ReadonlySet<ComparedRow['heading']> = new Set(['diagramViews', 'externalDefinitions']);

const linkPlaces = (root: ComparedRow): ComparedRow => {
  const added = new Map<Id, string>();
  const deleted = new Map<Id, string>();
  const held = { left: new Map<Id, ComparedRow>(), right: new Map<Id, ComparedRow>() };
  const collect = (row: ComparedRow): void => {
    const { key, types, item, stored, goesWith, heading, children, left } = row;
    const side = left ? 'left' : 'right';
    // What another model defines may be in several places.
    const ids = listIdsIn(row, stored?.[side]);
    if (types.includes('added')) for (const id of ids) added.set(id, key);
    if (types.includes('deleted')) deleted.set(item.id, key);
    if (goesWith || types.includes('deleted')) for (const id of ids) held[side].set(id, row);
    if (!goesWith && heading !== 'diagramViews') children?.filter(mayHaveMoved).forEach(collect);
  };
  collect(root);
  if (added.size + held.right.size === 0 || deleted.size + held.left.size === 0) return root;

  const mark = (row: ComparedRow): ComparedRow => {
    // The members of diagram views are objects that have rows of their own.
    if (row.heading === 'diagramViews') return row;
    const { key, types, item } = row;
    const children = row.children && mapList(row.children, (child) => (isChanged(child) ? mark(child) : child));
    const marked = children === row.children ? row : { ...row, children };
    const now = added.get(item.id);
    const before = deleted.get(item.id);
    if (types.includes('added') && before !== undefined) {
      return { ...marked, elsewhere: before === key ? `${key} before` : before };
    }
    const isDeleted = types.includes('deleted');
    const holder = isDeleted || types.includes('added') ? held[isDeleted ? 'right' : 'left'].get(item.id) : undefined;
    // Nobody sees what only stands in a definition.
    const isSeen = holder?.goesWith ?? (holder?.path[0] !== root.item.id || added.has(holder.item.id));
    const heldBy = isSeen && holder ? mark(holder) : undefined;
    if (!isDeleted || now === undefined) return heldBy ? { ...marked, heldBy } : marked;
    return { ...(now === key ? withKey(marked, `${key} before`) : marked), elsewhere: now };
  };
  return mark(root);
};

/** The fields of an edge stand beside it. */
const listIdsIn = (row: ComparedRow, item = row.item): readonly Id[] =>
  row.category === 'graphConnection'
    ? [item.id, ...getRowsBelow(row).flatMap((field) => listItemIds(field.item))]
    : listItemIds(item);

const listItemIds = ({ id, properties = [], definitions, referenceDiff }: TreeItem): readonly Id[] => [
  id,
  ...[...properties, ...(definitions?.properties ?? []), ...listAdded(referenceDiff)].flatMap(listItemIds),
];

/** An object of a model has the same path in whichever container it lies. */
const withKey = (row: ComparedRow, key: string): ComparedRow => ({
  ...row,
  key,
  ...(row.children && { children: row.children.map((child) => withKey(child, `${key}/${child.item.id}`)) }),
});

/** The content that an item has with one of its types isn't marked itself. */
const mayHaveMoved = (row: ComparedRow): boolean =>
  isChanged(row) || row.goesWith !== undefined || row.heading === 'internalDefinitions';

const isChanged = ({ types, below }: ComparedRow): boolean => types.length + below.length > 0;
