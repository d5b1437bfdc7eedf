import { parseMarkedJson } from '../../../common/bson/longNumbers.ts';
import type { Id } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { isRecord } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { LostPath, type Paths, UnclearRename } from './paths.ts';
import { getLastName, listPlaces } from './renamedPaths.ts';
import { renameInView } from './renameInPipelines.ts';
import { renameInQuery } from './renameInQuery.ts';
import { parseStages } from './shape.ts';

/** The fields that the pipeline of a view reads, and that no document has there. */
export const findLostInPipeline = (model: Model, view: View): readonly string[] => {
  const words = listWords(parseStages(view.pipeline));
  if (words.length === 0) return [];
  return collectLost((found) => {
    renameInView({ model, before: model, listPaths: (id) => listKnownPaths(model, id, { words, found }) }, view);
  });
};

/** The same for the filter of an index. */
export const findLostInFilter = (model: Model, entityId: Id, filter: string): readonly string[] => {
  const query = parseMarkedJson(filter);
  const words = listWords(query);
  if (words.length === 0) return [];
  return collectLost((found) => {
    const paths = listKnownPaths(model, entityId, { words, found });
    renameInQuery({ paths, isMentioned: () => true, variables: new Map() }, query);
  });
};

/** Reads a query again and again, until it names nothing else that is gone, or nobody can tell. */
const collectLost = (read: (found: ReadonlySet<string>) => void): readonly string[] => {
  const found = new Set<string>();
  while (found.size < 10) {
    try {
      read(found);
      break;
    } catch (error) {
      if (!(error instanceof UnclearRename)) throw error;
      if (!(error instanceof LostPath) || found.has(error.path)) break;
      found.add(error.path);
    }
  }
  return [...found];
};

interface Reading {
  /** All names in the query, and other words. */
  readonly words: readonly string[];
  /** Paths that are known to be gone. */
  readonly found: ReadonlySet<string>;
}

/**
 * The fields of a collection's documents, and the words that name none, wherever the model says which fields there are.
 */
const listKnownPaths = (model: Model, entityId: Id, { words, found }: Reading): Paths => {
  const mentioned = new Set(words);
  const { places, open } = listPlaces(model, entityId, ({ path }) => mentioned.has(getLastName(path)));
  const paths = new Map<string, string | null>(places.map(({ path }) => [path, path]));
  const holders = new Set(places.map(({ path }) => path.slice(0, Math.max(0, path.lastIndexOf('.')))));
  const isFound = (path: string): boolean =>
    [...found].some((each) => `.${each}`.endsWith(`.${path}`) || `.${path}`.endsWith(`.${each}`));
  for (const holder of holders) {
    if (open.has(holder) || (holder && !mentioned.has(getLastName(holder)))) continue;
    for (const word of words) {
      const path = holder ? `${holder}.${word}` : word;
      if (!paths.has(path) && !isFound(path)) paths.set(path, null);
    }
  }
  return paths;
};

const listWords = (query: unknown): readonly string[] => {
  const words = new Set<string>();
  const visit = (value: unknown): void => {
    if (typeof value === 'string') for (const name of value.replace(/^\$(?!\$)/, '').split('.')) words.add(name);
    else if (Array.isArray(value)) value.forEach(visit);
    else if (isRecord(value)) for (const entry of Object.entries(value)) entry.forEach(visit);
  };
  visit(query);
  // The server has an id in every document, and drivers have fields of their own: "__v".
  return [...words].filter((word) => !/^(?:\$.*|_id|__.*|\d*)$/s.test(word));
};
