import type { TreeItem } from '../../../model/field.ts';
import { indexById } from '../../../model/indexById.ts';
import { isArray, isChoice, isDocument, isStructureType, typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { canContainType, isTypeEnabled, parentOf, type FieldPlace } from '../../../modelling/fieldTypes/nesting.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { findReceivingDefinition } from '../../../modelling/references/definitions.ts';

interface Containing extends FieldPlace {
  readonly item: TreeItem | undefined;
  readonly type: string;
  /** Stands for the item's type when that has none. */
  readonly parentType: string;
}

/** Whether an item may hold a child of the type. One of several types may, as soon as one of its structures may. */
export const checkIfItemCanContainType = ({ item = { id: '' }, type, parentType, ...place }: Containing): boolean => {
  const { target } = place;
  const members = item.multipleTypes;
  if (item.type === 'multiple' && Array.isArray(members)) {
    return members
      .filter(
        (member) =>
          isDocument(target, typeOf(member)) || isArray(target, typeOf(member)) || structuralJson.has(typeOf(member)),
      )
      .some((member) => checkIfItemCanContainType({ ...place, item: member, type, parentType }));
  }

  return (
    isTypeEnabled({ ...place, type, field: item }) &&
    canContainType(target, { ...parentOf(item), parentType: typeOf(item) || parentType, nestedType: type })
  );
};

const structuralJson: ReadonlySet<string> = new Set(['jsonObject', 'jsonArray']);

/** Whether the item at a path can become a definition of the model. */
export const checkIfItemCanConvertToDefinitions = (place: FieldPlace): boolean => {
  const { target, model, path } = place;
  const item = getItemByPath(model, path);
  if (!item || isInDefinitions(place) || isChoice(item)) return false;

  const receiving = findReceivingDefinition(target, model, typeOf(item));
  return checkIfItemCanContainType({ ...place, item: receiving.item, type: typeOf(item), parentType: 'definitions' });
};

/** The item is a definition already, or part of a structure that gives definitions their place. */
const isInDefinitions = ({ model, path }: FieldPlace): boolean => {
  const [first = '', second] = path;
  const blocks = [model.definitions, indexById(model.collections).get(first)?.definitions];
  if (second === undefined || !blocks.some((block) => block?.id === second)) return false;

  const parent = getItemByPath(model, path.slice(0, -1));
  return parent?.type === 'definitions' || isStructureType(parent);
};
