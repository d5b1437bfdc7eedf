/*
 * Replaces the open type of a field by the types found in its choices. The outer function takes
 * the model and the target, and the one it returns rewrites a single item with the fields inside
 * it. For each field of type "any", listTypes follows alternatives through definitions, and the
 * result becomes either one type or a list of several. A field whose choices leave the type open
 * stays as it is.
 */
import { checkFeature } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import { getAssociatedId, type Id } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { omit, pick } from '../../../model/objects.ts';
import { typeKeys } from '../../../model/propertyRoles.ts';
import { mapContent } from '../../../model/treeWalks.ts';
import type { ModelOfTarget } from '../../edits/modelOfTarget.ts';
import { isComplexType, isTechnicalType, typeOf } from '../../fieldTypes/fieldTypes.ts';
import { getShownDefinition } from '../../references/chains.ts';

/**
 * Gives fields of any type those that their choices name, for a target without a type for anything: it would take them
 * for texts, and lose what the alternatives hold.
 */
export const tellTypes =
  ({ target, model }: ModelOfTarget, to: TargetConfigs) =>
  <Item extends TreeItem>(item: Item): Item => {
    const isOneOnly = checkFeature(to, 'disableMultipleTypes');
    const isComplex = (field: Field): boolean => isComplexType(target, typeOf(field));
    const tell = (field: Field): Field => {
      const types = (field.type === 'any' && listTypes(model, field)) || [];
      // With one type per field, choices between plain values change nothing: text or number stays
      // "any", but text or object goes on.
      if (isOneOnly && !types.some(isComplex)) return field;

      const { additionalProperties } = field;
      // The ids are made from the type and the field's id. They don't clash within a field, since
      // listTypes gives each type once.
      const told = types.map((each): Field => ({
        ...pick(each, typeKeys),
        id: getAssociatedId(typeOf(each), field.id),
        type: each.type,
        ...(isComplex(each) && additionalProperties !== undefined && { additionalProperties }),
      }));
      // Where only one type remains, a structure can still hold a text.
      const multipleTypes = isOneOnly
        ? told.toSorted((one, other) => Number(isComplex(other)) - Number(isComplex(one)))
        : told;
      const [only, ...others] = multipleTypes;
      const own = omit(field, [...typeKeys, 'additionalProperties']);
      if (!only) return field;
      // A single type is spread over the field, so the field's own id has to be set last, or the
      // derived one would replace it.
      return others.length > 0 ? { ...own, type: 'multiple', multipleTypes } : { ...own, ...only, id: field.id };
    };
    return mapContent(item, tell, { path: [], enters: 'definitions' });
  };

/** The types that a value may have by its choices, each once. Undefined if these don't tell. */
const listTypes = (
  model: Model,
  { id, properties = [] }: TreeItem,
  passed: ReadonlySet<Id> = new Set(),
): readonly Field[] | undefined => {
  // Definitions may refer to each other in a circle. Each branch extends its own set, so two
  // alternatives may still lead to the same definition.
  if (passed.has(id)) return undefined;
  const inside = new Set([...passed, id]);
  const typesOf = (alternative: Field): readonly Field[] | undefined => {
    const shown = getShownDefinition(model, alternative) as Field;
    if (shown.type === 'multiple') return shown.multipleTypes;
    return isTechnicalType(shown.type, ['any', 'reference']) ? listTypes(model, shown, inside) : [shown];
  };
  const told = properties.flatMap(({ choice, properties: alternatives = [] }) => {
    if (!choice || choice === 'not') return [];
    const types = alternatives.map(typesOf);
    // A value meets all parts of "allOf", so the first part that tells is enough. In other choices
    // one silent alternative leaves the type open: text beside an unknown gives nothing, text
    // beside number gives both.
    const all = choice === 'allOf' ? types.find(Boolean) : types.every((each) => each !== undefined) && types.flat();
    return all ? [all] : [];
  });
  const [types] = told;
  // The first entry of each type stays with its details: text, number, text becomes text, number.
  return types && [...Map.groupBy(types, typeOf).values()].flatMap((same) => same.slice(0, 1));
};
