import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick, withChanges } from '../../model/objects.ts';
import { withNote } from '../../model/systemData.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import { renameAsSource } from '../reading/namesInSource.ts';
import { note, type ObjectDigest, placeOf } from '../reading/objectNotes.ts';
import { renameChoice } from './arrangeChoices.ts';
import { findPartners, isAlternative, type Naming } from './findPartners.ts';
import type { Sides } from './keepValues.ts';
import type { MovedField } from './movedFields.ts';
import { createFieldFinder, createNameFinder, isNamed, listNamed, withNamesOf } from './namesOfModel.ts';
import { getPlaceKey, type Places } from './statements.ts';

/** Both sides of an object, before the read one has the names of the model. */
export interface PartnerSearch {
  readonly model: Model;
  /** The parts that were read, as a model. */
  readonly file: Model;
  readonly digest: ObjectDigest;
  readonly places: Places;
  readonly naming: Naming;
  /** What people have put elsewhere in the object, by the ids of the model. */
  readonly movedFields?: ReadonlyMap<Id, MovedField>;
}

/**
 * The model's field for each read one of two items, by the read one's id. What the source called a field counts before
 * what it is called now. Items of lists and alternatives have no names, and are compared by what they show.
 */
export const findPartnersInPlace = (
  { model, file, digest, places, naming, movedFields }: PartnerSearch,
  sides: Sides<TreeItem, TreeItem>,
): ReadonlyMap<Id, Field> => {
  const isMoved = ({ id }: Field): boolean => movedFields?.has(id) === true;
  const [properties, read] = [sides.own, sides.read].map((item) => without(item.properties ?? [], isMoved)) as [
    readonly Field[],
    readonly Field[],
  ];
  const findOrigin = createFieldFinder(digest, properties);
  const origins = new Map(
    read.flatMap((field) => {
      const known = indexById(properties).get(field.id);
      // People may have made another kind of choice of it.
      const origin = known ?? (field.name || field.choice ? findOrigin(places.get(field.id)) : undefined);
      return origin ? [[field.id, origin] as const] : [];
    }),
  );
  const taken = new Set(origins.values());
  const others = read.filter(({ id }) => !origins.has(id));
  const left = renameChoice(
    without(properties, (field) => taken.has(field)),
    others,
  );
  // What people have put into an alternative, or taken out of it, doesn't make it another one.
  const isAdded = (field: Field): boolean => isMoved(field) || !digest.has(placeOf(`id ${field.id}`));
  const leaveOut = (fields: readonly Field[], isLeftOut: (field: Field) => boolean): readonly Field[] =>
    fields.map((field) => {
      const properties = without(field.properties ?? [], isLeftOut);
      return properties.length > 0 ? { ...field, properties } : field;
    });
  // What the source has put into a definition is called there what it was called in place.
  const findOriginIn = createFieldFinder(
    digest,
    left.flatMap((field) => (isAlternative(field) ? (field.properties ?? []) : [])),
  );
  const nameAsOwn = (field: Field): Field => {
    if (!isAlternative(field) || isReference(field) || !isReference(indexById(others).get(field.id) ?? field))
      return field;
    const at = places.get(field.id);
    const properties = field.properties?.map((child) =>
      withNamesOf(findOriginIn(`${at}/${getPlaceKey(child)}`), child),
    );
    return withChanges(field, { properties });
  };
  const named = findPartners(
    leaveOut(show(model, left, others), isAdded),
    leaveOut(show(file, others, left).map(nameAsOwn), isMoved),
    naming,
  );
  const findRenamed = createNameFinder({ existing: left, incoming: others, ignoresCase: naming.ignoresCase });
  const partners = others.flatMap((field) => {
    const partner = (field.name && findRenamed(field)) || indexById(left).get(named.get(field.id)?.id ?? '');
    return partner ? [[field.id, partner] as const] : [];
  });
  return new Map([...origins, ...partners]);
};

/** References among items and alternatives are replaced by what they refer to, unless both sides have the same ones. */
const show = (model: Model, fields: readonly Field[], others: readonly Field[]): readonly Field[] => {
  const known = new Set(others.map(({ $ref }) => $ref));
  return fields.map((field) => {
    const isHidden = isReference(field) && isAlternative(field) && !known.has(field.$ref);
    const shown = isHidden ? getShownDefinition(model, field) : field;
    return isReference(shown) ? field : ({ ...shown, ...pick(field, ['id', 'arrayItem', 'subschema']) } as Field);
  });
};

/** The read item with the model's names on all of its fields. */
export const withFieldNamesOf = <Item extends TreeItem>(
  search: PartnerSearch,
  { own, read }: Sides<TreeItem, Item>,
): Item =>
  withChanges<TreeItem>(read, {
    ...(read.properties && { properties: renameFields(search, listNamed(search.model, own), read.properties) }),
    ...(read.definitions &&
      own.definitions && {
        definitions: withFieldNamesOf(search, { own: own.definitions, read: read.definitions }),
      }),
  }) as Item;

/** A source with lasting ids may have another name by now for a field that people still call as it did. */
const renameWithSource = ({ digest, places }: PartnerSearch, { own, read }: Sides<Field, Field>): Field => {
  const above = places.get(read.id)?.replace(/[^/]*$/, '') ?? '';
  const isAsRead = own.id === read.id && digest.hasSaid(note(`id ${own.id}`, `${above}${getPlaceKey(own)}`));
  const [before = '', after = ''] = [own, read].map((field) => getObjectName(field, 'technical'));
  return isAsRead && before.toLowerCase() !== after.toLowerCase() ? renameAsSource(own, { before, after }) : own;
};

const renameFields = (search: PartnerSearch, existing: readonly Field[], read: readonly Field[]): readonly Field[] => {
  const partners = findPartnersInPlace(search, {
    own: { id: '', properties: existing },
    read: { id: '', properties: read.filter(isNamed) },
  });
  const byName = new Map(existing.map((field) => [getName(field), field]));
  const getFreeName = createNameChecker({ fieldKeyword: 'name', siblings: existing });
  return mapList(read, (field) => {
    if (!isNamed(field))
      return field.properties
        ? withChanges(field, { properties: renameFields(search, existing, field.properties) })
        : field;
    const own = partners.get(field.id);
    const namesake = byName.get(getName(field));
    if (own) {
      // A file may have another technical name for it.
      const isCoded = own === namesake && field.code && field.code !== getName(own);
      const named = isCoded
        ? field
        : withNamesOf(namesake ? own : renameWithSource(search, { own, read: field }), field);
      return withFieldNamesOf(search, { own, read: named });
    }
    if (!namesake) return field;
    // A person has given another field the name that this one has in the source.
    const code = getObjectName(field, 'technical');
    const isFree = getObjectName(namesake, 'technical') !== code;
    const named = { ...omit<Field>(field, ['code']), name: getFreeName(getName(field)), ...(isFree && { code }) };
    return withNote(named as Field, 'namingConvention', undefined);
  });
};
