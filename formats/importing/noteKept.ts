import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import {
  extendDigest,
  getSourceNotes,
  readDigest,
  readSourceNotes,
  withSourceNotes,
  type Statement,
} from '../../model/sourceDigest.ts';
import { note, placeOf } from '../reading/objectNotes.ts';
import type { Joining, Kept } from './joining.ts';

// What its source has lost stays in the model, and is found again at each reading. The model notes that it was named, so that
// what has gone since stands out.

export interface NamedKept {
  readonly model: Model;
  /** What the source had when it was last read. */
  readonly goneNames: readonly string[];
  /** What this source may never have had. */
  readonly onlyNames: readonly string[];
  /** How much of it was named before. */
  readonly knownCount: number;
}

export const noteKept = (
  model: Model,
  kept: readonly Kept[],
  { before, source, idMap }: Pick<Joining, 'source' | 'idMap'> & { readonly before: Model },
): NamedKept => {
  const notes = getSourceNotes(model, model.id);
  const { has, hasSaid } = readDigest(notes[source]);
  const isNoted = (id: Id): boolean => hasSaid(note(`kept ${id}`, true));
  const isSourceKnown = Object.values(before.quorvelanMeta?.sourceDigests ?? {}).some((each) =>
    Object.hasOwn(readSourceNotes(each), source),
  );
  const {
    known = [],
    gone = [],
    only = [],
  } = Object.groupBy(kept, ({ id, isToldAgain }) => {
    if (id !== undefined && isNoted(id)) return 'known';
    return isSourceKnown && !isToldAgain ? 'gone' : 'only';
  });
  const ids = [...gone, ...only].flatMap(({ id }) => id ?? []);
  // What is there again is news when it goes once more.
  const back = has(placeOf('kept')) ? Object.values(idMap).filter(isNoted) : [];
  const statements: readonly Statement[] = [
    ...(ids.length > 0 ? [note('kept', true)] : []),
    ...ids.map((id) => note(`kept ${id}`, true)),
    ...back.map((id) => note(`kept ${id}`, false)),
  ];
  const text = extendDigest(notes[source] ?? '', statements);
  return {
    model: statements.length > 0 ? withSourceNotes(model, [[model.id, { ...notes, [source]: text }]]) : model,
    goneNames: gone.map(({ name }) => name),
    onlyNames: only.map(({ name }) => name),
    knownCount: known.length,
  };
};
