import type { Definition, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { resolveDiffOfTree } from '../../model/referenceDiff.ts';
import { getDefinitionByReference, isReference } from '../../modelling/navigation.ts';
import { resolveVodaravoReferenceByDefinition } from '../../modelling/references/polyglot.ts';
import { memoizeWith } from '../../common/memoize.ts';

interface Surroundings {
  readonly model: Model;
  /** The entity in question. It may be another than the model has: sorted, filtered, or from a polyglot model. */
  readonly root: TreeItem;
}

/** What a reference stands for. The same object each time, by which walks know a definition that they are inside of. */
export const findDefinition = (reference: TreeItem, { model, root }: Surroundings): TreeItem | undefined => {
  const [, , ...path] = reference.refType === 'internal' ? (reference.refIdPath ?? []) : [];
  const follow = (item: TreeItem | undefined, id: string) => indexById(item?.properties).get(id);
  const own = path.length > 0 ? path.reduce<TreeItem | undefined>(follow, root.definitions) : undefined;
  if (own) return own;

  const differs = reference.refType === 'vodaravo' || differsFromFile(reference);
  return differs ? findWithDifferences(reference, model) : getDefinitionByReference(reference, model);
};

/** Fields were added, changed or removed below a reference to another file: no `$ref` can say that. */
export const differsFromFile = ({ refType, referenceDiff }: TreeItem): boolean =>
  refType === 'external' && referenceDiff !== undefined;

const findWithDifferences = memoizeWith((reference: TreeItem, model: Model): Definition | undefined => {
  const definition = getDefinitionByReference(reference, model);

  return definition && resolveDiffOfTree(definition, reference.referenceDiff);
});

/** An entity with its content, also when that comes from a polyglot model. */
export const resolveEntity = (entity: TreeItem, model: Model): TreeItem => {
  const definition = isReference(entity) ? getDefinitionByReference(entity, model) : undefined;
  const resolved = definition ? resolveVodaravoReferenceByDefinition(entity, definition) : entity;

  return resolved.type === 'array' || resolved.type === 'object' ? resolved : { ...resolved, type: 'object' };
};
