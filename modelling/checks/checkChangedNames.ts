/*
 * Checks names again after an edit, by walking the edited model beside the one before it. An
 * object that is the same in both counts as unchanged, so edits must replace what they change
 * instead of altering it in place. Items are paired by id, changed lists of fields are compared
 * among siblings, and references with new differences are checked as a whole. Users of changed
 * external copies are looked up first, since nothing in the users themselves shows that they are
 * affected.
 */
import { atOnce, type Sliced } from '../../common/breathe.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList, mapListInSlices } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { listUsers } from '../external/copies.ts';
import { checkNamesBelow, getContainerId } from './checkAllNames.ts';
import { checkNames } from './checkNames.ts';
import { hasGivenNames, ignoresCase } from './namesInDatabase.ts';

/** Checks the names in every list of fields that an edit has changed, also through references. */
export const checkChangedNames = (edited: ModelOfTarget, before: Model): Model =>
  atOnce(checkChangedNamesInSlices(edited, before));

/** The same in slices, for edits of thousands of entities. */
export function* checkChangedNamesInSlices({ target, model }: ModelOfTarget, before: Model): Sliced<Model> {
  const users = findUsersOfChangedCopies(model, before);
  const checkItem = <Item extends TreeItem>(item: Item, old: TreeItem | undefined): Item => {
    // Must come before the comparison with the old item: a user of a changed copy may be the same
    // object as before and still show a new field.
    if (users.has(item.id)) return checkNamesBelow(target, model, item);
    if (item === old) return item;
    if (item.referenceDiff && item.referenceDiff !== old?.referenceDiff) return checkNamesBelow(target, model, item);

    const { properties, definitions } = item;
    const siblings = properties && checkList(properties, old?.properties);
    // An item may differ only in its description, for example. Its list of fields is then the same
    // object, and the names in it keep their marks.
    const isJudged = siblings && properties !== old?.properties && !hasGivenNames(item);
    return withChanges<TreeItem>(item, {
      properties: isJudged
        ? checkNames({ target, model, category: 'field', siblings, isWithoutCase: ignoresCase(target, item) })
        : siblings,
      definitions: definitions && checkItem(definitions, old?.definitions),
    }) as Item;
  };
  // With any user of a changed copy, even an unchanged list has to be walked to reach it.
  const isUntouched = (items: readonly TreeItem[], old: readonly TreeItem[] | undefined): boolean =>
    items === old && users.size === 0;
  // Most items keep their place, so the lookup by id is left to those that changed or moved. A new
  // item finds no old one, and all its lists of fields count as changed.
  const checkAmong =
    (old: readonly TreeItem[] | undefined) =>
    <Item extends TreeItem>(item: Item, index: number): Item =>
      checkItem(item, item === old?.[index] ? item : indexById(old).get(item.id));
  const checkList = <Item extends TreeItem>(items: readonly Item[], old: readonly TreeItem[] | undefined) =>
    isUntouched(items, old) ? items : mapList(items, checkAmong(old));
  const { collections, views, graphConnections, definitions } = model;
  const entities =
    collections && !isUntouched(collections, before.collections)
      ? yield* mapListInSlices(collections, checkAmong(before.collections))
      : collections;
  // An entity that gets the content of its definition may get its technical name, too.
  const isRenamed = entities?.some(({ id, code }, index) => {
    // Only an entity that kept its place is compared.
    const old = before.collections?.[index];
    return old?.id === id && old.code !== code;
  });

  return withChanges(model, {
    collections:
      entities && isRenamed
        ? checkNames({ target, model, category: 'collection', siblings: entities, groupOf: getContainerId })
        : entities,
    views: views && checkList(views, before.views),
    graphConnections: graphConnections && checkList(graphConnections, before.graphConnections),
    definitions: definitions && checkItem(definitions, before.definitions),
  });
}

/**
 * The entities, views and blocks of definitions that refer to changed copies. A field that they added below a reference
 * may have the name of a new field there.
 */
const findUsersOfChangedCopies = (model: Model, before: Model): ReadonlySet<Id | undefined> => {
  const [copies = [], old] = [model, before].map(({ externalDefinitions }) => externalDefinitions?.properties);
  if (!old || copies === old) return new Set();

  // Only the fields of a copy matter here. A new copy that has fields counts as changed.
  const changed = copies.filter(({ id, properties }) => properties !== indexById(old).get(id)?.properties);
  // A path may start with the id of the model, which is skipped: both "model, book, author" and
  // "book, author" give "book".
  return new Set(
    listUsers(model, new Set(changed.map(({ id }) => id))).map((path) => path[path[0] === model.id ? 1 : 0]),
  );
};
