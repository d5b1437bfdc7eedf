import { memoize } from '../../common/memoize.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { getShownDefinition } from './chains.ts';

/**
 * The number of nested definitions, this one included, that a list can show without becoming too long. Thirty
 * definitions that each refer twice to the next would become billions of fields.
 */
export const getUnfoldingDepth = (
  model: Model,
  definition: TreeItem,
  mostFields: number = getMostFields(model),
): number => {
  for (let depth = 1; depth < deepest; depth += 1) {
    const size = countFields(model, definition, depth);
    const deeper = countFields(model, definition, depth + 1);
    if (deeper === size) return Infinity;
    if (deeper > alwaysShown && deeper > mostFields) return depth;
  }
  return deepest;
};

const alwaysShown = 50;
const deepest = 32;

/**
 * The number of fields that a list shows below one reference. The more references a model has, the fewer fields each
 * may show. The number is a power of two, so that hardly any edit changes it for all references.
 */
export const getMostFields = memoize(({ collections = [], definitions }: Model): number => {
  const references = [...collections, ...(definitions ? [definitions] : [])].reduce(
    (sum, item) => sum + countReferences(item),
    0,
  );
  return Math.min(1000, 2 ** Math.round(Math.log2(200_000 / references)));
});

/** Only remembered for whole items: remembering each field would cost more than counting it. */
const countReferences = memoize((item: TreeItem): number => countReferencesBelow(item));

const countReferencesBelow = ({ properties = [], definitions }: TreeItem): number =>
  properties.reduce(
    (sum, field) => sum + (isReference(field) ? 1 : countReferencesBelow(field)),
    definitions ? countReferencesBelow(definitions) : 0,
  );

interface Counted {
  /** The number of the item's own fields. References count as one each. */
  readonly own: number;
  /** The definitions that its references lead to, once for each reference. */
  readonly inner: readonly TreeItem[];
  /** The number of fields shown at each depth. */
  readonly sums: number[];
}

const getCounts = memoize((_model: Model) => new Map<Id, Counted>());

const countFields = (model: Model, definition: TreeItem, depth: number): number => {
  const known = getCounts(model).get(definition.id) ?? countOwn(model, definition);
  getCounts(model).set(definition.id, known);
  const { own, inner, sums } = known;

  return (sums[depth] ??=
    depth > 1 ? inner.reduce((sum, each) => sum + countFields(model, each, depth - 1), own) : own);
};

const countOwn = (model: Model, definition: TreeItem): Counted => {
  const inner: TreeItem[] = [];
  const countBelow = ({ properties = [] }: TreeItem): number =>
    properties.reduce((sum, field) => {
      const next = isReference(field) ? getDefinitionByReference(field, model, 'shown') : undefined;
      if (next) inner.push(next);
      return sum + 1 + (next ? 0 : countBelow(field));
    }, 0);
  return { own: countBelow(getShownDefinition(model, definition)), inner, sums: [] };
};
