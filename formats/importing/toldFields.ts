import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit, textOf } from '../../model/objects.ts';
import { referenceOnlyKeys } from '../../model/propertyRoles.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import { type ObjectDigest, placeOf } from '../reading/objectNotes.ts';
import { getFieldKey } from './findPartners.ts';
import { listNamed } from './namesOfModel.ts';
import type { PartnerSearch } from './partnersInPlace.ts';
import { getPlaceKey, joinPlace, type Places } from './statements.ts';

// A Mongoose file has no words for alternatives, whole numbers or a schema that contains itself. So it is compared with
// the file that the model itself would give, and only what differs goes into the model, to the places of these fields.

/** An object with the file that it stands in. */
export interface Told {
  readonly item: TreeItem;
  readonly file: Model;
}

export interface ToldFields {
  /** What the model itself says of a read field, by the id of that: as a reference, if it is one, and in place. */
  readonly toldOf: ReadonlyMap<Id, { readonly reference: Field; readonly content: Field }>;
  /** The fields that the file has lost. */
  readonly lostNames: readonly string[];
}

/** Pairs what was read with what the model itself would say. */
export const pairWithTold = (
  { told, read }: { readonly told: Told; readonly read: Told },
  { digest, places, movedFields, isSame }: Known & Pick<PartnerSearch, 'movedFields'>,
): ToldFields => {
  const toldOf = new Map<Id, { readonly reference: Field; readonly content: Field }>();
  const lostNames: string[] = [];
  const readNames = new Set<string>();
  const moved = new Map([...(movedFields ?? [])].map(([id, { names }]) => [id, findByNames(told, names)]));
  const met = new Set([...moved.values()].flat());
  const compare = (own: TreeItem, other: TreeItem, { names, above }: Way): void => {
    const known = Map.groupBy(own.properties ?? [], keyOf);
    for (const field of other.properties ?? []) {
      readNames.add([...names, getName(field)].join('.'));
      const same = moved.has(field.id) ? moved.get(field.id)?.at(-1) : known.get(keyOf(field))?.shift();
      if (!same) continue;
      const [before, now] = [open(told, same), open(read, field)];
      const way = `${before.id} ${now.id}`;
      const isShared = before !== same && now !== field && isSame(before, now);
      // What is required is said by the reference, and the rest by its definition.
      const content = { ...before, ...omit<TreeItem>(same, ['type', ...referenceOnlyKeys]) } as Field;
      toldOf.set(field.id, { reference: same, content });
      // The model has this definition, too, and it is compared by itself. What is a list now has lost none of its fields.
      if (isShared || above.includes(way) || before.type !== now.type) continue;
      compare(before, now, { names: getName(field) ? [...names, getName(field)] : names, above: [...above, way] });
    }
    const place = digest.own.has(placeOf('name')) ? places.get(other.id) : undefined;
    const left = new Set(other.properties?.map(({ id }) => moved.has(id) && places.get(id)));
    const isLost = (field: Field): boolean => {
      const at = `${place}/${getPlaceKey(field)}`;
      return place === undefined ? !met.has(field) : digest.own.has(joinPlace(at, 'type')) && !left.has(at);
    };
    const lost = [...known.values()].flat().filter((field) => nameOf(field) && isLost(field));
    lostNames.push(...lost.map((field) => [...names, nameOf(field)].join('.')));
  };
  compare(told.item, read.item, { names: [getName(read.item)], above: [] });
  // A field may have moved out of an alternative.
  return { toldOf, lostNames: without(lostNames, (name) => readNames.has(name)) };
};

/** The fields on the way to one that people have put elsewhere, which is the last. */
const findByNames = ({ item, file }: Told, [name, ...names]: readonly string[]): readonly Field[] => {
  const field = name === undefined ? undefined : listNamed(file, item).find((each) => getName(each) === name);
  const below = field ? findByNames({ item: field, file }, names) : [];
  return field && below.length === names.length ? [field, ...below] : [];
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
