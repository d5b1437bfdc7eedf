/*
 * Asks for a path or an address, and whether a path is to be stored as relative or absolute. The
 * typed text is the one value that everything works on: browsing and the recent list merely
 * replace it, and submitting answers its trimmed form together with the kind. Whether the file
 * exists is not checked here.
 */
import { useId, useState } from 'react';
import { isAddress } from '../../../common/address.ts';
import { getText } from '../../../config/texts/getText.ts';
import { getLinkKind, type LinkKind } from '../../../modelling/external/links.ts';
import type { DialogProps } from '../../frame/dialogs/dialogViews.tsx';
import { Modal } from '../../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../../frame/dialogs/ModalButtons.tsx';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { RadioGroup } from '../../look/Radio.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { browseForLink, type LinkRequest, type TypedLink } from './chooseLink.ts';
import './linkDialog.css';

/**
 * The first of each pair is the value that ends up in the answer, the second the key of its text.
 */
const pathKinds = [
  ['relative', 'MODAL_WINDOW___EXTERNAL_DEFINITIONS_RELATIVE_PATH'],
  ['absolute', 'MODAL_WINDOW___EXTERNAL_DEFINITIONS_ABSOLUTE_PATH'],
] as const;

const shownRecent = 5;

export const LinkDialog = ({ request: { title, link = '' }, onAnswer }: DialogProps<LinkRequest, TypedLink>) => {
  const dispatch = useWindowDispatch();
  const recent = useWindowState((state) => state.recent.recentExternalDefinitionFiles);
  const [typed, setTyped] = useState(link);
  // Whatever isn't absolute begins as relative, including an empty link.
  const [kind, setKind] = useState<LinkKind>(getLinkKind(link) === 'absolute' ? 'absolute' : 'relative');
  const inputId = useId();
  // The field keeps the spaces while someone types; the answer and the checks go without them. So
  // " a.json " answers "a.json", and blanks alone can't be submitted.
  const text = typed.trim();

  // A browse that yields undefined leaves the typed text as it was.
  const browse = async () => setTyped((await dispatch(browseForLink({ title, link: text }))) ?? typed);
  // While the text is an address, neither kind is ticked and the choice is disabled. The kind
  // chosen before is kept: it is still part of the answer, and shows again once the text is a
  // path.
  return (
    <Modal
      title={title}
      width={560}
      onCancel={onAnswer}
      onSubmit={() => text && onAnswer({ text, kind })}
      footer={<ModalButtons action={getText('LINKED_FILE___CONTINUE')} isReady={text !== ''} onCancel={onAnswer} />}
    >
      <div className="modal-body text-prompt link-dialog">
        <label htmlFor={inputId}>{getText('LINKED_FILE___PATH_OR_ADDRESS')}</label>
        <span className="values">
          <input
            id={inputId}
            className="input"
            data-autofocus
            spellCheck={false}
            value={typed}
            onChange={({ target }) => setTyped(target.value)}
          />
          <ToolButton icon="folderOpen" text={getText('LINKED_FILE___BROWSE')} onPress={() => void browse()} />
        </span>
        <div className="kinds" role="radiogroup" aria-label={getText('LINKED_FILE___KIND_OF_PATH')}>
          <RadioGroup
            value={isAddress(text) ? undefined : kind}
            choices={pathKinds.map(([each, name]) => [each, getText(name)])}
            isDisabled={isAddress(text)}
            onChange={setKind}
          />
        </div>
        {recent.length > 0 && <span className="secondary">{getText('LINKED_FILE___RECENT')}</span>}
        {recent.slice(0, shownRecent).map(({ value }) => (
          <button key={value} type="button" className="list-row" title={value} onClick={() => setTyped(value)}>
            <span className="name">{value}</span>
          </button>
        ))}
      </div>
    </Modal>
  );
};
