/*
 * Lets a person pick a target and one of its versions, and answers with that pair. The rows come
 * from the registry in the window's state and from the targets that the request calls missing,
 * filtered and sorted by name at each render. The chosen row, the versions picked so far and the
 * target installed last are local state, so nothing leaves the dialog before it is submitted. A
 * further target can be installed from here, and the dialog finds out what was added by comparing
 * the store with the registry it was rendered with.
 */
import { useEffect, useRef, useState } from 'react';
import { getTargetText } from '../../../config/texts/getText.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { listEntries } from '../../frame/hook.ts';
import { useWindowState, useWindowStore, useWording } from '../../frame/hooks.tsx';
import type { DialogProps } from '../../frame/dialogs/dialogViews.tsx';
import { Modal } from '../../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../../frame/dialogs/ModalButtons.tsx';
import { Icon } from '../../look/Icon.tsx';
import { Radio } from '../../look/Radio.tsx';
import type { Thunk } from '../../store/store.ts';
import { targetSupply } from '../hooks.ts';
import { getTargetVersions, type NewModelChoice, type NewModelRequest } from './newModelDialog.ts';
import './newModel.css';

/** Every target that is installed, with the versions it comes in. It starts with that of the open model. */
export const NewModelDialog = ({
  request: { task, isOffered = () => true, isLikely = () => false, missing = [] },
  onAnswer,
}: DialogProps<NewModelRequest, NewModelChoice>) => {
  const wording = useWording();
  const registry = useWindowState(({ targets }) => targets);
  const openTarget = useWindowState(({ mainModel }) => mainModel.appTarget);
  const { dispatch, getState } = useWindowStore();
  // A missing target that is registered by now is dropped here, so one that gets installed while
  // the dialog is open doesn't show up twice.
  const targets = [...registry.values(), ...missing.filter(({ target: { link } }) => !registry.has(link))]
    .filter(isOffered)
    .toSorted((left, right) => left.target.name.localeCompare(right.target.name));
  // Counts for the first render only. A registered target of the open model wins, then the first
  // likely one in the order of names, then the first row. Without a row it is undefined, and the
  // button isn't ready.
  const [target, setTarget] = useState(
    registry.has(openTarget) ? openTarget : (targets.find(isLikely) ?? targets[0])?.target.link,
  );
  // Kept apart from the chosen target so that the focus moves after an installation, and not
  // whenever a row is chosen.
  const [installed, setInstalled] = useState<string>();
  const list = useRef<HTMLDivElement>(null);
  // Picked versions by the target's link: whoever looks at another row and comes back finds the
  // version as it was.
  const [versions, setVersions] = useState<Readonly<Record<string, string>>>({});

  const installAnother = async (choose: Thunk<Promise<void>>) => {
    await dispatch(choose);
    // The registry is still the one of the render in which the button was pressed, while getState
    // reads what is there after the installation. This relies on the store replacing the map
    // rather than changing it.
    const added = [...getState().targets.values()].find((each) => !registry.has(each.target.link) && isOffered(each));
    if (!added) return;
    setTarget(added.target.link);
    setInstalled(added.target.link);
  };
  // Enter then goes on with it.
  useEffect(() => {
    // An effect, because the new row and its checked radio exist only after the render that
    // follows the installation.
    if (installed) list.current?.querySelector<HTMLElement>(':checked')?.focus();
  }, [installed]);
  const create = () => {
    // Finds nothing while no target is chosen, and then submitting does nothing.
    const configs = targets.find((each) => each.target.link === target);
    if (configs)
      onAnswer({
        target: configs.target.link,
        targetVersion: versions[configs.target.link] ?? getTargetVersions(configs).usual,
      });
  };
  return (
    <Modal
      title={task ?? getTargetText(wording, 'WELCOME_PAGE___NEW_MODEL')}
      width={540}
      onCancel={onAnswer}
      onSubmit={create}
      footer={
        <ModalButtons
          action={getTargetText(wording, task ? 'IMPORT___NEXT' : 'MODAL_WINDOW___CREATE')}
          isReady={target !== undefined}
          onCancel={onAnswer}
        />
      }
    >
      <div
        ref={list}
        className="modal-body new-model"
        role="radiogroup"
        aria-label={getTargetText(wording, 'MODAL_WINDOW___APPLICATION_TARGET')}
      >
        {targets.map((configs) => {
          const { link } = configs.target;
          return (
            <TargetRow
              key={link}
              configs={configs}
              isChosen={link === target}
              version={versions[link]}
              onChoose={() => setTarget(link)}
              onVersion={(version) => setVersions({ ...versions, [link]: version })}
            />
          );
        })}
        {listEntries(targetSupply).map(({ choose }, index) => (
          <button
            key={index}
            type="button"
            className="option target-supply"
            onClick={() => void installAnother(choose)}
          >
            <Icon name="blocks" />
            {getTargetText(wording, 'OPEN_TARGETS_MANAGER')}
          </button>
        ))}
      </div>
    </Modal>
  );
};

interface TargetRowProps {
  readonly configs: TargetConfigs;
  readonly isChosen: boolean;
  /**
   * Undefined until a person picks one; the row then shows the usual version.
   */
  readonly version: string | undefined;
  readonly onChoose: () => void;
  readonly onVersion: (version: string) => void;
}

const TargetRow = ({ configs, isChosen, version, onChoose, onVersion }: TargetRowProps) => {
  const wording = useWording();
  // The usual version is the one in the target's model configuration, or else the last that is
  // listed: with "5.0" and "6.0" and none configured, it is "6.0".
  const { versions, usual } = getTargetVersions(configs);
  return (
    <div className="target-row">
      <Radio label={configs.target.name} group="target" isChosen={isChosen} isFocused={isChosen} onChoose={onChoose} />
      <span className="secondary">{getTargetText(configs, 'MODAL_WINDOW___TARGET_HINT')}</span>
      {isChosen && versions.length > 0 && (
        <select
          className="input"
          aria-label={getTargetText(wording, 'PROPERTIES_PANE___DB_VERSION')}
          value={version ?? usual}
          onChange={({ target }) => onVersion(target.value)}
        >
          {versions.map((each) => (
            <option key={each}>{each}</option>
          ))}
        </select>
      )}
    </div>
  );
};
