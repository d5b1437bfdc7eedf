/*
 * Collects what a lookup needs: the other collection, a field on each side, and the name for the
 * result. One state object holds the answer while it is being put together, and choosing a
 * collection fills in what proposeLookup suggests for it. The fields on offer are read from the
 * model by listFields, and PathChoice shows them as a select whose values are id paths.
 */
import { useId, useState } from 'react';
import { findText, getTargetText } from '../../config/texts/getText.ts';
import { showMembers } from '../../formats/mongoDb/pipeline/shape.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { proposeLookup } from '../../modelling/views/joins.ts';
import type { Lookup } from '../editing/fields/addJoins.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { useWindowState } from '../frame/hooks.tsx';
import { getTarget } from '../store/targets.ts';

/** Asks which documents join a view's own, over which fields, and under which name. */
export const LookupForm = ({ request, onAnswer }: DialogProps<{ readonly viewId: Id }, Lookup>) => {
  const target = useWindowState(getTarget);
  const model = useWindowState(({ mainModel }) => mainModel);
  const [lookup, setLookup] = useState<Lookup>({ from: '', localField: [], foreignField: [], as: '' });
  const inputId = useId();

  // A view that isn't found, or has no collection, gives an empty id here and no bucketId in the
  // next step. The filter then keeps the collections that have no bucketId either.
  const { viewOn = '' } = indexById(model.views).get(request.viewId) ?? {};
  const { bucketId } = indexById(model.collections).get(viewOn) ?? {};
  // A lookup reaches no other database.
  const entities = (model.collections ?? []).filter((entity) => entity.bucketId === bucketId && entity.id !== viewOn);
  const offerFields = (entityId: Id): Choices => listFields(model, [entityId]);
  // The target may name the inputs in its own configuration; without that, the bare keyword is the
  // label.
  const labelOf = (keyword: string): string =>
    target.modalConfigJSON?.['lookup']?.structure.find(({ fieldKeyword }) => fieldKeyword === keyword)?.fieldName ??
    keyword;
  const { from, localField, foreignField, as } = lookup;
  // The name must not be empty, start with "$" or contain a dot. "buyer" and "a$b" pass; "$a" and
  // "a.b" don't.
  const isReady = localField.length > 0 && foreignField.length > 0 && /^[^$.][^.]*$/.test(as);

  return (
    <Modal
      title={findText(target, 'MODAL_WINDOW__ADD_LOOKUP') ?? ''}
      onCancel={onAnswer}
      onSubmit={() => isReady && onAnswer(lookup)}
      footer={
        <ModalButtons action={getTargetText(target, 'MODAL_WINDOW___CREATE')} isReady={isReady} onCancel={onAnswer} />
      }
    >
      <div className="modal-body text-prompt">
        <PathChoice
          isFirst
          label={labelOf('fromCollection')}
          value={[from]}
          choices={entities.map(({ id, collectionName }) => [[id], collectionName])}
          onChange={([id = '']) =>
            setLookup({ localField, foreignField: [], from: id, ...proposeLookup(model, viewOn, id) })
          }
        />
        <PathChoice
          label={labelOf('localField')}
          value={localField}
          choices={offerFields(viewOn)}
          onChange={(path) => setLookup({ ...lookup, localField: path })}
        />
        <PathChoice
          label={labelOf('foreignField')}
          value={foreignField}
          choices={offerFields(from)}
          onChange={(path) => setLookup({ ...lookup, foreignField: path })}
        />
        <label htmlFor={inputId}>{labelOf('as')}</label>
        <input
          id={inputId}
          className="input"
          value={as}
          onChange={(event) => setLookup({ ...lookup, as: event.target.value })}
        />
      </div>
    </Modal>
  );
};

/**
 * Pairs of the id path that is stored and the text that is shown for it.
 */
type Choices = readonly (readonly [IdPath, string])[];

/** As a stage names them. A definition may contain itself, so only so many levels are offered. */
const listFields = (model: Model, path: IdPath, above: readonly string[] = []): Choices =>
  showMembers(model, path).flatMap((field): Choices => {
    // A field without a refIdPath gets an empty path.
    const { refIdPath = [] } = field;
    const names = [...above, getNameInDatabase(field)];
    // A field comes before its own members, and names add up on the way down: "address", then
    // "address.city". Fields with four names are still offered, but their members aren't, which
    // ends the recursion for a definition that contains itself.
    return [[refIdPath, names.join('.')], ...(names.length < 4 ? listFields(model, refIdPath, names) : [])];
  });

interface PathChoiceProps {
  readonly label: string;
  /**
   * A path, even for the collection, whose single id is wrapped in an array by the form.
   */
  readonly value: IdPath;
  readonly choices: Choices;
  /**
   * Either true or absent, so that the other selects don't get the autofocus attribute at all.
   */
  readonly isFirst?: true;
  readonly onChange: (path: IdPath) => void;
}

/**
 * An option's value can only be text, so options carry their place in the choices and the path is
 * looked up again on change. Paths are compared by their joined ids, since two equal arrays aren't
 * the same object. A value that isn't among the choices gives -1, which selects the hidden blank
 * option, as happens before anything is chosen. With no choices, the select is disabled.
 */
const PathChoice = ({ label, value, choices, isFirst, onChange }: PathChoiceProps) => {
  const inputId = useId();
  return (
    <>
      <label htmlFor={inputId}>{label}</label>
      <select
        id={inputId}
        className="input"
        data-autofocus={isFirst}
        disabled={choices.length === 0}
        value={choices.findIndex(([path]) => path.join() === value.join())}
        onChange={({ target }) => onChange(choices[Number(target.value)]?.[0] ?? [])}
      >
        <option value={-1} hidden aria-label={label} />
        {choices.map(([path, name], place) => (
          <option key={path.join()} value={place}>
            {name}
          </option>
        ))}
      </select>
    </>
  );
};
