/*
 * Lets the person pick a file of this computer, pasted text or a file of a repository, and answers
 * with the origin of the content. The source held by `useSource` decides which pane is visible:
 * drop area, text box, connect pane or browser. The ways to open something all end in `answer`,
 * which ignores undefined, so a cancelled picker or a failed download leaves the dialog open for
 * another try. A repository file is fetched before the dialog answers.
 */
import { useEffect, useState, type DragEvent } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import type { DialogProps } from '../../frame/dialogs/dialogViews.tsx';
import { chooseFileToOpen, type FileFilter } from '../../frame/dialogs/files/chooseFiles.ts';
import { Modal } from '../../frame/dialogs/Modal.tsx';
import { HelpButton } from '../../frame/help/HelpButton.tsx';
import { ModalButtons } from '../../frame/dialogs/ModalButtons.tsx';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { findPathOfFile } from '../../host/pageHost.tsx';
import { readModel, type ModelOrigin } from '../../lifecycle/opening/readModel.ts';
import { ToolButton } from '../../look/ToolButton.tsx';
import { fetchModel } from '../fetchModel.ts';
import { fetchLinkedModel } from '../openLink.ts';
import { ConnectPane } from './ConnectPane.tsx';
import { isModelLink, rememberSource, toSource, type OpenRequest } from './dataSources.ts';
import './manager.css';
import { PlaceBrowser } from './PlaceBrowser.tsx';
import type { PlaceEntry } from './remotePlace.ts';
import { SourceList } from './SourceList.tsx';
import { useSource } from './useSource.tsx';

/** Opens a file of this computer, what was copied, or a file of a repository without a clone. */
export const OpenFromDialog = ({ request, onAnswer }: DialogProps<OpenRequest, ModelOrigin>) => {
  const { title, filter, category } = request;
  const dispatch = useWindowDispatch();
  const { source, account, provider, place, chosen, choose, go, change } = useSource(request.source);
  const [pasted, setPasted] = useState('');
  // Only the name is put into lower case, so the extensions must already be: "Plan.JSON" fits
  // "json", but a file called just "json" doesn't, for want of the dot.
  const isSelectable = (name: string) =>
    filter.extensions.some((extension) => name.toLowerCase().endsWith(`.${extension}`));

  const answer = (origin: ModelOrigin | undefined) => {
    if (origin === undefined) return;
    // Pasted text has no place to come back to, so the clipboard isn't remembered as the last
    // source.
    if (source !== 'clipboard') dispatch(rememberSource({ source, place }));
    onAnswer(origin);
  };
  const open = async (entry: PlaceEntry) => {
    // An entry with a place is something to enter, such as a folder, and never an answer.
    if (entry.place) return go(entry.place);
    // Unfitting files are listed too when the person asks to see everything, so the name is tested
    // again before anything is fetched.
    if (account && isSelectable(entry.name)) answer(await dispatch(fetchModel(toSource(account, place, entry))));
  };
  const browse = async () =>
    answer(await dispatch(chooseFileToOpen({ title, category, filters: listFilters(filter.extensions) })));
  const submit = async () => {
    // Outside the clipboard, submitting acts on the chosen entry: a folder is entered and the
    // dialog stays, a file is fetched.
    if (source !== 'clipboard') return chosen && open(chosen);
    // Links are tested first, since the address would otherwise be taken for the text of a model.
    if (isModelLink(pasted)) return answer(await dispatch(fetchLinkedModel(pasted)));
    const copied = { name: getText('DATA_SOURCE_MANAGER__MODAL_CLIPBOARD'), text: pasted };
    // If the copied text is no model, the person is told so and can correct it here.
    if (!request.isForModel || (await dispatch(readModel(copied)))) answer(copied);
  };
  // Blank text doesn't count as pasted. The text itself is passed on untrimmed.
  const isReady = source === 'clipboard' ? pasted.trim() !== '' : chosen !== undefined;

  return (
    <Modal
      title={title}
      width={900}
      onCancel={onAnswer}
      onSubmit={() => isReady && void submit()}
      footer={
        <ModalButtons action={getText('MODAL_WINDOW___OPEN')} isReady={isReady} onCancel={onAnswer}>
          <HelpButton url={getText('HELP__OPEN_MODEL_FROM')} />
        </ModalButtons>
      }
    >
      <div className="modal-body file-dialog">
        <SourceList source={source} hasClipboard onChoose={change} />
        <section className="modal-main">
          {source === 'thisComputer' && (
            <DropArea extensions={filter.extensions} onBrowse={() => void browse()} onDrop={answer} />
          )}
          {source === 'clipboard' && <Clipboard text={pasted} onChange={setPasted} />}
          {provider && (!account || account.error) && (
            <ConnectPane provider={provider} account={account} onConnect={({ id }) => change(id)} />
          )}
          {account && !account.error && (
            <PlaceBrowser
              account={account}
              place={place}
              chosen={chosen}
              isSelectable={isSelectable}
              onGo={go}
              onChoose={choose}
              onOpen={(entry) => void open(entry)}
            />
          )}
        </section>
      </div>
    </Modal>
  );
};

