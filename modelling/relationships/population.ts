import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import type { RelationshipLinks } from '../items/relationshipLinks.ts';
import { getPathOfMarkedField } from '../structure.ts';
import { relationshipsOf } from './relationshipsOf.ts';

/**
 * Creates a function that returns what the field at a path repeats of its relationships: a parent field lists them, a
 * child field names its parent.
 */
export const getRelationshipLinksOfFields = (
  model: Model,
  entityId: Id,
): ((path: IdPath) => RelationshipLinks | undefined) => {
  const linksByField = new Map<string, RelationshipLinks & { childRelationships?: Id[] }>();
  // Most fields have no relationships, and are recognised without joining their paths.
  const lastIds = new Set<Id | undefined>();
  const getLinks = (path: IdPath) => {
    const marked = getPathOfMarkedField(model, path);
    const key = marked.join();
    lastIds.add(marked.at(-1));
    const links = linksByField.get(key) ?? {};
    linksByField.set(key, links);
    return links;
  };

  for (const { id, level, relationshipType, parentCollection, ...ends } of relationshipsOf(model, entityId)) {
    if (level === 'entity') continue;

    const parentPaths = getFieldPaths(ends.parentField);
    for (const path of parentPaths) {
      // One key may be the parent of thousands of relationships.
      const children = path[0] === entityId ? (getLinks(path).childRelationships ??= []) : undefined;
      if (children?.at(-1) !== id) children?.push(id);
    }
    for (const [index, path] of getFieldPaths(ends.childField).entries()) {
      if (path[0] !== entityId) continue;
      Object.assign(getLinks(path), {
        relationshipType,
        parentRelationship: id,
        foreignCollection: parentCollection,
        foreignField: parentPaths[index] ?? [],
      });
    }
  }

  return (path) => (lastIds.has(path.at(-1)) ? linksByField.get(path.join()) : undefined);
};
