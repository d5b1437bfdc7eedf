/*
 * Edits a text in Markdown on one tab and shows it formatted on the other. The text belongs to the
 * caller, who passes `value` and takes each change through `onChange`. Only the choice of the tab
 * is kept here, so nothing typed is lost when the text area goes away for the preview.
 */
import { useId, useState } from 'react';
import { markdownHelp } from '../../../config/texts/addresses.ts';
import { getText } from '../../../config/texts/getText.ts';
import { isSubmitKey } from '../../frame/dialogs/submitKey.ts';
import { Tabs } from '../../frame/panes/Tabs.tsx';
import { MarkdownText } from './MarkdownText.tsx';
import './pullRequests.css';

interface MarkdownEditorProps {
  readonly label: string;
  readonly placeholder?: string;
  readonly value: string;
  /**
   * Takes the focus whenever the text area appears, which includes coming back from the preview.
   */
  readonly isFirst?: boolean;
  /**
   * Gets the whole new text. The caller has to pass it back as `value`, or the typing won't show.
   */
  readonly onChange: (value: string) => void;
  /** On Ctrl+Enter. */
  readonly onSubmit?: () => void;
}

/** The person goes on writing where the text ends. */
const goToEnd = (area: HTMLTextAreaElement | null) => {
  // React passes null when the area goes away. As this function is the same on each render, React
  // doesn't call it again while the person types; an inline one would throw the caret to the end
  // at each key.
  area?.focus();
  area?.setSelectionRange(area.value.length, area.value.length);
};

/** A text in Markdown, and what it will look like. */
export const MarkdownEditor = (props: MarkdownEditorProps) => {
  const { label, placeholder, value, isFirst = false, onChange, onSubmit } = props;
  const id = useId();
  const [isPreview, setPreview] = useState(false);
  const tabs = [
    { id: 'text', text: getText('GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_MARKDOWN_BUTTON') },
    { id: 'preview', text: getText('GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_PREVIEW_BUTTON') },
  ];
  // A text of nothing but spaces counts as empty in the preview. The key for submitting works only
  // in the text area.
  return (
    <div className="git-editor">
      <div className="git-editor-tabs">
        <Tabs
          label={label}
          tabs={tabs}
          shown={isPreview ? 'preview' : 'text'}
          panelId={id}
          onShow={(shown) => setPreview(shown === 'preview')}
        />
        <a className="push secondary" href={markdownHelp} target="_blank" rel="noreferrer">
          {getText('GIT_CONTEXT_ACTIONS__MARKDOWN_HELP')}
        </a>
      </div>
      <div id={id} role="tabpanel">
        {isPreview ? (
          <div className="git-editor-preview">
            {value.trim() ? (
              <MarkdownText text={value} />
            ) : (
              <p className="secondary">{getText('GIT_PR_MODAL_PR_DESCRIPTION_EMPTY_PREVIEW')}</p>
            )}
          </div>
        ) : (
          <textarea
            className="input"
            aria-label={label}
            placeholder={placeholder}
            ref={isFirst ? goToEnd : undefined}
            value={value}
            onChange={({ target }) => onChange(target.value)}
            onKeyDown={(event) => isSubmitKey(event) && onSubmit?.()}
          />
        )}
      </div>
    </div>
  );
};
