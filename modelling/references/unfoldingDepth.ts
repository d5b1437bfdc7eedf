import { memoize } from '../../common/memoize.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { getShownDefinition } from './chains.ts';

/**
 * Through how many definitions, this one included, a list may follow references and still be of a size to look at.
 * Thirty definitions that each refer twice to the next would unfold into billions of fields.
 */
export const getUnfoldingDepth = (model: Model, definition: TreeItem): number => {
  for (let depth = 1; depth < deepest; depth += 1) {
    const [size, deeper] = [countFields(model, definition, depth), countFields(model, definition, depth + 1)];
    if (deeper === size) return Infinity;
    if (deeper > alwaysShown && deeper > getMostFields(model)) return depth;
  }
  return deepest;
};

const alwaysShown = 50;
const deepest = 32;

/** Below one reference. Where a model has thousands of them, each gets less, or together they would be millions. */
const getMostFields = memoize(({ collections = [], definitions }: Model): number => {
  const references = [...collections, ...(definitions ? [definitions] : [])].reduce(
    (sum, item) => sum + countReferences(item),
    0,
  );
  return Math.min(1000, 200_000 / references);
});

const countReferences = memoize(({ properties = [] }: TreeItem): number =>
  properties.reduce((sum, field) => sum + (isReference(field) ? 1 : field.properties ? countReferences(field) : 0), 0),
);

const getCounts = memoize((_model: Model) => new Map<Id, number[]>());

const countFields = (model: Model, definition: TreeItem, depth: number): number => {
  const countBelow = ({ properties = [] }: TreeItem): number =>
    properties.reduce((sum, field) => {
      const inner = depth > 1 && isReference(field) ? getDefinitionByReference(field, model) : undefined;
      return sum + 1 + (inner ? countFields(model, inner, depth - 1) : countBelow(field));
    }, 0);
  const byDepth = getCounts(model).get(definition.id) ?? [];
  getCounts(model).set(definition.id, byDepth);

  return (byDepth[depth] ??= countBelow(getShownDefinition(model, definition)));
};
