import { withoutDate } from '../../common/fileName.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import { digestStatement, findStatement } from '../../model/sourceDigest.ts';
import { note, placeOf } from '../reading/objectNotes.ts';

// A dump has another name each night, or stands in another folder. So a script that was read before is known by what it
// describes.

/**
 * Creates a function that lists the model's notes on a script under all names that it has had, with the one to go on with
 * in front. A script is the same one if only the date in its name differs, or if it has at least half of the objects that
 * came from there.
 * @param ids the model's objects that were read
 */
export const createSourceFinder = (model: Model, ids: ReadonlySet<Id>): ((sourceName: string) => readonly string[]) => {
  const sourceOf = (id: Id): string => findStatement(model, id, placeOf('source'));
  const noted = new Set([...ids].map(sourceOf).filter(Boolean));
  let known: ReadonlyMap<string, number> | undefined;
  /** Thousands of scripts may be read together, and mostly each of them knows its own objects by its name. */
  const countShared = (): ReadonlyMap<string, number> => {
    const members = Map.groupBy(listEntitiesAndViews(model), ({ id }) => sourceOf(id));
    const counts = [...members].map(([source, objects]) => {
      const count = objects.filter(({ id }) => ids.has(id)).length;
      return [source, count * 2 >= objects.length ? count : 0] as const;
    });
    return new Map(counts);
  };

  return (sourceName) => {
    const named = digestStatement(note('source', withoutDate(sourceName)));
    if ([...noted].every((source) => source === named)) return [named];
    known ??= countShared();
    const others = [...known]
      .filter(([source, count]) => source && source !== named && count > 0)
      .toSorted(([, one], [, other]) => other - one)
      .map(([source]) => source);
    return known.has(named) || others.length === 0 ? [named, ...others] : others;
  };
};
