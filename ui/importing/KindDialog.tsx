import { useState } from 'react';
import { findText, getText } from '../../config/texts/getText.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { useWindowState } from '../frame/hooks.tsx';
import { RadioGroup } from '../look/Radio.tsx';
import { findTarget } from '../store/targets.ts';
import { canImport, importKinds, kindNames, type KindName } from './importKinds.ts';

export const KindDialog = ({ onAnswer }: DialogProps<object, KindName>) => {
  const target = useWindowState(findTarget);
  const kinds = kindNames.filter((kind) => !target || canImport(target, kind));
  const [chosen, setChosen] = useState(kinds[0]);
  return (
    <Modal
      title={getText(target, 'IMPORT___WELCOME')}
      onCancel={onAnswer}
      onSubmit={() => onAnswer(chosen)}
      footer={<ModalButtons action={getText(target, 'IMPORT___NEXT')} isReady={Boolean(chosen)} onCancel={onAnswer} />}
    >
      <div className="modal-body importing" role="radiogroup" aria-label={getText(target, 'IMPORT___KIND_OF_FILE')}>
        <RadioGroup
          value={chosen}
          choices={kinds.map((kind) => [kind, findText(target, importKinds[kind].menuText)?.replace(/\.\.\.$/, '')])}
          isFocused
          onChange={setChosen}
        />
      </div>
    </Modal>
  );
};
