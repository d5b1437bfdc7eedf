import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { getParentPath } from '../../modelling/edits/fieldTree.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { findKeyInDocument, isMember } from '../../modelling/keys/documentPaths.ts';
import { type KeyRow, mapKeyRows } from '../../modelling/keys/keyLinks.ts';
import { nameLostPart } from '../../modelling/keys/lostParts.ts';
import { getDefinitionByReference, getItemByPath, isReference, isThere } from '../../modelling/navigation.ts';

// A schema names the fields of keys and indexes; a model knows them by their ids.

/** The name of a key's field with those of the documents around it: "address.city". */
export const getKeyName = (model: Model, root: TreeItem, row: KeyRow): string | undefined =>
  findKeyInDocument(model, root, row)?.names.join('.');

interface NamedKeys {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly entity: Entity;
  /** The entity before a person edited its schema. Keys may still have the names from there. */
  readonly former?: Entity | undefined;
  readonly onUnknown: (name: string) => void;
}

/** Gives the keys and indexes of an entity that was read from a schema the ids of their fields. */
export const setKeysToIds = ({ target, model, entity, former, onUnknown }: NamedKeys): Entity => {
  const fields = listKeyFields(model, entity);
  const formerFields = former && listKeyFields(model, former);
  const find = (name: string, before: NamedField | undefined): NamedField | undefined => {
    if (before && fields().has(before)) return before;
    return fields().find(name) ?? (former ? undefined : fields().findAlone(name));
  };

  const change = (row: KeyRow | string): KeyRow | undefined => {
    const { name, ...rest }: KeyRow = typeof row === 'string' ? { name: row } : row;
    const { keyId } = rest;
    if (typeof name !== 'string') return rest;
    const before = formerFields?.().find(name);
    const found = find(name, before);
    const isRenamed = former !== undefined && before?.keyId !== keyId;
    const isMeant = !isRenamed && !before?.path;
    if (keyId !== undefined && isMeant && found?.keyId !== keyId && fields().has({ keyId })) return rest;
    // An id that isn't in the entity came with a text from elsewhere.
    const named = found ?? (isMeant && keyId !== undefined ? { keyId } : undefined);
    if (named) return { ...omit(rest, ['path']), ...named };
    if (!before) onUnknown(name);
    return nameLostPart(target, name);
  };
  return mapKeyRows({ target, item: entity, category: 'collection', change });
};

/** A field, and the path to it where its id means another use of the same definition. */
interface NamedField {
  readonly keyId: Id;
  readonly path?: IdPath;
}

interface KeyFields {
  readonly has: (field: NamedField) => boolean;
  /** By "address.city". */
  readonly find: (name: string) => NamedField | undefined;
  /** By "city", where that can only mean one. Older files have nothing else. */
  readonly findAlone: (name: string) => NamedField | undefined;
}

const listKeyFields = (model: Model, entity: Entity): (() => KeyFields) => {
  let known: KeyFields | undefined;
  const own = { ...model, collections: [entity] };
  const list = (): KeyFields => {
    const places: { readonly id: Id; readonly path: string; readonly name: string }[] = [];
    const searched = new Set<TreeItem>();
    const visit = (item: TreeItem, above: readonly string[]): void => {
      const holder = isReference(item) ? getDefinitionByReference(item, own, 'shown') : item;
      // Definitions may contain themselves.
      if (!holder || searched.has(holder)) return;
      searched.add(holder);
      for (const field of holder.properties ?? []) {
        const name = getNameInDatabase(field);
        const names = isMember(field) ? [...above, name] : above;
        places.push({ id: field.id, path: names.join('.'), name: isMember(field) ? name : '' });
        visit(field, names);
      }
    };
    visit(entity, []);

    const named = places.filter(({ name }) => name);
    const ids = new Set(places.map(({ id }) => id));
    const byPath = new Map(named.toReversed().map(({ path, id }) => [path, { keyId: id }]));
    const byName = Map.groupBy(named, ({ name }) => name);
    return {
      has: ({ keyId, path }) => (path ? isThere(own, path) : ids.has(keyId)),
      find: (name) => byPath.get(name) ?? findOtherUse(own, [entity.id], name),
      findAlone: (name) => {
        const [first, ...others] = byName.get(name) ?? [];
        return first && others.length === 0 ? { keyId: first.id } : undefined;
      },
    };
  };
  return () => (known ??= list());
};

/** Only follows the names: definitions that use each other have more paths than can be listed. */
const findOtherUse = (model: Model, path: IdPath, name: string, passed: readonly Id[] = []): NamedField | undefined => {
  const above = getParentPath(model, path);
  const holder = getItemByPath(model, above);
  if (!holder || passed.includes(holder.id)) return undefined;

  for (const field of holder.properties ?? []) {
    const place = [...above, field.id];
    const own = getNameInDatabase(field);
    if (isMember(field) && own === name) return { keyId: field.id, path: place };
    const isAbove = isMember(field) && name.startsWith(`${own}.`);
    const found = isAbove
      ? findOtherUse(model, place, name.slice(own.length + 1))
      : isMember(field)
        ? undefined
        : findOtherUse(model, place, name, [...passed, holder.id]);
    if (found) return found;
  }
  return undefined;
};
