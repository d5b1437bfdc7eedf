import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { type Digest, findText, readDigest } from '../../model/sourceDigest.ts';
import { note, type NotedSource, placeOf, readNotes } from '../reading/objectNotes.ts';
import type { Sides } from './keepValues.ts';
import { listNames, withNamesOf } from './namesOfModel.ts';
import { describeName, getPlaceKey, joinPlace, type Places } from './statements.ts';

// A source may give its definitions other names. Without the old ones, some fields would refer to the old definition with
// all that people have written there, and others to a second one.

/** The definitions of a file with the names that the model has for them. */
export const nameRenamedDefinitions = (
  model: Model,
  existing: readonly Field[],
  { read, ...source }: NotedSource & { readonly read: readonly Definition[] },
): readonly Definition[] => {
  const noted = existing.map((own): Noted => {
    const said = readNotes(model, own.id, source).own;
    return { own, said, place: '', isCalled: (type) => said.hasSaid(describeName(type)) };
  });
  const renamed = findRenamed(noted, read);
  return read.map((type) => {
    const former = renamed.get(type);
    return former ? withNamesOf(former.own, type) : type;
  });
};

/** Where the source has had the definitions of an object that it calls otherwise now, by their ids. */
export const listRenamedPlaces = (model: Model, { own, read }: Sides<TreeItem, TreeItem>, digest: Digest): Places => {
  if (!read.definitions?.properties?.length) return new Map();
  const placeIn = (type: Field): string => `#/${getPlaceKey(type)}`;
  // People may share them with other objects.
  const shared = model.definitions?.properties?.filter(({ id }) => digest.has(placeOf(`id ${id}`))) ?? [];
  const noted = [...(own.definitions?.properties ?? []), ...shared].map((each): Noted => {
    const isIn = (place: string): boolean => digest.hasSaid(note(`id ${each.id}`, place));
    // Earlier versions have only noted the digest of the place.
    const place = findText(digest, digest.find(placeOf(`id ${each.id}`)) ?? '') ?? placeIn(each);
    return { own: each, said: isIn(place) ? digest : readDigest(), place, isCalled: (type) => isIn(placeIn(type)) };
  });
  return new Map([...findRenamed(noted, read.definitions.properties)].map(([{ id }, { place }]) => [id, place]));
};

/** What the source has said of a definition of the model before. */
interface Noted {
  readonly own: Field;
  readonly said: Digest;
  readonly place: string;
  /** Whether the source has called it like this one. */
  readonly isCalled: (type: Field) => boolean;
}

const findRenamed = (existing: readonly Noted[], read: readonly Field[]): ReadonlyMap<Field, Noted> => {
  // The source may take a name that only the model has had, for the same definition.
  const isOfSource = ({ own, said, isCalled }: Noted): boolean => said.isEmpty || isCalled(own);
  const named = new Set(existing.filter(isOfSource));
  const names = new Set([...named].flatMap(({ own }) => listNames(own)));
  const namesNow = new Set(read.flatMap(listNames));
  const isNew = (type: Field): boolean =>
    !listNames(type).some((name) => names.has(name)) && !existing.some(({ isCalled }) => isCalled(type));
  const added = read.filter(isNew);
  const lost = existing.filter(
    (each) =>
      !each.said.isEmpty &&
      !(named.has(each) && listNames(each.own).some((name) => namesNow.has(name))) &&
      !read.some(each.isCalled),
  );
  const isSame = (type: Field, { own, said, place }: Noted): boolean => {
    const fields = type.properties ?? [];
    const places = fields.map((field) => `${place}/${getPlaceKey(field)}`);
    const known = places.filter((each) => said.has(joinPlace(each, 'type'))).length;
    return known > 1 && known * 2 > Math.max(fields.length, own.properties?.length ?? 0);
  };
  const hasName = (type: Field, { own }: Noted): boolean =>
    listNames(type).some((name) => listNames(own).includes(name));
  return new Map(
    added.flatMap((type) => {
      const former = chooseOnly(
        lost.filter((each) => isSame(type, each)),
        (each) => hasName(type, each),
      );
      const successor =
        former &&
        chooseOnly(
          added.filter((each) => isSame(each, former)),
          (each) => hasName(each, former),
        );
      return former && successor === type ? [[type, former] as const] : [];
    }),
  );
};

/** Of several, the one that has the name is meant. */
const chooseOnly = <Item>(items: readonly Item[], hasName: (item: Item) => boolean): Item | undefined =>
  items.length > 1 ? items.find(hasName) : items[0];
