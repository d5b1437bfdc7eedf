import type { Field } from '../../model/field.ts';
import { withRoomForFractions } from '../columnTypes/unsizedColumns.ts';
import { typeOf } from '../fieldTypes/fieldTypes.ts';
import { fitChildren } from '../fieldTypes/fitChildren.ts';
import { preserveDocument } from './documentInArray.ts';
import { changeFieldType, type TypeChange } from './fieldType.ts';
import { convertMultipleToRegularField } from './multipleTypes.ts';

/** The field with the type that a person has chosen, wherever that was. Its children stay if the new type can hold them. */
export const retypeField = ({ target, field, type, context }: TypeChange): Field => {
  // A field of several types may have this one already, with children and limits of its own.
  const alternative = field.multipleTypes?.find((each) => typeOf(each) === type);
  const single = convertMultipleToRegularField(field, alternative);
  const typed = withRoomForFractions(target, changeFieldType({ target, field: single, type, context }));
  return fitChildren(target, preserveDocument(target, single, typed));
};
