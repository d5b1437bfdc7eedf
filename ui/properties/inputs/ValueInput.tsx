import { ownValue } from '../../../model/objects.ts';
import { getParentType, typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import type { TreeItem } from '../../../model/field.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { toText } from '../typedValues.ts';
import { SelectInput } from './SelectInput.tsx';
import { TextInput } from './TextInput.tsx';

/** A value of the field itself, such as its default: entered as the field's type wants it. */
export const ValueInput = (props: InputProps) => {
  const { target } = usePane().selection;
  const { owner, descriptor, value } = props;
  const { defaults } = target.fieldConfiguration;
  const type = typeOf(owner.values as unknown as TreeItem);
  const editor = ownValue(defaults, type) ?? ownValue(defaults, getParentType(target, type));

  return editor?.item === 'select' ? (
    <SelectInput {...props} value={toText(value)} descriptor={{ ...descriptor, options: editor.options ?? [] }} />
  ) : (
    <TextInput {...props} descriptor={{ ...descriptor, placeholder: editor?.placeholder ?? descriptor.placeholder }} />
  );
};
