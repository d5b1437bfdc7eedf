/*
 * Lets a person pick two models and answers with the pair. The dialog keeps both sides as state,
 * and the two inputs are controlled: they receive their own place and that of the other side, and
 * report a choice through a callback. A place is either the marker for the open model or a file
 * path, so plain equality tells whether both sides name the same one. Submitting hands over the
 * pair once both are chosen and differ, and cancelling is wired to the same answer callback.
 */
import { useId, useState } from 'react';
import { getFileName } from '../../common/fileName.ts';
import { getText } from '../../config/texts/getText.ts';
import { isModelOpen } from '../frame/activity.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { chooseFileToOpen } from '../frame/dialogs/files/chooseFiles.ts';
import { getFolderTrail } from '../frame/dialogs/files/paths.ts';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { ToolButton } from '../look/ToolButton.tsx';
import type { ChosenModels, ModelsRequest } from './chooseModelsDialog.ts';
import { openModel, type ModelPlace } from './compareFiles.ts';
import { ErrorLine } from '../look/ErrorLine.tsx';

/** Which two models are compared: that of this window, one that was open lately, or any file. */
export const ChooseModelsDialog = ({ request, onAnswer }: DialogProps<ModelsRequest, ChosenModels>) => {
  const isOpen = useWindowState(isModelOpen);
  // With a model open in the window, the left side starts filled and the right input gets the
  // autofocus; without one, the left input gets it.
  const [left, setLeft] = useState<ModelPlace | undefined>(isOpen ? openModel : undefined);
  const [right, setRight] = useState<ModelPlace>();
  // Two sides that are both still undefined don't count as the same, so the error stays away until
  // a real choice is repeated.
  const isSame = left !== undefined && left === right;
  const isReady = left !== undefined && right !== undefined && !isSame;

  return (
    <Modal
      title={getText('MODAL_WINDOW___MODEL_COMPARISON')}
      width={560}
      onCancel={onAnswer}
      onSubmit={() => isReady && onAnswer({ left, right })}
      footer={<ModalButtons action={request.action} isReady={isReady} onCancel={onAnswer} />}
    >
      <div className="modal-body choose-models">
        <PlaceInput
          label={getText('MODAL_WINDOW___LEFT_MODEL')}
          place={left}
          other={right}
          isFirst={!isOpen}
          onChange={setLeft}
        />
        <PlaceInput
          label={getText('MODAL_WINDOW___RIGHT_MODEL')}
          place={right}
          other={left}
          isFirst={isOpen}
          problem={isSame ? getText('COMPARING___SAME_MODEL') : undefined}
          onChange={setRight}
        />
        <ToolButton
          icon="arrowLeftRight"
          text={getText('TOOLTIPS___SWAP_MODELS')}
          isDisabled={!isReady}
          onPress={() => {
            // Both setters use the values of this render, so the second still sees the old left
            // after the first has run.
            setLeft(right);
            setRight(left);
          }}
        />
      </div>
    </Modal>
  );
};

interface PlaceInputProps {
  readonly label: string;
  /**
   * Undefined until something is chosen. The empty option is drawn just for that state, so a
   * person can't return to it afterwards.
   */
  readonly place: ModelPlace | undefined;
  /** The model on the other side. */
  readonly other: ModelPlace | undefined;
  readonly problem?: string | undefined;
  /** The first of the two that a person has to choose. */
  readonly isFirst: boolean;
  readonly onChange: (place: ModelPlace) => void;
}

/** Paths never look like this. */
const openModelValue = ':open-model:';

const PlaceInput = ({ label, place, other, problem, isFirst, onChange }: PlaceInputProps) => {
  const dispatch = useWindowDispatch();
  const id = useId();
  const openName = useWindowState((state) => (isModelOpen(state) ? state.mainModel.modelName : undefined));
  const recentFiles = useWindowState(({ recent }) => recent.recentFiles);
  // Entries without a path are dropped before the cut, so they don't use up any of the 20 places.
  const recentPaths = recentFiles.flatMap(({ filePath }) => filePath ?? []).slice(0, 20);
  // A browsed file that isn't among the recent ones goes in front, because the select needs an
  // option that matches its value. With 20 recent paths and a new one, the list has 21.
  const paths = typeof place === 'string' && !recentPaths.includes(place) ? [place, ...recentPaths] : recentPaths;
  const openPath = useWindowState(({ openFile }) => openFile.path);
  // The start folder comes from the path on this side, else from the other side, else from the
  // file open in the window. The marker for the open model is no string, so the search passes over
  // it.
  const browse = async () => {
    // What is to be compared mostly lies side by side.
    const neighbour = [place, other].find((each) => typeof each === 'string') ?? openPath;
    const path = await dispatch(
      chooseFileToOpen({
        title: label,
        category: 'models',
        filters: [{ name: 'JSON', extensions: ['json'] }],
        startFolder: neighbour && getFolderTrail(neighbour).at(-2)?.path,
      }),
    );
    // Without a path, the place chosen before stays as it is.
    if (path) onChange(path);
  };

  return (
    <div className="property">
      <label htmlFor={id}>{label}</label>
      <span className="values">
        <select
          id={id}
          className="input"
          data-autofocus={isFirst || undefined}
          title={typeof place === 'string' ? place : openName}
          value={place === openModel ? openModelValue : (place ?? '')}
          onChange={({ target }) => onChange(target.value === openModelValue ? openModel : target.value)}
        >
          {place === undefined && <option value="">{getText('COMPARING___CHOOSE')}</option>}
          {openName !== undefined && (
            <option value={openModelValue}>{getText('COMPARING___OPEN_MODEL', { name: openName })}</option>
          )}
          {paths.map((path) => (
            <option key={path} value={path} title={path}>
              {getFileName(path)}
            </option>
          ))}
        </select>
        <ToolButton icon="folderOpen" text={getText('DROP_FILE_AREA__CHOOSE_FILE')} onPress={() => void browse()} />
      </span>
      {problem && <ErrorLine>{problem}</ErrorLine>}
    </div>
  );
};
