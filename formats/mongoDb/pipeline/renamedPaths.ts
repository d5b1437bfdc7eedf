import type { TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { isMember } from '../../../modelling/keys/documentPaths.ts';
import { getDefinitionByReference, getItemByPath, isReference } from '../../../modelling/navigation.ts';

/** A model, and the same before an edit of it. */
export interface Renaming {
  readonly model: Model;
  readonly before: FormerModel;
}

/** A side of a merge also has the version that both sides come from. */
export type FormerModel = Model & { readonly ancestor?: Model };

/** Paths of an entity, each mapped to nothing where the new one isn't the same for all documents. */
type RenamedPaths = ReadonlyMap<string, string | undefined>;

/**
 * The fields of an entity's documents: paths before an edit mapped to paths after it.
 * @param isMentioned whether a query has this name in it. Definitions are entered only then, since those that use each
 * other have endlessly many paths.
 */
export const getRenamedPaths = (
  renaming: Renaming,
  entityId: Id,
  isMentioned: (name: string) => boolean,
): RenamedPaths => comparePaths(renaming, entityId, isMentioned).paths;

interface ComparedPaths {
  readonly paths: RenamedPaths;
  /** The old paths under which the documents have nothing any more. */
  readonly lost: readonly string[];
}

export const comparePaths = (
  { model, before }: Renaming,
  entityId: Id,
  isMentioned: (name: string) => boolean,
): ComparedPaths => {
  const { places } = listPlaces(before, entityId, ({ path }) => isMentioned(getLastName(path)));
  const known = new Set(places.map(({ key }) => key));
  const { places: present } = listPlaces(model, entityId, ({ key }) => known.has(key));
  const now = new Map(present.map(({ key, path }) => [key, path]));
  // A field that has become part of a definition, or was one, is reached on another way.
  const byId = Map.groupBy(present, ({ key }) => getFieldId(key));
  const isEntered = ({ key, path }: Place): boolean => known.has(key) || isMentioned(getLastName(path));
  let copies: FindCopy | undefined;
  const findCopy: FindCopy = (place) => {
    if (!before.ancestor) return undefined;
    copies ??= pairCopies(
      present.filter(({ key }) => !known.has(key)),
      listPlaces(before.ancestor, entityId, isEntered).places,
    );
    return copies(place);
  };
  const find = (place: Place): string | undefined => {
    const [only, ...others] = byId.get(getFieldId(place.key)) ?? [];
    return now.get(place.key) ?? (others.length === 0 ? only?.path : undefined) ?? findCopy(place);
  };

  const paths = new Map<string, string | undefined>();
  const taken = new Set(now.values());
  const lost = new Set(places.flatMap(({ path }) => (taken.has(path) ? [] : path)));
  for (const place of places) {
    const { path } = place;
    const found = find(place);
    if (found !== undefined) lost.delete(path);
    const renamed = found ?? path;
    // The alternatives of a choice may have fields of the same name, and only one of them may have been renamed.
    paths.set(path, !paths.has(path) || paths.get(path) === renamed ? renamed : undefined);
  }
  return { paths, lost: [...lost] };
};

type FindCopy = (place: Place) => string | undefined;

/**
 * One side of a merge may write out a definition, or put one in the place of fields. These have other ids then, and the
 * names that both sides come from tell which of them are the same.
 */
const pairCopies = (others: readonly Place[], former: readonly Place[]): FindCopy => {
  const formerPaths = new Map(former.map(({ key, path }) => [key, path]));
  const getFormerPath = ({ key, path }: Place): string => formerPaths.get(key) ?? path;
  const paths = new Map(others.map((place) => [getFormerPath(place), place.path]));
  return (place) => paths.get(getFormerPath(place));
};

export const getLastName = (path: string): string => path.slice(path.lastIndexOf('.') + 1);

const getFieldId = (key: string): Id => key.slice(key.lastIndexOf('/') + 1);

interface Place {
  /** The field, and the references that lead to it: the same wherever the field stands in its entity. */
  readonly key: string;
  /** The names in the documents that lead to the field, with dots between them. */
  readonly path: string;
}

interface Places {
  readonly places: readonly Place[];
  /** The paths of documents that may have more than the model says. That of the entity itself is empty. */
  readonly open: ReadonlySet<string>;
}

/** @param isEntered whether to go on in the definition to which a reference leads */
export const listPlaces = (model: Model, entityId: Id, isEntered: (reference: Place) => boolean): Places => {
  const places: Place[] = [];
  const open = new Set<string>();
  const visit = (item: TreeItem | undefined, { path, names, uses }: Visit): void => {
    const definition = item && isReference(item) ? getDefinitionByReference(item, model, 'shown') : undefined;
    const isWhole = definition || (item && !isReference(item) && item['additionalProperties'] !== true);
    if (!isWhole || item?.properties?.some(({ isPatternField }) => isPatternField)) open.add(names.join('.'));
    if (definition) {
      // A definition may contain itself. No query goes round more than twice.
      if (path.filter((id) => id === definition.id).length > 1) return;
      const inside = [...path, definition.id];
      visit(getItemByPath(model, inside), { path: inside, names, uses: `${uses}${item?.id}/` });
      return;
    }
    for (const field of item?.properties ?? []) {
      if (field.isPatternField) continue;
      const isNamed = isMember(field);
      const inside = { path: [...path, field.id], names: isNamed ? [...names, getNameInDatabase(field)] : names, uses };
      const place = { key: uses + field.id, path: inside.names.join('.') };
      if (isNamed) places.push(place);
      if (!isReference(field) || !isNamed || isEntered(place)) visit(field, inside);
    }
  };
  visit(getItemByPath(model, [entityId]), { path: [entityId], names: [], uses: '' });
  return { places, open };
};

interface Visit {
  readonly path: IdPath;
  readonly names: readonly string[];
  readonly uses: string;
}
