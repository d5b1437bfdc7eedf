import { withoutDate } from '../../common/fileName.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import { digestStatement, findStatement } from '../../model/sourceDigest.ts';
import { note, placeOf } from '../reading/objectNotes.ts';

// A dump has another name each night, or stands in another folder. So a script that was read before is known by what it
// describes.

interface ReadScript {
  readonly sourceName: string;
  /** The model's objects that the script has. */
  readonly ids: ReadonlySet<Id>;
}

/**
 * The model's notes on the script under all names that it has had, with the one to go on with in front. A script is the
 * same one if only the date in its name differs, or if it has at least half of the objects that came from there.
 */
export const findKnownSources = (model: Model, { sourceName, ids }: ReadScript): readonly string[] => {
  const named = digestStatement(note('source', withoutDate(sourceName)));
  const members = Map.groupBy(listEntitiesAndViews(model), ({ id }) => findStatement(model, id, placeOf('source')));
  const same = [...members].flatMap(([source, objects]) => {
    const count = objects.filter(({ id }) => ids.has(id)).length;
    return source && source !== named && count * 2 >= objects.length ? [{ source, count }] : [];
  });
  const others = same.toSorted((one, other) => other.count - one.count).map(({ source }) => source);
  return members.has(named) || others.length === 0 ? [named, ...others] : others;
};
