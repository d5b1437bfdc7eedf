import { getDigits, printMarkedJson } from '../../../common/bson/longNumbers.ts';
import { memoize, memoizeFew } from '../../../common/memoize.ts';
import { isEqual } from '../../../common/records.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { isRecord } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { followInStages, type Source } from './followInStages.ts';
import { noPaths, type Paths, UnclearRename } from './paths.ts';
import { getRenamedPaths, type Renaming } from './renamedPaths.ts';
import { parseStages } from './shape.ts';

interface RenamedPipeline {
  readonly pipeline: string;
  /** Of the documents that the view gives. */
  readonly paths: Paths;
}

/**
 * The pipeline of a view with the names that collections and their fields have now. Nothing where a rename can't be
 * followed for certain.
 */
export const renameInPipeline = (renaming: Renaming, view: View): RenamedPipeline | undefined => {
  const { pipeline = '' } = view;
  const before = parseStages(pipeline);
  if (!before) return { pipeline, paths: noPaths };

  try {
    const { stages, paths } = followInView(renaming, view, new Set());
    return { pipeline: isEqual(stages, before) ? pipeline : replaceTexts(pipeline, before, stages), paths };
  } catch (error) {
    if (error instanceof UnclearRename) return undefined;
    throw error;
  }
};

const followInView = (renaming: Renaming, view: View, above: ReadonlySet<Id>) => {
  const { before, model } = renaming;
  const stages = parseStages(view.pipeline) ?? [];
  const text = JSON.stringify(stages);
  const isMentioned = (name: string): boolean => text.includes(JSON.stringify(name).slice(1, -1));
  const getPaths = (id: Id): Paths => {
    const source = indexById(before.views).get(id);
    if (!source) return getRenamedPaths(renaming, id, isMentioned);
    return above.has(id) ? noPaths : followInView(renaming, source, new Set([...above, view.id])).paths;
  };
  const findSource = memoizeFew((name: string): Source => {
    const source = findNamesake(before, name, view.bucketId);
    const now = source && findInLists<TreeItem>([model.collections, model.views], source.id);
    return { name: now ? getNameInDatabase(now) : name, paths: source ? getPaths(source.id) : noPaths };
  });
  const scope = { paths: getPaths(view.viewOn ?? ''), isMentioned, variables: new Map(), findSource };
  return followInStages(scope, stages);
};

const findNamesake = (model: Model, name: string, bucketId: Id | undefined): TreeItem | undefined => {
  const namesakes = [model.collections, model.views].flatMap((list) => (list && indexByName(list).get(name)) ?? []);
  return namesakes.find((item) => item['bucketId'] === bucketId) ?? namesakes[0];
};

const indexByName = memoize((items: readonly TreeItem[]) => Map.groupBy(items, getNameInDatabase));

/** All else in the text is as a person has typed it. */
const replaceTexts = (json: string, before: unknown, after: unknown): string => {
  const [old, renamed] = [listTexts(before), listTexts(after)];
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
