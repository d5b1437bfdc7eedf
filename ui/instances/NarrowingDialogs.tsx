/*
 * Two dialogs that narrow what is read from a server before its entities are chosen: one picks a
 * single database, the other a field for each container that tells its kinds of documents apart.
 * Both take their lists from the request, keep the person's choice in local state and hand it to
 * onAnswer on submit. The rules for filtering and suggesting are plain functions in questions.ts,
 * so that they work without a component.
 */
import { useId, useState } from 'react';
import { findText, getTargetText } from '../../config/texts/getText.ts';
import type { DocumentKinds } from '../../formats/databases/service.ts';
import { ownValue } from '../../model/objects.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { useWording } from '../frame/hooks.tsx';
import { RadioGroup } from '../look/Radio.tsx';
import { listKinds, narrowDatabases, suggestKinds, type ChosenKinds, type DatabaseRequest } from './questions.ts';
import { SearchInput } from '../look/SearchInput.tsx';

/**
 * Submitting does nothing while no database is chosen, which happens when the list is empty or the
 * search leaves none of it. The search field appears for long lists only, and the radio group then
 * gives up the initial focus.
 */
export const DatabaseDialog = ({ request: { databases, title }, onAnswer }: DialogProps<DatabaseRequest, string>) => {
  const wording = useWording();
  // What the person picked last, not necessarily what is chosen now: a search may hide it. It is
  // kept all the same, so clearing the search brings it back.
  const [wanted, choose] = useState(databases[0]);
  const [searched, search] = useState('');
  const containerType = getTargetText(wording, 'DATABASE_CONNECTIONS___CONTAINER_TYPE_NAME');
  const find = getTargetText(wording, 'MODAL_WINDOW___FIND_BY_NAME');
  // Chosen is derived on each render instead of stored. With archive, sales and Shop, sales wanted
  // and "shop" searched, shown is Shop alone and so is chosen; submitting then answers Shop.
  const { shown, chosen, isLong } = narrowDatabases({ databases, searched, wanted });
  return (
    <Modal
      title={title ?? getTargetText(wording, 'DATABASE_CONNECTIONS___SELECT_CONTAINER_TITLE', { containerType })}
      onCancel={onAnswer}
      onSubmit={() => chosen !== undefined && onAnswer(chosen)}
      footer={
        <ModalButtons
          action={getTargetText(wording, 'TOOLTIPS___NEXT')}
          isReady={chosen !== undefined}
          onCancel={onAnswer}
        />
      }
    >
      <div className="modal-body instance-choices">
        {isLong && (
          <div className="modal-tools">
            <SearchInput label={find} value={searched} onChange={search} />
          </div>
        )}
        <RadioGroup value={chosen} choices={shown.map((name) => [name, name])} isFocused={!isLong} onChange={choose} />
      </div>
    </Modal>
  );
};

/** For each container, the field whose values tell its kinds of documents apart. */
export const DocumentKindsDialog = ({
  request: { kinds },
  onAnswer,
}: DialogProps<{ readonly kinds: readonly DocumentKinds[] }, ChosenKinds>) => {
  const wording = useWording();
  // One id serves all rows: the index is appended, so each label points to its own select whatever
  // signs the container's name holds.
  const id = useId();
  // The suggestions are worked out on the first render only, so later renders keep what the person
  // changed. Containers with a status get no entry and no select, and are thus absent from the
  // answer. An empty documentKindName stands for no field chosen.
  const [chosen, setChosen] = useState(() => suggestKinds(kinds));
  return (
    <Modal
      title={getTargetText(wording, 'MODAL_WINDOW___SELECTION_DOCUMENT_KIND_REVERSE_ENGINEERING_TITLE')}
      width={500}
      onCancel={onAnswer}
      onSubmit={() => onAnswer(chosen)}
      footer={<ModalButtons action={getTargetText(wording, 'TOOLTIPS___NEXT')} onCancel={onAnswer} />}
    >
      <div className="modal-body instance-choices">
        {kinds.map(({ bucketName, status, ...found }, index) => (
          <div key={bucketName} className="property">
            <label htmlFor={id + index} title={bucketName}>
              {bucketName}
            </label>
            {status ? (
              <span className="secondary">
                {findText(
                  wording,
                  status === 'authFailed' ? 'MODAL_WINDOW___AUTH_ERROR' : 'DATABASE_SESSION___UNREADABLE',
                )}
              </span>
            ) : (
              <select
                id={id + index}
                className="input"
                data-autofocus
                value={ownValue(chosen, bucketName)?.documentKindName}
                onChange={({ target }) => setChosen({ ...chosen, [bucketName]: { documentKindName: target.value } })}
              >
                <option value="">
                  {getTargetText(wording, 'MODAL_WINDOW___SELECTION_DOCUMENT_KIND_REVERSE_ENGINEERING')}
                </option>
                {listKinds(found).map((name) => (
                  <option key={name}>{name}</option>
                ))}
              </select>
            )}
          </div>
        ))}
      </div>
    </Modal>
  );
};
