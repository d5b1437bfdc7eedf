import type { ItemCategory } from '../../../model/itemKinds.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import type { PropertyRecord } from '../../descriptors/propertyValues.ts';
import type { TargetConfigs } from '../../target.ts';

/** A value of a property, with everything that is needed to check it. */
export interface PropertyCheck {
  readonly target: CheckingTarget;
  readonly descriptor: PropertyDescriptor;
  /** The item with the property: one of the model, or a row of one of its lists. */
  readonly data: PropertyRecord;
  /** While a person types, this may differ from the value in `data`. */
  readonly value: unknown;
  /** For a field: its parent. */
  readonly parent?: PropertyRecord;
  readonly category?: ItemCategory;
  /** The version of the database that the model is for. */
  readonly dbVersion?: unknown;
}

/** The part of a target that the checks need, so that a worker gets no more than that. */
export type CheckingTarget = Pick<
  TargetConfigs,
  | 'featuresConfigJSON'
  | 'fieldConfiguration'
  | 'bucketLevelConfigJSON'
  | 'collectionLevelConfigJSON'
  | 'validationConfigJSON'
  | 'samplesConfig'
> &
  Partial<Pick<TargetConfigs, 'target'>>;

/**
 * False if the value is correct. True if it is wrong, with the message of the property's value editor. A name selects
 * another message of the value editor.
 */
export type Mark = boolean | 'reservedWords' | 'outerBlanks' | 'maxMinErrMessage' | 'multipleOfErrMessage';

/** Marks by keyword. A list has one for each of its entries. */
export type Marks = Readonly<Record<string, Mark | readonly Mark[]>>;

/** Whether there is a value to check. Zero and null are values, but an empty text and a cleared check box aren't. */
export const isPresent = (value: unknown): boolean =>
  value !== undefined && value !== '' && value !== false && !Number.isNaN(value);

export const isFilledText = (value: unknown): value is string => typeof value === 'string' && value !== '';
