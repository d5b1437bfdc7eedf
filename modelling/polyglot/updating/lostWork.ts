import type { TargetConfigs } from '../../../config/target.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { isRemoved, listAdded, listDifferingRows } from '../../../model/referenceDiff.ts';
import { isBlank } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { indexFields } from '../../fieldIndex.ts';
import { getName } from '../../items/idToNames.ts';
import { getKeyLinksOf } from '../../keys/keyLinks.ts';
import { isReference } from '../../navigation.ts';
import { resolveEntityReferenceDiff } from '../../references/polyglot.ts';
import { findPrimaryKey } from '../../keys/uniqueKeys.ts';
import { asOwnItem } from '../asOwnItem.ts';
import { getLinks, getObjects, getOriginId, objectKinds } from '../links.ts';
import type { UpdateRequest } from './plan.ts';

/**
 * Describes what an update has removed or changed of the fields, keys and indexes that were added or changed in the
 * derived model.
 */
export const describeLostWork = ({ target, model: before, kept }: UpdateRequest, after: Model): readonly string[] => {
  const references = listReferences(after);
  const present = indexById([...references, ...getObjects(after, 'bucket')]);
  const changed = listReferences(before).filter(
    ({ id, referenceDiff }) => referenceDiff && referenceDiff !== present.get(id)?.referenceDiff,
  );
  const isOwnNow = ({ id }: TreeItem): boolean => present.has(id) && !present.get(id)?.ref;
  const stillDerived = changed.filter((object) => !isOwnNow(object));
  // Added fields may have moved to another entity with the field that contains them.
  const left = new Set(references.flatMap((object) => listAdded(object.referenceDiff).map(({ id }) => id)));
  const lost = stillDerived.flatMap((object) =>
    listAdded(object.referenceDiff)
      // The items of a list are lost with it, and aren't named.
      .filter((field) => !left.has(field.id) && !field.arrayItem)
      .map((field) => describePlace(before, object, field)),
  );
  // Some targets have the indexes of all entities in their container.
  const containers = getObjects(before, 'bucket').filter((container) => present.get(container.id) !== container);
  const listWith = (isLost: (keys: number, keysNow: number | undefined) => boolean): readonly string[] =>
    [...stillDerived, ...containers].flatMap((object) => {
      const now = present.get(object.id);
      const rowsNow = now && countKeys(target, now);
      const isMeant = rowsNow && [...countKeys(target, object)].some(([id, keys]) => isLost(keys, rowsNow.get(id)));
      return isMeant ? getName(now) : [];
    });

  return [
    ...describe('OBJECTS_KEPT', listKept(before, after, kept)),
    ...describe('OWN_FIELDS_LOST', lost),
    ...describe(
      'OWN_ROWS_LOST',
      listWith((_keys, keysNow) => keysNow === undefined),
    ),
    ...describe(
      'OWN_KEYS_SHORTENED',
      listWith((keys, keysNow = keys) => keysNow < keys),
    ),
    ...describe('KEYS_GONE', listWithoutKey(before, after)),
    ...describe('QUERIES_WITHOUT_SOURCE', listViewsWithoutSource(before, after)),
  ];
};

/** What the source has lost, and stays for what was said of it here. */
const listKept = (before: Model, after: Model, kept: ReadonlySet<Id> = new Set()): readonly string[] => {
  const present = indexById(objectKinds.flatMap((kind) => getObjects(after, kind)));
  const [known, waiting] = [before, after].map(
    (model) => new Set(getLinks(model).flatMap(({ lostIds = [] }) => lostIds)),
  );
  return objectKinds.flatMap((kind) =>
    getObjects(before, kind).flatMap((object) => {
      const id = getOriginId(object) ?? '';
      const now = kept.has(id) ? present.get(object.id) : undefined;
      return now && (!getOriginId(now) || (waiting?.has(id) && !known?.has(id))) ? getName(now) : [];
    }),
  );
};

/** The tables that have lost the columns of their primary key, and have no other. */
const listWithoutKey = (before: Model, after: Model): readonly string[] =>
  (after.collections ?? []).flatMap((table) => {
    const was = indexById(before.collections).get(table.id);
    if (!was || !getOriginId(table)) return [];
    const [old, now] = [asOwnItem(before, was), asOwnItem(after, table)];
    const isGone = findPrimaryKey(old).some(({ id }) => !indexById(now.properties).has(id));
    return isGone && findPrimaryKey(now).length === 0 ? getName(table) : [];
  });

const listViewsWithoutSource = (before: Model, after: Model): readonly string[] => {
  const hasSource = ({ collections }: Model, { viewOn = '' }: View): boolean => indexById(collections).has(viewOn);
  const isLeftAlone = (view: View): boolean => {
    const old = indexById(before.views).get(view.id);
    return !isBlank(view.pipeline) && old !== undefined && hasSource(before, old) && !hasSource(after, view);
  };
  return (after.views ?? []).filter(isLeftAlone).map(getName);
};

/** The objects that are stored as references with differences. */
const listReferences = (model: Model): readonly TreeItem[] => [
  ...getObjects(model, 'collection'),
  ...getObjects(model, 'modelDefinition'),
];

/** The place of a field that a reference shows or has shown: "customers.home.street". */
export const describePlace = (model: Model, reference: TreeItem, { id, name }: TreeItem): string => {
  const fields = indexFields(resolveEntityReferenceDiff({ model, reference }) ?? reference);
  const names = fields.get(id)?.path.map((each) => fields.get(each)?.field.name) ?? [name];
  return [getName(reference), ...names].filter(Boolean).join('.');
};

/** The rows of keys and indexes that were added to an entity or a container, and how many fields each has. */
const countKeys = (target: TargetConfigs, object: TreeItem): ReadonlyMap<Id, number> => {
  const category = isReference(object) ? 'collection' : 'bucket';
  const own = isReference(object) ? object.referenceDiff : object;
  const rows = listDifferingRows(own).filter((row) => !isRemoved(row));
  if (rows.length === 0) return new Map();

  const links = [...getKeyLinksOf(target, { ...own, id: object.id } as TreeItem, category).values()].flat();
  const byRow = Map.groupBy(links, ({ groupItemId }) => groupItemId);
  return new Map(rows.map((row) => [row.id, byRow.get(row.id)?.length ?? 0]));
};

const describe = (
  what:
    | 'OBJECTS_KEPT'
    | 'KEYS_GONE'
    | 'OWN_FIELDS_LOST'
    | 'OWN_ROWS_LOST'
    | 'OWN_KEYS_SHORTENED'
    | 'QUERIES_WITHOUT_SOURCE',
  names: readonly string[],
): readonly string[] => (names.length > 0 ? [getText(`POLYGLOT___${what}`, { names: names.join(', ') })] : []);
