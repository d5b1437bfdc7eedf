import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getDefinitionByReferenceWithoutReferenceDiffResolving } from '../../modelling/navigation.ts';
import { mapIdPaths } from '../../modelling/polyglot/mapIdPaths.ts';
import {
  resolveEntityReferenceDiff,
  resolveVodaravoReferenceByDefinition,
} from '../../modelling/references/polyglot.ts';
import { isVodaravoReference } from '../../modelling/references/referenceKinds.ts';

// An entity that derives from a polyglot model goes on doing so when an import meets it: the import works on what the
// entity shows, and the result becomes its differences.

/** Any other item comes back as it is. */
export const getShownContent = (model: Model, item: TreeItem): TreeItem => {
  const isDerived = isVodaravoReference(item) && indexById(model.collections).has(item.id);
  const definition = isDerived && getDefinitionByReferenceWithoutReferenceDiffResolving(item, model);
  if (!definition) return item;

  const { properties, definitions } = resolveEntityReferenceDiff({ model, reference: item }) ?? definition;
  const shown = resolveVodaravoReferenceByDefinition(item, definition);
  return { ...shown, properties, definitions };
};

/** Paths to the fields of a derived entity pass through its definition. Those of a file don't know that. */
export const leadThroughDefinitions = <Value>(model: Model, value: Value): Value => {
  if (!model.vodaravoDefinitions?.properties?.length) return value;

  const isObject = (id: Id): boolean => indexById(model.collections).has(id) || indexById(model.views).has(id);
  return mapIdPaths(value, (path): IdPath => {
    const [first = '', second] = path;
    const entity = indexById(model.collections).get(first);
    const ref = isVodaravoReference(entity) ? entity?.ref : undefined;
    return ref && second && second !== ref && !isObject(second) ? path.toSpliced(1, 0, ref) : path;
  });
};
