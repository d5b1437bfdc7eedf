import { memoizeFew } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { type Digest, findText } from '../../model/sourceDigest.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { isTransparent } from '../../modelling/edits/sameFields.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { findAllReferences } from '../../modelling/references/allReferences.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import { placeOf as noteOf } from '../reading/objectNotes.ts';
import { createFinderWithin, isNamed } from './namesOfModel.ts';
import { isComplexType, isMultipleStructureField, listTypes } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getOnlyValue, isAlternative } from './findPartners.ts';
import type { Sides } from './keepValues.ts';
import { getPlaceKey, joinPlace, listPlaces, type Places, stateType } from './statements.ts';

/**
 * The places of an item and its fields as the last reading has noted them: `price.id`, whatever lists, choices and
 * definitions stand between these names by now. Alternatives have no names, only numbers, so another one in front of them
 * would make all of them news.
 * @param renamed where definitions have been that have another name now
 * @param opened the fields that refer to definitions in the file, and have their content here
 */
export const listFormerPlaces = (
  target: TargetConfigs,
  { own, read: item }: Sides<TreeItem, TreeItem>,
  { model, digest, renamed, opened }: Former,
): Places => {
  const placesNow = listPlaces(item);
  if (digest.isEmpty) return placesNow;
  const findOrigin = createFinderWithin(digest, own);
  const listHolders = createHolderFinder(target, { model, own, digest });
  const uses = Map.groupBy(findAllReferences(item), ({ reference }) => reference.ref);
  const present = new Set(placesNow.values());
  const places = new Map<Id, string>();
  const placesAnew = new Map<Id, string>();
  /** @param noted each source may have its own words for one place */
  const move = (below: TreeItem, noted: readonly string[], around: readonly string[] = []): void => {
    const [to = ''] = noted;
    places.set(below.id, to);
    placesAnew.set(below.id, noted.at(-1) ?? '');
    const { properties: fields = [], definitions } = below;
    const keyOf = ({ id }: Field): string => (placesNow.get(id) ?? '').slice(placesNow.get(below.id)?.length);
    const inPlace = uses.get(below.id)?.flatMap(({ reference }) => placesNow.get(reference.id) ?? []) ?? [];
    const here = [...noted, ...inPlace.filter((each) => isReference(findOrigin(each) ?? { id: '' }))];
    const holders = new Set(fields.length > 0 ? here.flatMap(listHolders) : []);
    const choices = fields.filter((field) => isTransparent(field) && !isMultipleStructureField(field));
    const inChoices = new Set(choices.flatMap((choice) => here.flatMap((each) => listHolders(each + keyOf(choice)))));
    // What stands beside a choice is another field, as long as the choice has its own one.
    const isBeside = (holder: string, key: string): boolean => !inChoices.has(holder) || !present.has(holder + key);
    // What the source still has around it is another field, unless that is in a definition.
    const isLeft = (place: string): boolean => !present.has(place) || getDefinition(place) !== getDefinition(to);
    const countIn = (holder: string): number =>
      fields.filter((field) => isNoted(digest, holder + keyOf(field)) && isLeft(holder + keyOf(field))).length;
    const others = around.toSorted((one, next) => countIn(next) - countIn(one));
    const find = (field: Field): readonly string[] => {
      const key = keyOf(field);
      const possible = isNamed(field)
        ? [
            ...[...holders].flatMap((each) => (isBeside(each, key) ? each + key : [])),
            ...others.map((each) => each + key).filter(isLeft),
          ]
        : here.flatMap((place) => [key, ...listOtherKeys(field, key)].map((each) => place + each));
      // Documents don't take back the types that they have shown elsewhere.
      const origins = possible.filter((place) => digest.findPlaces(place).length > 0);
      const isSaid = (place: string): boolean => digest.hasSaid(stateType(target, field, place));
      const alike = origins.toSorted((one, next) => Number(isSaid(next)) - Number(isSaid(one)));
      return [...new Set([...alike, ...possible.filter((place) => isNoted(digest, place)), to + key])];
    };
    // Alternatives may have gone into definitions.
    const findInPlace = (field: Field): string | undefined => {
      if (!field.subschema || !isReference(field)) return undefined;
      const definition = indexById(item.definitions?.properties).get(field.ref ?? '');
      const possible = [...holders, ...around];
      const said = possible.find((place) => digest.hasSaid(stateType(target, field, place)));
      if (!definition?.properties || said !== undefined) return said;
      const compareAt = (at: string): number => compare(target, { field: definition, at, digest });
      const [best = ''] = possible.toSorted((one, next) => compareAt(next) - compareAt(one));
      return compareAt(best) * 2 > definition.properties.length ? best : undefined;
    };
    const numbers = findNumbers(target, { fields: fields.filter(isAlternative), place: to, digest });
    for (const field of fields) {
      const known = renamed.get(field.id) ?? findInPlace(field) ?? numbers.get(field.id);
      move(field, known === undefined ? find(field) : [known], isNamed(field) ? [] : [...holders, ...around]);
    }
    if (definitions) move(definitions, [`${to}#`]);
  };
  move(item, ['']);
  separateOthers(target, { item, places, placesAnew, digest, opened });
  return places;
};

interface Former {
  readonly model: Model;
  readonly digest: Digest;
  readonly renamed: Places;
  readonly opened: ReadonlyMap<Id, unknown>;
}

