import { useMemo, useState, type CSSProperties } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { DialogProps } from '../dialogs/dialogViews.tsx';
import { Modal } from '../dialogs/Modal.tsx';
import { ModalButtons } from '../dialogs/ModalButtons.tsx';
import { Icon } from '../../look/Icon.tsx';
import { useWindowState } from '../hooks.tsx';
import { getTarget } from '../../store/targets.ts';
import { LongList } from '../../look/LongList.tsx';
import { HighlightedText } from '../../look/HighlightedText.tsx';
import './fieldPicker.css';
import { listFields, type FieldPickerRequest } from './fieldPicker.ts';

export const FieldPicker = ({ request, onAnswer }: DialogProps<FieldPickerRequest, readonly IdPath[]>) => {
  const target = useWindowState(getTarget);
  const model = useWindowState(({ mainModel }) => mainModel);
  const displayName = useWindowState(({ options }) => options.namingConvention.displayName);
  const [search, setSearch] = useState('');
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set());
  const fields = useMemo(
    () => listFields({ target, model, displayName, request }),
    [target, model, displayName, request],
  );

  const wanted = search.trim().toLowerCase();
  const shown = wanted ? fields.filter(({ fullName }) => fullName.toLowerCase().includes(wanted)) : fields;
  const answer = () => onAnswer(fields.filter(({ path }) => chosen.has(path.join('/'))).map(({ path }) => path));
  const choose = (key: string, isChosen: boolean) => {
    const others = request.isMultiple ? [...chosen].filter((each) => each !== key) : [];
    setChosen(new Set(isChosen ? [...others, key] : others));
  };

  return (
    <Modal
      title={request.title}
      width={480}
      onCancel={onAnswer}
      onSubmit={() => chosen.size > 0 && answer()}
      footer={
        <ModalButtons action={getText(target, 'MODAL_WINDOW___CHOOSE')} isReady={chosen.size > 0} onCancel={onAnswer} />
      }
    >
      <div className="modal-body field-picker">
        <label className="input">
          <Icon name="search" />
          <input
            data-autofocus
            placeholder={getText(target, 'PROPERTIES_PANE___FIND_FIELD')}
            aria-label={getText(target, 'PROPERTIES_PANE___FIND_FIELD')}
            value={search}
            onChange={(event) => setSearch(event.target.value)}
          />
        </label>
        <div className="scroll">
          {fields.length === 0 && <p className="secondary">{getText(target, 'PROPERTIES_PANE___NO_FIELDS')}</p>}
          <LongList items={shown} rowHeight={24} getKey={({ path }) => path.join('/')}>
            {({ path, name, fullName, type, depth, isDisabled }) => {
              const key = path.join('/');
              const isPart = request.chosenIds.includes(path.at(-1) ?? '');
              return (
                <label
                  key={key}
                  className="list-row"
                  aria-disabled={isDisabled || isPart}
                  title={fullName}
                  style={{ '--depth': wanted ? 0 : depth } as CSSProperties}
                >
                  {path.length > 1 && (
                    <input
                      className="check"
                      type={request.isMultiple ? 'checkbox' : 'radio'}
                      name="field"
                      checked={isPart || chosen.has(key)}
                      disabled={isDisabled || isPart}
                      onChange={(event) => choose(key, event.target.checked)}
                    />
                  )}
                  <span className="name">
                    <HighlightedText text={wanted ? fullName : name} template={wanted} />
                  </span>
                  <span className="secondary push">{type}</span>
                </label>
              );
            }}
          </LongList>
        </div>
      </div>
    </Modal>
  );
};
