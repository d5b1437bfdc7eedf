import { parseMarkedJson, printMarkedJson } from '../../../common/bson/longNumbers.ts';
import { isEqual, mapValues } from '../../../common/records.ts';
import type { Entity, GroupRow } from '../../../model/entity.ts';
import { mapList } from '../../../model/lists.ts';
import { pick, withChanges } from '../../../model/objects.ts';
import { renameInQuery } from './renameInQuery.ts';
import { UnclearRename } from './paths.ts';
import { getRenamedPaths, type Renaming } from './renamedPaths.ts';

/** Renames fields in an index's filter and weights, which have them by name. */
export const renameInIndexes = (entity: Entity, renaming: Renaming): Entity => {
  const { indexes = [] } = entity;
  const texts = indexes.flatMap((index) => Object.values(pick(index, indexQueries)));
  if (!texts.some(Boolean)) return entity;

  const isMentioned = (name: string): boolean => texts.join().includes(JSON.stringify(name).slice(1, -1));
  const paths = getRenamedPaths(renaming, entity.id, isMentioned);
  const renameInText = (query: unknown): unknown => {
    const parsed = parseMarkedJson(query);
    const renamed = renameInQuery({ paths, isMentioned, variables: new Map() }, parsed);
    return isEqual(renamed, parsed) ? query : printMarkedJson(renamed);
  };
  const rename = (index: GroupRow) => withChanges(index, mapValues(pick(index, indexQueries), renameInText));
  try {
    return withChanges<Entity>(entity, { indexes: mapList(indexes, rename) });
  } catch (error) {
    if (error instanceof UnclearRename) return entity;
    throw error;
  }
};

const indexQueries = ['partialFilterExpression', 'weights'];
