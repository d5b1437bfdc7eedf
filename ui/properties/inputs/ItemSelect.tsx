import { useState } from 'react';
import { textOrEmpty } from '../../../model/objects.ts';
import { getPropertySource } from '../../../modelling/pane/propertySources.ts';
import { useWindowState } from '../../frame/hooks.tsx';
import { getItemName } from '../itemNames.ts';
import { usePane, type InputProps } from '../paneContext.tsx';

/** Chooses an item of the model. The model keeps its id; the person sees its name. */
export const ItemSelect = ({
  owner,
  descriptor,
  value,
  inputId,
  isDisabled,
  tooltip,
  problem,
  onChange,
}: InputProps) => {
  const { selection } = usePane();
  const displayName = useWindowState(({ options }) => options.namingConvention.displayName);
  // A model has thousands of entities, and the pane many such inputs: the choices are made when somebody looks at them.
  const [isAsked, setIsAsked] = useState(false);
  const offerAll = () => setIsAsked(true);

  const { fieldKeyword, propertySource } = descriptor;
  const source =
    propertySource && getPropertySource(selection.model, selection.path, { ...propertySource, item: owner.values });
  const chosen = textOrEmpty(value);
  const getAll = (): readonly string[] => {
    if (source) return Object.keys(source);
    // A field may refer to any entity. All other choices depend on the item, and come with the property.
    if (fieldKeyword === 'foreignCollection') return (selection.model.collections ?? []).map(({ id }) => id);
    return (descriptor.options ?? []).map(String);
  };
  const ids = isAsked ? [...new Set(['', ...getAll(), chosen])] : [chosen];
  const nameOf = (id: string) => (source ? String(source[id] ?? id) : getItemName(selection.model, id, displayName));

  return (
    <select
      id={inputId}
      className="input"
      title={descriptor.fixedTooltipMessage ?? tooltip}
      disabled={isDisabled || descriptor.readonly}
      aria-invalid={Boolean(problem)}
      aria-describedby={problem?.id}
      value={chosen}
      onPointerDown={offerAll}
      onFocus={offerAll}
      onChange={({ target }) => onChange(target.value)}
    >
      {ids.map((id) => (
        <option key={id} value={id}>
          {id && nameOf(id)}
        </option>
      ))}
    </select>
  );
};
