import type { TargetConfigs } from '../../config/target.ts';
import { followNames } from '../../formats/following/followNames.ts';
import { joinItem, joinValues } from '../../formats/importing/joinItems.ts';
import { keyMarks } from '../../formats/importing/statements.ts';
import type { Document } from '../../model/document.ts';
import type { TreeItem } from '../../model/field.ts';
import { getFormerIds } from '../../model/formerIds.ts';
import type { Id, IdMap } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { omit, ownValue, pick, withChanges } from '../../model/objects.ts';
import { nameKeys } from '../../model/propertyRoles.ts';
import { collectIds, replaceIdsByMap } from '../../model/replaceIds.ts';
import { copyNotesOfFields, getSourceNotes, withSourceDigests } from '../../model/sourceDigest.ts';
import { withoutBoxes } from '../../modelling/edits/withoutObjects.ts';
import { getItemById } from '../../modelling/fieldIndex.ts';

/** The versions with one object for two that an earlier merge has joined, and that others still have from before that. */
export const withFormerJoined = <Versions extends readonly Document[]>(
  target: TargetConfigs,
  versions: Versions,
): Versions => {
  const pairs = versions
    .flatMap(({ model }) => [...getFormerIds(model)])
    .flatMap(([id, formers]) => formers.map((former) => [former, id] as const));
  if (pairs.length === 0) return versions;
  const idMap = Object.fromEntries(pairs);
  return versions.map((version) => joinTwins(target, version, idMap)) as readonly Document[] as Versions;
};

/**
 * The document with one object for each two of which it has both, as if the model had been read again after a person's
 * change: the new one only brings what it says otherwise.
 * @param idMap from the ids of new objects to those of the former ones
 */
export const joinTwins = <Version extends Document>(
  target: TargetConfigs,
  document: Version,
  idMap: IdMap,
): Version => {
  const { model, layout } = document;
  const pairs = Object.entries(idMap);
  const present = pairs.length > 0 ? collectIds(model) : new Set();
  const twins = Object.fromEntries(pairs.filter((pair) => pair.every((id) => present.has(id))));
  const newIds = new Map(Object.entries(twins).map(([newId, id]) => [id, newId]));
  if (newIds.size === 0) return document;

  const join = (former: TreeItem, added: TreeItem, category: Category): TreeItem => {
    const read = replaceIdsByMap(twins, added);
    if (category === 'bucket') return joinValues(former, read) as TreeItem;
    // Beside the former foreign key, the new one couldn't have its name.
    if (category === 'relationship') return joinValues(former, omit(read, [...nameKeys])) as TreeItem;
    // The former column has left the key when the other one came.
    return joinItem({ ...former, ...pick(added, [...keyMarks]) }, read, { target, category });
  };
  /** What was put into something else stands there. All else stays in its place. */
  const joinIn: Change = (items, category) =>
    items.flatMap((item) => {
      const [newId, formerId] = [newIds.get(item.id), ownValue(twins, item.id)];
      const isHere = indexById(items).has(newId ?? formerId ?? '');
      const partner = getItemById(model, newId ?? formerId ?? '');
      if (!partner) return withFields(item, joinIn);
      if (newId) return isHere ? join(item, partner, category) : [];
      return isHere ? [] : join(partner, item, category);
    });
  const joined = replaceIdsByMap(twins, changeLists(withJoinedNotes(model, twins), joinIn));
  // Texts that name the new one are right already.
  const withoutNew: Change = (items) =>
    items.flatMap((item) => (Object.hasOwn(twins, item.id) ? [] : withFields(item, withoutNew)));
  return {
    ...document,
    model: followNames({ target, model: joined, before: changeLists(model, withoutNew) }),
    layout: replaceIdsByMap(twins, withoutBoxes(layout, new Set(Object.keys(twins)))),
  };
};

const categories = {
  buckets: 'bucket',
  collections: 'collection',
  views: 'view',
  relationships: 'relationship',
} as const;

type Category = (typeof categories)[keyof typeof categories] | 'field';
type Change = (items: readonly TreeItem[], category: Category) => readonly TreeItem[];

const changeLists = (model: Model, change: Change): Model => {
  const lists = Object.entries(categories).flatMap(([name, category]) => {
    const items = model[name as keyof typeof categories] as readonly TreeItem[] | undefined;
    return items ? [[name, change(items, category)] as const] : [];
  });
  return withChanges<Model>(model, Object.fromEntries(lists));
};

const withFields = (item: TreeItem, change: Change): TreeItem =>
  item.properties ? withChanges<TreeItem>(item, { properties: change(item.properties, 'field') as never }) : item;

/** What was noted of the new one is the last word of its source on both. */
const withJoinedNotes = (model: Model, twins: IdMap): Model => {
  const copied = copyNotesOfFields(model, Object.keys(model.quorvelanMeta?.sourceDigests ?? {}), twins);
  const noted: readonly Id[] = Object.keys(copied.quorvelanMeta?.sourceDigests ?? {});
  const notes = noted.flatMap((id) => {
    const formerId = ownValue(twins, id);
    const former = formerId === undefined ? {} : getSourceNotes(copied, formerId);
    return [[formerId ?? id, { ...former, ...getSourceNotes(copied, id) }] as const];
  });
  // New ones come last.
  return withSourceDigests(copied, Object.fromEntries(notes));
};
