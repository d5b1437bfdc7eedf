import { listPlaces } from '../../formats/importing/statements.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { placeOfField } from '../../model/sourceDigest.ts';
import type { Told } from './readByBoth.ts';

/** Where a source has a field, whatever people call it by now, and wherever they have put it. */
export interface PlaceInSource {
  readonly path: string;
  /** The object, the field or the block of definitions that it stands in. */
  readonly holderId: Id;
  /** Whether the notes say so. If everybody has renamed the field, nobody knows its place any more. */
  readonly isNoted: boolean;
}

/**
 * The places of an object's fields in its source. The notes only have digests of these. But most fields still have their
 * name in one of the versions, and lie in something that has its name in another one.
 */
export const locateInSource = (versions: readonly TreeItem[], told: Told): ReadonlyMap<Id, PlaceInSource> => {
  const places = new Map<Id, PlaceInSource>();
  const visit = (holders: readonly Located[], above: string): void => {
    const fields = holders.flatMap(({ object, item }) =>
      (item.properties ?? []).map((field: TreeItem) => ({ object, item: field, holder: item })),
    );
    for (const [id, found] of Map.groupBy(fields, ({ item }) => item.id)) {
      const candidates = found.map(({ object, item, holder }) => {
        const path = above + getLastStep(object, item, holder);
        return { path, holderId: holder.id, isNoted: told.isNoted({ place: placeOfField(id), value: path }) };
      });
      const [place] = candidates.toSorted((one, other) => Number(other.isNoted) - Number(one.isNoted));
      if (!place) continue;
      // Whoever has moved the field has it in something else.
      if (place.isNoted || !places.has(id)) places.set(id, place);
      visit(found, place.path);
    }
    const blocks = holders.flatMap(({ object, item }) =>
      item.definitions ? [{ object, item: item.definitions as TreeItem }] : [],
    );
    if (blocks.length > 0) visit(blocks, `${above}#`);
  };
  visit(
    versions.map((object) => ({ object, item: object })),
    '',
  );
  return places;
};

interface Located {
  /** The version of the whole object. */
  readonly object: TreeItem;
  readonly item: TreeItem;
}

const getLastStep = (object: TreeItem, field: TreeItem, holder: TreeItem): string => {
  const places = listPlaces(object);
  return (places.get(field.id) ?? '').slice((places.get(holder.id) ?? '').length);
};
