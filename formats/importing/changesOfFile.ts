import { isEqual } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, omit, pick } from '../../model/objects.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import { getFieldKey } from './findPartners.ts';
import { placeOf, type ObjectDigest } from '../reading/objectNotes.ts';
import {
  describeType,
  getTypeKeywords,
  isSilent,
  isStated,
  joinPlace,
  listPlaces,
  withoutIds,
  type Places,
} from './statements.ts';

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

/** Nothing if the two have other choices, which are no fields. */
export const listChangesOfFile = (
  target: TargetConfigs,
  { told, read }: { readonly told: Told; readonly read: Told },
  { digest, isShared }: Known,
): ChangesOfFile | undefined => {
  const places = listPlaces(read.item);
  const isKnown = digest.own.has(placeOf('name'));
  const values = new Map<Id, object>();
  const lostNames: string[] = [];
  let hasOtherChoices = false;
  const open = ({ file }: Told, field: Field): TreeItem =>
    isReference(field) ? getShownDefinition(file, field) : field;

  const compare = (own: TreeItem, other: TreeItem, { names, above }: Way): readonly Field[] => {
    const known = Map.groupBy(own.properties ?? [], keyOf);
    const fields = (other.properties ?? []).map((field): Field => {
      const same = known.get(keyOf(field))?.shift();
      if (!same && field.choice) hasOtherChoices = true;
      if (!same) return field;
      const [before, now] = [open(told, same), open(read, field)];
      const way = `${before.id} ${now.id}`;
      // The model has this definition, too, and it is compared by itself.
      const isOther = before !== same && isShared(before);
      const isOpen = !isOther && !above.includes(way) && !isReference(before) && !isReference(now);
      const content = isOpen ? now : omit<TreeItem>(now, ['properties']);
      const shown = isOther ? { before: same, now: field } : { before, now };
      const differing = isOpen || isOther ? listValues(target, { ...shown, same, field }) : {};
      const changed = isKnown ? withoutRepeated(target, differing, { field, places, digest }) : differing;
      if (Object.keys(changed).length > 0) values.set(field.id, changed);
      const below = { names: getName(field) ? [...names, getName(field)] : names, above: [...above, way] };
      return {
        ...pick(content, ['type', 'childType', 'mode', 'subtype', 'multipleTypes']),
        ...pick(field, ['id', 'name', 'code', 'arrayItem', 'isPatternField', 'sampleName', 'choice', 'subschema']),
        _fallbackType: 'told',
        ...(isOpen && now.properties && { properties: compare(before, now, below) }),
      } as Field;
    });
    const lost = [...known.values()].flat();
    if (lost.some(({ choice }) => choice)) hasOtherChoices = true;
    const place = isKnown ? places.get(other.id) : undefined;
    const hasSaid = (field: Field): boolean =>
      place === undefined || digest.own.has(joinPlace(`${place}/${keyOf(field).toLowerCase()}`, 'type'));
    lostNames.push(
      ...lost.flatMap((field) => (getName(field) && hasSaid(field) ? [...names, getName(field)].join('.') : [])),
    );
    return fields;
  };
  const fields = compare(told.item, read.item, { names: [getName(read.item)], above: [] });
  return hasOtherChoices ? undefined : { fields, values, lostNames };
};

interface Known {
  /** What the file has said of the object before. */
  readonly digest: ObjectDigest;
  /** Whether the model has a definition that it would write itself. */
  readonly isShared: (definition: TreeItem) => boolean;
}

/** What the file has said before is no news, whatever a person has made of it. */
const withoutRepeated = (
  target: TargetConfigs,
  values: object,
  { field, places, digest }: Pick<Known, 'digest'> & { readonly field: Field; readonly places: Places },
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

/**
 * Whether a file tells all that an object of the model is made of. Then it is compared as any other, and with what it has
 * said before.
 */
export const isWhollyTold = (own: Told, told: Told): boolean => isEqual(listShapes(own), listShapes(told));

/** The choices and patterns below an item and in its definitions, and whether any of these contains itself. */
const listShapes = ({ item, file }: Told): readonly string[] => {
  const shapes = new Set<string>();
  const passed = new Set<Id>();
  const visit = (each: TreeItem, name: string, above: readonly Id[]): void => {
    if (above.includes(each.id)) shapes.add('contains itself');
    if (passed.has(each.id)) return;
    passed.add(each.id);
    for (const field of each.properties ?? []) {
      if (field.choice) shapes.add(`${name} ${field.choice}`);
      if (field.isPatternField) shapes.add(`${name} ${field.name}`);
      const shown = isReference(field) ? getShownDefinition(file, field) : field;
      visit(shown, getName(field) || name, [...above, each.id]);
    }
  };
  visit(item, '', []);
  return [...shapes].toSorted();
};

interface Way {
  readonly names: readonly string[];
  readonly above: readonly string[];
}

const keyOf = (field: Field): string => (field.arrayItem ? 'item' : getFieldKey(field, 'technical'));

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
