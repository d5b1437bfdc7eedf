import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, omit, pick, textOf } from '../../model/objects.ts';
import { pointingKeys } from '../../model/propertyRoles.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import { getFieldKey } from './findPartners.ts';
import { placeOf, type ObjectDigest } from '../reading/objectNotes.ts';
import { describeType, getTypeKeywords, isSilent, isStated, joinPlace, withoutIds, type Places } from './statements.ts';

// A Mongoose file has no words for alternatives, whole numbers or a schema that contains itself. So it is compared with
// the file that the model itself would give, and only what differs goes into the model, to the places of these fields.

/** An object with the file that it stands in. */
export interface Told {
  readonly item: TreeItem;
  readonly file: Model;
}

export interface ChangesOfFile {
  /** The fields of the read object. Those that the model has, too, have the mark "told". */
  readonly fields: readonly Field[];
  /** The values that a known field has got, by its id. Undefined takes one back. */
  readonly values: ReadonlyMap<Id, object>;
  /** The fields that the file has lost. */
  readonly lostNames: readonly string[];
}

/** Compares what was read with what the model itself would say. */
export const listChangesOfFile = (
  target: TargetConfigs,
  { told, read }: { readonly told: Told; readonly read: Told },
  { digest, places, isSame }: Known,
): ChangesOfFile => {
  const isKnown = digest.own.has(placeOf('name'));
  const values = new Map<Id, object>();
  const lostNames: string[] = [];
  const compare = (own: TreeItem, other: TreeItem, { names, above }: Way): readonly Field[] => {
    const known = Map.groupBy(own.properties ?? [], keyOf);
    const fields = (other.properties ?? []).map((field): Field => {
      const same = known.get(keyOf(field))?.shift();
      if (!same) return field;
      const [before, now] = [open(told, same), open(read, field)];
      const way = `${before.id} ${now.id}`;
      // The model has this definition, too, and it is compared by itself.
      const isOther = before !== same && now !== field && isSame(before, now);
      const isOpen = !isOther && !above.includes(way) && !isReference(before) && !isReference(now);
      const content = isOpen ? now : omit<TreeItem>(now, ['properties']);
      const shown = isOther ? { before: same, now: { ...field, ...pick(same, pointingKeys) } } : { before, now };
      const differing = isOpen || isOther ? listValues(target, { ...shown, same, field }) : {};
      const changed = isKnown ? withoutRepeated(target, differing, { field, places, digest }) : differing;
      if (Object.keys(changed).length > 0) values.set(field.id, changed);
      const below = { names: getName(field) ? [...names, getName(field)] : names, above: [...above, way] };
      return {
        ...pick(content, ['type', 'childType', 'mode', 'subtype', 'multipleTypes']),
        ...pick(field, [
          'id',
          'name',
          'code',
          'arrayItem',
          'enum',
          'isPatternField',
          'sampleName',
          'choice',
          'subschema',
        ]),
        _fallbackType: 'told',
        // What is a list now has lost none of its fields.
        ...(isOpen &&
          now.properties && { properties: before.type === now.type ? compare(before, now, below) : now.properties }),
      } as Field;
    });
    const lost = [...known.values()].flat();
    const place = isKnown ? places.get(other.id) : undefined;
    const hasSaid = (field: Field): boolean =>
      place === undefined ||
      digest.own.has(joinPlace(`${place}/${getFieldKey(field, 'technical').toLowerCase()}`, 'type'));
    lostNames.push(
      ...lost.flatMap((field) => (nameOf(field) && hasSaid(field) ? [...names, nameOf(field)].join('.') : [])),
    );
    return fields;
  };
  const fields = compare(told.item, read.item, { names: [getName(read.item)], above: [] });
  return { fields, values, lostNames };
};

const open = ({ file }: Told, field: Field): TreeItem => (isReference(field) ? getShownDefinition(file, field) : field);

/**
 * The paths of references in the read object to schemas that the model would not share with these places. What the file
 * says of them is said of each place, and noted there.
 */
