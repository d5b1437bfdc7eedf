/*
 * Edits text that may be long, a list with one entry to a line, or code. Three questions settle
 * how: whether it may be changed at all, whether it is words and not code, and whether it fits on
 * one line. In-place typing goes through a draft to write; everything else opens the text editor,
 * whose answer ends in the same write. Where a definition can be changed by an action of its own,
 * that action is dispatched in place of the editor. Keys and pastes that an in-place input can't
 * take are carried over into the window.
 */
import type { ClipboardEvent, KeyboardEvent } from 'react';
import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import { isNote } from '../../../config/levels/textProperties.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import { definitionPaths } from '../../editing/referencePaths.ts';
import { listEntries } from '../../frame/hook.ts';
import { openDialog } from '../../frame/dialogs/dialogs.ts';
import { openReferencedModel } from '../../lifecycle/opening/openInNewInstance.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { indentJson, textEditor, type CodeMode } from '../../frame/textEditor/textEditor.ts';
import { getPlaceKey, type Owner } from '../owner.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { isJsonText, toText } from '../typedValues.ts';
import { useDraft } from '../useDraft.tsx';

/** A text that may have many lines. One line is typed in place; more, and code, in a window of their own, but for a note's. */
export const DetailsInput = (props: InputProps) => {
  const { owner, descriptor, value, inputId, isDisabled, tooltip, problem } = props;
  const { target, model, path } = usePane().selection;
  const dispatch = useWindowDispatch();
  const { fieldName = '', fieldKeyword = '', template, hasLines = false } = descriptor;
  // A list is edited as lines: ['a', 'b'] becomes a and b on two lines, and write splits them
  // again.
  const text = Array.isArray(value) ? value.map(toText).join('\n') : toText(value);
  // Without a template everything but 'refPath' counts as text. With one, only the templates in
  // textTemplates do.
  const isText = template === undefined ? fieldKeyword !== 'refPath' : textTemplates.has(template);
  // A property without a change action has nowhere to write to, so it is read-only even if it
  // isn't disabled.
  const isReadOnly = isDisabled || !descriptor.changeAction || !isText;
  const isWords = !isReadOnly && !getMode(descriptor);
  // An input can't hold line breaks, so a text with one in it is typed in place only where a
  // textarea is drawn.
  const isInPlace = isWords && (hasLines || !/[\r\n]/.test(text));
  const { write, edit } = useTextEditing(props, { text, isReadOnly });
  const { draft, inputProps } = useDraft({ place: getPlaceKey(owner, fieldKeyword), stored: text, onCommit: write });

  const property = { model, path, keyword: fieldKeyword, values: owner.values };
  // The first finder that answers decides. If none does, both change and update are undefined:
  // open falls back to the editor and no button to update is drawn.
  const { change, update } =
    listEntries(definitionPaths)
      .map((find) => find(property))
      .find(Boolean) ?? {};
  const open = (shown: string) => void (change && !isDisabled ? dispatch(change) : edit(shown));

  const shared = {
    id: inputId,
    className: 'input',
    title: text || tooltip,
    ...inputProps,
    readOnly: !isInPlace,
    'aria-invalid': Boolean(problem),
    'aria-describedby': problem?.id,
  };
  const pressKey = (event: KeyboardEvent<HTMLInputElement>) => {
    // Keys such as 'Tab' or 'ArrowLeft' have longer names, so a length of 1 means a character.
    // With Ctrl or Meta held it is a shortcut and must not count as typing.
    const isTyped = event.key.length === 1 && !event.ctrlKey && !event.metaKey;
    const isChanging = isTyped || event.key === 'Backspace' || event.key === 'Delete';
    // Enter opens the window only while there is no draft; with one, the key goes on to the
    // draft's own handler. Keys that would change the text open it only where it can't be typed in
    // place.
    const opens = event.key === 'Enter' ? draft === undefined : isChanging && !isInPlace && !isReadOnly;
    if (!opens) return inputProps.onKeyDown(event);
    event.preventDefault();
    const isReplaced = isChanging && isAllSelected(event.currentTarget);
    // The key that opened the window mustn't be lost. For a stored text of two lines, a and b,
    // typing x opens it with bx as the last line, or with x alone if all was selected. Backspace
    // opens an empty draft if all was selected, and the unchanged text otherwise.
    open((isReplaced ? '' : text) + (isTyped ? event.key : ''));
  };
  // Several lines are pasted into the editor's window, since an input would join them.
  const paste = (event: ClipboardEvent<HTMLInputElement>) => {
    const pasted = event.clipboardData.getData('text');
    // A single line pasted in place is left to the browser, which also keeps its undo working.
    if (isReadOnly || (isInPlace && !pasted.includes('\n'))) return;
    event.preventDefault();
    const { value: shown, selectionStart, selectionEnd } = event.currentTarget;
    // The input shows line breaks as spaces, so its selection doesn't fit positions in the stored
    // text. Outside in-place typing the paste is therefore added at the end, or replaces
    // everything if all is selected.
    const kept = isAllSelected(event.currentTarget) ? '' : text;
    // In place, the selection does fit what is shown: with abcd shown and bc selected, the draft
    // is a, the pasted lines, then d.
    void edit(
      isInPlace ? shown.slice(0, selectionStart ?? 0) + pasted + shown.slice(selectionEnd ?? 0) : kept + pasted,
    );
  };
  // The button promises editing also for a read-only text if a definition can be changed through
  // it and the property isn't disabled.
  const editText =
    isReadOnly && (!change || isDisabled)
      ? getTargetText(target, 'TOOLTIPS___SHOW')
      : `${getTargetText(target, 'TOOLTIPS___EDIT')} ${fieldName.toLowerCase()}`;

  return (
    <span className="values">
      {hasLines ? (
        <textarea {...shared} rows={3} />
      ) : (
        <input
          {...shared}
          value={draft ?? text.replace(/\s*\n\s*/g, ' ')}
          onDoubleClick={() => isInPlace || open(text)}
          onKeyDown={pressKey}
          onPaste={paste}
        />
      )}
      <ToolButton icon="ellipsis" text={editText} onPress={() => open(draft ?? text)} />
      {update && (
        <ToolButton
          icon="refreshCw"
          text={getTargetText(target, 'PROPERTIES_PANE___UPDATE_DEFINITION')}
          isDisabled={isDisabled}
          onPress={() => dispatch(update)}
        />
      )}
      {text && isFileOfModel(owner, fieldKeyword) && (
        <ToolButton
          icon="squareArrowOutUpRight"
          text={getTargetText(target, 'TOOLTIPS___OPEN_MODEL_IN_NEW_INSTANCE')}
          onPress={() => dispatch(openReferencedModel(text))}
        />
      )}
    </span>
  );
};

