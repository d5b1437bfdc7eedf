import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { findInLists } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import { mapListedTrees } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks, listEntitiesAndViews, treeLists } from '../../model/modelParts.ts';
import { textOrEmpty, withChanges } from '../../model/objects.ts';
import { withNote } from '../../model/systemData.ts';
import { mapPropertiesWithDefinitions, withDifferences } from '../../model/treeWalks.ts';
import { type ChangedTree, findChangedTrees } from '../../modelling/edits/changedTrees.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { isMember } from '../../modelling/keys/documentPaths.ts';
import { getNameInTexts } from '../../modelling/names/namesInTexts.ts';
import { asOwnItem } from '../../modelling/polyglot/asOwnItem.ts';
import { foldName } from '../sql/dialectNames.ts';

/**
 * While siblings share a name, no text can follow it: nobody could tell any more which of them it means. So an item that
 * has got the name of another one notes the former name, which texts keep until the names differ again. Then they follow
 * from there.
 * @param versions those that the model comes from. Only what differs from one of them is looked at.
 */
export const noteSharedNames = ({ target, model }: ModelOfTarget, versions: readonly Model[]): Model => {
  const toKey: ToKey = (name) => foldName(target, name);
  // What another model defines notes that itself.
  const isOwn = ({ above }: ChangedTree): boolean => above.length === 0 || above[1] === model.definitions?.id;
  const trees = versions.flatMap((before) => findChangedTrees(before, model).filter(isOwn));
  const notes: Notes = new Map();
  for (const { after } of new Map(trees.map((tree) => [tree.after?.id, tree])).values()) {
    if (!after) continue;
    const formers = versions.flatMap((before) => {
      const former = findTree(before, after.id);
      return former ? asOwnItem(before, former) : [];
    });
    noteInLevels(notes, asOwnItem(model, after), { formers, toKey });
  }
  const findFormer = ({ id }: TreeItem) => versions.flatMap((before) => findTree(before, id) ?? []);
  const containers = versions.some(({ buckets }) => buckets !== model.buckets) ? [model.buckets ?? []] : [];
  for (const siblings of [...containers, ...listChangedObjects(model, trees)])
    noteAmongSiblings(notes, siblings, { findFormer, toKey });
  if (notes.size === 0) return model;

  const changed = new Set([...notes.keys(), ...trees.map(({ after }) => after?.id)]);
  const note = <Item extends TreeItem>(item: Item): Item =>
    notes.has(item.id) ? withNote(item, 'nameInTexts', notes.get(item.id)) : item;
  const noteInTree = <Item extends TreeItem>(tree: Item): Item =>
    changed.has(tree.id) ? mapPropertiesWithDefinitions(tree, withDifferences(note)) : tree;
  const { buckets, definitions } = model;
  const properties = definitions?.properties && mapList(definitions.properties, noteInTree);
  return withChanges(mapListedTrees(model, noteInTree), {
    ...(buckets && { buckets: mapList(buckets, note) }),
    ...(properties && { definitions: withChanges(definitions, { properties }) }),
  });
};

/** The new notes of items, and nothing for those that lose theirs. */
type Notes = Map<Id, string | undefined>;
type ToKey = (name: string) => string;

const findTree = (model: Model, id: Id): TreeItem | undefined =>
  findInLists<TreeItem>(
    [
      ...treeLists.map((name) => model[name]),
      ...definitionBlocks.map((name) => model[name]?.properties),
      model.buckets,
    ] as readonly (readonly TreeItem[] | undefined)[],
    id,
  );

/** The tables and views of each container in which one is new, is gone, or has another name. */
const listChangedObjects = (model: Model, trees: readonly ChangedTree[]): readonly (readonly TreeItem[])[] => {
  const changed = trees.filter(
    ({ above, before, after }) =>
      above.length === 0 &&
      (!before ||
        !after ||
        before.bucketId !== after.bucketId ||
        getNameInDatabase(before) !== getNameInDatabase(after)),
  );
  const getContainer = (item: TreeItem | undefined): string => textOrEmpty(item?.bucketId);
  const containers = new Set(changed.flatMap(({ before, after }) => [before, after].map(getContainer)));
  if (containers.size === 0) return [];
  const siblings = Map.groupBy(listEntitiesAndViews(model) as readonly TreeItem[], getContainer);
  return [...containers].flatMap((id) => [siblings.get(id) ?? []]);
};

interface Level {
  readonly formers: readonly TreeItem[];
  readonly toKey: ToKey;
}

const noteInLevels = (notes: Notes, item: TreeItem, { formers, toKey }: Level): void => {
  const findFormer = ({ id }: TreeItem) => formers.flatMap((former) => indexFields(former).get(id)?.field ?? []);
  const visit = ({ properties }: TreeItem): void => {
    if (!properties || formers.some((former) => former.properties === properties)) return;
    noteAmongSiblings(notes, properties, {
      findFormer: formers.length > 0 ? findFormer : undefined,
      toKey,
    });
    properties.forEach(visit);
  };
  visit(item);
};

interface Siblings {
  /** Nothing for those that are new together with their texts. */
  readonly findFormer: ((item: TreeItem) => readonly TreeItem[]) | undefined;
  readonly toKey: ToKey;
}

const noteAmongSiblings = (notes: Notes, all: readonly TreeItem[], { findFormer, toKey }: Siblings): void => {
  const siblings = all.filter(isMember);
  const getKey = (item: TreeItem): string => toKey(getNameInDatabase(item));
  const getNote = (item: TreeItem): string | undefined => item.quorvelanMeta?.nameInTexts;
  const shared = Map.groupBy(siblings, getKey);
  if (shared.size === siblings.length && all.every((item) => getNote(item) === undefined)) return;

  const formerNames = new Map(
    siblings.map((item) => {
      const formers = findFormer ? findFormer(item) : [item];
      const names = formers.map(getNameInTexts);
      // No text names what is new.
      const name = names.length > 0 ? names.find((each) => toKey(each) !== getKey(item)) : `${getKey(item)} ${item.id}`;
      return [item, { name, isNew: names.length === 0 }] as const;
    }),
  );
  // A name that texts keep for one of them is no other one's before that.
  const kept = new Map<TreeItem, string>();
  for (let size = -1; size !== kept.size;) {
    size = kept.size;
    const taken = new Set([...kept.values()].map(toKey));
    for (const [item, { name, isNew }] of formerNames) {
      const isShared = !isNew && (shared.get(getKey(item))?.length ?? 0) > 1;
      if (name && (isShared || taken.has(getKey(item)))) kept.set(item, name);
    }
  }
  for (const item of all) if (getNote(item) !== kept.get(item)) notes.set(item.id, kept.get(item));
};
