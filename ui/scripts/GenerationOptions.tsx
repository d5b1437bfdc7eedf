/*
 * Lets the user choose, for each kind of content, whether a script has it inline, separately or
 * not at all. The dialog works on a draft: the saved choices are completed for the script kind,
 * the table reports each click with a whole new set, and only submitting saves the draft to the
 * store. The table holds no state, so it can also be used outside the dialog by whoever supplies
 * the choices and takes the changes.
 */
import { useState } from 'react';
import type { GenerationChoice, ScriptKind } from '../../config/registry/scriptKind.ts';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import {
  getGenerationOptions,
  completeGenerationChoices,
  type GenerationChoices,
} from '../../formats/scripts/generationOptions.ts';
import { getKind } from '../../formats/scripts/kinds.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { Icon } from '../look/Icon.tsx';
import { getTarget } from '../store/targets.ts';
import { getGenerationChoices, saveGenerationChoices } from './generationOptionsDialog.ts';
import './scripts.css';

/**
 * The header and each row run through this same list, which keeps the radio buttons under their
 * titles. The texts are read once, when the module loads, and not at each render.
 */
const columns: readonly (readonly [GenerationChoice, string])[] = [
  ['inline', getText('FE_SCRIPT_GENERATION_OPTIONS___INLINE')],
  ['separate', getText('FE_SCRIPT_GENERATION_OPTIONS___SEPARATE')],
  ['ignore', getText('FE_SCRIPT_GENERATION_OPTIONS___IGNORE')],
];

/** For each kind of content, where it stands in a script. */
export const GenerationOptions = ({ request, onAnswer }: DialogProps<{ readonly kindKey: string }, void>) => {
  // The request carries only the kindKey; the target comes from the window's state, and the two
  // together give the kind.
  const dispatch = useWindowDispatch();
  const target = useWindowState(getTarget);
  const kind = getKind({ target, ...request });
  // Only the first result becomes the draft, so later changes in the store don't overwrite what
  // the user has picked. The inner hook still runs at each render, as hooks must.
  const [choices, setChoices] = useState(completeGenerationChoices(kind, useWindowState(getGenerationChoices)));

  const apply = () => {
    // Saved before the dialog is answered. Cancelling skips this, and the draft is lost with the
    // dialog.
    dispatch(saveGenerationChoices(choices));
    onAnswer();
  };
  return (
    <Modal
      title={getTargetText(target, 'MODAL_WINDOW_SCRIPT_GENERATION_OPTIONS')}
      width={600}
      onCancel={onAnswer}
      onSubmit={apply}
      footer={<ModalButtons action={getTargetText(target, 'MODAL_WINDOW___APPLY')} onCancel={onAnswer} />}
    >
      <div className="modal-body generation-options">
        <GenerationTable kind={kind} choices={choices} onChange={setChoices} />
      </div>
    </Modal>
  );
};

interface GenerationTableProps {
  readonly kind: ScriptKind;
  /**
   * Looked up by the keyword of an option.
   */
  readonly choices: GenerationChoices;
  /**
   * Gets the complete set with one entry replaced, so the receiver can store it without merging.
   */
  readonly onChange: (choices: GenerationChoices) => void;
}

/**
 * The inputs of a row share the option's keyword as their name, which makes them one radio group
 * with one choice. An option whose values are 'inline' and 'ignore' gets radio buttons in the
 * first and third columns and a note in the second.
 */
export const GenerationTable = ({ kind, choices, onChange }: GenerationTableProps) => (
  <>
    <table>
      <thead>
        <tr>
          <td />
          {columns.map(([value, text]) => (
            <th key={value} scope="col">
              {text}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {getGenerationOptions(kind).map(({ keyword, label, values }) => (
          <tr key={keyword}>
            <th scope="row">{label}</th>
            {columns.map(([value, text]) => (
              <td key={value}>
                {values.includes(value) ? (
                  <input
                    type="radio"
                    className="check"
                    name={keyword}
                    aria-label={`${label}: ${text}`}
                    checked={choices[keyword] === value}
                    onChange={() => onChange({ ...choices, [keyword]: value })}
                  />
                ) : (
                  <NotApplicable />
                )}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
    <p className="notice">
      <Icon name="triangleAlert" className="icon warning" />
      {getText('FE_SCRIPT_GENERATION_OPTIONS_INVALID_COMBINATION_WARNING')}
    </p>
  </>
);

/**
 * Fills a cell whose value the option doesn't list, so that the columns still line up.
 */
const NotApplicable = () => (
  <span className="secondary" title={getText('FE_SCRIPT_GENERATION_OPTIONS___VALUE_NOT_SUPPORTED_TOOLTIP')}>
    {getText('FE_SCRIPT_GENERATION_OPTIONS___VALUE_NOT_SUPPORTED')}
  </span>
);
