import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import type { EntityDraft, FieldDraft } from './draft.ts';

/** A field of an entity under the names that lead to it. */
export interface Named {
  readonly id: Id;
  readonly field: FieldDraft;
  /** The names on the way. Items of arrays and choices have none. */
  readonly names: readonly string[];
}

export interface Located extends Named {
  /** Begins with the entity's id. */
  readonly path: IdPath;
}

/** The fields at every depth with ids, so that paths can lead through them. */
export const withIds = (fields: readonly FieldDraft[]): readonly FieldDraft[] =>
  fields.map(({ id = getNewGuid(), children, choices, ...field }) => ({
    ...field,
    id,
    ...(children && { children: withIds(children) }),
    ...(choices && { choices: withIds(choices) }),
  }));

/**
 * The fields that relationships can refer to. A document that is only one of several types has no path before it is
 * built.
 */
export const locateFields = (entity: EntityDraft, definitions?: readonly FieldDraft[]): readonly Located[] =>
  listNamedFields(entity, definitions).flatMap(({ path, ...named }) => (path ? [{ ...named, path }] : []));

interface Found extends Named {
  readonly path: IdPath | undefined;
}

/** All named fields of an entity that has its ids, including those of the given definitions that it refers to. */
export const listNamedFields = (
  { id: entityId, fields }: EntityDraft,
  definitions: readonly FieldDraft[] = [],
): readonly Found[] => {
  const contents = new Map(definitions.map(({ id, children }) => [id, children]));
  const found: Found[] = [];
  let unfoldings = 0;
  const locate = (field: FieldDraft, above: Pick<Found, 'path' | 'names'>, passed: readonly Id[]): void => {
    const { id = '', name, children = [], choices = [], kind, definition } = field;
    const path = above.path && [...above.path, id];
    const own = { path, names: name === undefined ? above.names : [...above.names, name] };
    if (name !== undefined) found.push({ ...own, id, field });
    const around = kind === 'multiple' ? { ...own, path: undefined } : own;
    for (const child of children) locate(child, around, passed);
    for (const choice of choices) locate(choice, own, passed);

    const content = definition && contents.get(definition.id);
    if (!content || passed.includes(definition.id) || ++unfoldings > mostUnfoldings) return;

    const inside = { ...own, path: path && [...path, definition.id] };
    for (const child of content) locate(child, inside, [...passed, definition.id]);
  };

  for (const field of fields) locate(field, { path: [entityId], names: [] }, []);
  return found;
};

/** Limits definitions that each refer twice to the next, which would give billions of fields. */
const mostUnfoldings = 1000;

export const findByNames = <Field extends Named>(
  fields: readonly Field[],
  names: readonly string[],
): Field | undefined =>
  fields.find((field) => field.names.length === names.length && field.names.every((name, at) => name === names[at]));

/** Replaces some of the fields, at every depth. */
export const changeFields = (
  fields: readonly FieldDraft[],
  changes: ReadonlyMap<Id, readonly FieldDraft[]>,
): readonly FieldDraft[] =>
  fields
    .flatMap((field) => changes.get(field.id ?? '') ?? [field])
    .map((field) => (field.children ? { ...field, children: changeFields(field.children, changes) } : field));

/** Puts a field into documents named by the first parts of a dotted name: "meta.votes". */
export const nest = (dottedName: string, field: FieldDraft): FieldDraft => {
  const [own, ...above] = dottedName.split('.').toReversed();

  return above.reduce<FieldDraft>((below, name) => ({ name, kind: 'document', children: [below] }), {
    ...field,
    name: own,
  });
};

/** Documents with the same name are merged. Of other fields with the same name, the first stays. */
export const mergeByName = (fields: readonly FieldDraft[]): readonly FieldDraft[] =>
  [...Map.groupBy(fields, ({ name }) => name).values()].flatMap((same) =>
    same.slice(0, 1).map((first) => {
      const children = same.flatMap((field) => (field.kind === 'document' ? (field.children ?? []) : []));
      return first.kind === 'document' && same.length > 1 ? { ...first, children: mergeByName(children) } : first;
    }),
  );
