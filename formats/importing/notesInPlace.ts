import { memoizeFew } from '../../common/memoize.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import {
  digestPlace,
  digestValue,
  getSourceNotes,
  readDigest,
  withoutPlacesOf,
  withSourceNotes,
} from '../../model/sourceDigest.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import { readNotes } from '../reading/objectNotes.ts';
import type { Decision } from './conflicts.ts';
import { getShownContent } from './derivedEntities.ts';
import type { Joining } from './joining.ts';
import type { Sides } from './keepValues.ts';
import { listNotedPaths } from './movedFields.ts';
import { createFinderWithin } from './namesOfModel.ts';
import { listFieldStatements, listPlaces } from './statements.ts';

/** Where sources have noted a definition or a field of it: of an object, or of the definition itself. */
export interface Noted {
  readonly ownerId: Id;
  readonly place: string;
}

interface Origin extends Noted {
  /** Whether a noted field may be the one of this place, wherever people have put it since. */
  readonly isMeant: (noted: string) => boolean;
}

interface Opened {
  /** Where the fields were noted that refer to definitions in the file. */
  readonly openedFields: ReadonlyMap<Id, Noted>;
  readonly joining: Joining;
}

/**
 * The model with what sources have said of definitions, as they would have said it of the places that have the content
 * themselves by now, in the file or in the model.
 */
export const withNotesInPlace = (model: Model, decisions: readonly Decision<TreeItem>[], opened: Opened): Model => {
  if (!model.definitions?.properties?.length && opened.openedFields.size === 0) return model;
  const digests = decisions.flatMap(({ item, existing }) => {
    if (!existing || !item.properties?.some(({ properties }) => properties?.length)) return [];
    const places = listPlaces(item);
    const findOrigin = createOriginSearch(model, { own: getShownContent(model, existing), read: item }, opened);
    const listOrigins = (holder: TreeItem, above?: Origin): readonly (readonly [Field, Origin])[] =>
      (holder.properties ?? []).flatMap((field) => {
        const key = places.get(field.id)?.slice(places.get(holder.id)?.length) ?? '';
        const origin = above && { ...above, place: above.place + key };
        return [...(origin ? [[field, origin] as const] : []), ...listOrigins(field, findOrigin(field) ?? origin)];
      });
    const fields = listOrigins(item).map(([field, origin]) => {
      const alone = omit<TreeItem>(field, ['properties']) as Field;
      const statements = listFieldStatements(opened.joining.target, alone, { places });
      return { ...origin, at: places.get(field.id) ?? '', statements };
    });
    if (fields.length === 0) return [];

    const readNotesOf = memoizeFew(readDigest);
    const copy = (source: string): readonly string[] =>
      fields.flatMap(({ ownerId, place, isMeant, at, statements }) => {
        const digest = readNotesOf(getSourceNotes(model, ownerId)[source]);
        const said = statements.flatMap((statement) => {
          const value = digest.find(place + statement.place.slice(at.length));
          return value === undefined ? [] : digestPlace(statement.place) + value;
        });
        const ids = digest.findPlaces(place).filter(isMeant);
        return [...ids.map((id) => id + digestValue(at)), ...said];
      });
    const notes = Object.entries(getSourceNotes(model, existing.id));
    const extended = notes.map(([source, text]) => [source, text + withoutPlacesOf(copy(source).join(''), text)]);
    return [[existing.id, Object.fromEntries(extended)] as const];
  });
  return withSourceNotes(model, digests);
};

/** Creates a function that finds the definition which either side has in the place of a read field. */
const createOriginSearch = (
  model: Model,
  { own, read }: Sides<TreeItem, TreeItem>,
  { openedFields, joining }: Opened,
): ((field: Field) => Origin | undefined) => {
  const places = listPlaces(read);
  const findOwn = createFinderWithin(readNotes(model, own.id, joining), own);
  const shared = listNotedPaths(model.definitions ?? { id: '' });
  const listCopies = memoizeFew((_definition: string) => new Set([own.definitions?.id]));
  return (field) => {
    const known = field.properties?.length ? findOwn(places.get(field.id)) : undefined;
    const opened = openedFields.get(field.id);
    if (!opened)
      return known && isReference(known)
        ? { ownerId: getShownDefinition(model, known).id, place: '', isMeant: () => true }
        : undefined;

    // The model has a copy of the content. The fields of the definition itself, and of other copies, are others.
    const copies = listCopies(`${opened.ownerId} ${opened.place}`).add(known?.id);
    const isMeant = (noted: string): boolean => {
      const path = listNotedPaths(own).get(noted);
      if (!path) return !shared.has(noted);
      return path.some((id) => id === known?.id) || !path.some((id) => copies.has(id));
    };
    return { ...opened, isMeant };
  };
};
