import type { Id } from './ids.ts';
import type { Model } from './model.ts';
import { withNote } from './systemData.ts';

// Two people may have added the same table, each under an id of its own. A merge keeps one of both ids, and the model
// notes the other: versions from before the merge still have it.

/** By the id that an object has now, all others that it has had. */
export type FormerIds = ReadonlyMap<Id, readonly Id[]>;

export const getFormerIds = ({ quorvelanMeta }: Model): FormerIds =>
  new Map(Object.entries(quorvelanMeta?.formerIds ?? {}).map(([id, text]) => [id, text.split(separator).slice(0, -1)]));

export const withFormerIds = (model: Model, formerIds: FormerIds): Model =>
  withNote(
    model,
    'formerIds',
    Object.fromEntries(
      [...formerIds]
        .toSorted(([one], [other]) => (one < other ? -1 : 1))
        .map(([id, formers]) => [
          id,
          formers
            .toSorted()
            .map((former) => former + separator)
            .join(''),
        ]),
    ),
  );

/** It also stands behind a single id, which would otherwise be replaced where ids are. */
const separator = ';';
