import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { findDocumentPath, isMember } from '../../modelling/keys/documentPaths.ts';
import { type KeyRow, mapKeyRows } from '../../modelling/keys/keyLinks.ts';
import { nameLostPart } from '../../modelling/keys/lostParts.ts';
import { getDefinitionByReference, isReference } from '../../modelling/navigation.ts';

// A schema names the fields of keys and indexes; a model knows them by their ids.

/** The name of a key's field with those of the documents around it: "address.city". */
export const getKeyName = (model: Model, root: TreeItem, keyId: Id): string | undefined =>
  findDocumentPath(model, root, keyId)?.names.join('.');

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
  const findFormer = (name: string): Id | undefined => formerFields?.().byPath.get(name);
  const find = (name: string): Id | undefined => {
    const id = findFormer(name);
    if (id !== undefined && fields().ids.has(id)) return id;
    return fields().byPath.get(name) ?? (former ? undefined : fields().findAlone(name));
  };

  const change = (row: KeyRow | string): KeyRow | undefined => {
    const { name, ...rest }: KeyRow = typeof row === 'string' ? { name: row } : row;
    const { keyId } = rest;
    if (typeof name !== 'string') return rest;
    const isRenamed = former !== undefined && findFormer(name) !== keyId;
    if (keyId !== undefined && fields().ids.has(keyId) && !isRenamed) return rest;
    // An id that isn't in the entity came with a text from elsewhere.
    const found = find(name) ?? (isRenamed ? undefined : keyId);
    if (found !== undefined) return { ...rest, keyId: found };
    if (findFormer(name) === undefined) onUnknown(name);
    return nameLostPart(target, name);
  };
  return mapKeyRows({ target, item: entity, category: 'collection', change });
};

interface KeyFields {
  readonly ids: ReadonlySet<Id>;
  /** By "address.city". */
  readonly byPath: ReadonlyMap<string, Id>;
  /** By "city", where that can only mean one. Older files have nothing else. */
  readonly findAlone: (name: string) => Id | undefined;
}

const listKeyFields = (model: Model, entity: Entity): (() => KeyFields) => {
  let known: KeyFields | undefined;
  const list = (): KeyFields => {
    const places: { readonly id: Id; readonly path: string; readonly name: string }[] = [];
    const searched = new Set<TreeItem>();
    const own = { ...model, collections: [entity] };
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
    const byPath = new Map(named.toReversed().map(({ path, id }) => [path, id]));
    const byName = Map.groupBy(named, ({ name }) => name);
    const findAlone = (name: string): Id | undefined => {
      const [first, ...others] = byName.get(name) ?? [];
      return others.length === 0 ? first?.id : undefined;
    };
    return { ids: new Set(places.map(({ id }) => id)), byPath, findAlone };
  };
  return () => (known ??= list());
};
