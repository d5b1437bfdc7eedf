/*
 * Edits a single text or number through a draft that useDraft keeps until it is committed. What is
 * typed is converted by the same read function for onType and onCommit, so both report the same
 * value for the same text. The draft's inputProps are spread last and so win over equal attributes
 * set before them.
 */
import { switchOff } from '../../look/switchedOff.ts';
import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import type { TreeItem } from '../../../model/field.ts';
import { canBeNameless, readTypedName } from '../../../modelling/names/ownNames.ts';
import { getPlaceKey, type Owner } from '../owner.ts';
import type { InputProps } from '../paneContext.tsx';
import { findBrokenLimits, fromText, toText } from '../typedValues.ts';
import { useDraft } from '../useDraft.tsx';

/** One line of text, or a number. */
export const TextInput = ({
  owner,
  descriptor,
  value,
  inputId,
  isDisabled,
  tooltip,
  problem,
  onChange,
  onType,
  suggest,
}: InputProps & { readonly suggest?: ((typed: string) => readonly string[]) | undefined }) => {
  const {
    fieldType,
    placeholder,
    inputPlaceholder,
    readonly: isReadOnly,
    minValue,
    maxValue,
    step = 'any',
  } = descriptor;
  // Names are first put through readTypedName, and other texts are converted as they were typed.
  const read = (text: string) => fromText(isName(descriptor) ? readTypedName(text) : text, descriptor, owner.values);
  const { draft, inputProps } = useDraft({
    place: getPlaceKey(owner, descriptor.fieldKeyword),
    stored: toText(value),
    // A blank text is not committed where a name is required, so the stored name stays.
    onCommit: (text) => !(text.trim() === '' && needsName(owner, descriptor)) && onChange(read(text)),
    canTake: (text) => !findBrokenLimits(text, descriptor),
    onType: (text) => onType(text === undefined ? undefined : read(text)),
  });
  // A numeric property that holds a text keeps a plain text input, because a number input would
  // show such a value as empty. The number 12 gets a number input, the text "abc" does not.
  const isNumber = fieldType === 'numeric' && (value === undefined || value === '' || typeof value === 'number');

  return (
    <>
      <input
        list={suggest && `${inputId}-terms`}
        id={inputId}
        className="input"
        title={tooltip}
        aria-label={descriptor.fieldName}
        placeholder={placeholder ?? inputPlaceholder}
        {...switchOff(isDisabled)}
        readOnly={isDisabled || isReadOnly}
        aria-invalid={Boolean(problem)}
        aria-describedby={problem?.id}
        {...(isNumber && { type: 'number', min: minValue, max: maxValue, step })}
        {...inputProps}
      />
      {suggest && (
        <datalist id={`${inputId}-terms`}>
          {suggest(draft ?? '').map((text) => (
            <option key={text} value={text} />
          ))}
        </datalist>
      )}
    </>
  );
};

/**
 * Names that can be required. Reading a name covers more: also code, and keywords that end in
 * Name.
 */
const businessNames: readonly string[] = ['name', 'collectionName', 'modelName'];

/** Whether a property is the name of an item, or of one of its indexes, users and the like. */
const isName = ({ fieldKeyword = '' }: PropertyDescriptor): boolean =>
  [...businessNames, 'code'].includes(fieldKeyword) || fieldKeyword.endsWith('Name');

/**
 * An empty path means that the property belongs to the selected item itself. Names of things
 * nested in it may be cleared, as may those of items that canBeNameless lets through.
 */
const needsName = ({ selected, values, path }: Owner, { fieldKeyword = '' }: PropertyDescriptor): boolean =>
  path.length === 0 &&
  businessNames.includes(fieldKeyword) &&
  !canBeNameless(selected.category, values as unknown as TreeItem);
