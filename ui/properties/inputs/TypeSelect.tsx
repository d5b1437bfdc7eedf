import { getText } from '../../../config/texts/getText.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getTypeList } from '../../../modelling/fieldTypes/typeMenu.ts';
import { addFieldToMultiple, changeTypeOfField } from '../../editing/fields/fieldType.ts';
import type { Thunk } from '../../store/store.ts';
import { Icon } from '../../look/Icon.tsx';
import { useWindowDispatch } from '../../shell/hooks.tsx';
import { judgeField } from '../editProperty.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { canAddType } from '../typeRules.ts';

/** The type of a field, and the way to give it one more. */
export const TypeSelect = ({ owner, descriptor, inputId, isDisabled, tooltip }: InputProps) => {
  const { selection, context } = usePane();
  const { target } = selection;
  const dispatch = useWindowDispatch();
  const field = owner.values as unknown as Field;
  const { path } = owner.selected;
  const type = typeOf(field);
  // One of several types is changed in its row, the only one in the field.
  const additionalId = owner.path.find(({ key }) => key === 'multipleTypes')?.id;
  const types = getTypeList({ ...selection, path });

  const addition = canAddType({ target, field, parent: context.parent as TreeItem | undefined, context });
  const addText = getText(
    target,
    addition === 'notScalar'
      ? 'PROPERTIES_PANE___REASON_OF_DISABLING_ADDING_MULTIPLE_TYPES_IF_NOT_SCALAR'
      : 'PROPERTIES_PANE___ADD_TYPE',
  );
  const change = (edit: Thunk) =>
    dispatch(function changeTypeAction(run) {
      run(edit);
      run(judgeField(owner.selected));
    });
  return (
    <span className="values">
      <select
        id={inputId}
        className="input"
        title={tooltip}
        disabled={isDisabled || descriptor.readonly}
        value={type}
        onChange={({ target: { value } }) => change(changeTypeOfField({ path, value, additionalId }))}
      >
        {!types.some(({ value }) => value === type) && <option value={type}>{type}</option>}
        {types.map(({ name, value, isDisabled: isOut, disabledTooltip }) => (
          <option key={value} value={value} disabled={isOut && value !== type} title={disabledTooltip}>
            {name}
          </option>
        ))}
      </select>
      {!additionalId && (
        <button
          type="button"
          className="tool"
          title={addText}
          aria-label={addText}
          disabled={isDisabled || addition !== 'possible'}
          onClick={() => change(addFieldToMultiple({ path, value: nextType(types, type) }))}
        >
          <Icon name="plus" />
        </button>
      )}
    </span>
  );
};

/** "Or nothing" is what most people add to a type. */
const nextType = (types: ReturnType<typeof getTypeList>, present: string): string => {
  const free = types.filter(({ value, isDisabled }) => value !== present && !isDisabled);
  return (free.find(({ value }) => value === 'null') ?? free[0])?.value ?? present;
};
