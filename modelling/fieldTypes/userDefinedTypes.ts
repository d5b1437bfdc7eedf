/*
 * Offers the model's definitions as types for a field. The item that would hold the reference is
 * found first, because which definitions fit depends on it. Those that pass become entries with
 * the full id path to their definition and are then grouped.
 */
import type { Id, IdPath } from '../../model/ids.ts';
import { getItemByPath } from '../navigation.ts';
import { canHoldDefinition, standsFor } from '../references/definitionFit.ts';
import { type DefinitionWithPath, getNonStructureDefinitionsWithPath } from '../references/definitions.ts';
import { isChoice, isStructureType, typeOf } from './fieldTypes.ts';
import type { FieldPlace } from './nesting.ts';

/** A model definition that is offered as a type. Choosing it makes the field a reference. */
export interface UserDefinedType {
  readonly name: string;
  readonly value: Id;
  readonly type: string;
  readonly refType: 'model';
  readonly refIdPath: IdPath;
  readonly refNames: readonly string[];
  readonly isDisabled: false;
  readonly changeAction: 'replaceByDefinition';
}

/** The model definitions that are offered as types for the field at a path, grouped by their own type. */
export const getUserDefinedTypeList = (place: FieldPlace): readonly (readonly UserDefinedType[])[] => {
  const { target, model, path } = place;
  const holder = findParent(place);
  // Without a holder there is nothing to check a definition against.
  if (!holder || isStructureType(holder)) return [];

  const fitting = getNonStructureDefinitionsWithPath(model.definitions?.properties).filter(
    ({ item }) => !standsFor(model, item, path.at(-1)) && canHoldDefinition({ target, model, holder }, item),
  );
  return groupByType(fitting, [model.id, model.definitions?.id ?? '']);
};

const findParent = ({ model, path }: FieldPlace) => {
  const parent = getItemByPath(model, path.slice(0, -1));

  // A choice does not count as the holder: for [entity, choice, field] the first lookup finds the
  // choice, so the second drops two ids and returns the entity.
  return isChoice(parent) ? getItemByPath(model, path.slice(0, -2)) : parent;
};

const groupByType = (
  candidates: readonly DefinitionWithPath[],
  rootIds: IdPath,
): readonly (readonly UserDefinedType[])[] => {
  const types = candidates.map(({ item, path, refNames }): UserDefinedType => ({
    name: item.name || item.code || item.displayName || '',
    value: item.id,
    type: typeOf(item),
    refType: 'model',
    refIdPath: [...rootIds, ...path],
    refNames,
    isDisabled: false,
    changeAction: 'replaceByDefinition',
  }));

  // Groups stand in the order in which their types first appear: string, number, string gives two
  // groups, the strings first.
  return [...Map.groupBy(types, ({ type }) => type).values()];
};
