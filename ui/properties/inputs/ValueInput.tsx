import { ownValue } from '../../../model/objects.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { getEditorType, toText } from '../typedValues.ts';
import { SelectInput } from './SelectInput.tsx';
import { TextInput } from './TextInput.tsx';

/** A value of the field itself, such as its default: entered as the field's type wants it. */
export const ValueInput = (props: InputProps) => {
  const { target } = usePane().selection;
  const { owner, descriptor, value } = props;
  const editor = ownValue(target.fieldConfiguration.defaults, getEditorType(target, owner.values));

  return editor?.item === 'select' ? (
    <SelectInput {...props} value={toText(value)} descriptor={{ ...descriptor, options: editor.options ?? [] }} />
  ) : (
    <TextInput {...props} descriptor={{ ...descriptor, placeholder: editor?.placeholder ?? descriptor.placeholder }} />
  );
};
