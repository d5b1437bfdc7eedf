import { useState } from 'react';
import { isRecord } from '../../../model/objects.ts';
import { getPropertySource } from '../../../modelling/pane/propertySources.ts';
import { useWindowState } from '../../frame/hooks.tsx';
import { getItemName } from '../itemNames.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { toChoice } from '../typedValues.ts';
import { EntityInput } from './EntityInput.tsx';

/** A field may refer to any entity. All other choices depend on the item, and come with the property. */
export const ItemSelect = (props: InputProps) =>
  props.descriptor.fieldKeyword === 'foreignCollection' ? <EntityInput {...props} /> : <OfferedSelect {...props} />;

/** Chooses an item of the model, or a choice of the target's own. The model keeps its id; the person sees its name. */
const OfferedSelect = ({ owner, descriptor, value, inputId, isDisabled, tooltip, problem, onChange }: InputProps) => {
  const { selection } = usePane();
  const displayName = useWindowState(({ options }) => options.namingConvention.displayName);
  // A model has thousands of entities, and the pane many such inputs: the choices are made when somebody looks at them.
  const [isAsked, setIsAsked] = useState(false);
  const offerAll = () => setIsAsked(true);

  const { propertySource, options = [] } = descriptor;
  const source =
    propertySource && getPropertySource(selection.model, selection.path, { ...propertySource, item: owner.values });
  const chosen = value ?? '';
  const getAll = (): readonly unknown[] => {
    if (source) return Object.keys(source);
    return options.map((option) => toChoice(option).value);
  };
  const values = isAsked ? [...new Set(['', ...getAll(), chosen])] : [chosen];
  const nameOf = (each: unknown): string => {
    const id = String(each);
    if (source) return String(source[id] ?? id);
    const named = options.find((option) => isRecord(option) && option.value === each);
    return named ? toChoice(named).name : getItemName(selection.model, id, displayName);
  };

  return (
    <select
      id={inputId}
      className="input"
      title={descriptor.fixedTooltipMessage ?? tooltip}
      disabled={isDisabled}
      aria-invalid={Boolean(problem)}
      aria-describedby={problem?.id}
      value={String(chosen)}
      onPointerDown={offerAll}
      onFocus={offerAll}
      onChange={({ target }) => onChange(values.find((each) => String(each) === target.value))}
    >
      {values.map((each) => (
        <option key={String(each)} value={String(each)}>
          {each === '' ? '' : nameOf(each)}
        </option>
      ))}
    </select>
  );
};
