/*
 * Shows a dialog for editing or reading one text: in a code editor if the request has a `mode`,
 * otherwise in a plain text area, with a preview beside it for Markdown. The text lives in one
 * state that whichever field is drawn reads and writes. From it each render works out whether
 * there are unsaved changes and whether the JSON is wrong, and these decide the buttons. The
 * result leaves through `onAnswer`.
 */
import { lazy, Suspense, useEffect, useRef, useState, type ComponentProps } from 'react';
import { markdownHelp } from '../../../config/texts/addresses.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import type { DialogProps } from '../dialogs/dialogViews.tsx';
import { Modal } from '../dialogs/Modal.tsx';
import { ModalButtons } from '../dialogs/ModalButtons.tsx';
import { isSubmitKey } from '../dialogs/submitKey.ts';
import { UnsavedButtons } from '../dialogs/UnsavedButtons.tsx';
import { useLeaving } from '../dialogs/useLeaving.tsx';
import { Icon } from '../../look/Icon.tsx';
import { listSqlWords } from '../code/sqlWords.ts';
import { useWindowStore, useWording } from '../hooks.tsx';
import './textEditor.css';
import { addTimestamp, findJsonError, type TextEditorRequest } from './textEditor.ts';

/**
 * Fetched when first drawn, so a plain text needs neither of these two modules.
 */
const CodeEditor = lazy(() => import('../code/CodeEditor.tsx'));
const Markdown = lazy(() => import('../../look/Markdown.tsx'));

export const TextEditor = ({ request, onAnswer }: DialogProps<TextEditorRequest, string>) => {
  const { title, mode, isMarkdown = false, isReadOnly = false, shouldBeJson, hasTimestamp } = request;
  // A draft wins over the text, but changes are measured against `request.text`. A draft that
  // differs from it therefore counts as unsaved from the first render.
  const [text, setText] = useState(request.draft ?? request.text);
  const { isAsking, leave } = useLeaving(text !== request.text, onAnswer);
  const area = useRef<HTMLTextAreaElement>(null);
  const wording = useWording();
  const { getState } = useWindowStore();
  // Undefined means that nothing stands in the way: either no JSON is asked for, or no error was
  // found.
  const wrongLine = shouldBeJson ? findJsonError(text) : undefined;
  // Puts the caret behind the last character, once, after the first render. Without a text area,
  // as in Markdown that is only read, nothing happens.
  useEffect(() => area.current?.setSelectionRange(area.current.value.length, area.current.value.length), []);

  const stamp = () => {
    const stamped = addTimestamp(text, new Date());
    setText(stamped.text);
    // The caret can be set only when React has written the stamped text into the area. Set at
    // once, it would refer to the old value. The click had also moved the focus to the button, so
    // it is brought back here.
    requestAnimationFrame(() => {
      area.current?.focus();
      area.current?.setSelectionRange(stamped.caret, stamped.caret);
      area.current?.scrollTo({ top: 0 });
    });
  };
  // The form's submit and the submit key both come through here, so wrong JSON is held back even
  // where no disabled button stops it. A text that was only read answers undefined, not its
  // content.
  const apply = () => wrongLine === undefined && onAnswer(isReadOnly ? undefined : text);
  // Shared by the plain area and by the one that stands in while the code editor loads. Both write
  // to the same state, so the editor starts with what was typed until then. The type after
  // `satisfies` adds `data-autofocus`, which the props of a text area don't list.
  const areaProps = {
    ref: area,
    'aria-label': title,
    'data-autofocus': true,
    value: text,
    readOnly: isReadOnly,
    onChange: ({ target }) => setText(target.value),
  } satisfies ComponentProps<'textarea'> & { readonly 'data-autofocus': true };

  // Read-only comes first in the footer and leaves a single button. While the person is asked
  // about unsaved changes, other buttons replace the usual ones, and the timestamp and the help
  // link go with them.
  return (
    <Modal
      title={title}
      width={mode || isMarkdown ? 860 : 620}
      onCancel={leave}
      onSubmit={apply}
      footer={
        isReadOnly ? (
          <button type="submit" className="button push">
            {getTargetText(wording, 'MODAL_WINDOW___OK')}
          </button>
        ) : isAsking ? (
          <UnsavedButtons
            action={getTargetText(wording, 'MODAL_WINDOW___APPLY')}
            isReady={wrongLine === undefined}
            onDiscard={onAnswer}
          />
        ) : (
          <ModalButtons
            action={getTargetText(wording, 'MODAL_WINDOW___APPLY')}
            isReady={wrongLine === undefined}
            onCancel={onAnswer}
          >
            {hasTimestamp && (
              <button type="button" className="button" onClick={stamp}>
                {getTargetText(wording, 'PROPERTIES_PANE___COMMENTS_ADD_TIMESTAMP')}
              </button>
            )}
            {isMarkdown && <MarkdownHelp />}
          </ModalButtons>
        )
      }
    >
      <div className="modal-body property-editor" onKeyDown={(event) => isSubmitKey(event) && apply()}>
        {mode ? (
          // What is typed while the editor loads must not be lost.
          <Suspense fallback={<textarea className="input code-editor" {...areaProps} />}>
            <CodeEditor
              mode={mode}
              text={text}
              label={title}
              isReadOnly={isReadOnly}
              words={mode === 'sql' && wording ? listSqlWords(wording, getState().mainModel) : undefined}
              onChange={setText}
            />
          </Suspense>
        ) : (
          <div className="text-columns">
            {!(isMarkdown && isReadOnly) && (
              <label>
                {isMarkdown && getTargetText(wording, 'MODAL_WINDOW___TEXTAREA_MARKDOWN_EDITOR_TITLE')}
                <textarea className="input" rows={14} {...areaProps} />
              </label>
            )}
            {isMarkdown && (
              <section>
                {getTargetText(wording, 'MODAL_WINDOW___TEXTAREA_MARKDOWN_PREVIEW_TITLE')}
                <div className="scroll markdown-preview" tabIndex={0}>
                  <Suspense>
                    <Markdown text={text} />
                  </Suspense>
                </div>
              </section>
            )}
          </div>
        )}
        {wrongLine !== undefined && (
          <p className="message">
            <Icon name="circleX" />
            {getTargetText(wording, 'PROPERTIES_PANE___WRONG_JSON_ERROR', { line: wrongLine })}
          </p>
        )}
      </div>
    </Modal>
  );
};

/**
 * Opens in a new tab, so the dialog and the text typed in it stay as they are.
 */
const MarkdownHelp = () => (
  <a href={markdownHelp} target="_blank" rel="noreferrer">
    {getTargetText(useWording(), 'MODAL_WINDOW___MARKDOWN_HELP_LINK')}
  </a>
);