/** "All (.mmd, .txt)", and each alone. */
const listFilters = (extensions: readonly string[]): readonly FileFilter[] => {
  const each = extensions.map((extension) => ({ name: `.${extension}`, extensions: [extension] }));
  // A single extension needs no combined filter, which would only repeat it. With two extensions
  // the result has three filters, the combined one first.
  if (each.length === 1) return each;
  const all = getText('DATA_SOURCE_MANAGER__NATIVE_FILE_PICKER_ALL');
  return [{ name: `${all} (${each.map(({ name }) => name).join(', ')})`, extensions }, ...each];
};

interface DropAreaProps {
  readonly extensions: readonly string[];
  readonly onBrowse: () => void;
  readonly onDrop: (path: string | undefined) => void;
}

const DropArea = ({ extensions, onBrowse, onDrop }: DropAreaProps) => {
  const dispatch = useWindowDispatch();
  const drop = async (event: DragEvent) => {
    // Otherwise the browser may handle the dropped file itself, by opening it in place of the
    // page. Stopping the event keeps drop handlers further up from taking the same file a second
    // time.
    event.preventDefault();
    event.stopPropagation();
    // Only the first of several files counts, and dropped text yields none. The list is read
    // before the `await`, because a drop's data is available only while its event is being
    // handled.
    const [file] = event.dataTransfer.files;
    // This thunk changes nothing; it is a way to get the host out of the extra argument that
    // thunks receive.
    const { main } = dispatch((_dispatch, _getState, { host }) => host);
    // The path may be undefined, which `onDrop` has to accept; `answer` then does nothing.
    if (file) onDrop(await findPathOfFile(main, file));
  };
  return (
    <div
      className="placeholder drop-area"
      onDragOver={(event) => event.preventDefault()}
      onDrop={(event) => void drop(event)}
    >
      <button type="button" className="button" data-autofocus autoFocus onClick={onBrowse}>
        {getText('DROP_FILE_AREA__CHOOSE_FILE')}
      </button>
      {getText('DROP_FILE_AREA__DRAG_IT_HERE')}
      <small>
        {getText('DROP_FILE_AREA__PICK_FILE')} {extensions.map((extension) => `.${extension}`).join(', ')}
      </small>
    </div>
  );
};

interface ClipboardProps {
  readonly text: string;
  readonly onChange: (text: string) => void;
}

const Clipboard = ({ text, onChange }: ClipboardProps) => {
  const label = getText('DATA_SOURCE_MANAGER__MODAL_CLIPBOARD');
  // If the browser refuses, the person can still paste with the keyboard.
  const read = () => void navigator.clipboard.readText().then(onChange, () => {});
  // Reads the clipboard once the pane appears. `onChange` must keep its identity, as the state
  // setter passed here does, or each render would read again and overwrite what the person has
  // typed.
  useEffect(read, [onChange]);
  return (
    <>
      <div className="folder-tools">
        <span className="name">{label}</span>
        <ToolButton
          icon="refreshCw"
          className="tool push"
          text={getText('SYNC_REMOTE_CHANGES__REFRESH')}
          onPress={read}
        />
      </div>
      <textarea
        className="input code pasted-text"
        aria-label={label}
        autoComplete="off"
        spellCheck={false}
        autoFocus
        value={text}
        onChange={({ target }) => onChange(target.value)}
      />
    </>
  );
};
