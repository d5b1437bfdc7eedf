import { getText } from '../../../config/texts/getText.ts';
import type { Id } from '../../../model/ids.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { ToolButton } from '../../look/ToolButton.tsx';
import { useWindowState } from '../../frame/hooks.tsx';
import { getItemName } from '../itemNames.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { ItemSelect } from './ItemSelect.tsx';

/** Several items of the model, or several of the target's own choices. */
export const MultiSelect = (props: InputProps) => {
  const { owner, descriptor, value, isDisabled, onChange } = props;
  const { model, target } = usePane().selection;
  const displayName = useWindowState(({ options }) => options.namingConvention.displayName);
  const chosen: readonly Id[] = Array.isArray(value) ? value.map(String) : [];
  const removeText = getText(target, 'TOOLTIPS___DELETE');

  const { path } = owner.selected;
  const siblings = descriptor.data ? (getItemByPath(model, path.slice(0, -1))?.properties ?? []) : [];
  const offered = descriptor.data
    ? siblings.map(({ id }) => id).filter((id) => id !== path.at(-1))
    : (descriptor.options ?? []).map(String);
  const left = offered.filter((id) => !chosen.includes(id));
  const isLeastReached = chosen.length <= (descriptor.minimumNumberOfValues ?? 0);

  return (
    <span className="values tags">
      {chosen.map((id, index) => (
        <span key={id} className="tag">
          <span className="name">{getItemName(model, id, displayName)}</span>
          {!isDisabled && !isLeastReached && (
            <ToolButton icon="x" text={removeText} onPress={() => onChange(chosen.toSpliced(index, 1))} />
          )}
        </span>
      ))}
      {((!isDisabled && left.length > 0) || chosen.length === 0) && (
        <ItemSelect
          {...props}
          isDisabled={isDisabled || left.length === 0}
          descriptor={{ ...descriptor, options: left }}
          value=""
          onChange={(id) => id && onChange([...chosen, id])}
        />
      )}
    </span>
  );
};
