import { memoize, memoizeWith } from '../../common/memoize.ts';
import type { Definition, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { definitionOnlyKeys, placeKeys, shownThroughKeys } from '../../model/propertyRoles.ts';
import { resolveDiffOfTree } from '../../model/referenceDiff.ts';
import { getCompositeKeywords } from '../../modelling/keys/fieldKeys.ts';
import { getDefinitionByReference, isReference } from '../../modelling/navigation.ts';
import { isForeignReference, isReferenceToPolyglot } from '../../modelling/references/referenceKinds.ts';

/** An item, with the content of its definition in it where that stands in another model. */
export interface ShownItem {
  readonly item: TreeItem;
  /** Present when its content is in the item. */
  readonly definition?: Definition;
}

/**
 * What another model defines may be shown with differences. Opened, it is compared like the model's own content: a
 * person sees columns, and not how they are stored. Inside of a definition, only references that differ are opened:
 * others may lead round in a circle.
 */
export const isOpened = (item: TreeItem | undefined, isInDefinition: boolean): boolean =>
  item?.referenceDiff !== undefined || (!isInDefinition && isReferenceToPolyglot(item));

export const openReference = memoizeWith((item: TreeItem, model: Model): ShownItem => {
  const definition =
    isReference(item) && isForeignReference(item, model) ? getDefinitionByReference(item, model, 'stored') : undefined;
  if (!definition) return { item };

  const shown = omit(definition, listKeysOfFields(item, definition));
  const content = omit(resolveDiffOfTree(shown, item.referenceDiff), [...definitionOnlyKeys, ...placeKeys]);
  return {
    item: { ...content, ...omit(item, [...shownThroughKeys, 'properties', 'definitions']) },
    definition,
  };
});

/** An entity may stand for a definition that is a field. Some of what fields have means something else on an entity. */
export const listKeysOfFields = (item: TreeItem, definition: Definition): readonly string[] =>
  'collectionName' in item && (definition.definitionEntityType !== 'collection' || definition.type !== 'object')
    ? ['name', 'childType', 'required', 'primaryKey', 'compositeKey', ...getCompositeKeywords(definition)]
    : [];

export type ShownIndex = ReadonlyMap<Id, { readonly item: TreeItem; readonly parent?: TreeItem }>;

/**
 * The model's own entities, edges and definitions, and the fields in them. What others define may share ids, and counts
 * where an entity or a definition that was derived from it shows it.
 */
export const indexItems = memoize((model: Model): ShownIndex => {
  const { collections = [], graphConnections = [], definitions } = model;
  const index = new Map<Id, { readonly item: TreeItem; readonly parent?: TreeItem }>();
  const add = (item: TreeItem, parent?: TreeItem): void => {
    if (!index.has(item.id)) index.set(item.id, { item, ...(parent && { parent }) });
    for (const field of item.properties ?? []) add(field, item);
    if (item.definitions) add(item.definitions);
  };
  const open = (item: TreeItem): TreeItem => (isReferenceToPolyglot(item) ? openReference(item, model).item : item);
  for (const item of [...collections.map(open), ...graphConnections]) add(item);
  if (definitions) index.set(definitions.id, { item: definitions });
  for (const definition of definitions?.properties ?? []) add(open(definition), definitions);
  return index;
});