interface Found extends Pick<Former, 'digest' | 'opened'> {
  readonly item: TreeItem;
  readonly places: Map<Id, string>;
  /** Where the fields would be if nothing had been noted of them. */
  readonly placesAnew: Places;
}

/**
 * A document that is one of several by now, or has its own content beside a definition, may share names with others. What
 * has another type there is new.
 */
const separateOthers = (target: TargetConfigs, { item, places, placesAnew, digest, opened }: Found): void => {
  const fields = [...indexFields(item).values()].flatMap(({ field }) => (isNamed(field) ? field : []));
  for (const [place = '', alike] of Map.groupBy(fields, ({ id }) => places.get(id))) {
    const isSaid = (field: Field): boolean => opened.has(field.id) || digest.hasSaid(stateType(target, field, place));
    if (alike.length < 2 || !alike.some(isSaid)) continue;
    for (const field of without(alike, isSaid))
      for (const id of [field.id, ...indexFields(field).keys()]) places.set(id, placesAnew.get(id) ?? '');
  }
};

/**
 * Creates a function that lists where the source may have had the fields below a place: there, in the lists and choices
 * that are noted there, and in the definition that was there.
 */
const createHolderFinder = (
  target: TargetConfigs,
  { model, own, digest }: { readonly model: Model; readonly own: TreeItem; readonly digest: Digest },
) => {
  const findOrigin = createFinderWithin(digest, own);
  const types = Object.keys(target.fieldConfiguration.structure).filter((type) => isComplexType(target, type));
  const parts = [
    ...['oneOf', 'anyOf', 'allOf'].map((choice) => `choice ${choice}`),
    ...types.map((type) => `alternative ${type}`),
    ...['', 'multiple', 'any', ...types].map((type) => `item ${type}`),
  ];
  const definitions = [...(own.definitions?.properties ?? []), ...(model.definitions?.properties ?? [])];
  const listShared = (place: string): readonly string[] => {
    const known = findOrigin(place);
    // A model may have many definitions.
    const isTyped = isNoted(digest, place);
    const isNotedAs = (definition: Field): boolean =>
      isTyped && digest.hasSaid({ place: joinPlace(place, 'type'), value: `#/definitions/${getName(definition)}` });
    // People may have put its content in place.
    const shared = known && isReference(known) ? getShownDefinition(model, known) : definitions.find(isNotedAs);
    if (!shared) return [];
    // People may have given it another name.
    const noted = findText(digest, digest.find(noteOf(`id ${shared.id}`)) ?? '');
    return [noted ?? listPlaces(own).get(shared.id) ?? []].flat();
  };
  const list = (place: string, above: readonly string[] = []): readonly string[] => {
    if (above.includes(place)) return [];
    const below = parts.flatMap((part) => listNumbered(digest, `${place}/${part.toLowerCase()}`));
    return [place, ...[...below, ...listShared(place)].flatMap((each) => list(each, [...above, place]))];
  };
  return memoizeFew(list);
};

const isNoted = (digest: Digest, place: string): boolean => digest.has(joinPlace(place, 'type'));

const nameNumber = (place: string, number: number): string => (number > 0 ? `${place} ${number}` : place);

/** All that was noted under one key: alternatives have no names, only numbers. */
const listNumbered = (digest: Digest, place: string): readonly string[] => {
  const noted: string[] = [];
  while (isNoted(digest, nameNumber(place, noted.length))) noted.push(nameNumber(place, noted.length));
  return noted;
};

const getDefinition = (place: string): string | undefined => /^#[/][^/]+/.exec(place)?.[0];

/**
 * How else the source may have called what has no name: "one of" becomes "any of", and the items of a list may be null, or
 * were references.
 */
const listOtherKeys = (field: Field, key: string): readonly string[] => {
  if (field.choice) return [key.replace(/(one|any)of$/, (_, word) => (word === 'one' ? 'anyof' : 'oneof'))];
  return field.arrayItem
    ? ['', 'multiple', 'any', ...listTypes(field)].map((type) => `/item ${type.toLowerCase()}`)
    : [];
};

interface Alternatives {
  readonly fields: readonly Field[];
  readonly place: string;
  readonly digest: Digest;
}

const findNumbers = (target: TargetConfigs, { fields, place, digest }: Alternatives): ReadonlyMap<Id, string> => {
  const found = new Map<Id, string>();
  for (const [key, alike] of Map.groupBy(fields, getPlaceKey)) {
    const noted = listNumbered(digest, `${place}/${key}`);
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
    for (const { id } of alike)
      if (!found.has(id)) found.set(id, free.shift() ?? nameNumber(`${place}/${key}`, next++));
  }
  return found;
};

/** How much of an alternative was noted in a place. */
const compare = (
  target: TargetConfigs,
  { field, at, digest }: { readonly field: Field; readonly at: string; readonly digest: Digest },
): number => {
  const { properties = [] } = field;
  if (properties.length === 0) return digest.hasSaid(stateType(target, field, at)) ? 1 : 0;
  const counts = properties.map((child) => {
    const place = `${at}/${getPlaceKey(child)}`;
    const value = getOnlyValue(child);
    // This one may tell which is which.
    if (value !== undefined && digest.hasSaid({ place: joinPlace(place, 'enum'), value: [value] }))
      return properties.length;
    return isNoted(digest, place) ? 1 : 0;
  });
  return counts.reduce<number>((sum, count) => sum + count, 0);
};
