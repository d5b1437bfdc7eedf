import type { TreeItem } from '../../model/field.ts';
import { isStructureType } from '../fieldTypes/fieldTypes.ts';

/** Some fields make sense only where they are: parts of a condition, of several types, or of a fixed structure. */
export const isMovable = (field: TreeItem | undefined): boolean =>
  field !== undefined &&
  !isStructureType(field) &&
  !field['preventDragging'] &&
  field.type !== 'conditionalItem' &&
  field['childType'] !== 'multipleDocument' &&
  field['childType'] !== 'multipleArray';
