import { useId, useState } from 'react';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { findText, getText } from '../../config/texts/getText.ts';
import { isBlank } from '../../model/objects.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { Icon } from '../look/Icon.tsx';
import { useWindowState } from '../frame/hooks.tsx';
import { getTarget } from '../store/targets.ts';
import { SelectInput } from './inputs/SelectInput.tsx';
import { ownerOf, type Values } from './owner.ts';
import { getProblem } from './problems.ts';
import { fromText, toText } from './typedValues.ts';
import type { ContainerFormRequest } from '../editing/containers/containerForm.ts';

/** Asks what a new container can't be without. */
export const ContainerForm = ({ request, onAnswer }: DialogProps<ContainerFormRequest, Values>) => {
  const target = useWindowState(getTarget);
  const model = useWindowState(({ mainModel }) => mainModel);
  const [values, setValues] = useState<Values>({});
  const owner = ownerOf({ category: 'bucket', path: [] }, values);
  const rows = request.properties.map((descriptor) => {
    const value = values[descriptor.fieldKeyword ?? ''];
    const problem = isBlank(value) ? undefined : getProblem({ target, model, owner, descriptor, value });
    return { descriptor, value, message: problem?.message };
  });
  const isReady = rows.every(({ value, message }) => !isBlank(value) && !message);

  return (
    <Modal
      title={findText(target, 'MODAL_WINDOW___CREATE_BUCKET') ?? findText(target, 'MAIN_MENU___ADD_BUCKET') ?? ''}
      onCancel={onAnswer}
      onSubmit={() => isReady && onAnswer(values)}
      footer={<ModalButtons action={getText(target, 'MODAL_WINDOW___CREATE')} isReady={isReady} onCancel={onAnswer} />}
    >
      <div className="modal-body text-prompt">
        {rows.map((row, index) => (
          <FormRow
            key={row.descriptor.fieldKeyword}
            {...row}
            isFirst={index === 0}
            values={values}
            onChange={(value) => setValues({ ...values, [row.descriptor.fieldKeyword ?? '']: value })}
          />
        ))}
      </div>
    </Modal>
  );
};

interface FormRowProps {
  readonly descriptor: PropertyDescriptor;
  readonly value: unknown;
  readonly values: Values;
  readonly message: string | undefined;
  readonly isFirst: boolean;
  readonly onChange: (value: unknown) => void;
}

const FormRow = ({ descriptor, value, values, message, isFirst, onChange }: FormRowProps) => {
  const inputId = useId();
  const problem = message === undefined ? undefined : { message, id: `${inputId}-problem` };
  const owner = ownerOf({ category: 'bucket', path: [] }, values);
  return (
    <>
      <label htmlFor={inputId}>{descriptor.fieldName}</label>
      {descriptor.fieldType === 'select' ? (
        <SelectInput
          {...{ owner, descriptor, value, inputId, problem, onChange }}
          isDisabled={false}
          tooltip=""
          onType={onChange}
        />
      ) : (
        <input
          id={inputId}
          className="input"
          data-autofocus={isFirst || undefined}
          placeholder={descriptor.placeholder ?? descriptor.inputPlaceholder}
          value={toText(value)}
          aria-invalid={Boolean(problem)}
          aria-describedby={problem?.id}
          onChange={({ target }) => onChange(fromText(target.value, descriptor, values))}
        />
      )}
      {problem && (
        <p className="message" id={problem.id}>
          <Icon name="circleX" />
          {problem.message}
        </p>
      )}
    </>
  );
};
