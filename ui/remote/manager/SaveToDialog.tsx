/*
 * Asks where the open model is to go, and answers with "thisComputer" or the source of a file in a
 * repository; the saving itself isn't done here. Source and place come from `useSource`, while
 * name and extension are state of the dialog, so they survive moves between folders. Choosing an
 * existing file copies its name into the line. Submitting enters a chosen folder first, and only
 * without one builds the answer from folders, name and extension.
 */
import { useRef, useState } from 'react';
import { isFileName } from '../../../common/fileName.ts';
import type { RepositorySource } from '../../../common/git/modelSource.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { DialogProps } from '../../frame/dialogs/dialogViews.tsx';
import { Modal } from '../../frame/dialogs/Modal.tsx';
import { HelpButton } from '../../frame/help/HelpButton.tsx';
import { ModalButtons } from '../../frame/dialogs/ModalButtons.tsx';
import { askForText } from '../../frame/dialogs/textPrompt.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { getModelNameOfFile } from '../../lifecycle/saving/modelExtension.ts';
import { Choice } from '../../look/Choice.tsx';
import { Icon } from '../../look/Icon.tsx';
import { ConnectPane } from './ConnectPane.tsx';
import { rememberSource, toSource, type SaveRequest } from './dataSources.ts';
import { ErrorLine } from '../../look/ErrorLine.tsx';
import './manager.css';
import { PlaceBrowser } from './PlaceBrowser.tsx';
import { addFolders, type PlaceEntry } from './remotePlace.ts';
import { SourceList } from './SourceList.tsx';
import { useSource } from './useSource.tsx';

/**
 * Both the choices offered and the type of the extension. `getExtension` ignores case and falls
 * back to the shorter one: "Plan.QZV.JSON" gives "qzv.json", "notes.txt" gives "json".
 */
const extensions = ['qzv.json', 'json'] as const;

/** The ending of a file that is there stays as it is. */
const getExtension = (fileName: string): (typeof extensions)[number] =>
  /\.qzv\.json$/i.test(fileName) ? 'qzv.json' : 'json';

/** Where the open model goes: a folder of a repository, and the name of a file there. */
export const SaveToDialog = ({ request, onAnswer }: DialogProps<SaveRequest, RepositorySource | 'thisComputer'>) => {
  const dispatch = useWindowDispatch();
  const { source, account, provider, place, chosen, choose, go, change } = useSource();
  const [fileName, setFileName] = useState(getModelNameOfFile(request.fileName));
  const [extension, setExtension] = useState(getExtension(request.fileName));
  const [isTried, setTried] = useState(false);
  const line = useRef<HTMLInputElement>(null);
  const isHere = source === 'thisComputer';
  // Nothing is marked as wrong before the first attempt to save. After that the mark follows each
  // change of the name.
  const isInvalid = isTried && !isFileName(fileName);
  // Also narrows the type: once `submit` has passed its check of this constant, `account` is known
  // to be defined.
  const isInRepository = account !== undefined && !account.error && place.repository !== undefined;

  const open = (entry: PlaceEntry) => {
    if (entry.place) return go(entry.place);
    // The existing name is split into the two fields that `submit` later joins again. The dialog
    // stays open, so the person can still change either.
    setExtension(getExtension(entry.name));
    setFileName(getModelNameOfFile(entry.name));
  };
  const submit = () => {
    if (isHere) return onAnswer('thisComputer');
    // Has to come before the checks of the name, or a chosen folder would be passed over and the
    // file saved in its parent. Focusing the name line clears the choice, so Enter there saves.
    if (chosen?.place) return go(chosen.place);
    if (!isInRepository) return;
    // Set before the check, so that a refused name shows its error while the focus goes back to
    // the line.
    setTried(true);
    if (!isFileName(fileName)) return line.current?.focus();
    dispatch(rememberSource({ source, place }));
    // Folders "docs" and "models" with the name "Plan" and "json" give "docs/models/Plan.json". At
    // the root the key is just the file name, without a leading slash.
    const key = [...place.folders.map(({ name }) => name), `${fileName.trim()}.${extension}`].join('/');
    onAnswer(toSource(account, place, { key }));
  };
  const addFolder = async () => {
    const typed = await dispatch(
      askForText({
        title: getText('SAVE_TO_REMOTE_REPOSITORY__CREATE_FOLDER'),
        label: getText('SAVE_TO_REMOTE_REPOSITORY__FOLDER_NAME'),
        action: getText('MODAL_WINDOW___CREATE'),
      }),
    );
    // A cancelled or empty prompt leaves the place as it was.
    if (!typed) return;
    // The folder becomes part of the place only; no request to create it is made here. The dialog
    // then moves there, and the key of the saved file will contain it.
    go(addFolders(place, typed));
    line.current?.focus();
  };

  return (
    <Modal
      title={getText('DATA_SOURCE_MANAGER__MODAL_HEADER_TITLE_SAVE')}
      width={900}
      onCancel={onAnswer}
      onSubmit={submit}
      footer={
        <ModalButtons
          action={getText(chosen?.place ? 'MODAL_WINDOW___OPEN' : 'MODAL_WINDOW___SAVE')}
          isReady={isHere || isInRepository || chosen !== undefined}
          onCancel={onAnswer}
        >
          <HelpButton url={getText('HELP__SAVE_MODEL_TO')} />
          {isInRepository && (
            <span className="save-line">
              <input
                ref={line}
                className="input"
                aria-label={getText('FILE_DIALOG___FILE_NAME')}
                data-autofocus
                autoFocus
                maxLength={200}
                value={fileName}
                aria-invalid={isInvalid}
                onFocus={() => choose(undefined)}
                onChange={({ target }) => setFileName(target.value)}
              />
              <Choice
                label={getText('FILE_DIALOG___FILE_TYPE')}
                value={extension}
                choices={extensions.map((each) => [each, `.${each}`])}
                onChange={setExtension}
              />
            </span>
          )}
        </ModalButtons>
      }
    >
      <div className="modal-body file-dialog">
        <SourceList source={source} onChoose={change} />
        <section className="modal-main">
          {isInvalid && isInRepository && <ErrorLine>{getText('FILE_DIALOG___INVALID_NAME')}</ErrorLine>}
          {isHere && (
            <div className="placeholder">
              <Icon name="hardDrive" />
              {getText('DATA_SOURCE_MANAGER__MODAL_SAVE_TO_THIS_COMPUTER')}
            </div>
          )}
          {provider && (!account || account.error) && (
            <ConnectPane provider={provider} account={account} onConnect={({ id }) => change(id)} />
          )}
          {account && !account.error && (
            <PlaceBrowser
              account={account}
              place={place}
              chosen={chosen}
              isSelectable={(name) => name.toLowerCase().endsWith('.json')}
              onGo={go}
              onChoose={(entry, isFound) => {
                choose(entry);
                // Only a file that the person has pointed at passes its name on. The first match
                // of a search is chosen without that, since each letter typed there would
                // otherwise overwrite the name in the line. Folders are merely chosen, and entered
                // on opening or submitting.
                if (entry && !entry.place && !isFound) open(entry);
              }}
              onOpen={open}
              {...(place.repository && { hasNameLine: true, onAddFolder: () => void addFolder() })}
            />
          )}
        </section>
      </div>
    </Modal>
  );
};
