import { pickBy } from '../../common/records.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick } from '../../model/objects.ts';
import {
  definitionOnlyKeys,
  nameKeys,
  placeKeys,
  referenceOnlyKeys,
  relationshipLinkKeys,
} from '../../model/propertyRoles.ts';
import { isGroup } from '../../model/referenceDiff.ts';
import { mapProperties } from '../../model/treeWalks.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { changeInReference, compareChildren } from '../edits/referenceDifferences.ts';
import { findFieldById } from '../fieldIndex.ts';
import { typeOf } from '../fieldTypes/fieldTypes.ts';
import { getDefinitionByReference } from '../navigation.ts';
import { getNotDuplicatedValues } from './differentValues.ts';
import { filterRedundantReferenceDiff } from './editDiff.ts';
import { getEditableState, isActiveForPolyglot } from './overridable.ts';
import { resolveEntityReferenceDiff } from './polyglot.ts';
import { isReferenceToPolyglot } from './referenceKinds.ts';

interface Generation extends ModelOfTarget {
  readonly reference: TreeItem;
  /** The new content. Fields have the ids that they have in the definition. */
  readonly content: TreeItem;
  /** Called with a sentence for the person when a value was ignored because it can't differ. */
  readonly onBlocked: (warning: string, fieldId: Id) => void;
}

/**
 * A polyglot reference after plain content was written over it, by an import for example. It stores the differences.
 */
export const generateReferenceDiff = (generation: Generation): TreeItem => {
  const { model, reference, content } = generation;
  if (!isReferenceToPolyglot(reference)) return withShownFields(model, reference, content);
  const definition = getDefinitionByReference(reference, model, 'stored');
  const shown = resolveEntityReferenceDiff({ model, reference });
  if (!definition || !shown) return content;

  const properties = mapProperties(content.properties, (field) => {
    const before = findFieldById(definition, field.id) && findFieldById(shown, field.id);
    return before ? filterBlockedProperties(generation, { before, field }) : field;
  });
  const held = pick(content, Object.keys(omit(reference, keysOfReference)));
  return withDifferencesOf({ ...reference, ...held }, { content: { ...content, properties }, definition });
};

/** An entity that stands for another definition has all that isn't a field itself. */
const withShownFields = (model: Model, reference: TreeItem, content: TreeItem): TreeItem => {
  const entity = { ...omit<TreeItem>(content, keysOfReference), ...pick(reference, keysOfReference) };
  return changeInReference(model, { reference: entity, fieldPath: [] }, (shown) =>
    shown.properties === content.properties ? shown : { ...shown, properties: content.properties },
  );
};

/** The reference with all differences between the content and its definition. Missing fields count as deleted. */
export const withDifferencesOf = (
  reference: TreeItem,
  { content, definition }: { readonly content: TreeItem; readonly definition: Definition },
): TreeItem => {
  const contentKeys = [
    ...keysOfReference.filter((key) => key !== 'type'),
    ...definitionOnlyKeys,
    ...placeKeys,
    // The reference stores its own relationships itself.
    ...relationshipLinkKeys,
  ];
  const different = getNotDuplicatedValues(omit(content, contentKeys), omit(definition, contentKeys));
  // Plain values of an entity are stored on the reference itself, where the properties pane expects them.
  const own = definition.definitionEntityType === 'collection' ? pickBy(different, (value) => !isGroup(value)) : {};
  const referenceDiff = {
    ...omit(different, [...Object.keys(own), ...nameKeys]),
    properties: compareChildren(content.properties, definition.properties),
    // A reference only shows this block where the definition has one.
    ...(definition.definitions && {
      definitions: {
        id: definition.definitions.id,
        properties: compareChildren(content.definitions?.properties, definition.definitions.properties),
      },
    }),
  };
  return filterRedundantReferenceDiff({ ...own, ...pick(content, Object.keys(own)), ...reference, referenceDiff });
};

/** The keys of a reference that don't belong to the content that it shows. */
export const keysOfReference = [...referenceOnlyKeys, 'id', 'properties', 'definitions', 'definitionRefs'];

/** Restores the values that can't differ from the definition. When the type has changed, all its values may differ. */
const filterBlockedProperties = (
  { target, model, onBlocked }: Generation,
  { before, field }: Readonly<Record<'before' | 'field', Field>>,
): Field => {
  if (typeOf(before) !== typeOf(field)) return field;

  const changed = getNotDuplicatedValues(omit(field, keysOfReference), omit(before, keysOfReference));
  const blocked = getConfigStructureByItemAndCategory({ target, item: field, category: 'field' }).flatMap((each) =>
    each.fieldKeyword &&
    each.fieldKeyword in changed &&
    each.changeAction &&
    !isActiveForPolyglot(getEditableState(model, field, true), each)
      ? each.fieldKeyword
      : [],
  );
  if (blocked.length === 0) return field;

  onBlocked(
    getTargetText(target, 'EXCEL_IMPORT___WARNING_VODARAVO_ATTRIBUTE_UPDATE', {
      itemTypeName: `${getTargetText(target, 'DOCUMENTATION___FIELD')} "${field.name ?? ''}"`,
      propertyNames: `"${[...new Set(blocked)].join(', ')}"`,
    }),
    field.id,
  );
  return { ...omit(field, blocked), ...pick(before, blocked) };
};
