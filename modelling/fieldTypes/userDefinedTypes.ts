import type { Id, IdPath } from '../../model/ids.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { getItemByPath, isReference } from '../navigation.ts';
import { type DefinitionWithPath, getNonStructureDefinitionsWithPath } from '../references/definitions.ts';
import { isChoice, isStructureType, typeOf } from './fieldTypes.ts';
import { canContainType, type FieldPlace } from './nesting.ts';

/** A model definition in the menu of types. Choosing it makes the field a reference. */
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

/** The model definitions that may be the type of a model definition's field, in groups of one type each. */
export const getUserDefinedTypeList = ({
  category,
  ...place
}: FieldPlace & { readonly category: ItemCategory }): readonly (readonly UserDefinedType[])[] => {
  const { target, model, path } = place;
  const candidates = getNonStructureDefinitionsWithPath(model.definitions?.properties);
  const rootIds = [model.id, model.definitions?.id ?? ''];
  if (category === 'reference') return groupByType(candidates, rootIds);

  const parent = findParent(place);
  if (isStructureType(parent)) return [];

  const fitting = candidates.filter(({ item }) => {
    // A definition can't be its own type.
    const isItself = item.id === path.at(-1) && category !== 'referenceRoot';
    const nesting = { parentType: typeOf(parent), nestedType: typeOf(item), isNestedFieldReference: true };
    return !isItself && canContainType(target, nesting);
  });
  return groupByType(fitting, rootIds);
};

const findParent = ({ model, path }: FieldPlace) => {
  let length = path.length - 1;
  if (isReference(getItemByPath(model, path.slice(0, length)))) length -= 1;
  if (isChoice(getItemByPath(model, path.slice(0, length)))) length -= 1;

  return getItemByPath(model, path.slice(0, length));
};

const groupByType = (
  candidates: readonly DefinitionWithPath[],
  rootIds: IdPath,
): readonly (readonly UserDefinedType[])[] => {
  const types = candidates.map(({ item, path, refNames }): UserDefinedType => ({
    name: item.name || item.code || '',
    value: item.id,
    type: typeOf(item),
    refType: 'model',
    refIdPath: [...rootIds, ...path],
    refNames,
    isDisabled: false,
    changeAction: 'replaceByDefinition',
  }));

  return [...Map.groupBy(types, ({ type }) => type).values()];
};
