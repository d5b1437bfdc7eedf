import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getDefinitionByReference } from '../navigation.ts';
import { resolveEntityReferenceDiff } from './polyglot.ts';

// A definition may itself be a reference to another one, and so on.

/** The item itself, or the definition that it finally shows through any number of references. */
export const getShownDefinition = (model: Model, item: TreeItem): TreeItem =>
  getReferenceChain(item, (reference) => getDefinitionByReference(reference, model, 'shown')).at(-1) ?? item;

/**
 * The item that holds the fields which a definition shows, and the ids that lead there, beginning with the
 * definition's.
 */
export const getFieldHolder = (
  model: Model,
  definition: TreeItem,
): { readonly holder: TreeItem; readonly ids: IdPath } => {
  const chain = getReferenceChain(definition, (reference) => resolveEntityReferenceDiff({ model, reference }));

  return { holder: chain.at(-1) ?? definition, ids: chain.map(({ id }) => id) };
};

/**
 * The item, its definition, the definition of that, and so on. In a damaged file, these may lead back to themselves.
 */
export const getReferenceChain = (
  first: TreeItem,
  getDefinition: (reference: TreeItem) => TreeItem | undefined,
): readonly TreeItem[] => {
  const passed = new Map<Id, TreeItem>();
  for (let item: TreeItem | undefined = first; item && !passed.has(item.id);) {
    passed.set(item.id, item);
    item = item.type === 'reference' ? getDefinition(item) : undefined;
  }
  return [...passed.values()];
};
