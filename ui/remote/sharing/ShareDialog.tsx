/*
 * Shows a link to a shared model, copies it to the clipboard, and says below it what the link may
 * lack. The link comes ready-made in the request. Submitting copies it and closes the dialog;
 * closing or cancelling gives the same empty answer, so the caller can't tell them apart. The
 * check of missing changes runs on its own in `SyncStatus`, so the link can be copied before its
 * result is there.
 */
import { useEffect, useState } from 'react';
import { describeModelSource } from '../../../common/git/modelSource.ts';
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import type { DialogProps } from '../../frame/dialogs/dialogViews.tsx';
import { Modal } from '../../frame/dialogs/Modal.tsx';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { showToast } from '../../frame/toast/toast.ts';
import { Icon } from '../../look/Icon.tsx';
import { describeSharedModel } from '../describeSharedModel.ts';
import '../saving/saving.css';
import type { SharedModel } from './getShareModelLink.ts';
import { findMissingChanges } from './shareDialog.ts';

export const ShareDialog = ({ request, onAnswer }: DialogProps<SharedModel, void>) => {
  const { shareModelLink, source } = request;
  const dispatch = useWindowDispatch();
  const copy = async () => {
    // The toast and the answer wait for the clipboard: if the write is refused, neither follows
    // and the dialog stays open.
    await navigator.clipboard.writeText(shareModelLink);
    dispatch(showToast(getText('GIT_PROVIDER_GITHUB_OAUTH_COPY_CODE_TO_CLIPBOARD_SUCCESS_MESSAGE')));
    onAnswer();
  };
  // Both kinds of source begin with this text. `describeSharedModel` takes the key itself; for
  // other sources the sentence is put together here, with the name and a full stop.
  const beginning = 'MODEL_SHARE_MANAGER__MODAL_SHARE_MODEL_MESSAGE_LINK_START';
  return (
    <Modal
      title={getText('MODEL_SHARE_MANAGER__MODAL_SHARE_DATA_MODEL')}
      width={540}
      onCancel={onAnswer}
      onSubmit={() => void copy()}
      footer={
        <>
          <button type="button" className="button push" onClick={() => onAnswer()}>
            {getText('MODAL_WINDOW___CLOSE')}
          </button>
          <button type="submit" className="button primary" data-autofocus>
            {getText('CONTEXT_MENU___COPY')}
          </button>
        </>
      }
    >
      <div className="modal-body remote-form">
        <p>
          {source.type === 'gitProviderApi'
            ? describeSharedModel(beginning, source)
            : `${getText(beginning)} ${describeModelSource(source).name}.`}
        </p>
        <textarea
          className="input code shared-link"
          readOnly
          aria-label={getText('MODEL_SHARE_MANAGER__MODAL_SHARE_DATA_MODEL')}
          value={shareModelLink}
          onFocus={({ target }) => target.select()}
        />
        <SyncStatus />
      </div>
    </Modal>
  );
};

const SyncStatus = () => {
  const dispatch = useWindowDispatch();
  // Undefined while the check is running, an empty list when nothing is missing, otherwise one
  // text key for each notice.
  const [missing, setMissing] = useState<readonly TextKey[]>();
  // `void` keeps the promise from being returned, since React would take a returned value for a
  // cleanup function.
  useEffect(() => void dispatch(findMissingChanges).then(setMissing), [dispatch]);
  if (!missing) return <p className="secondary">{getText('MODEL_SHARE_MANAGER__LOADING_MESSAGE')}</p>;
  if (missing.length === 0) {
    return <p className="secondary">{getText('MODEL_SHARE_MANAGER__SYNC_SUCCESS_MESSAGE')}</p>;
  }
  // The text key is also the React key, so the list must not hold the same one twice.
  return missing.map((text) => (
    <p key={text} className="notice">
      <Icon name="triangleAlert" className="icon warning" />
      {getText(text)}
    </p>
  ));
};
