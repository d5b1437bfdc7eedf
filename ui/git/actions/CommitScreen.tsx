/*
 * Shows the form that commits the chosen files with a typed message. The message lives in this
 * component, while the files and the loading mark come from the window's state, where commitFiles
 * finds the same files again by itself.
 */
import { useId, useState } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { getAction } from '../gitContext.ts';
import { ScreenFrame } from '../ScreenFrame.tsx';
import { commitFiles } from './localChanges.ts';
import { getFilesOfAction } from './runGitAction.ts';

const CommitScreen = () => {
  const dispatch = useWindowDispatch();
  const id = useId();
  const [message, setMessage] = useState('');
  const { isLoading } = useWindowState((state) => getAction(state, 'commit'));
  const filesNumber = useWindowState((state) => getFilesOfAction(state, 'commit').length);
  // A message of spaces alone counts as none: two files and "  " leave the button disabled.
  const isReady = filesNumber > 0 && message.trim() !== '';
  const commit = async () => {
    // Checked here too, so that the rule doesn't hang on the disabled button alone. The message is
    // cleared only after a commit that succeeded; after a failure it stays for another try.
    if (isReady && (await dispatch(commitFiles(message.trim())))) setMessage('');
  };

  return (
    <ScreenFrame title={getText(undefined, 'GIT_CONTEXT_COMMIT_CHANGES_SCREEN___TITLE')} isLoading={isLoading}>
      <form
        className="scroll git-action"
        onSubmit={(event) => {
          // Without this, the browser would submit the form itself and load the page anew.
          event.preventDefault();
          void commit();
        }}
      >
        <label htmlFor={id}>{getText(undefined, 'GIT_CONTEXT_ACTIONS_COMMIT__COMMIT_MESSAGE')}</label>
        <input
          id={id}
          className="input"
          placeholder={getText(undefined, 'GIT_CONTEXT_ACTIONS_COMMIT__COMMIT_MESSAGE_PLACEHOLDER')}
          value={message}
          onChange={({ target }) => setMessage(target.value)}
        />
        <p className="secondary">
          {filesNumber > 0
            ? getText(undefined, 'GIT_CONTEXT_ACTIONS__COMMIT_FILES_NUMBER', { filesNumber })
            : getText(undefined, 'GIT_CONTEXT_ACTIONS__NO_CHANGES_TO_COMMIT')}
        </p>
        <button type="submit" className="button primary" disabled={!isReady}>
          {getText(undefined, 'GIT_CONTEXT_ACTIONS_COMMIT__COMMIT_BUTTON')}
        </button>
      </form>
    </ScreenFrame>
  );
};

export default CommitScreen;