/** Whoever types then means to replace it, as anywhere. */
const isAllSelected = ({ value, selectionStart, selectionEnd }: HTMLInputElement): boolean =>
  value !== '' && selectionStart === 0 && selectionEnd === value.length;

/**
 * Shares one way of storing between typing in place and the window: edit asks for a text and
 * passes it to write, so both follow the same rules for line breaks and lists.
 */
const useTextEditing = (
  { descriptor, value, onChange }: InputProps,
  { text, isReadOnly }: { readonly text: string; readonly isReadOnly: boolean },
) => {
  const dispatch = useWindowDispatch();
  const { fieldName = '', template, addTimestampButton, validationRules, removeLineBreak } = descriptor;
  const isList = Array.isArray(value);
  const write = (typed: string) => {
    // The spaces around a break go with it, so that an indented second line joins the first with a
    // single space.
    const written = removeLineBreak ? typed.replace(/\s*\r?\n\s*/g, ' ') : typed;
    // Empty lines are dropped from a list: a, an empty line and b are stored as ['a', 'b'].
    onChange(isList ? written.split(/\r?\n/).filter((line) => line !== '') : written);
  };
  const mode = getMode(descriptor);
  const edit = async (draft: string) => {
    const answer = await dispatch(
      openDialog(textEditor, {
        title: fieldName,
        text,
        // Such a value is stored in one line, which nobody could read.
        draft: removeLineBreak && validationRules?.shouldBeJson ? indentJson(draft) : draft,
        mode,
        isMarkdown: isNote(descriptor) && !isList,
        isReadOnly,
        shouldBeJson: isJsonText(descriptor),
        hasTimestamp: template === 'textarea' && !mode && addTimestampButton !== false,
      }),
    );
    // Without an answer nothing is written. An answer is compared with the stored text and not
    // with the draft, so a draft that is confirmed unchanged is still stored.
    if (answer !== undefined && answer !== text) write(answer);
  };
  return { write, edit };
};

/** Whether the property tells which other model something comes from. */
const isFileOfModel = ({ values }: Owner, keyword: string | undefined): boolean =>
  keyword === 'vodaravoModelPath' ||
  (keyword === 'refPath' && (values['refType'] === 'external' || values['refType'] === 'vodaravo'));

/** All others choose something, such as the definition that a reference leads to. Its text can only be read. */
const textTemplates: ReadonlySet<unknown> = new Set(['textarea', 'textAreaJson', 'codeEditor']);

/**
 * Returns undefined for plain words, and DetailsInput relies on that to allow typing in place. The
 * check for JSON comes first, so such a text gets its mode whatever its template is.
 */
const getMode = (descriptor: PropertyDescriptor): CodeMode | undefined => {
  const { template, templateOptions } = descriptor;
  const dialect = templateOptions?.editorDialect ?? '';
  if (isJsonText(descriptor)) return 'json';
  if (template !== 'codeEditor') return undefined;
  // Any dialect with sql in its name counts, in either case, such as 'plsql'. The other three must
  // match as a whole: 'graphql' ends in hql but is no match, and falls through to 'javascript'.
  if (/sql|^(?:cql|hql|n1ql)$/i.test(dialect)) return 'sql';
  return dialect === 'json' || dialect === 'yaml' ? dialect : 'javascript';
};
