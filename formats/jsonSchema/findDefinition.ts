import type { TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getDefinitionByReference, isReference } from '../../modelling/navigation.ts';
import { resolveEntityReferenceDiff, resolvePolyglotReference } from '../../modelling/references/polyglot.ts';

interface Surroundings {
  readonly model: Model;
  /** The entity that has the reference. It may differ from the model's: sorted, filtered, or from a polyglot model. */
  readonly root: TreeItem;
}

/**
 * The definition that a reference means. It is the same object each time, by which a walk notices that it is inside of
 * that definition.
 */
export const findDefinition = (reference: TreeItem, { model, root }: Surroundings): TreeItem | undefined => {
  if (reference.referenceDiff) return resolveEntityReferenceDiff({ model, reference });

  const [, , ...path] = reference.refType === 'internal' ? (reference.refIdPath ?? []) : [];
  const findChild = (item: TreeItem | undefined, id: string) => indexById(item?.properties).get(id);
  const own = path.length > 0 ? path.reduce<TreeItem | undefined>(findChild, root.definitions) : undefined;

  return own ?? getDefinitionByReference(reference, model, 'shown');
};

/** An entity with its content, also when that comes from a polyglot model. */
export const resolveEntity = (entity: TreeItem, model: Model): TreeItem => {
  const definition = isReference(entity) ? getDefinitionByReference(entity, model, 'shown') : undefined;
  const resolved = definition ? resolvePolyglotReference(entity, definition) : entity;

  return resolved.type === 'array' || resolved.type === 'object' ? resolved : { ...resolved, type: 'object' };
};
