import type { TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick } from '../../model/objects.ts';
import { referenceOnlyKeys } from '../../model/propertyRoles.ts';
import { findFieldById } from '../../modelling/fieldIndex.ts';
import { getDefinitionByReference } from '../../modelling/navigation.ts';
import { getOriginId, originKeys } from '../../modelling/polyglot/links.ts';
import { resolveEntityReferenceDiff, resolvePolyglotReference } from '../../modelling/references/polyglot.ts';
import { isReferenceToPolyglot } from '../../modelling/references/referenceKinds.ts';

// Entities and definitions that derive from a polyglot model stay derived when an import changes them: the import works
// on the content that they show, and the result becomes their differences.

/** The content of an item that derives from a polyglot model. Any other item is returned as it is. */
export const getShownContent = (model: Model, item: TreeItem): TreeItem => {
  const isWhole = indexById(model.collections).has(item.id) || indexById(model.definitions?.properties).has(item.id);
  const isDerived = isReferenceToPolyglot(item) && isWhole;
  const definition = isDerived && getDefinitionByReference(item, model, 'stored');
  if (!definition) return item;

  const { properties, definitions } = resolveEntityReferenceDiff({ model, reference: item }) ?? definition;
  const shown = resolvePolyglotReference(item, definition);
  return { ...shown, properties, definitions };
};

/**
 * The item with the mark of the polyglot object that the existing one derives from. Containers, views and relationships
 * have their own content, and only name that object.
 */
export const withOriginOf = <Item extends object>(existing: object | undefined, item: Item): Item =>
  existing && getOriginId(existing as TreeItem) ? { ...item, ...pick(existing, originKeys) } : item;

/**
 * Restores references to polyglot definitions that now lead through one of the model's own definitions. That isn't a
 * difference.
 */
export const restorePolyglotReferences = (model: Model, shown: TreeItem, content: TreeItem): TreeItem =>
  mapFieldsBelow(content, (field) => {
    const before = field.refType === 'model' && findFieldById(shown, field.id);
    const definition = indexById(model.definitions?.properties).get(field.ref ?? '');
    return before &&
      isReferenceToPolyglot(before) &&
      isReferenceToPolyglot(definition) &&
      definition?.ref === before.ref
      ? { ...omit(field, referenceOnlyKeys), ...pick(before, referenceOnlyKeys) }
      : field;
  });
