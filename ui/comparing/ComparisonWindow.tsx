/*
 * Shows the comparison in a modal and picks the view for the current file: trees if it has a
 * comparison and isn't switched to text, otherwise lines, and nothing while there is no file.
 * Closing and saving each await a thunk first, and the dialog is answered only if that gives a
 * truthy result, so a refusal leaves the window open.
 */
import { getText } from '../../config/texts/getText.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { getShownFile } from './comparing.ts';
import './comparing.css';
import { ComparedModels } from './ComparedModels.tsx';
import { ComparisonFooter } from './ComparisonFooter.tsx';
import { ComparisonMenu } from './ComparisonMenu.tsx';
import { LineComparison } from './LineComparison.tsx';
import { mayClose, saveDecisions } from './saveDecisions.ts';

/** Two versions of a file side by side, or of several files one after the other. */
export const ComparisonWindow = ({ onAnswer }: DialogProps<object, void>) => {
  const dispatch = useWindowDispatch();
  const title = useWindowState(({ comparing }) => comparing.request?.title);
  const file = useWindowState(getShownFile);
  // Both the modal's cancel and the footer's button come through here, so neither gets round
  // mayClose.
  const close = async () => {
    if (await dispatch(mayClose)) onAnswer();
  };
  const save = async () => {
    if (await dispatch(saveDecisions)) onAnswer();
  };

  // The check narrows file.comparison but not the type of file as a whole. Spreading it with the
  // comparison set again gives ComparedModels a file whose comparison is known to be there.
  return (
    <Modal
      title={title ?? getText('WELCOME_PAGE___COMPARE_AND_MERGE_MODELS')}
      width={9999}
      onCancel={() => void close()}
      onSubmit={() => void save()}
      footer={<ComparisonFooter onClose={() => void close()} />}
    >
      <div className="comparison">
        <ComparisonMenu />
        {file?.comparison && !file.isText ? (
          <ComparedModels file={{ ...file, comparison: file.comparison }} />
        ) : (
          file && <LineComparison file={file} />
        )}
      </div>
    </Modal>
  );
};
