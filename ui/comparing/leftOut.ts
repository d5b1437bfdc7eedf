/*
 * Extends the set of left-out definitions by the relationships that depend on them. The shown file
 * gives the set and both documents, the request gives the map from model ids to definition ids.
 * Without a request, or with nothing left out, the set is returned as it is.
 */
import { rememberLast } from '../../common/memoize.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { WindowState } from '../store/state.ts';
import { getShownFile } from './comparing.ts';

/**
 * The definitions that an update leaves as they are: those that the person has left out, and the relationships of
 * entities that stay, or don't come, because of that.
 */
export const getLeftOut = (state: Pick<WindowState, 'comparing'>): ReadonlySet<Id> => {
  const { leftOut = none, sides } = getShownFile(state) ?? {};
  const { definitionIds } = state.comparing.request ?? {};
  return definitionIds && leftOut.size > 0
    ? withRelationships(leftOut, definitionIds, sides?.left.document, sides?.right.document)
    : leftOut;
};

const none: ReadonlySet<Id> = new Set();

const withRelationships = rememberLast(
  (leftOut: ReadonlySet<Id>, definitionIds: ReadonlyMap<Id, Id>, left?: Document, right?: Document) => {
    const [before, after] = [left, right].map((document) => indexById(document?.model.collections));
    // Leaving out an entity affects its relationships only if one side alone has it, as then it
    // stays or doesn't come. An entity on both sides exists either way.
    const isLeftOut = (id: Id = ''): boolean =>
      before?.has(id) !== after?.has(id) && leftOut.has(definitionIds.get(id) ?? '');
    // Both sides are searched, since a relationship may exist in just one. Those without a
    // definition id are dropped, and the set removes duplicates.
    const following = [left, right].flatMap((document) =>
      (document?.model.relationships ?? []).flatMap(({ id, parentCollection, childCollection }) =>
        isLeftOut(parentCollection) || isLeftOut(childCollection) ? (definitionIds.get(id) ?? []) : [],
      ),
    );
    return new Set([...leftOut, ...following]);
  },
);
