/*
 * Shows a request's nodes as a tree of checkboxes in a modal and answers with the chosen ids. One
 * tree state feeds the boxes, the count in the footer, the readiness of the main button and, on
 * submit, the answer that getChosenEntities works out.
 */
import type { DialogProps } from '../dialogs/dialogViews.tsx';
import { Modal } from '../dialogs/Modal.tsx';
import { ModalButtons } from '../dialogs/ModalButtons.tsx';
import { getChosenEntities } from './checkTree.ts';
import { CheckTree, ChosenCount, useCheckTree } from './CheckTree.tsx';
import type { SelectionRequest } from './selectionDialog.ts';

export const SelectionDialog = ({ request, onAnswer }: DialogProps<SelectionRequest, ReadonlySet<string>>) => {
  const { title, action, nodes, mayBeEmpty = false, width = 560 } = request;
  // The request doubles as the tree's options, since SelectionRequest extends CheckTreeOptions.
  const tree = useCheckTree(() => nodes, request);
  return (
    <Modal
      title={title}
      width={width}
      onCancel={onAnswer}
      onSubmit={() => onAnswer(getChosenEntities(tree.state))}
      footer={
        <ModalButtons action={action} isReady={mayBeEmpty || tree.state.checked.size > 0} onCancel={onAnswer}>
          <ChosenCount tree={tree} />
        </ModalButtons>
      }
    >
      {request.message && <p className="selection-message">{request.message}</p>}
      <div className="modal-body">
        <CheckTree tree={tree} label={title} />
      </div>
    </Modal>
  );
};
