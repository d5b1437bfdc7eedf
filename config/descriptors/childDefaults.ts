import { getNewGuid } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import { isRecord, omit, setByKeys } from '../../model/objects.ts';
import { checkDependency, type DependencyContext } from './checkDependency.ts';
import type { PropertyDescriptor } from './propertyDescriptor.ts';
import type { PropertyRecord } from './propertyValues.ts';

/** The initial values of a new row of a group, or of a new block. */
export const getChildPropertiesDefaultValues = ({
  propertyConfig,
  entity,
  additionalData,
}: ChildDefaultsRequest): PropertyRecord => {
  const structure = propertyConfig.structure ?? [];
  const defaults: Record<string, unknown> = {};
  for (const { fieldKeyword, defaultValue, dependency } of structure) {
    if (fieldKeyword === undefined || defaultValue === undefined) continue;
    // A default may depend on earlier ones in the row, and on the item around it.
    const isMet =
      !dependency ||
      checkDependency({ condition: dependency, item: { ...entity, ...defaults }, context: additionalData });
    if (isMet) defaults[fieldKeyword] = defaultValue;
  }
  return generateIdForStructureInputs({ item: defaults, structure });
};

export interface ChildDefaultsRequest {
  readonly propertyConfig: Pick<PropertyDescriptor, 'structure'>;
  /** The item that the new row or block belongs to. */
  readonly entity?: object;
  readonly additionalData?: DependencyContext;
}

/**
 * Gives an id to every block and every group row without one, at any depth. The item is copied where it changes, so
 * that items with the same default don't get the same ids.
 */
export const generateIdForStructureInputs = <Item extends object>({
  item,
  structure,
  idKey = 'id',
  dropMismatched = false,
}: StructureIdsRequest<Item>): Item => {
  let result: PropertyRecord = item as PropertyRecord;
  for (const { fieldKeyword, fieldType, structure: innerStructure } of structure) {
    if (!fieldKeyword || !innerStructure || !Object.hasOwn(result, fieldKeyword)) continue;

    const withIds = (record: PropertyRecord): PropertyRecord => {
      const filled = generateIdForStructureInputs({ item: record, structure: innerStructure, idKey, dropMismatched });
      return filled[idKey] ? filled : { ...filled, [idKey]: getNewGuid() };
    };
    const value = result[fieldKeyword];
    if (fieldType === 'block' && isRecord(value)) {
      result = setByKeys(result, [fieldKeyword], withIds(value));
    } else if (fieldType === 'group' && Array.isArray(value)) {
      result = setByKeys(
        result,
        [fieldKeyword],
        mapList(value, (row) => (isRecord(row) ? withIds(row) : row)),
      );
    } else if (dropMismatched) {
      result = omit(result, [fieldKeyword]);
    }
  }
  return result as Item;
};

export interface StructureIdsRequest<Item extends object> {
  readonly item: Item;
  readonly structure: readonly PropertyDescriptor[];
  readonly idKey?: string;
  /** Whether values are removed that don't have the shape of their descriptor. */
  readonly dropMismatched?: boolean;
}
