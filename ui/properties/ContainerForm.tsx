/*
 * Shows a form for a new container and answers with the values that were filled in. The values
 * live in the form's state, and the rows with their problems are worked out from them again at
 * each render, so a change in one input can affect what the others show. Nothing is answered until
 * each row is in order. Each input is drawn by FormRow, which keeps no value itself and reports
 * changes upwards.
 */
import { useId, useState } from 'react';
import { filterConfig } from '../../config/descriptors/filterConfig.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { findText, getTargetText } from '../../config/texts/getText.ts';
import { isBlank, pick } from '../../model/objects.ts';
import type { ContainerFormRequest } from '../editing/containers/containerForm.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { useWindowState } from '../frame/hooks.tsx';
import { Icon } from '../look/Icon.tsx';
import { getTarget } from '../store/targets.ts';
import { CheckboxInput } from './inputs/CheckboxInput.tsx';
import { SelectInput } from './inputs/SelectInput.tsx';
import { isHeading } from './inputTable.tsx';
import { ownerOf, type Owner, type Values } from './owner.ts';
import type { InputProps } from './paneContext.tsx';
import { getProblem } from './problems.ts';
import { fromText, toText } from './typedValues.ts';

/** Asks for the properties that a new container must have. */
export const ContainerForm = ({ request, onAnswer }: DialogProps<ContainerFormRequest, Values>) => {
  const target = useWindowState(getTarget);
  const model = useWindowState(({ mainModel }) => mainModel);
  const [values, setValues] = useState(request.values);
  // The container has no place in the model yet, so its path is empty and its properties are the
  // values typed so far.
  const owner = ownerOf({ category: 'bucket', path: [] }, values);
  const rows = filterConfig({ descriptors: request.properties, item: values, context: { target, model } }).map(
    (descriptor) => {
      const value = values[descriptor.fieldKeyword ?? ''];
      // A blank required value is kept apart from a wrong one: it holds back the button but shows
      // no message, so an untouched form isn't full of complaints. Blank values aren't checked for
      // problems at all.
      const isMissing = isBlank(value) && descriptor.requiredProperty;
      const problem = isBlank(value) ? undefined : getProblem({ target, model, owner, descriptor, value });
      return { descriptor, value, isMissing, message: problem?.message };
    },
  );
  // Guards the submit handler as well as the button, since a form can be submitted without
  // pressing the button.
  const isReady = rows.every(({ isMissing, message }) => !isMissing && !message);
  // Only keywords of rows that are shown and not blank are answered. A value whose row has gone
  // stays in the state, but pick leaves it out.
  const keywords = rows.flatMap(({ descriptor, value }) => (isBlank(value) ? [] : (descriptor.fieldKeyword ?? [])));

  return (
    <Modal
      title={findText(target, 'MODAL_WINDOW___CREATE_BUCKET') ?? findText(target, 'MAIN_MENU___ADD_BUCKET') ?? ''}
      onCancel={onAnswer}
      onSubmit={() => isReady && onAnswer(pick(values, keywords))}
      footer={
        <ModalButtons action={getTargetText(target, 'MODAL_WINDOW___CREATE')} isReady={isReady} onCancel={onAnswer} />
      }
    >
      <div className="modal-body container-form scroll">
        {rows.map(({ descriptor, value, message }, index) =>
          isHeading(descriptor) ? (
            <h3 key={descriptor.fieldName} className="property-heading">
              {descriptor.fieldName}
            </h3>
          ) : (
            <FormRow
              key={descriptor.fieldKeyword}
              {...{ owner, descriptor, value, message }}
              isFirst={index === 0}
              onChange={(changed) => setValues({ ...values, [descriptor.fieldKeyword ?? '']: changed })}
            />
          ),
        )}
      </div>
    </Modal>
  );
};

interface FormRowProps {
  readonly owner: Owner;
  readonly descriptor: PropertyDescriptor;
  readonly value: unknown;
  /**
   * Undefined while the value has no problem; a missing required value doesn't give a message
   * either.
   */
  readonly message: string | undefined;
  readonly isFirst: boolean;
  readonly onChange: (value: unknown) => void;
}

const FormRow = ({ owner, descriptor, value, message, isFirst, onChange }: FormRowProps) => {
  const inputId = useId();
  const { fieldName, fieldType, requiredProperty, disabled: isDisabled = false } = descriptor;
  // The id is derived from the input's, so that aria-describedby can point at the message.
  const problem = message === undefined ? undefined : { message, id: `${inputId}-problem` };
  // Typing and changing share one handler here, so the form's state follows each key and isReady
  // is up to date at once. Selects and checkboxes take these props; other types get the plain
  // input below, which turns its text into a typed value with fromText.
  const props: InputProps = {
    owner,
    descriptor,
    value,
    inputId,
    problem,
    isDisabled,
    tooltip: '',
    onChange,
    onType: onChange,
  };
  return (
    <div className="property">
      <label htmlFor={inputId}>
        {fieldName}
        {requiredProperty && ' *'}
      </label>
      {fieldType === 'select' && <SelectInput {...props} />}
      {fieldType === 'checkbox' && <CheckboxInput {...props} />}
      {fieldType !== 'select' && fieldType !== 'checkbox' && (
        <input
          id={inputId}
          className="input"
          data-autofocus={isFirst || undefined}
          placeholder={descriptor.placeholder ?? descriptor.inputPlaceholder}
          value={toText(value)}
          aria-invalid={Boolean(problem)}
          aria-describedby={problem?.id}
          onChange={({ target }) => onChange(fromText(target.value, descriptor, owner.values))}
        />
      )}
      {problem && (
        <p className="message" id={problem.id}>
          <Icon name="circleX" />
          {problem.message}
        </p>
      )}
    </div>
  );
};
