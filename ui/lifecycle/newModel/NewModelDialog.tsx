import { useState } from 'react';
import { vodaravoTarget } from '../../../config/builtInTargets.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { useWindowState, useWording } from '../../frame/hooks.tsx';
import type { DialogProps } from '../../frame/dialogs/dialogViews.tsx';
import { Modal } from '../../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../../frame/dialogs/ModalButtons.tsx';
import { Radio } from '../../look/Radio.tsx';
import { getTargetVersions, type NewModelChoice, type NewModelRequest } from './newModelDialog.ts';
import './newModel.css';

/** Every target that is installed, with the versions it comes in. It starts with that of the open model. */
export const NewModelDialog = ({
  request: { isOffered = () => true },
  onAnswer,
}: DialogProps<NewModelRequest, NewModelChoice>) => {
  const wording = useWording();
  const registry = useWindowState(({ targets }) => targets);
  const openTarget = useWindowState(({ mainModel }) => mainModel.appTarget);
  const targets = [...registry.values()]
    .filter(isOffered)
    .toSorted((left, right) => left.target.name.localeCompare(right.target.name));
  const [target, setTarget] = useState(registry.has(openTarget) ? openTarget : targets[0]?.target.link);
  const [versions, setVersions] = useState<Readonly<Record<string, string>>>({});

  const create = () => {
    const configs = registry.get(target ?? '');
    if (configs)
      onAnswer({
        target: configs.target.link,
        targetVersion: versions[configs.target.link] ?? getTargetVersions(configs).usual,
      });
  };
  return (
    <Modal
      title={getText(wording, 'WELCOME_PAGE___NEW_MODEL')}
      onCancel={onAnswer}
      onSubmit={create}
      footer={
        <ModalButtons
          action={getText(wording, 'MODAL_WINDOW___CREATE')}
          isReady={target !== undefined}
          onCancel={onAnswer}
        />
      }
    >
      <div
        className="modal-body new-model"
        role="radiogroup"
        aria-label={getText(wording, 'MODAL_WINDOW___APPLICATION_TARGET')}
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
      </div>
    </Modal>
  );
};

interface TargetRowProps {
  readonly configs: TargetConfigs;
  readonly isChosen: boolean;
  readonly version: string | undefined;
  readonly onChoose: () => void;
  readonly onVersion: (version: string) => void;
}

const TargetRow = ({ configs, isChosen, version, onChoose, onVersion }: TargetRowProps) => {
  const wording = useWording();
  const { versions, usual } = getTargetVersions(configs);
  return (
    <div className="target-row">
      <Radio label={configs.target.name} group="target" isChosen={isChosen} isFocused={isChosen} onChoose={onChoose} />
      {configs.target.link === vodaravoTarget.target.link && (
        <span className="secondary">{getText(wording, 'MODAL_WINDOW___VODARAVO_HINT')}</span>
      )}
      {isChosen && versions.length > 0 && (
        <select
          className="input"
          aria-label={getText(wording, 'PROPERTIES_PANE___DB_VERSION')}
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
