import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { indexById } from '../../model/indexById.ts';
import { drawnAsEntities, type Selection } from './itemOptions.ts';

/** Disables what a field can't be given where it stands: in a definition, in a view, or as an item of an array. */
export const disableByPlace = (
  selection: Selection,
  descriptor: PropertyDescriptor,
  item: object,
): PropertyDescriptor => {
  const { disableForDefinitions, disabledOnTab, arrayItem, arrayItemDisabled } = descriptor;
  const isDisabled =
    (disableForDefinitions && isInDefinition(selection)) ||
    (disabledOnTab === 'view' && isInView(selection)) ||
    ((arrayItemDisabled || arrayItem === false) && Reflect.get(item, 'arrayItem') === true);

  return isDisabled ? { ...descriptor, disabled: true } : descriptor;
};

/** Some targets draw their definitions as entities. Those can be joined by relationships, as others can. */
const isInDefinition = ({ target, model, path }: Selection): boolean => {
  const [rootId = '', blockId] = path;
  const root = indexById(model.collections).get(rootId);
  return rootId === model.id
    ? drawnAsEntities(target, model, path) === undefined
    : blockId !== undefined && root?.definitions?.id === blockId;
};

const isInView = ({ model, path }: Selection): boolean => indexById(model.views).has(path[0] ?? '');
