/*
 * Shows the rows that use a field as a tree and lets the person pick one to go to. The rows arrive
 * ready in the request, so the dialog keeps just the chosen row and the collapsed ones as its own
 * state. An answer that carries a selection means "go there", and an answer without one means that
 * the dialog was closed.
 */
import { useState } from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import type { DialogProps } from '../../frame/dialogs/dialogViews.tsx';
import { Modal } from '../../frame/dialogs/Modal.tsx';
import { useWording } from '../../frame/hooks.tsx';
import { ListedTree } from '../listed/ListedTree.tsx';
import type { WhereUsed } from './whereUsed.ts';

export const WhereUsedDialog = ({ request: { fieldName, rows }, onAnswer }: DialogProps<WhereUsed, SelectedItem>) => {
  const wording = useWording();
  // The first row with a note is chosen at the start, because a row without one merely leads to a
  // use. If no row has a note, nothing is chosen and the submit button stays disabled until a row
  // with a selection is picked.
  const [chosen, setChosen] = useState(() => rows.find(({ note }) => note !== ''));
  const [collapsed, setCollapsed] = useState<readonly string[]>([]);
  const heading = getTargetText(wording, 'LINEAGE_VIEW___VIEW_TITLE', { name: fieldName });

  return (
    <Modal
      title={getTargetText(wording, 'LINEAGE_VIEW___MODAL_TITLE')}
      width={600}
      onCancel={() => onAnswer()}
      onSubmit={() => onAnswer(chosen?.selection)}
      footer={
        <>
          <button type="button" className="button push" onClick={() => onAnswer()}>
            {getTargetText(wording, 'MODAL_WINDOW___CLOSE')}
          </button>
          <button type="submit" className="button primary" disabled={!chosen?.selection}>
            {getTargetText(wording, 'MODAL_WINDOW___GO_TO')}
          </button>
        </>
      }
    >
      <div className="modal-body">
        <div className="modal-main where-used">
          <h3 className="name">{heading}</h3>
          <ListedTree
            label={heading}
            {...{ rows, chosen, collapsed }}
            onChoose={setChosen}
            onCollapsed={setCollapsed}
            onOpen={({ selection }) => selection && onAnswer(selection)}
          />
        </div>
      </div>
    </Modal>
  );
};
