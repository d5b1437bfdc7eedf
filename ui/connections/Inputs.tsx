/*
 * Draws the form of a connection from the inputs its template describes. `Inputs` picks those to
 * show, `Row` puts label, hint and fault around each, and `Control` chooses the field by
 * `inputType`. The values belong to the caller: a field gets its value from `connection` and
 * reports a change upwards under its keyword. Two controls go further: a connection string fills
 * several inputs at once, and a button opens `MoreInputsDialog`, which draws its own inputs with
 * the same components and gives back one object.
 */
import { useEffect, useId, useState, type ReactNode } from 'react';
import type {} from '../../common/channels/connections.ts';
import type { ConnectionInfo, ConnectionInput } from '../../config/connections/connection.ts';
import {
  getExtensions,
  isFileInput,
  isGroup,
  listHosts,
  listOptions,
  shouldDisableInput,
  shouldShowInput,
  type InputFault,
} from '../../config/connections/connectionForm.ts';
import { getText } from '../../config/texts/getText.ts';
import { getFirstRow } from '../../model/objects.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { PathInput } from '../frame/dialogs/files/PathInput.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { HelpButton } from '../frame/help/HelpButton.tsx';
import { useWindowDispatch } from '../frame/hooks.tsx';
import { Check } from '../look/Check.tsx';
import { Icon } from '../look/Icon.tsx';
import { ToolButton } from '../look/ToolButton.tsx';
import { moreInputsDialog, parseConnectionString, type MoreInputsRequest } from './chooseConnection.ts';
import { describeFault } from './connectionFiles.ts';
import { useConnectionForm } from './useConnectionForm.ts';
import { ErrorLine } from '../look/ErrorLine.tsx';
import { PasswordInput } from '../look/PasswordInput.tsx';
import { Radio } from '../look/Radio.tsx';

interface FormProps {
  readonly connection: ConnectionInfo;
  readonly faults: readonly InputFault[];
  /**
   * Gets the changed keys only, not the whole connection.
   */
  readonly onChange: (changes: ConnectionInfo) => void;
}

/** Draws the inputs that are shown, each as its `inputType` asks. An input of an unknown type takes a text. */
export const Inputs = ({ inputs, ...form }: FormProps & { readonly inputs: readonly ConnectionInput[] }): ReactNode =>
  inputs.map((input, index) => {
    // A hidden input still takes up its index. The keys of the inputs after it therefore don't
    // shift when it appears or goes, and their fields keep focus and local state.
    if (!shouldShowInput(input, form.connection)) return undefined;
    // A group only bundles inputs. They get the same connection and `onChange`, so their values
    // lie beside the others and not in an object of the group.
    if (isGroup(input)) return <Inputs key={index} inputs={input.inputs ?? []} {...form} />;
    return input.inputType === 'label' ? (
      <h3 key={index}>{input.inputLabel}</h3>
    ) : (
      <Row key={index} input={input} {...form} />
    );
  });

/**
 * One line of the form. A fault takes the place of the description, so only one of them is seen at
 * a time.
 */
const Row = ({ input, connection, faults, onChange }: FormProps & { readonly input: ConnectionInput }) => {
  const id = useId();
  const { inputType, inputKeyword = '', inputLabel, inputTooltip, description, suffix, helpUrl } = input;
  const fault = faults.find((each) => each.input.inputKeyword === inputKeyword);
  // These two draw the label within the control, so an empty span stands where the label would be.
  const hasOwnLabel = inputType === 'checkbox' || inputType === 'customButton';
  // A disabled `fieldset` disables the fields and buttons inside it, so the controls needn't know
  // of `shouldDisableInput`.
  return (
    <div className="property" title={inputTooltip}>
      {hasOwnLabel ? <span /> : <label htmlFor={id}>{inputLabel}</label>}
      <fieldset className="values" disabled={shouldDisableInput(input, connection)}>
        <Control
          id={id}
          input={input}
          value={connection[inputKeyword]}
          isInvalid={fault !== undefined}
          set={(value) => onChange({ [inputKeyword]: value })}
          onChange={onChange}
        />
        {suffix}
        {inputTooltip && !helpUrl && <Icon name="info" />}
        <HelpButton url={helpUrl} />
      </fieldset>
      {fault ? (
        <ErrorLine>{describeFault(fault)}</ErrorLine>
      ) : (
        description && <p className="secondary">{description}</p>
      )}
    </div>
  );
};

