import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { type Digest, findText } from '../../model/sourceDigest.ts';
import { isReference } from '../../modelling/navigation.ts';
import { findAllReferences } from '../../modelling/references/allReferences.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import { placeOf as noteOf } from '../reading/objectNotes.ts';
import { createFinderWithin } from './namesOfModel.ts';
import { isMultipleStructureField, listTypes, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getFieldKey, getOnlyValue, isAlternative } from './findPartners.ts';
import type { Sides } from './keepValues.ts';
import { describeType, joinPlace, listPlaces, type Places } from './statements.ts';

/**
 * The places of an item and its fields as the last reading has noted them. Alternatives have no names, only numbers, so
 * another one in front of them would make all of them news.
 * @param renamed where definitions have been that have another name now
 */
export const listFormerPlaces = (
  target: TargetConfigs,
  { own, read: item }: Sides<TreeItem, TreeItem>,
  { model, digest, renamed }: { readonly model: Model; readonly digest: Digest; readonly renamed: Places },
): Places => {
  if (digest.isEmpty) return listPlaces(item);
  const listContent = createContentFinder(model, { own, read: item }, digest);
  const places = new Map<Id, string>();
  const move = (below: TreeItem, from: string, to: string): void => {
    places.set(below.id, to);
    const fields = below.properties ?? [];
    // What may also be null has a part for its fields.
    const part = `/alternative ${typeOf(below)}`.toLowerCase();
    const { content, inParts } = fields.length > 0 ? listContent(below, to) : { content: [], inParts: [] };
    const others = [
      ...(isMultipleStructureField(below as Field) ? [to.replace(/\/[^/]*$/, '')] : [to + part]),
      ...content,
    ];
    const placeOf = (field: Field): string => {
      const key = (listPlaces(item).get(field.id) ?? '').slice(from.length);
      const keys = [key, ...listOtherKeys(field, key)];
      const noted = [to, ...others, ...(field.name ? inParts : [])].flatMap((above) =>
        keys.map((each) => above + each),
      );
      // Documents don't take back the types that they have shown elsewhere.
      const isOrigin = (place: string): boolean => digest.findPlaces(place).length > 0;
      return noted.find(isOrigin) ?? noted.find((place) => digest.has(joinPlace(place, 'type'))) ?? to + key;
    };
    const found = findNumbers(target, { fields: fields.filter(isAlternative), place: to, digest });
    for (const field of fields)
      move(field, listPlaces(item).get(field.id) ?? '', renamed.get(field.id) ?? found.get(field.id) ?? placeOf(field));
    if (below.definitions) move(below.definitions, `${from}#`, `${to}#`);
  };
  move(item, '', '');
  return places;
};

/**
 * Creates a function that lists where the source may have had the content of what it has in a place now: in a definition,
 * in a list or in a choice, as the model still does, or in place of each reference.
 */
const createContentFinder = (model: Model, { own, read }: Sides<TreeItem, TreeItem>, digest: Digest) => {
  const findOrigin = createFinderWithin(digest, own);
  const uses = Map.groupBy(findAllReferences(read), ({ reference }) => reference.ref);
  const listHolders = (item: TreeItem, place: string, above: readonly TreeItem[] = []): readonly string[] => {
    const shown = getShownDefinition(model, item);
    if (above.includes(shown)) return [];
    // People may have given the definition another name.
    const noted = findText(digest, digest.find(noteOf(`id ${shown.id}`)) ?? '');
    const at = shown === item ? place : (noted ?? listPlaces(own).get(shown.id) ?? place);
    const parts = shown.properties?.filter((field) => !field.name || isMultipleStructureField(field)) ?? [];
    const listBelow = (part: Field): readonly string[] =>
      listHolders(part, at + (listPlaces(shown).get(part.id) ?? ''), [...above, shown]);
    return [at, ...parts.flatMap(listBelow)];
  };
  return ({ id }: TreeItem, place: string) => {
    const known = findOrigin(place);
    const places = uses.get(id)?.flatMap(({ reference }) => listPlaces(read).get(reference.id) ?? []) ?? [];
    const [whole = [], ...inParts] = known ? listHolders(known, place) : [];
    return {
      content: [whole, places.filter((each) => isReference(findOrigin(each) ?? { id: '' }))].flat(),
      /** Only fields with a name are known there: each choice has alternatives. */
      inParts,
    };
  };
};

/** How else the source may have called what has no name: "one of" becomes "any of", and the items of a list may be null. */
const listOtherKeys = (field: Field, key: string): readonly string[] => {
  if (field.choice) return [key.replace(/(one|any)of$/, (_, word) => (word === 'one' ? 'anyof' : 'oneof'))];
  return field.arrayItem ? ['multiple', 'any', ...listTypes(field)].map((type) => `/item ${type.toLowerCase()}`) : [];
};

interface Alternatives {
  readonly fields: readonly Field[];
  readonly place: string;
  readonly digest: Digest;
}

const findNumbers = (target: TargetConfigs, { fields, place, digest }: Alternatives): ReadonlyMap<Id, string> => {
  const found = new Map<Id, string>();
  for (const [key, alike] of Map.groupBy(fields, (field) => getFieldKey(field, 'technical').toLowerCase())) {
    const nameNumber = (number: number): string => `${place}/${key}${number > 0 ? ` ${number}` : ''}`;
    const noted: string[] = [];
    while (digest.has(joinPlace(nameNumber(noted.length), 'type'))) noted.push(nameNumber(noted.length));
    // Plain values have nothing to be recognized by, and go by their order.
    const isPlain = alike.some(({ properties, $ref }) => !properties?.length && !$ref);
    if (isPlain || noted.length === 0 || (noted.length === 1 && alike.length === 1)) continue;

    const pairs = alike.flatMap((field, index) =>
      noted.map((at, number) => ({
        field,
        at,
        likeness: compare(target, { field, at, digest }) + (index === number ? 0.5 : 0),
      })),
    );
    const taken = new Set<string>();
    for (const { field, at, likeness } of pairs.toSorted((one, next) => next.likeness - one.likeness)) {
      if (likeness < 1 || found.has(field.id) || taken.has(at)) continue;
      found.set(field.id, at);
      taken.add(at);
    }
    // What has nothing in common with any of them is another one, unless each has still its number.
    const free = noted.length === alike.length ? noted.filter((at) => !taken.has(at)) : [];
    let next = Math.max(noted.length, alike.length);
    for (const { id } of alike) if (!found.has(id)) found.set(id, free.shift() ?? nameNumber(next++));
  }
  return found;
};

/** How much of an alternative was noted in a place. */
const compare = (
  target: TargetConfigs,
  { field, at, digest }: { readonly field: Field; readonly at: string; readonly digest: Digest },
): number => {
  const { properties = [] } = field;
  if (properties.length === 0)
    return digest.hasSaid({ place: joinPlace(at, 'type'), value: describeType(target, field) }) ? 1 : 0;
  const counts = properties.map((child) => {
    const place = `${at}/${getFieldKey(child, 'technical').toLowerCase()}`;
    const value = getOnlyValue(child);
    // This one may tell which is which.
    if (value !== undefined && digest.hasSaid({ place: joinPlace(place, 'enum'), value: [value] }))
      return properties.length;
    return digest.has(joinPlace(place, 'type')) ? 1 : 0;
  });
  return counts.reduce<number>((sum, count) => sum + count, 0);
};
