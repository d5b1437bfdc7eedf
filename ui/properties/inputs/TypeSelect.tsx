/*
 * Shows a field's type in a select and swaps it for a text input once a letter is typed on it.
 * Both ways end in chooseType, which gets the field's owner, the choices and, for one of several
 * types, the id of its row. The swap back runs in a fixed order: the text input is removed, then
 * the type is changed, then the focus is restored. A plus button for a further type follows,
 * unless the field refers to a definition or is itself one of several types.
 */
import { useState, type KeyboardEvent } from 'react';
import { flushSync } from 'react-dom';
import { getTargetText } from '../../../config/texts/getText.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getDefinitionByReference, isReference } from '../../../modelling/navigation.ts';
import { findNamedDefinition } from '../../../modelling/polyglot/asOwnItem.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { showToast } from '../../frame/toast/toast.ts';
import { addNextType, chooseType, getTypeChoices, type TypeChoices } from '../chooseType.ts';
import { getPlaceKey } from '../owner.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { canAddType } from '../../../modelling/convert/typeRules.ts';
import { LabelInput } from './LabelInput.tsx';
import { TypeNameInput } from './TypeNameInput.tsx';

/** The type of a field, and the way to give it one more. */
export const TypeSelect = ({ owner, descriptor, inputId, isDisabled, tooltip }: InputProps) => {
  const { selection } = usePane();
  const dispatch = useWindowDispatch();
  const field = owner.values as unknown as Field;
  const definition = isReference(field) ? getDefinitionByReference(field, selection.model, 'shown') : undefined;
  // A reference is represented by its definition's id, so that it matches the value of a
  // definition in the list instead of a type's name.
  const type = definition?.id ?? typeOf(field);
  const named = findNamedDefinition(selection.model, field, definition);
  // One of several types is changed in its row, the only one in the field.
  const additionalId = owner.path.find(({ key }) => key === 'multipleTypes')?.id;
  const choices = getTypeChoices(selection, owner);
  // Holds the place together with the text. If another field takes over this component, the places
  // differ and the select is shown again, without the state having to be reset.
  const [typed, setTyped] = useState<{ readonly place: string; readonly text: string }>();
  // The next field that is selected takes over this input.
  const place = getPlaceKey(owner, descriptor.fieldKeyword);
  const choose = (value: string) => dispatch(chooseType({ owner, value, choices, additionalId }));
  const beginTyping = (event: KeyboardEvent) => {
    // Accepts exactly one visible character: "s" starts typing, while "Enter", "ArrowDown" and the
    // space keep their usual effect on the select. Combinations with Ctrl, Meta or Alt are left
    // alone too.
    if (!descriptor.typeable || !/^\S$/.test(event.key) || event.ctrlKey || event.metaKey || event.altKey) return;
    event.preventDefault();
    // The key's default was prevented, so its character has to be passed on as the beginning of
    // the text.
    setTyped({ place, text: event.key });
  };

  return (
    <span className="values">
      {typed?.place !== place ? (
        <select
          id={inputId}
          className="input"
          title={tooltip}
          disabled={isDisabled}
          value={type}
          onKeyDown={beginTyping}
          onChange={({ target: { value } }) => choose(value)}
        >
          <TypeOptions type={type} name={named?.name || named?.code || type} choices={choices} />
        </select>
      ) : (
        <TypeNameInput
          {...{ inputId, choices }}
          beginning={typed.text}
          onEnd={(value, { keepsFocus, refused }) => {
            // The input goes first: it would choose the type again if it lost the focus through the new one.
            flushSync(() => setTyped(undefined));
            // Drawn at once, so that the next key is pressed among the inputs of the new type.
            if (value && value !== type) flushSync(() => choose(value));
            // Looked up only now, since the select that carries this id did not exist while the
            // text input was shown.
            if (keepsFocus) document.getElementById(inputId)?.focus();
            // Empty after a successful choice, after Escape and when nothing but blanks was typed,
            // so none of these shows a message.
            if (refused) {
              const reason = getTargetText(selection.target, 'PROPERTIES_PANE___NO_SUCH_TYPE', { type: refused });
              dispatch(showToast(reason, { isError: true }));
            }
          }}
        />
      )}
      {!additionalId && !definition && <AddType owner={owner} isDisabled={isDisabled} />}
    </span>
  );
};

/**
 * Lists the types by group and the definitions below a line. If the present type is in neither, it
 * is put first as an option of its own, because the select would otherwise have no option that
 * matches its value.
 */
const TypeOptions = ({
  type,
  name: presentName,
  choices: { types, definitions },
}: {
  /** The present type, or the id of the definition that stands for it. */
  readonly type: string;
  readonly name: string;
  readonly choices: TypeChoices;
}) => (
  <>
    {![...types, ...definitions].some(({ value }) => value === type) && <option value={type}>{presentName}</option>}
    {[...Map.groupBy(types, ({ group }) => group)].map(([group, members]) => {
      // A disabled type stays enabled while it is the present one, but it keeps the tooltip with
      // the reason.
      const options = members.map(({ name, value, isDisabled, disabledTooltip }) => (
        <option
          key={value}
          value={value}
          disabled={isDisabled && value !== type}
          title={isDisabled ? disabledTooltip : undefined}
        >
          {name}
        </option>
      ));
      // Types without a group stand directly in the select.
      return group ? (
        <optgroup key={group} label={group}>
          {options}
        </optgroup>
      ) : (
        options
      );
    })}
    {definitions.length > 0 && <hr />}
    {definitions.map(({ name, value }) => (
      <option key={value} value={value}>
        {name}
      </option>
    ))}
  </>
);

/** For a field of several types, which are listed below: a button that adds another one. */
export const SeveralTypes = (props: InputProps) => (
  <span className="values">
    <LabelInput {...props} />
    <AddType owner={props.owner} isDisabled={props.isDisabled} />
  </span>
);

/**
 * The button stays visible when no type can be added. For a field that is not scalar, its text
 * then gives the reason instead of naming the action.
 */
const AddType = ({ owner, isDisabled }: Pick<InputProps, 'owner' | 'isDisabled'>) => {
  const { selection, context } = usePane();
  const { target } = selection;
  const dispatch = useWindowDispatch();
  const field = owner.values as unknown as Field;
  const addition = canAddType({ target, field, parent: context.parent as TreeItem | undefined, context });
  const text = getTargetText(
    target,
    addition === 'notScalar'
      ? 'PROPERTIES_PANE___REASON_OF_DISABLING_ADDING_MULTIPLE_TYPES_IF_NOT_SCALAR'
      : 'PROPERTIES_PANE___ADD_TYPE',
  );
  // The choices are worked out when the button is pressed, not each time it is drawn.
  const add = () => dispatch(addNextType({ owner, choices: getTypeChoices(selection, owner) }));
  return (
    <ToolButton
      icon="plus"
      className="tool push"
      text={text}
      isDisabled={isDisabled || addition !== 'possible'}
      onPress={add}
    />
  );
};
