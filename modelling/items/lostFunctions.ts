import { memoize } from '../../common/memoize.ts';
import type { Model } from '../../model/model.ts';
import { withNote } from '../../model/systemData.ts';

/** Functions of a source that an import has left out, so that a new database lacks them, too. In small letters. */
export const listLostFunctions = memoize(({ quorvelanMeta, buckets = [] }: Model): readonly string[] => [
  ...new Set(
    [{ quorvelanMeta }, ...buckets].flatMap(({ quorvelanMeta: notes }) =>
      (notes?.lostFunctions ?? []).map((name) => name.toLowerCase()),
    ),
  ),
]);

/** What was copied from another model may call functions that are known to be lost there. */
export const takeLostFunctions = (model: Model, source: Model | undefined, copies: readonly unknown[]): Model => {
  const lost = source && source.id !== model.id ? listLostFunctions(source) : [];
  const known = listLostFunctions(model);
  const text = lost.length > 0 ? JSON.stringify(copies).toLowerCase() : '';
  const called = lost.filter((name) => !known.includes(name) && text.includes(name.split('.').at(-1) ?? name));
  return called.length > 0
    ? withNote(model, 'lostFunctions', [...(model.quorvelanMeta?.lostFunctions ?? []), ...called])
    : model;
};
