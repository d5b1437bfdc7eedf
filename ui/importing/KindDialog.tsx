/*
 * Lets a person pick the kind of file to import, and answers with its name. The kinds are narrowed
 * to those the current target can import, and the first of them is chosen from the start, so Enter
 * alone is enough. Each choice shows the kind's menu text, without the dots at its end, and its
 * file endings.
 */
import { useState } from 'react';
import { findText, getTargetText } from '../../config/texts/getText.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { useWindowState } from '../frame/hooks.tsx';
import { RadioGroup } from '../look/Radio.tsx';
import { findTarget } from '../store/targets.ts';
import { canImport, importKinds, type ImportKind, kindNames, type KindName as Kind } from './importKinds.ts';

export const KindDialog = ({ onAnswer }: DialogProps<object, Kind>) => {
  const target = useWindowState(findTarget);
  // Without a target, as when no model is open, every kind is offered.
  const kinds = kindNames.filter((kind) => !target || canImport(target, kind));
  // The first kind is taken on the first render only. If the target can import none, nothing is
  // chosen and the button isn't ready.
  const [chosen, setChosen] = useState(kinds[0]);
  return (
    <Modal
      title={getTargetText(target, 'IMPORT___WELCOME')}
      onCancel={onAnswer}
      onSubmit={() => onAnswer(chosen)}
      footer={
        <ModalButtons action={getTargetText(target, 'IMPORT___NEXT')} isReady={Boolean(chosen)} onCancel={onAnswer} />
      }
    >
      <div
        className="modal-body importing"
        role="radiogroup"
        aria-label={getTargetText(target, 'IMPORT___KIND_OF_FILE')}
      >
        <RadioGroup
          value={chosen}
          choices={kinds.map((kind) => [kind, <KindName key={kind} kind={importKinds[kind]} />])}
          isFocused
          onChange={setChosen}
        />
      </div>
    </Modal>
  );
};

/** The endings of its files stand beside it, for people who don't know what the kind is called. */
const KindName = ({ kind: { menuText, filter } }: { readonly kind: ImportKind }) => (
  <>
    {findText(useWindowState(findTarget), menuText)?.replace(/\.\.\.$/, '')}
    <span className="push secondary">{filter.extensions.map((extension) => `.${extension}`).join(', ')}</span>
  </>
);