/**
 * `set` writes the value of this one input, while `onChange` can write several keys. Only
 * `ConnectionString` needs the latter.
 */
interface ControlProps extends Pick<FormProps, 'onChange'> {
  readonly id: string;
  readonly input: ConnectionInput;
  readonly value: unknown;
  readonly isInvalid: boolean;
  readonly set: (value: unknown) => void;
}

/**
 * The named types are tried first, then file inputs, then passwords. What is left becomes a plain
 * text field.
 */
const Control = (props: ControlProps) => {
  const { id, input, value, isInvalid, set } = props;
  const { inputType, inputLabel, inputPlaceholder, defaultValue = '' } = input;
  if (inputType === 'checkbox') return <Check label={inputLabel} value={Boolean(value)} onChange={set} />;
  if (inputType === 'select' || inputType === 'radio') return <Options {...props} />;
  if (inputType === 'hosts') return <Hosts {...props} />;
  if (inputType === 'connectionString') return <ConnectionString {...props} />;
  if (inputType === 'customButton') return <MoreButton {...props} />;
  if (isFileInput(input)) return <FileInput {...props} />;
  // A missing value becomes an empty text, since React would treat undefined as a field that
  // manages its own value.
  const shared = { id, value: String(value ?? ''), 'data-autofocus': true, 'aria-invalid': isInvalid };
  if (inputType === 'password') return <PasswordInput {...shared} placeholder={inputPlaceholder} onChange={set} />;
  // Spaces at the ends are cut only when the field is left. Cutting them at each key would make it
  // impossible to type a space between two words. The value is set again only if the cut changed
  // it.
  return (
    <input
      {...shared}
      className="input"
      autoComplete="off"
      spellCheck={false}
      placeholder={inputPlaceholder ?? String(defaultValue)}
      onChange={({ target }) => set(target.value)}
      onBlur={({ target: { value: text } }) => text !== text.trim() && set(text.trim())}
    />
  );
};

/**
 * Takes a path and asks the main process whether it is forbidden. A forbidden path is still kept
 * as the value; the person only sees a warning.
 */
const FileInput = ({ id, input, value, set }: ControlProps) => {
  const dispatch = useWindowDispatch();
  const path = String(value ?? '');
  // Holds the path that was refused rather than a flag. If the answer for /a arrives after /b was
  // chosen, the two differ and /b gets no warning.
  const [forbidden, setForbidden] = useState<string>();
  useEffect(() => {
    const ask = dispatch((_dispatch, _getState, { host }) => host.main.request('connections:isForbidden', { path }));
    void ask.then((isForbidden) => isForbidden && setForbidden(path));
  }, [dispatch, path]);

  // `PathInput` works with a list, so an empty path is passed as an empty list, and an empty
  // choice comes back as an empty text.
  return (
    <PathInput
      id={id}
      kind={input.openType === 'openDirectory' ? 'folder' : 'file'}
      paths={path ? [path] : []}
      extensions={getExtensions(input)}
      category="certificates"
      placeholder={input.inputPlaceholder}
      warning={forbidden === path ? getText('CONNECTIONS___UNREADABLE_FILE') : undefined}
      onChange={([chosen = '']) => set(chosen)}
    />
  );
};

/**
 * Options are addressed by their index, because the DOM hands back texts while an option's value
 * may be of another type. The index leads back to the value as it was given.
 */
const Options = ({ id, input, value, isInvalid, set }: ControlProps) => {
  // This action returns at once and not as a promise, so its result can be used while rendering.
  const machine = useWindowDispatch()((_dispatch, _getState, { host }) => host.start.machine);
  const options = listOptions(input, machine);
  // The comparison is strict: a stored "1" doesn't match an option of the number 1 and gives -1.
  const chosen = options.findIndex((option) => option.value === value);
  if (input.inputType === 'radio') {
    return options.map((option, index) => (
      <Radio
        key={index}
        group={id}
        label={option.label}
        isChosen={index === chosen}
        isDisabled={option.disabled}
        onChoose={() => set(option.value)}
      />
    ));
  }
  // A value that is among no options gets an entry of its own, with the index -1. Without it the
  // field would seem to hold one of the options. The entry goes away once an option is chosen.
  return (
    <select
      id={id}
      className="input"
      aria-invalid={isInvalid}
      value={chosen}
      onChange={({ target }) => set(options[Number(target.value)]?.value)}
    >
      {chosen < 0 && <option value={chosen}>{String(value ?? '')}</option>}
      {options.map(({ label, disabled }, index) => (
        <option key={index} value={index} disabled={disabled}>
          {label}
        </option>
      ))}
    </select>
  );
};

