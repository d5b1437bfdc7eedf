/*
 * Follows references from fields to definitions, and turns that round to tell which entities and
 * edges depend on a definition. The reverse index runs the forward search once for each top-level
 * field, so an indirect use counts as well.
 */
import { memoize } from '../../common/memoize.ts';
import type { Definition, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { listObjects } from './delta.ts';
import { indexById } from '../../model/indexById.ts';
import { isReference } from '../../modelling/navigation.ts';
import { findAllReferences } from '../../modelling/references/allReferences.ts';

/** The definitions that an item's fields refer to, directly or through others. */
export const findUsedDefinitions = (model: Model, item: TreeItem): ReadonlySet<Definition> => {
  const used = new Set<Definition>();
  const definitions = indexDefinitions(model);
  if (definitions.size === 0) return used;

  const waiting = [item];
  // The loop also reaches definitions that are pushed while it runs, which is how indirect
  // references are followed.
  for (const each of waiting) {
    // A definition may itself be a reference.
    const references = [each, ...findAllReferences(each).map(({ reference }) => reference)].filter(isReference);
    for (const reference of references) {
      const definition = definitions.get(reference.refIdPath?.[2] ?? '');
      // Skipping known definitions ends cycles: with A referring to B and B to A, each is queued
      // once.
      if (!definition || used.has(definition)) continue;
      used.add(definition);
      waiting.push(definition);
    }
  }
  return used;
};

/** The entities and edges that use each definition, by its id, with the fields that do. */
export const indexUsers = memoize((model: Model): ReadonlyMap<Id, ReadonlyMap<Id, ReadonlySet<Id>>> => {
  const users = new Map<Id, Map<Id, Set<Id>>>();
  if (indexDefinitions(model).size === 0) return users;

  const owners: readonly TreeItem[] = [...(model.collections ?? []), ...(model.relationships ?? [])];
  for (const entity of owners) {
    for (const field of entity.properties ?? []) {
      // Passing one field at a time ties the result to that field: if it refers to A, and A to B,
      // its id is listed under both.
      for (const { id } of findUsedDefinitions(model, { id: entity.id, properties: [field] })) {
        const byEntity = users.get(id) ?? new Map<Id, Set<Id>>();
        users.set(id, byEntity.set(entity.id, (byEntity.get(entity.id) ?? new Set()).add(field.id)));
      }
    }
  }
  return users;
});

const indexDefinitions = (model: Model) =>
  indexById<Definition>(listObjects(model, 'definitions') as readonly Definition[]);
