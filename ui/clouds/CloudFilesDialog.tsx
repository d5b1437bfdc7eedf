/*
 * Lets the person check files, folders or subject versions of an open cloud session and answers
 * with the files to read. What was listed so far is kept beside the state of the check tree, and
 * opening a node loads more into both. Loading and the final choice both go through one helper,
 * which waits for the cloud and handles failures. A cancellation closes the dialog, while another
 * failure is shown and leaves the dialog open for a new try.
 */
import { useState } from 'react';
import { isCancellation } from '../../common/cancellation.ts';
import type { Peer } from '../../common/messages/peer.ts';
import { findRegistry } from '../../config/connections/cloudConnections.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { showSessionFailure } from '../connections/describeFailure.ts';
import { withOtherNodes, type CheckNode } from '../frame/checkTree/checkTree.ts';
import { CheckTree, ChosenCount, useCheckTree } from '../frame/checkTree/CheckTree.tsx';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { Check } from '../look/Check.tsx';
import { getTarget } from '../store/targets.ts';
import type { CloudChoice } from './cloudSource.ts';
import { getChosenFiles, listNodes, loadNode, startListing } from './fileTree.ts';
import { type CloudFilesRequest, waitForCloud } from './readCloud.ts';

/** The folders of a storage, or the subjects of a registry. Each is listed when it is opened. */
export const CloudFilesDialog = ({ request, onAnswer }: DialogProps<CloudFilesRequest, CloudChoice>) => {
  const { first, getConnection } = request;
  const dispatch = useWindowDispatch();
  const target = useWindowState(getTarget);
  const [listed, setListed] = useState(() => startListing(first));
  const [combineSchemas, setCombineSchemas] = useState(false);
  const tree = useCheckTree(() => listNodes(target, listed));
  const { checked } = tree.state;

  /** The dialog outlives a failure, but not the session. */
  const ask = <Result extends object>(work: (main: Peer) => Promise<Result>, take: (result: Result) => void) =>
    void dispatch(waitForCloud(work)).then(take, (error: unknown) =>
      isCancellation(error) ? onAnswer() : dispatch(showSessionFailure(error, getConnection())),
    );
  // A node is loaded into a new listing, and the one at hand stays as it is until the request
  // succeeds. After a failure the tree therefore shows what it showed before.
  const load = (node: CheckNode) =>
    ask(
      (main) => loadNode(main, listed, node),
      (next) => {
        setListed(next);
        // The check tree has its own state, which the new listing doesn't reach by itself. The
        // nodes are exchanged within that state, so that it goes on from what the person has
        // checked.
        tree.setState(withOtherNodes(tree.state, listNodes(target, next)));
      },
    );
  // Runs as work of the session, because a checked folder may still have to be listed to its end
  // before its files are known.
  const choose = async (main: Peer) => {
    const files = await getChosenFiles(main, { target, listed, checked });
    if (files.length > 0) return { files, combineSchemas };
    // Something can be checked and still bring no file, for instance a folder without anything
    // that the target reads. Throwing sends this through the failure path, so the person sees a
    // warning and can choose again rather than start an empty import.
    throw Object.assign(new Error(getTargetText(target, 'CLOUDS___NOTHING_TO_READ')), { type: 'warning' });
  };

  const isRegistry = findRegistry(getConnection()) !== undefined;
  const title = getTargetText(
    target,
    isRegistry ? 'MODAL_WINDOW___SCHEMA_REGISTRY_FILES_SELECTION' : 'MODAL_WINDOW___CLOUD_FILES_SELECTION',
  );
  return (
    <Modal
      title={title}
      width={680}
      onCancel={onAnswer}
      onSubmit={() => checked.size > 0 && ask(choose, onAnswer)}
      footer={
        <ModalButtons
          action={getTargetText(target, 'MODAL_WINDOW___REVERSE_ENGINEER')}
          isReady={checked.size > 0}
          onCancel={onAnswer}
        >
          <ChosenCount tree={tree} />
          <Check
            label={getTargetText(target, 'MODAL_WINDOW___COMBINE_SCHEMAS')}
            value={combineSchemas}
            onChange={setCombineSchemas}
          />
        </ModalButtons>
      }
    >
      <div className="modal-body">
        <CheckTree tree={{ ...tree, load }} label={title} />
      </div>
    </Modal>
  );
};
