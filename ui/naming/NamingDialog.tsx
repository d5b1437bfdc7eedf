/*
 * Lets a person choose the scope of a renaming, and whether technical names are cleared, before
 * anything is changed. The choices live in the dialog until it is submitted, and then go to
 * onAnswer as one object; cancelling answers with nothing. What is offered depends on the store:
 * the coupling option and whether the model has coupled names.
 */
import { useState } from 'react';
import { getText } from '../../config/texts/getText.ts';
import type { NamingScope } from '../../modelling/names/conventions/applyToModel.ts';
import { hasCoupledNames } from '../../modelling/names/hasCoupledNames.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { openOptions } from '../frame/optionsDialog.ts';
import { Check } from '../look/Check.tsx';
import { couplingTexts } from './namingTexts.ts';
import { getUsualScope, ScopeChoice } from './ScopeChoice.tsx';
import './naming.css';

/** Asks which names of the open model the conventions are for. */
export const NamingDialog = ({ onAnswer }: DialogProps<undefined, NamingScope>) => {
  // Needed only for the button that leads to the options.
  const dispatch = useWindowDispatch();
  const nameCoupling = useWindowState(({ options }) => options.namingConvention.nameCoupling);
  const hasCoupled = useWindowState(({ mainModel }) => hasCoupledNames(mainModel));
  // The hook runs at each render, but useState takes only its first result, so a later change of
  // the model doesn't move what the person has chosen.
  const [applyTo, setApplyTo] = useState(useWindowState(getUsualScope));
  const [clearTechnicalNames, setClearing] = useState(false);
  // False only if no name is coupled, the coupling is 'no' and the box isn't ticked. Ticking it is
  // then enough to make the dialog ready. onSubmit checks this too, besides the button.
  const isUseful = hasCoupled || nameCoupling !== 'no' || clearTechnicalNames;

  return (
    <Modal
      title={getText('MODAL_WINDOW___OPTIONS_NAMING_CONVENTION_TITLE')}
      onCancel={() => onAnswer()}
      onSubmit={() => isUseful && onAnswer({ applyTo, clearTechnicalNames })}
      footer={
        <ModalButtons action={getText('MODAL_WINDOW___APPLY')} isReady={isUseful} onCancel={onAnswer}>
          <button type="button" className="button" onClick={() => void dispatch(openOptions('namingConventions'))}>
            {getText('MAIN_MENU___OPTIONS')}
          </button>
        </ModalButtons>
      }
    >
      <div className="modal-body naming-question">
        <p>{getText('MODAL_WINDOW___APPLY_NAMING_CONFIGURATION')}</p>
        <p className="secondary">
          {`${getText('MODAL_WINDOW___OPTIONS_DEFAULT_NAME_COUPLING')}: ${couplingTexts[nameCoupling]}`}
        </p>
        {nameCoupling === 'no' && (
          <p className="secondary">{getText(hasCoupled ? 'NAMING___ENDS_COUPLING' : 'NAMING___NO_COUPLING')}</p>
        )}
        <ScopeChoice value={applyTo} isFocused onChange={setApplyTo} />
        {nameCoupling === 'no' && (
          <Check
            label={getText('MODAL_WINDOW___OPTIONS_CLEAR_TECHNICAL_NAMES')}
            value={clearTechnicalNames}
            onChange={setClearing}
          />
        )}
      </div>
    </Modal>
  );
};
