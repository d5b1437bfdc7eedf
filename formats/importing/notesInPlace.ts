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
  withSourceDigests,
} from '../../model/sourceDigest.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import { readNotes } from '../reading/objectNotes.ts';
import type { Decision } from './conflicts.ts';
import { getShownContent } from './derivedEntities.ts';
import type { Joining } from './joining.ts';
import { createFinderWithin } from './namesOfModel.ts';
import { listFieldStatements, listPlaces } from './statements.ts';

/** Where sources have noted a definition or a field of it: of an object, or of the definition itself. */
export interface Noted {
  readonly ownerId: Id;
  readonly place: string;
}

/**
 * The model with what sources have said of definitions, as they would have said it of the places that have the content
 * themselves by now, in the file or in the model.
 * @param openedFields the fields that refer to definitions in the file
 */
export const withNotesInPlace = (
  model: Model,
  decisions: readonly Decision<TreeItem>[],
  { openedFields, joining }: { readonly openedFields: ReadonlyMap<Id, Noted>; readonly joining: Joining },
): Model => {
  const readText = memoizeFew((text: string) => readDigest(text));
  const digests = decisions.flatMap(({ item, existing }) => {
    if (!existing || !item.properties?.some(({ properties }) => properties?.length)) return [];
    const places = listPlaces(item);
    const findOrigin = createFinderWithin(readNotes(model, existing.id, joining), getShownContent(model, existing));
    const findDefinition = (field: Field): Noted | undefined => {
      const known = field.properties?.length ? findOrigin(places.get(field.id)) : undefined;
      const shown = known && isReference(known) ? getShownDefinition(model, known) : undefined;
      return openedFields.get(field.id) ?? (shown && { ownerId: shown.id, place: '' });
    };
    const list = (holder: TreeItem, above?: Noted): readonly (Noted & { readonly field: Field })[] =>
      (holder.properties ?? []).flatMap((field) => {
        const key = places.get(field.id)?.slice(places.get(holder.id)?.length) ?? '';
        const noted = above && { ...above, place: above.place + key };
        return [...(noted ? [{ ...noted, field }] : []), ...list(field, findDefinition(field) ?? noted)];
      });
    const fields = list(item);
    if (fields.length === 0) return [];

    const copy = (source: string): string =>
      fields
        .flatMap(({ field, ownerId, place }) => {
          const digest = readText(getSourceNotes(model, ownerId)[source] ?? '');
          const at = places.get(field.id) ?? '';
          const said = listFieldStatements(joining.target, omit<TreeItem>(field, ['properties']) as Field, { places });
          return [
            ...digest.findPlaces(place).map((each) => each + digestValue(at)),
            ...said.flatMap((each) => {
              const value = digest.find(place + each.place.slice(at.length));
              return value === undefined ? [] : digestPlace(each.place) + value;
            }),
          ];
        })
        .join('');
    const notes = Object.entries(getSourceNotes(model, existing.id));
    const extended = notes.map(([source, text]) => [source, text + withoutPlacesOf(copy(source), text)]);
    return [[existing.id, Object.fromEntries(extended)] as const];
  });
  if (digests.length === 0) return model;
  return withSourceDigests(model, { ...model.quorvelanMeta?.sourceDigests, ...Object.fromEntries(digests) });
};
