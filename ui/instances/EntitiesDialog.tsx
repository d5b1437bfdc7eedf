/*
 * Draws the modal in which a person checks what to read from a server and sets how it is read. The
 * state lives in useServerEntities: it gets the request and onAnswer, and supplies the tree, the
 * form and the callbacks that are wired to the controls here. Submitting therefore goes through
 * the hook, while cancelling calls onAnswer directly.
 */
import { findText, getTargetText } from '../../config/texts/getText.ts';
import type { ListedSelection } from '../../formats/databases/service.ts';
import { CheckTree, ChosenCount } from '../frame/checkTree/CheckTree.tsx';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { useWording } from '../frame/hooks.tsx';
import type { EntitiesRequest } from './questions.ts';
import { ReadingOptions } from './ReadingOptions.tsx';
import { useServerEntities } from './useServerEntities.tsx';

/** What is read from the server, and how. */
export const EntitiesDialog = ({ request, onAnswer }: DialogProps<EntitiesRequest, ListedSelection>) => {
  const { remark } = request;
  const wording = useWording();
  // loadMore doubles as a flag: while it is undefined, the footer has no button for further items.
  // isReady is what enables the action.
  const { tree, form, change, loadMore, isReady, submit } = useServerEntities({ request, onAnswer });

  // The title also labels the tree, so both fall back to an empty text together.
  const title = findText(wording, 'MODAL_WINDOW___DB_ENTITIES_SELECTION_TITLE') ?? '';
  return (
    <Modal
      title={title}
      width={820}
      isResizable
      onCancel={onAnswer}
      onSubmit={submit}
      footer={
        <ModalButtons
          action={getTargetText(wording, 'MODAL_WINDOW___REVERSE_ENGINEER')}
          isReady={isReady}
          onCancel={onAnswer}
        >
          <ChosenCount tree={tree} />
          {loadMore && (
            <button type="button" className="button" onClick={loadMore}>
              {getTargetText(wording, 'MODAL_WINDOW___LOAD_MORE_ITEMS')}
            </button>
          )}
        </ModalButtons>
      }
    >
      <div className="modal-body instance-entities">
        <CheckTree tree={tree} label={title} />
        <aside className="modal-side">
          {remark && <p className="notice">{remark}</p>}
          <ReadingOptions form={form} onChange={change} />
        </aside>
      </div>
    </Modal>
  );
};