/**
 * The whole list is the value. Each edit passes on a new array made with `with`, `toSpliced` or a
 * spread, and leaves the old one unchanged.
 */
const Hosts = ({ id, value, set }: ControlProps) => {
  const hosts = listHosts(value);
  const labels = { host: getText('MODAL_WINDOW___HOST'), port: getText('MODAL_WINDOW___PORT') };
  // A new row takes over the port of the last one: after a row with 27018 it starts with 27018,
  // and in an empty list with 27017.
  return (
    <div className="connection-hosts">
      {hosts.map((row, index) => (
        <span key={index} className="values">
          {(['host', 'port'] as const).map((key) => (
            <input
              key={key}
              className="input"
              spellCheck={false}
              aria-label={labels[key]}
              placeholder={labels[key]}
              value={row[key]}
              onChange={({ target }) => set(hosts.with(index, { ...row, [key]: target.value.trim() }))}
            />
          ))}
          <ToolButton icon="x" text={getText('MODAL_WINDOW___REMOVE')} onPress={() => set(hosts.toSpliced(index, 1))} />
        </span>
      ))}
      <button
        id={id}
        type="button"
        className="button"
        onClick={() => set([...hosts, { host: '', port: hosts.at(-1)?.port ?? '27017' }])}
      >
        {getText('CONNECTIONS___ADD_HOST')}
      </button>
    </div>
  );
};

/** The string mostly holds a password, so it is removed as soon as the other inputs are filled. */
const ConnectionString = ({ id, input, onChange }: ControlProps) => {
  const dispatch = useWindowDispatch();
  // The text stays in this component and isn't written to the connection under the input's
  // keyword.
  const [text, setText] = useState('');
  const fill = async () => {
    const parsed = text.trim() ? await dispatch(parseConnectionString(text)) : undefined;
    // The text stays in the field if nothing could be read from it, so that it can be corrected
    // and tried again.
    if (!parsed) return;
    onChange(parsed);
    setText('');
  };
  return (
    <>
      <input
        id={id}
        className="input"
        autoComplete="off"
        spellCheck={false}
        placeholder={input.inputPlaceholder}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={(event) => {
          if (event.key !== 'Enter') return;
          // Without this, Enter could also submit a form around the field.
          event.preventDefault();
          void fill();
        }}
      />
      <button type="button" className="button" disabled={!text.trim()} onClick={() => void fill()}>
        {getText('MODAL_WINDOW___IMPORT')}
      </button>
    </>
  );
};

/**
 * The answer of the further dialog is stored as one value under the button's own keyword.
 */
const MoreButton = ({ input, value, set }: ControlProps) => {
  const dispatch = useWindowDispatch();
  const open = async () => {
    // The present value is read through `getFirstRow` when the dialog asks for it. Closing the
    // dialog gives nothing, and the old value stays.
    const values = await dispatch(openDialog(moreInputsDialog, { input, getValues: () => getFirstRow(value) }));
    if (values) set(values);
  };
  return (
    <button type="button" className="button" onClick={() => void open()}>
      {input.inputLabel}
    </button>
  );
};

export const MoreInputsDialog = ({
  request: { input, getValues },
  onAnswer,
}: DialogProps<MoreInputsRequest, ConnectionInfo>) => {
  const { inputs = [] } = input;
  // The form hook expects a template with tabs, so the inputs are wrapped as a single one. On
  // saving, `judge` must return no faults before the values are given back.
  const { finished, judge, forInputs } = useConnectionForm([{ structure: inputs }], getValues);
  return (
    <Modal
      title={input.inputLabel ?? ''}
      width={500}
      onCancel={onAnswer}
      onSubmit={() => judge().length === 0 && onAnswer(finished)}
      footer={<ModalButtons action={getText('MODAL_WINDOW___SAVE')} onCancel={onAnswer} />}
    >
      <div className="modal-body connection-form">
        <Inputs inputs={inputs} {...forInputs} />
      </div>
    </Modal>
  );
};
