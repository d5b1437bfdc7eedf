import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getDefinitionByReference } from '../navigation.ts';
import { resolveEntityReferenceDiff } from './polyglot.ts';

// A definition may itself be a reference to another one, and so on.

/** What an item is in the end, however many references lead there. */
export const getShownDefinition = (model: Model, item: TreeItem): TreeItem =>
  getReferenceChain(item, (reference) => getDefinitionByReference(reference, model)).at(-1) ?? item;

/** Who holds the fields that a definition shows, and the ids that lead there, its own first. */
export const getFieldHolder = (
  model: Model,
  definition: TreeItem,
): { readonly holder: TreeItem; readonly ids: IdPath } => {
  const chain = getReferenceChain(definition, (reference) => resolveEntityReferenceDiff({ model, reference }));

  return { holder: chain.at(-1) ?? definition, ids: chain.map(({ id }) => id) };
};

/** The item and all that it leads to. Those of a damaged file may lead back to themselves. */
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
