import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import type { EntityDraft, FieldDraft } from './draft.ts';

/** A named field of an entity, with the ways to it. */
export interface Located {
  readonly id: Id;
  readonly field: FieldDraft;
  /** Begins with the entity's id. */
  readonly path: IdPath;
  /** Items of arrays and choices have no names, so they don't stand here. */
  readonly names: readonly string[];
}

/** The fields with an id on each, at every depth, so that paths can lead through them. */
export const withIds = (fields: readonly FieldDraft[]): readonly FieldDraft[] =>
  fields.map(({ id = getNewGuid(), children, ...field }) => ({
    ...field,
    id,
    ...(children && { children: withIds(children) }),
  }));

/** All named fields of an entity that has its ids. */
export const locateFields = ({ id: entityId, fields }: EntityDraft): readonly Located[] => {
  const locate = (field: FieldDraft, above: Pick<Located, 'path' | 'names'>): readonly Located[] => {
    const { id = '', name, children = [], kind } = field;
    const own = {
      id,
      field,
      path: [...above.path, id],
      names: name === undefined ? above.names : [...above.names, name],
    };
    const below = kind === 'multiple' ? [] : children.flatMap((child) => locate(child, own));
    return name === undefined ? below : [own, ...below];
  };

  return fields.flatMap((field) => locate(field, { path: [entityId], names: [] }));
};

export const findByNames = (fields: readonly Located[], names: readonly string[]): Located | undefined =>
  fields.find((field) => field.names.length === names.length && field.names.every((name, at) => name === names[at]));

/** The fields with others in the place of some, at every depth. */
export const changeFields = (
  fields: readonly FieldDraft[],
  changes: ReadonlyMap<Id, readonly FieldDraft[]>,
): readonly FieldDraft[] =>
  fields
    .flatMap((field) => changes.get(field.id ?? '') ?? [field])
    .map((field) => (field.children ? { ...field, children: changeFields(field.children, changes) } : field));
