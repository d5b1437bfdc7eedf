/*
 * Flattens the choices and conditions of a model into ordinary fields when the target can't hold
 * both. Types are told first, and every later step works on that result, so content copied from
 * definitions already has them. The main function then bundles what flattening needs, namely how
 * to resolve references, which choices to keep and how to join types, and hands it to a walk that
 * goes down through each item's fields and definitions.
 */
import type { Sliced } from '../../../common/breathe.ts';
import { checkFeature } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import { getAssociatedId, type Id } from '../../../model/ids.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { omit, pick, withChanges } from '../../../model/objects.ts';
import { definitionOnlyKeys } from '../../../model/propertyRoles.ts';
import { flattenChoices, type Flattening } from '../../convert/flattenChoices.ts';
import { addFieldToMultiple } from '../../convert/multipleTypes.ts';
import { canHaveConditions } from '../../fieldTypes/conditions.ts';
import { isChoice, isExistingType, typeOf } from '../../fieldTypes/fieldTypes.ts';
import { getPropertiesOfMultipleTypes } from '../../fieldTypes/multipleTypes.ts';
import { renewIds } from '../../items/duplicate.ts';
import { isReference } from '../../navigation.ts';
import { getShownDefinition } from '../../references/chains.ts';
import type { Conversion } from './convertModel.ts';
import { mapItems } from './fitFields.ts';
import { tellTypes } from './tellTypes.ts';

/**
 * Replaces choices and conditions by fields, for models that have none. Types are converted after that: a type that only
 * exists inside of JSON would stay on a field that becomes a column.
 */
export function* dissolveChoices(
  { from, to, targetModel }: Pick<Conversion, 'from' | 'to' | 'targetModel'>,
  model: Model,
): Sliced<Model> {
  const told = isExistingType(to, 'any') ? model : yield* mapItems(model, tellTypes({ target: from, model }, to));
  const hasChoices = !checkFeature(to, 'disableChoices');
  // Both must be supported to stop here. With choices but no conditions, the walk still runs and
  // `isKept` lets the choices stay.
  if (hasChoices && canHaveConditions(to, targetModel ?? {})) return told;

  const resolve = (item: TreeItem): TreeItem => {
    const content = getShownDefinition(told, item);
    // A reference that leads only to another reference has no content to copy, so it stays as it
    // is.
    if (!isReference(item) || isReference(content)) return item;
    // Ids come from the definition's id and the reference's id, so two references to one
    // definition get separate copies, and a repeated conversion gets the same ids.
    const createId = (id: Id): Id => getAssociatedId(id, item.id);
    return renewIds(omit(content, definitionOnlyKeys), { id: item.id, createId }).item;
  };
  const flattening = {
    resolve,
    ...(hasChoices && { isKept: isChoice }),
    ...(!checkFeature(to, 'disableMultipleTypes') && {
      joinTypes: (...both: readonly Field[]) => createForBoth(from, both.map(resolve) as readonly Field[], hasChoices),
    }),
  };
  return yield* mapItems(told, (item) => flattenBelow(item, flattening));
}

/** A field for the values of both, with the same ids each time. What is in documents follows as a choice. */
const createForBoth = (target: TargetConfigs, both: readonly Field[], hasChoices: boolean): Field | undefined => {
  // A field that already has several types counts as its parts: string/number joined with boolean
  // gives string as `first`, and number and boolean as `others`.
  const [first, ...others] = both.flatMap((field) => field.multipleTypes ?? field);
  const isPlain = both.every(({ properties }) => !properties?.length);
  // Without choices, fields with nested properties can't be joined, nor can references that
  // couldn't be resolved.
  if (!first || both.some(isReference) || !(isPlain || hasChoices)) return undefined;

  const joined = others.reduce(
    (field, other) => addFieldToMultiple(target, field, typeOf(other)),
    omit<Field>(first, ['properties']),
  );
  const withId = (part: Field): Field => ({ ...part, id: getAssociatedId(typeOf(part), first.id) });
  const multipleTypes = joined.multipleTypes?.map(withId);
  const properties = multipleTypes && getPropertiesOfMultipleTypes({ target, multipleTypes })?.map(withId);
  return { ...joined, ...(multipleTypes && { multipleTypes }), ...(properties?.length && { properties }) };
};

const flattenBelow = <Item extends TreeItem>(item: Item, flattening: Flattening): Item => {
  const { properties, definitions } = item;
  if (!properties) return item;

  // The copy keeps whatever is added at this level from reaching the caller's set, while the
  // fields below still see it.
  const inside = { ...flattening, passed: new Set(flattening.passed) };
  const flatten = (): readonly Field[] => {
    if (item.type === 'definitions') return mapList(properties, (definition) => asOneItem(definition, inside));
    // The alternatives of a choice that stays are none of their own.
    return isChoice(item) ? properties : flattenChoices(properties, inside);
  };
  return withChanges<TreeItem>(item, {
    properties: mapList(flatten(), (field) => flattenBelow(field, inside)),
    ...(definitions && { definitions: flattenBelow(definitions, flattening) }),
  }) as Item;
};

/** A definition must stay one item, since references lead to it. */
const asOneItem = (definition: Field, flattening: Flattening): Field => {
  const [first, ...others] = flattenChoices([definition], flattening);
  if (first === definition) return definition;
  const place = { id: definition.id, ...pick(definition, ['name', 'code']) };
  // A single result with the definition's own name replaces it directly. Anything else is wrapped:
  // two fields become a document with two properties, and no field an empty document. Either way
  // the definition's id stays.
  const isValue = first && others.length === 0 && first.name === definition.name;
  return isValue
    ? { ...first, ...place }
    : { ...place, type: 'document', properties: [...(first ? [first] : []), ...others] };
};
