import { getDigits, printMarkedJson } from '../../../common/bson/longNumbers.ts';
import { memoizeFew } from '../../../common/memoize.ts';
import { isEqual } from '../../../common/records.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Id, IdMap } from '../../../model/ids.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { changeByIds } from '../../../model/lists.ts';
import { isRecord, pick, withChanges } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { findByName } from './lookups.ts';
import { type RenamedStages, renameInStages, type Source } from './renameInStages.ts';
import { noPaths, type Paths, UnclearRename, withoutLost } from './paths.ts';
import { getRenamedPaths, type Renaming } from './renamedPaths.ts';
import { parseStages } from './shape.ts';

interface RenamedPipeline {
  readonly pipeline: string;
  /** The fields of the documents that the view gives. */
  readonly paths: Paths;
}

/**
 * The pipeline of a view with today's names of collections and fields. Nothing if it isn't certain what a rename does
 * to it.
 */
export const renameInPipeline = (renaming: Renaming, view: View): RenamedPipeline | undefined => {
  const { pipeline = '' } = view;
  const before = parseStages(pipeline);
  if (!before) return { pipeline, paths: noPaths };

  const listPaths: ListPaths = (id, isMentioned) => getRenamedPaths(renaming, id, isMentioned);
  try {
    const { stages, paths } = renameInView({ ...renaming, listPaths }, view);
    return { pipeline: isEqual(stages, before) ? pipeline : replaceTexts(pipeline, before, stages), paths };
  } catch (error) {
    if (error instanceof UnclearRename) return undefined;
    throw error;
  }
};

/** The pipelines of copied views get the names of the copied collections and views, as far as those were copied too. */
export const renameInCopiedPipelines = (model: Model, source: Model, idMap: IdMap): Model => {
  if (!model.views?.some(({ pipeline }) => pipeline)) return model;

  const copies = new Set(Object.values(idMap));
  const copied = (model.views ?? []).filter(({ id, pipeline }) => copies.has(id) && pipeline);
  if (copied.length === 0) return model;

  // The original under the id of its copy, so that the copy's name counts as a rename.
  const withCopiedIds = <Item extends TreeItem>(item: Item): Item => ({
    ...item,
    id: idMap[item.id] ?? item.id,
    ...(item.properties && { properties: item.properties.map(withCopiedIds) }),
  });
  const list = <Item extends TreeItem>(items: readonly Item[] = []): readonly Item[] =>
    items.flatMap((item) => (idMap[item.id] ? withCopiedIds(item) : []));
  const before = { ...source, collections: list(source.collections), views: list(source.views) };
  const rename = (view: View): View =>
    withChanges<View>(view, pick(renameInPipeline({ model, before }, view) ?? {}, ['pipeline']));
  return { ...model, views: changeByIds(model.views ?? [], new Set(copied.map(({ id }) => id)), rename) };
};

/** The fields of the documents in a collection, as far as a query may name them. */
type ListPaths = (entityId: Id, isMentioned: (name: string) => boolean) => Paths;

/** The stages of a view with today's names, and the fields of the documents that it gives. */
export const renameInView = (
  renaming: Renaming & { readonly listPaths: ListPaths },
  view: View,
  above: ReadonlySet<Id> = new Set(),
): RenamedStages => {
  const { before, model, listPaths } = renaming;
  const stages = parseStages(view.pipeline) ?? [];
  const text = JSON.stringify(stages);
  const isMentioned = (name: string): boolean => text.includes(JSON.stringify(name).slice(1, -1));
  const getPaths = (id: Id): Paths => {
    const source = indexById(before.views).get(id);
    if (!source) return listPaths(id, isMentioned);
    if (above.has(id)) return noPaths;
    // What another view reads is for that to say.
    const inner = { ...renaming, listPaths: (...place: Parameters<ListPaths>) => withoutLost(listPaths(...place)) };
    return renameInView(inner, source, new Set([...above, view.id])).paths;
  };
  const findSource = memoizeFew((name: string): Source => {
    const source = findByName([before.collections, before.views], name, view.bucketId);
    const now = source && findInLists<TreeItem>([model.collections, model.views], source.id);
    return { name: now ? getNameInDatabase(now) : name, paths: source ? getPaths(source.id) : noPaths };
  });
  const scope = { paths: getPaths(view.viewOn ?? ''), isMentioned, variables: new Map(), findSource };
  return renameInStages(scope, stages);
};

/** Replaces only the texts that differ, so that the rest of the pipeline stays as a person has typed it. */
const replaceTexts = (json: string, before: unknown, after: unknown): string => {
  const old = listTexts(before);
  const renamed = listTexts(after);
  const written = json.match(textPattern) ?? [];
  const isInOrder = written.length === old.length && written.every((text, place) => JSON.parse(text) === old[place]);
  if (!isInOrder || renamed.length !== old.length) return printMarkedJson(after);

  let place = -1;
  return json.replace(textPattern, (text) => {
    place += 1;
    return renamed[place] === old[place] ? text : JSON.stringify(renamed[place]);
  });
};

const textPattern = /"(?:[^"\\]|\\.)*"/g;

/** The keys and texts of data, in their order. */
const listTexts = (value: unknown): readonly string[] => {
  if (typeof value === 'string') return getDigits(value) === undefined ? [value] : [];
  if (Array.isArray(value)) return value.flatMap(listTexts);
  return isRecord(value) ? Object.entries(value).flatMap(([key, member]) => [key, ...listTexts(member)]) : [];
};
