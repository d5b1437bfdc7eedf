/*
 * Takes deactivated items out of the new side of a delta when an active one has claimed their name
 * or their schema goes. Two predicates, built from the new model and the old state, filter the
 * model and the lists of changes alike, so that both still tell the same. Afterwards the ids that
 * vanished are looked up in the views that remain, and what refers to them is switched off there.
 */
import type { Container } from '../../../../../model/container.ts';
import type { TreeItem } from '../../../../../model/field.ts';
import type { Id } from '../../../../../model/ids.ts';
import { indexById, type ItemIndex } from '../../../../../model/indexById.ts';
import { mapList, without } from '../../../../../model/lists.ts';
import type { View } from '../../../../../model/view.ts';
import { nameInSmallLetters } from '../../../../../modelling/items/idToNames.ts';
import { isItemActivated } from '../../../../writing/deactivated.ts';
import { type Delta, sortChanges } from '../../../../delta/delta.ts';

/**
 * Deletes deactivated objects whose name is needed for another one, or whose schema is dropped. All other deactivated
 * objects stay in the database, since they may come back.
 */
export const deleteReplaced = (delta: Delta): Delta => {
  const { buckets = [], collections = [], views = [] } = delta.new;
  const before = indexById<TreeItem>([...delta.entities.old, ...delta.views.old]);
  const { isSchemaReplaced, isReplaced } = findReplaced(delta, before);
  const removeReplaced = <Item extends TreeItem>(items: readonly Item[]): readonly Item[] =>
    mapList(without(items, isReplaced), (item) => deleteReplacedFields(item, before.get(item.id)));

  const remaining = { collections: removeReplaced(collections), views: removeReplaced(views) };
  const left = new Set(listIds([...remaining.collections, ...remaining.views]));
  // Comparing the ids before and after catches both whole objects and single fields. If table t
  // with the columns a and b goes, this holds t, a and b; if just b is replaced, it holds b.
  const gone = new Set(listIds([...collections, ...views]).filter((id) => !left.has(id)));
  const hideGone = (items: readonly View[]): readonly View[] => mapList(items, (view) => showWithout(view, gone));
  return {
    ...delta,
    new: {
      ...delta.new,
      buckets: without(buckets, isSchemaReplaced),
      collections: remaining.collections,
      views: hideGone(remaining.views),
    },
    containers: { ...delta.containers, new: without(delta.containers.new, isSchemaReplaced) },
    entities: { ...delta.entities, new: removeReplaced(delta.entities.new) },
    views: { ...delta.views, new: hideGone(removeReplaced(delta.views.new)) },
  };
};

/**
 * Finds the schemas, tables and views that are replaced by another one of the same name, or dropped with their schema.
 */
const findReplaced = (delta: Delta, before: ItemIndex<TreeItem>) => {
  const { buckets = [], collections = [], views = [] } = delta.new;
  const takenSchemas = new Set(buckets.filter(isItemActivated).map(nameInSmallLetters));
  const isSchemaReplaced = (bucket: Container): boolean =>
    !isItemActivated(bucket) && takenSchemas.has(nameInSmallLetters(bucket));
  const replacedSchemas = indexById(buckets.filter(isSchemaReplaced));
  const goneSchemas = indexById(sortChanges(delta.containers).deleted);

  const isActive = (item: TreeItem): boolean =>
    isItemActivated(item) && isItemActivated(indexById(buckets).get(String(item.bucketId)) ?? {});
  // Tables and views share these places, so an active view can displace a deactivated table of the
  // same schema and name.
  const getPlace = (item: TreeItem): string => JSON.stringify([item.bucketId, nameInSmallLetters(item)]);
  const taken = new Set([...collections, ...views].filter(isActive).map(getPlace));
  const isReplaced = (item: TreeItem): boolean => {
    if (replacedSchemas.has(String(item.bucketId))) return true;
    if (isActive(item)) return false;
    // The object neither moves nor gets another name.
    const existing = before.get(item.id) ?? item;
    // The old place counts, because the database still has the object there. A deactivated table
    // renamed from a to b in the model is displaced by an active table a, but not by an active b.
    return taken.has(getPlace(existing)) || goneSchemas.has(String(existing.bucketId));
  };
  return { isSchemaReplaced, isReplaced };
};

/** A field that was deactivated before isn't in the database. */
const deleteReplacedFields = <Item extends TreeItem>(item: Item, before: TreeItem | undefined): Item => {
  const { properties = [] } = item;
  const taken = new Set(properties.filter(isItemActivated).map(nameInSmallLetters));
  const known = indexById(before?.properties);
  // A field goes if it is off now, was on before, and an active field has the same name apart from
  // case. One that the old item lacks falls back to itself, is off there too, and so stays.
  const kept = without(
    properties,
    (field) =>
      !isItemActivated(field) && isItemActivated(known.get(field.id) ?? field) && taken.has(nameInSmallLetters(field)),
  );
  return kept === properties ? item : { ...item, properties: kept };
};

/** Views don't show deleted columns, just as they don't show deactivated ones. */
const showWithout = (view: View, gone: ReadonlySet<Id>): View => {
  // One missing id anywhere in the path is enough to hide the column.
  const properties = mapList(view.properties ?? [], (field) =>
    field.refIdPath?.some((id) => gone.has(id)) ? { ...field, isActivated: false } : field,
  );
  return { ...view, properties, ...(gone.has(view.viewOn ?? '') && { isActivated: false }) };
};

const listIds = (items: readonly TreeItem[]): readonly Id[] =>
  items.flatMap(({ id, properties = [] }) => [id, ...properties.map((field) => field.id)]);
