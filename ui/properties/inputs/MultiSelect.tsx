/*
 * Shows the chosen values as tags, with a select below them for adding one more. The tags' buttons
 * and the select pass a complete new array to onChange and keep nothing themselves. The select
 * stands at the empty value, because a choice becomes a tag instead of staying in it. It is also
 * drawn, disabled if need be, when nothing is chosen.
 */
import { getTargetText } from '../../../config/texts/getText.ts';
import { move } from '../../../model/lists.ts';
import { isRecord } from '../../../model/objects.ts';
import { ToolButton } from '../../look/ToolButton.tsx';
import { useWindowState } from '../../frame/hooks.tsx';
import { getItemName } from '../itemNames.ts';
import { MoveButtons } from '../MoveButtons.tsx';
import { usePane, type InputProps } from '../paneContext.tsx';
import { toChoice } from '../typedValues.ts';
import { ItemSelect } from './ItemSelect.tsx';

/** Several items of the model, or several of the target's own choices. */
export const MultiSelect = (props: InputProps) => {
  const { descriptor, value, isDisabled, onChange } = props;
  const { model, target } = usePane().selection;
  const displayName = useWindowState(({ options }) => options.namingConvention.displayName);
  const chosen: readonly unknown[] = Array.isArray(value) ? value : [];
  const removeText = getTargetText(target, 'TOOLTIPS___DELETE');

  const offered = descriptor.options ?? [];
  // Options already chosen are not offered again, which keeps the values distinct. The tags rely
  // on that, as their keys are the values.
  const left = offered.filter((option) => !chosen.includes(toChoice(option).value));
  const nameOf = (each: unknown): string => {
    // Only options that are records carry a name of their own. Other values are looked up as items
    // of the model.
    const named = offered.find((option) => isRecord(option) && option.value === each);
    return named ? toChoice(named).name : getItemName(model, String(each), displayName);
  };
  // Hides the delete buttons at the minimum: with a minimum of 1, two tags can be deleted, but the
  // last one cannot.
  const isLeastReached = chosen.length <= (descriptor.minimumNumberOfValues ?? 0);

  return (
    <span className="values tags">
      {chosen.map((each, index) => (
        <span key={String(each)} className="tag">
          <span className="name">{nameOf(each)}</span>
          {!isDisabled && descriptor.moveAction && chosen.length > 1 && (
            <MoveButtons
              index={index}
              count={chosen.length}
              onMove={(direction) => onChange(move(chosen, index, direction === 'up' ? index - 1 : index + 1))}
            />
          )}
          {!isDisabled && !isLeastReached && (
            <ToolButton
              icon="x"
              text={`${removeText} ${nameOf(each)}`}
              onPress={() => onChange(chosen.toSpliced(index, 1))}
            />
          )}
        </span>
      ))}
      {((!isDisabled && left.length > 0) || chosen.length === 0) && (
        <ItemSelect
          {...props}
          isDisabled={isDisabled || left.length === 0}
          descriptor={{ ...descriptor, options: left }}
          value=""
          onChange={(each) => each !== '' && onChange([...chosen, each])}
        />
      )}
    </span>
  );
};