export const listUnshared = (
  { told, read }: { readonly told: Told; readonly read: Told },
  isSame: Known['isSame'],
): readonly IdPath[] => {
  const list = (own: TreeItem, other: TreeItem, path: IdPath): readonly IdPath[] => {
    const known = Map.groupBy(own.properties ?? [], keyOf);
    return (other.properties ?? []).flatMap((field): readonly IdPath[] => {
      const same = known.get(keyOf(field))?.shift();
      const before = same && open(told, same);
      if (!before?.properties) return [];
      const way = [...path, field.id];
      if (!isReference(field)) return list(before, field, way);
      const now = open(read, field);
      return isReference(now) || isSame(before, now) ? [] : [way];
    });
  };
  const isEntity = indexById(read.file.collections).has(read.item.id);
  return list(
    told.item,
    read.item,
    isEntity ? [read.item.id] : [read.file.id, read.file.definitions?.id ?? '', read.item.id],
  );
};

interface Known {
  /** What the file has said of the object before. */
  readonly digest: ObjectDigest;
  /** Where the file has the fields, which have the names of the model by now. */
  readonly places: Places;
  /** Whether a definition that the model would write itself, and one that was read, are the same one of the model. */
  readonly isSame: (told: TreeItem, read: TreeItem) => boolean;
}

/** What the file has said before is no news, whatever a person has made of it. */
const withoutRepeated = (
  target: TargetConfigs,
  values: object,
  { field, places, digest }: Pick<Known, 'digest' | 'places'> & { readonly field: Field },
): object => {
  const place = places.get(field.id);
  if (place === undefined) return values;
  const ofType = getTypeKeywords(target, field);
  const isTypeSaid = digest.hasSaid({ place: joinPlace(place, 'type'), value: describeType(target, field) });
  const isRepeated = ([keyword, value]: [string, unknown]): boolean => {
    const at = joinPlace(place, keyword);
    if (ofType.includes(keyword)) return isTypeSaid;
    return isSilent(keyword, value)
      ? !digest.own.has(at)
      : digest.hasSaid({ place: at, value: withoutIds(value, places) });
  };
  return Object.fromEntries(Object.entries(values).filter((entry) => !isRepeated(entry)));
};

interface Way {
  readonly names: readonly string[];
  readonly above: readonly string[];
}

/** Alternatives are discriminators, which have names of their own. */
const nameOf = (field: Field): string => getName(field) || (textOf(field.displayName) ?? '');

const keyOf = (field: Field): string => {
  if (field.subschema) return `kind ${nameOf(field)}`;
  if (field.isPatternField) return 'pattern';
  return field.arrayItem ? 'item' : getFieldKey(field, 'technical');
};

const listValues = (
  target: TargetConfigs,
  {
    before,
    now,
    same,
    field,
  }: { readonly before: TreeItem; readonly now: TreeItem; readonly same: Field; readonly field: Field },
): object => {
  const places = new Map<Id, string>();
  const ofType = [before, now].flatMap((item) => getTypeKeywords(target, item));
  // What is required is said by the reference, and the rest by its definition.
  const [old, current] = [
    { ...before, ...omit<object>(same, ['type']) },
    { ...now, ...omit<object>(field, ['type']) },
  ];
  const changed = Object.keys({ ...old, ...current }).filter((keyword) => {
    const [one, other] = [old, current].map((item) => getProperty(item, keyword));
    const isOther = !isEqual(withoutIds(one, places), withoutIds(other, places));
    return (
      isOther &&
      !ofType.includes(keyword) &&
      isStated(keyword, current) &&
      !(isSilent(keyword, one) && isSilent(keyword, other))
    );
  });
  const isTyped = !isEqual(describeType(target, before), describeType(target, now));
  return {
    ...Object.fromEntries(changed.map((keyword) => [keyword, getProperty(current, keyword)])),
    ...(isTyped && pick(now, getTypeKeywords(target, now))),
  };
};
