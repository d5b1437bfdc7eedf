import type { ItemCategory } from '../../../model/itemKinds.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import type { PropertyRecord } from '../../descriptors/propertyValues.ts';
import type { TargetConfigs } from '../../target.ts';

/** One value of one property, with all that decides whether it is right. */
export interface PropertyCheck {
  readonly target: CheckingTarget;
  readonly descriptor: PropertyDescriptor;
  /** The item that has the property: of the model, or a row of one of its lists. */
  readonly data: PropertyRecord;
  /** May differ from the value in `data` while a person types. */
  readonly value: unknown;
  /** Of a field: the field above it. */
  readonly parent?: PropertyRecord;
  readonly category?: ItemCategory;
}

/** What the checks read of a target, so that a worker can be given no more than that. */
export type CheckingTarget = Pick<
  TargetConfigs,
  | 'featuresConfigJSON'
  | 'fieldConfiguration'
  | 'bucketLevelConfigJSON'
  | 'collectionLevelConfigJSON'
  | 'validationConfigJSON'
  | 'samplesConfig'
>;

/**
 * False: right. True: wrong, for the reason that the property's value editor gives. A name: wrong, for the reason that
 * the value editor gives under that name.
 */
export type Mark = boolean | 'reservedWords' | 'outerBlanks' | 'maxMinErrMessage' | 'multipleOfErrMessage';

/** By keyword. A list has a mark for each of its entries. */
export type Marks = Readonly<Record<string, Mark | readonly Mark[]>>;

/** Whether there is a value to judge. Zero and null are values; an empty text and a cleared check box aren't. */
export const isPresent = (value: unknown): boolean =>
  value !== undefined && value !== '' && value !== false && !Number.isNaN(value);

export const isFilledText = (value: unknown): value is string => typeof value === 'string' && value !== '';
