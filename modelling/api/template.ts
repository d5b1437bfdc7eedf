/*
 * Takes an ordinary model apart as an API template, judges whether its parts hang together, and
 * points references at another definition. The parts are found by name alone, and the validation
 * builds on the same search, so both see the same buckets, collections and definition. Its answer
 * is the key of the first condition that fails. Redirection works on one item at a time and
 * returns new objects, so the template itself stays unchanged.
 */
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { mapProperties } from '../../model/treeWalks.ts';
import type { TextKey } from '../../config/texts/getText.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { isReference } from '../navigation.ts';
import { findAllReferences } from '../references/allReferences.ts';
import { getNonStructureDefinitionsWithPath } from '../references/definitions.ts';
import { findSourceDefinitions } from '../references/definitionSources.ts';

/** The parts of a template that are repeated for each entity of the API. */
export interface TemplateData {
  readonly buckets: readonly Container[];
  readonly collections: readonly Entity[];
  /** The definition that is replaced by each entity's schema. */
  readonly definition: Field | undefined;
}

export const getTemplateData = ({ target, model }: ModelOfTarget): TemplateData => {
  // Case is ignored and the word may stand anywhere, so "/Entities/{id}" matches too. A bucket
  // without a name never does.
  const buckets = (model.buckets ?? []).filter(({ name = '' }) => name.toLowerCase().includes('entities'));
  const ids = new Set<Id | undefined>(buckets.map(({ id }) => id));

  return {
    buckets,
    collections: (model.collections ?? []).filter(({ bucketId }) => ids.has(bucketId)),
    definition: findSourceDefinitions(target, model.definitions?.properties ?? []).find(
      ({ name = '' }) => name.toLowerCase() === 'entity',
    ),
  };
};

/** The reason why a model can't be used as a template, if there is one. */
export const validateTemplate = (template: ModelOfTarget): TextKey | undefined => {
  const { buckets, collections, definition } = getTemplateData(template);
  if (!definition) return 'MODAL_WINDOW___ERROR_API_SCHEMA_TEMPLATE_IS_NOT_VALID_SCHEMA';
  if (buckets.length === 0) return 'MODAL_WINDOW___ERROR_API_SCHEMA_TEMPLATE_IS_NOT_VALID_PATH';

  // One reference is enough, and the definitions are searched only if no collection has it.
  const isUsed =
    collections.some((entity) => refersTo(entity, definition.id)) ||
    findAllDefinitionsWithReference(definition.id, template.model).length > 0;
  return isUsed ? undefined : 'MODAL_WINDOW___ERROR_API_SCHEMA_TEMPLATE_IS_NOT_VALID_REF';
};

/**
 * The definition itself is left out, so a reference to itself doesn't count as use.
 */
export const findAllDefinitionsWithReference = (
  definitionId: Id,
  { id, definitions }: Model,
): readonly { readonly definition: Field; readonly path: IdPath }[] =>
  getNonStructureDefinitionsWithPath(definitions?.properties)
    .filter(({ item }) => item.id !== definitionId && refersTo(item, definitionId))
    .map(({ item, path }) => ({ definition: item, path: [id, definitions?.id ?? '', ...path] }));

const refersTo = (item: TreeItem, definitionId: Id): boolean =>
  findAllReferences(item).some(({ reference }) => reference.ref === definitionId);

export interface Redirection {
  readonly entityDefinitionId: Id;
  /**
   * Its last id becomes the `ref` of each redirected field.
   */
  readonly targetDefinitionPath: IdPath;
  readonly targetDefinitionName: string;
  /** Replaces the word "entity" in names. Without it, the name of the definition is used. */
  readonly entityName?: string;
}

/** The item with references to another definition in place of those to the template's. */
export const updateReferences = <Item extends TreeItem>(item: Item, redirection: Redirection): Item => {
  const { entityDefinitionId, targetDefinitionPath: refIdPath, targetDefinitionName: name } = redirection;
  const redirect = (field: Field): Field => {
    if (!isReference(field) || field.ref !== entityDefinitionId) return field;

    // "#/definitions/entity" has three steps and becomes "#/definitions/Pet" for the name "Pet".
    // With two steps or fewer, `$ref` stays as it is.
    const steps = field.$ref?.split('/') ?? [];
    return {
      ...field,
      ...(field.name && { name: withEntityName(field.name, redirection.entityName ?? name) }),
      ...(steps.length > 2 && { $ref: steps.with(-1, name).join('/') }),
      ref: refIdPath.at(-1),
      refIdPath,
    };
  };
  // Only references among the properties are redirected; the item's own isn't.
  return item.properties ? { ...item, properties: mapProperties(item.properties, redirect) } : item;
};

/**
 * The replacement is a function, so that a "$&" in the name is taken literally. Plural and case
 * are not carried over: with "Pet", "/entities/{entityId}" becomes "/Pet/{PetId}".
 */
export const withEntityName = (text: string, name: string): string => text.replace(/entit(y|ies)/gi, () => name);
