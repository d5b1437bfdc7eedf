/*
 * Picks the input for a field's value by the field's type: a select if the target's configuration
 * of defaults asks for one, otherwise a text input.
 */
import type { Field } from '../../../model/field.ts';
import { ownValue } from '../../../model/objects.ts';
import { getEditorType, typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { toText } from '../typedValues.ts';
import { SelectInput } from './SelectInput.tsx';
import { TextInput } from './TextInput.tsx';

/** A value of the field itself, such as its default: entered as the field's type wants it. */
export const ValueInput = (props: InputProps) => {
  const { target } = usePane().selection;
  const { owner, descriptor, value } = props;
  const type = getEditorType(target, typeOf(owner.values as unknown as Field));
  // A type without an entry here gets the text input with the descriptor's own placeholder.
  const editor = ownValue(target.fieldConfiguration.defaults, type);

  // The value becomes text for the select, which compares strictly: true would not match the
  // option "true".
  return editor?.item === 'select' ? (
    <SelectInput {...props} value={toText(value)} descriptor={{ ...descriptor, options: editor.options ?? [] }} />
  ) : (
    <TextInput {...props} descriptor={{ ...descriptor, placeholder: editor?.placeholder ?? descriptor.placeholder }} />
  );
};
