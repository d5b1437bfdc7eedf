import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { getDefinitionByReference } from '../navigation.ts';
import { isExternalReference, isReferenceToPolyglot } from '../references/referenceKinds.ts';
import { getFieldSources, getModelSources, type FieldSource } from './sources.ts';

/**
 * The sources of an entity are those of all its fields, the newest of each field first. A field that refers to another
 * file has the sources of its definition.
 */
export const getEntitySources = (model: Model, entity: TreeItem): readonly FieldSource[] => {
  const visited = new Set<Id>();
  const getContent = (item: TreeItem): TreeItem | undefined => {
    if (!isExternalReference(item) && !isReferenceToPolyglot(item)) return item;

    const definition = getDefinitionByReference(item, model, 'shown');
    return definition && !visited.has(definition.id) && visited.add(definition.id) ? definition : undefined;
  };
  const gather = (item: TreeItem): readonly FieldSource[] =>
    (getContent(item)?.properties ?? []).flatMap((field) => [...getFieldSources(field).toReversed(), ...gather(field)]);

  return gather(entity);
};

/** Whether the source of an entry was removed from the model. The entry stays until it is removed, too. */
export const isUnresolved = (model: Model, { lineageSourceGUID }: FieldSource): boolean =>
  Boolean(lineageSourceGUID) && !indexById(getModelSources(model)).has(lineageSourceGUID ?? '');

/** Removes such entries from a field, or from all fields of an entity. */
export const withoutUnresolvedSources = <Item extends TreeItem>(model: Model, item: Item): Item => {
  const clean = <Each extends TreeItem>(field: Each): Each => {
    const sources = getFieldSources(field).filter((source) => !isUnresolved(model, source));
    return sources.length < getFieldSources(field).length ? { ...field, sources } : field;
  };

  return 'collectionName' in item ? mapPropertiesWithDefinitions(item, clean) : clean(item);
};
